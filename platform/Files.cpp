#include "platform/Files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "platform/DeviceIni.h"
#include "platform/Text.h"
#include "platform/machine/DeviceRoot.h"

namespace platform {

namespace {

constexpr mode_t kEverybodyReads = 0644;
constexpr mode_t kOwnerOnly = 0600;
constexpr int64_t kSecondsFrom1601To1970 = 11644473600;

int OpenFlags(const char* mode) {
  const bool both = std::strchr(mode, '+') != nullptr;
  const int exclusive = std::strchr(mode, 'x') ? O_EXCL : 0;
  switch (mode[0]) {
    case 'w':
      return (both ? O_RDWR : O_WRONLY) | O_CREAT | O_TRUNC | exclusive;
    case 'a':
      return (both ? O_RDWR : O_WRONLY) | O_CREAT | O_APPEND | exclusive;
    default:
      return both ? O_RDWR : O_RDONLY;
  }
}

bool IsFolder(const Descriptor& file) {
  struct stat status;
  return fstat(file.Get(), &status) == 0 && S_ISDIR(status.st_mode);
}

std::FILE* MakeStream(Descriptor file, const char* mode) {
  std::FILE* stream = file ? fdopen(file.Get(), mode) : nullptr;
  if (stream) file.Release();
  return stream;
}

// What root makes belongs to the owner of the folder. After a start as root the user could otherwise read neither their
// settings nor their places.
void GiveToFolderOwner(int file, int folder) {
  struct stat made, around;
  if (geteuid() != 0 || fstat(file, &made) != 0 || fstat(folder, &around) != 0 ||
      made.st_nlink > 1 + S_ISDIR(made.st_mode))
    return;
  (void)!fchown(file, around.st_uid, around.st_gid);
}

// Opens the existing file in any spelling, or creates it when the flags say so.
Descriptor OpenOrCreate(Root& root, const std::string& name, int flags) {
  if (!(flags & O_EXCL)) {
    Descriptor exact = root.Open(name, flags & ~O_CREAT);
    if (exact || errno != ENOENT) return exact;
  }
  Place place;
  if (!root.Locate(name, place)) return Descriptor();
  if (!place.exists) {
    if (!(flags & O_CREAT)) return Descriptor();
    Descriptor made = root.Open(place.FullName(), flags, kEverybodyReads);
    if (made) GiveToFolderOwner(made.Get(), place.folder.Get());
    return made;
  }
  return flags & O_EXCL ? Descriptor() : root.Open(place.FullName(), flags & ~O_CREAT);
}

FileEntry DescribeEntry(std::string_view name, const struct stat& status) {
  FileEntry entry;
  entry.name = FromUtf8(name);
  if (S_ISDIR(status.st_mode)) entry.attributes |= kFolder;
  if (!(status.st_mode & S_IWUSR)) entry.attributes |= kReadOnly;
  if (name.starts_with('.')) entry.attributes |= kHidden;
  if (entry.attributes == 0) entry.attributes = kNormal;
  entry.size = S_ISDIR(status.st_mode) ? 0 : static_cast<uint64_t>(status.st_size);
  entry.lastWrite = (status.st_mtim.tv_sec + kSecondsFrom1601To1970) * 10'000'000 + status.st_mtim.tv_nsec / 100;
  return entry;
}

bool Rename(std::u16string_view from, std::u16string_view to, unsigned flags) {
  const auto root = CurrentRoot();
  std::string fromName, toName;
  Place source, target;
  if (!RootName(from, fromName) || !RootName(to, toName)) return false;
  if (!root->Locate(fromName, source) || !source.exists || !root->Locate(toName, target)) return false;
  if (flags & RENAME_NOREPLACE) {
    // Renaming a file to its own name in another case is no collision.
    if (target.exists && target.FullName() != source.FullName()) return false;
    target.name = toName.substr(toName.rfind('/') + 1);
  }
  const int sourceFolder = source.folder.Get(), targetFolder = target.folder.Get();
  if (renameat2(sourceFolder, source.name.c_str(), targetFolder, target.name.c_str(), flags) == 0) return true;
  // Some file systems don't support rename flags. There the test above has to suffice.
  return errno == EINVAL && flags != 0 &&
         renameat(sourceFolder, source.name.c_str(), targetFolder, target.name.c_str()) == 0;
}

}  // namespace

std::u16string ProgramFolder() {
  std::u16string folder = FromUtf8(DeviceSetting("program", "\\Navi"));
  while (!folder.empty() && (folder.back() == u'\\' || folder.back() == u'/')) folder.pop_back();
  return folder;
}

std::FILE* OpenFile(std::u16string_view path, const char* mode) {
  std::string name;
  if (!RootName(path, name)) return nullptr;
  Descriptor file = OpenOrCreate(*CurrentRoot(), name, OpenFlags(mode));
  if (!file || IsFolder(file)) return nullptr;
  return MakeStream(std::move(file), mode);
}

std::FILE* OpenOwnFile(std::u16string_view path, bool isPrivate) {
  const auto root = CurrentRoot();
  std::string name;
  Place place;
  if (!RootName(path, name)) return nullptr;
  // The file may be a leftover, which is free to take, or belong to another writer, who holds the lock on it. That
  // writer may rename it between our opening and locking it; then we hold a finished file, and start again.
  for (int attempt = 0; attempt < 100; ++attempt) {
    if (!root->Locate(name, place)) return nullptr;
    Descriptor file = root->Open(place.FullName(), O_RDWR | O_CREAT, isPrivate ? kOwnerOnly : kEverybodyReads);
    if (!file) return nullptr;
    if (flock(file.Get(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) return nullptr;
    struct stat opened, named;
    if (fstat(file.Get(), &opened) != 0) return nullptr;
    if (fstatat(place.folder.Get(), place.name.c_str(), &named, AT_SYMLINK_NOFOLLOW) != 0) continue;
    if (opened.st_ino != named.st_ino || opened.st_dev != named.st_dev) continue;
    if (ftruncate(file.Get(), 0) != 0) return nullptr;
    GiveToFolderOwner(file.Get(), place.folder.Get());
    // A leftover may be open to everybody. On a memory card, which has no file modes, this fails, and the file is saved
    // all the same.
    if (isPrivate) (void)fchmod(file.Get(), kOwnerOnly);
    return MakeStream(std::move(file), "w+b");
  }
  return nullptr;
}

bool MakePrivate(std::FILE* file) { return fchmod(fileno(file), kOwnerOnly) == 0; }

uint64_t FileSize(std::FILE* file) {
  struct stat status;
  return fstat(fileno(file), &status) == 0 ? static_cast<uint64_t>(status.st_size) : 0;
}

bool DeleteFile(std::u16string_view path) {
  std::string name;
  Place place;
  return RootName(path, name) && CurrentRoot()->Locate(name, place) &&
         unlinkat(place.folder.Get(), place.name.c_str(), 0) == 0;
}

void DeleteTree(std::u16string_view path) {
  std::string name;
  Place place;
  if (DeleteFile(path) || !RootName(path, name) || !CurrentRoot()->Locate(name, place) || !place.exists) return;
  for (const FileEntry& entry : ListFolder(path)) DeleteTree(std::u16string(path).append(u"\\").append(entry.name));
  unlinkat(place.folder.Get(), place.name.c_str(), AT_REMOVEDIR);
}

bool MoveFile(std::u16string_view from, std::u16string_view to) { return Rename(from, to, RENAME_NOREPLACE); }

bool ReplaceFile(std::u16string_view from, std::u16string_view to) { return Rename(from, to, 0); }

bool KeepFileAs(std::u16string_view from, std::u16string_view to) {
  const auto root = CurrentRoot();
  std::string fromName, toName;
  Place source, target;
  if (!RootName(from, fromName) || !RootName(to, toName)) return false;
  if (!root->Locate(fromName, source) || !source.exists || !root->Locate(toName, target) || target.exists) return false;
  return linkat(source.folder.Get(), source.name.c_str(), target.folder.Get(), target.name.c_str(), 0) == 0 ||
         MoveFile(from, to);
}

bool SyncFile(std::FILE* file) {
  if (std::fflush(file) != 0 || std::ferror(file)) return false;
  return fsync(fileno(file)) == 0 || errno == EINVAL;  // EINVAL: nothing that could be synced
}

void SyncFolder(std::u16string_view path) {
  std::string name;
  if (!RootName(path, name)) return;
  const Descriptor folder = CurrentRoot()->OpenExisting(name, O_RDONLY | O_DIRECTORY);
  if (folder) fsync(folder.Get());
}

bool SyncAll() {
  const Descriptor root = CurrentRoot()->Open({}, O_RDONLY | O_DIRECTORY);
  return root && syncfs(root.Get()) == 0;
}

bool MakeFolder(std::u16string_view path) {
  std::string name;
  Place place;
  if (!RootName(path, name) || !CurrentRoot()->Locate(name, place) || place.exists ||
      mkdirat(place.folder.Get(), place.name.c_str(), 0755) != 0) {
    return false;
  }
  const Descriptor made = CurrentRoot()->Open(place.FullName(), O_RDONLY | O_DIRECTORY);
  if (made) GiveToFolderOwner(made.Get(), place.folder.Get());
  SyncFolder(FromUtf8(place.folderName));
  return true;
}

std::vector<FileEntry> ListFolder(std::u16string_view path) {
  const auto root = CurrentRoot();
  std::vector<FileEntry> found;
  std::string folderName;
  if (!RootName(path, folderName)) return found;
  Descriptor folder = root->OpenExisting(folderName, O_RDONLY | O_DIRECTORY);
  DIR* entries = folder ? fdopendir(folder.Get()) : nullptr;
  if (!entries) return found;
  folder.Release();
  while (const dirent* entry = readdir(entries)) {
    const std::string_view name = entry->d_name;
    struct stat status;
    if (name == "." || name == "..") continue;
    if (fstatat(dirfd(entries), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0) continue;
    if (S_ISLNK(status.st_mode)) {
      const Descriptor target = root->Open(JoinNames(folderName, entry->d_name), O_PATH);
      if (!target || fstat(target.Get(), &status) != 0) continue;
    }
    found.push_back(DescribeEntry(name, status));
    // A name that isn't UTF-8 can't be reached by any device path.
    if (ToUtf8(found.back().name) != name) found.pop_back();
  }
  closedir(entries);

  std::vector<std::pair<std::u16string, size_t>> order;
  for (size_t i = 0; i < found.size(); ++i) order.emplace_back(FoldCase(found[i].name), i);
  std::sort(order.begin(), order.end());
  std::vector<FileEntry> sorted;
  for (const auto& item : order) sorted.push_back(std::move(found[item.second]));
  return sorted;
}

std::vector<std::u16string> FindDeadLinks(std::u16string_view folder) {
  const auto root = CurrentRoot();
  std::string name;
  Place place;
  if (!RootName(folder, name)) return {};
  if (root->Locate(name, place) && place.exists) name = place.FullName();
  const auto isDead = [&root](int parent, const std::string& parentName, const char* link) {
    struct stat status;
    return fstatat(parent, link, &status, AT_SYMLINK_NOFOLLOW) == 0 && S_ISLNK(status.st_mode) &&
           !root->Open(JoinNames(parentName, link), O_PATH);
  };
  std::vector<std::u16string> links;
  const auto add = [&links](const std::string& link) { links.push_back(FromUtf8(link)); };
  if (place.exists && isDead(place.folder.Get(), place.folderName, place.name.c_str())) add(name);
  Descriptor listed = root->Open(name, O_RDONLY | O_DIRECTORY);
  DIR* entries = listed ? fdopendir(listed.Get()) : nullptr;
  if (!entries) return links;
  listed.Release();
  while (const dirent* entry = readdir(entries)) {
    if (isDead(dirfd(entries), name, entry->d_name)) add(JoinNames(name, entry->d_name));
  }
  closedir(entries);
  return links;
}

bool FindEntry(std::u16string_view path, FileEntry& entry) {
  std::string name;
  if (!RootName(path, name)) return false;
  const Descriptor file = CurrentRoot()->OpenExisting(name, O_PATH);
  struct stat status;
  if (!file || fstat(file.Get(), &status) != 0) return false;
  entry = DescribeEntry(std::string_view(name).substr(name.rfind('/') + 1), status);
  return true;
}

std::string HostPath(std::u16string_view path) {
  const auto root = CurrentRoot();
  std::string name;
  if (!RootName(path, name) || !root->OpenExisting(name, O_PATH)) return {};
  return JoinNames(root->HostFolder(), name);
}

}  // namespace platform
