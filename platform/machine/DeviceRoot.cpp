#include "platform/machine/DeviceRoot.h"

#include <dirent.h>
#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <ctime>
#include <vector>

#include "platform/DeviceIni.h"
#include "platform/Files.h"
#include "platform/Text.h"

namespace platform {

namespace {

constexpr size_t kMaxPath = 260;         // in UTF-16 units, as everywhere on the device
constexpr size_t kMaxKnownFolders = 64;  // a device has fewer; the limit only keeps a strange one from filling memory
constexpr time_t kCoarsestTime = 2;      // A memory card's file system stamps times in steps of this many seconds.

std::mutex currentMutex;
// Never destroyed: threads may still write a log line while the program ends.
std::shared_ptr<Root>& current = *new std::shared_ptr<Root>;

std::string ProgramNeighbour(const char* name) {
  char path[PATH_MAX];
  const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  const std::string program(path, length > 0 ? length : 0);
  return program.substr(0, program.rfind('/') + 1) + name;
}

std::string InitialFolder() {
  const char* named = std::getenv("NAVI_DEVICE");
  return named && *named ? named : ProgramNeighbour("device");
}

std::string RealPath(const std::string& path) {
  std::unique_ptr<char, decltype(&std::free)> real(realpath(path.c_str(), nullptr), &std::free);
  return real ? real.get() : "";
}

std::pair<std::string, std::string> SplitName(const std::string& name) {
  const size_t slash = name.rfind('/');
  if (slash == std::string::npos) return {"", name};
  return {name.substr(0, slash), name.substr(slash + 1)};
}

}  // namespace

Descriptor::~Descriptor() {
  if (fd_ >= 0) close(fd_);
}

Root::Root(std::string hostFolder)
    : hostFolder_(std::move(hostFolder)), root_(open(hostFolder_.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {}

Descriptor Root::Open(const std::string& name, int flags, mode_t mode) const {
  open_how how = {};
  how.flags = static_cast<uint64_t>(flags | O_CLOEXEC);
  how.mode = mode;
  how.resolve = RESOLVE_BENEATH;
  long fd;
  do {
    fd = syscall(SYS_openat2, root_.Get(), name.empty() ? "." : name.c_str(), &how, sizeof how);
  } while (fd < 0 && (errno == EAGAIN || errno == EINTR));
  // The kernel also refuses an absolute link that stays inside; old kernels and some containers lack the call.
  if (fd < 0 && (errno == EXDEV || errno == ENOSYS || errno == EPERM)) return OpenResolved(name, flags, mode);
  return Descriptor(static_cast<int>(fd));
}

Descriptor Root::OpenResolved(const std::string& name, int flags, mode_t mode) const {
  const std::string root = RealPath(hostFolder_);
  std::string path = RealPath(hostFolder_ + "/" + name);
  if (path.empty() && (flags & O_CREAT)) {
    const auto [folder, leaf] = SplitName(name);
    path = RealPath(hostFolder_ + "/" + folder);
    if (!path.empty()) path += "/" + leaf;
  }
  if (root.empty() || path.empty() || (path + "/").compare(0, root.size() + 1, root + "/") != 0) {
    errno = ENOENT;
    return Descriptor();
  }
  return Descriptor(open(path.c_str(), flags | O_CLOEXEC | O_NOFOLLOW, mode));
}

std::string Root::Spell(const std::string& folder, const std::string& name) {
  Descriptor listed = Open(folder, O_RDONLY | O_DIRECTORY);
  struct stat status;
  if (!listed || fstat(listed.Get(), &status) != 0) return {};

  std::lock_guard lock(mutex_);
  if (folders_.size() >= kMaxKnownFolders && !folders_.contains(folder)) folders_.clear();
  Spellings& known = folders_[folder];
  if (!known.settled || known.inode != status.st_ino || known.changed.tv_sec != status.st_mtim.tv_sec ||
      known.changed.tv_nsec != status.st_mtim.tv_nsec) {
    DIR* entries = fdopendir(listed.Get());
    if (!entries) return {};
    listed.Release();
    known.names.clear();
    known.inode = status.st_ino;
    known.changed = status.st_mtim;
    // A folder that has only just changed could change again without getting a new time stamp, so its list isn't
    // reused.
    known.settled = std::time(nullptr) - status.st_mtim.tv_sec > kCoarsestTime;
    while (const dirent* entry = readdir(entries)) {
      std::string& spelling = known.names[FoldCase(FromUtf8(entry->d_name))];
      // Of several spellings the lowest is chosen, so that the result is repeatable.
      if (spelling.empty() || entry->d_name < spelling) spelling = entry->d_name;
    }
    closedir(entries);
  }
  const auto found = known.names.find(FoldCase(FromUtf8(name)));
  return found == known.names.end() ? std::string() : found->second;
}

bool Root::Locate(const std::string& name, Place& place) {
  const auto [folder, leaf] = SplitName(name);
  if (leaf.empty()) return false;  // The root itself has no parent folder.
  place.folderName = folder;
  place.folder = OpenExisting(place.folderName, O_PATH | O_DIRECTORY);
  if (!place.folder) return false;
  place.name = leaf;
  struct stat status;
  place.exists = fstatat(place.folder.Get(), leaf.c_str(), &status, AT_SYMLINK_NOFOLLOW) == 0;
  if (place.exists) return true;
  const std::string spelling = Spell(place.folderName, leaf);
  place.exists = !spelling.empty();
  if (place.exists) place.name = spelling;
  return true;
}

Descriptor Root::OpenExisting(std::string& name, int flags) {
  Descriptor exact = Open(name, flags);
  if (exact || errno != ENOENT) return exact;
  Place place;
  if (!Locate(name, place) || !place.exists) return Descriptor();
  name = place.FullName();
  return Open(name, flags);
}

std::shared_ptr<Root> CurrentRoot() {
  std::lock_guard lock(currentMutex);
  // The root folder may be created after it was set, so opening is tried again.
  if (!current || !current->IsOpen())
    current = std::make_shared<Root>(current ? current->HostFolder() : InitialFolder());
  return current;
}

void SetDeviceRoot(const std::string& hostFolder) {
  {
    std::lock_guard lock(currentMutex);
    current = std::make_shared<Root>(hostFolder);
  }
  ForgetDeviceSettings();
}

std::string DeviceRoot() { return CurrentRoot()->HostFolder(); }

bool RootName(std::u16string_view path, std::string& name) {
  name.clear();
  if (path.size() > kMaxPath || path.find(u'\0') != path.npos) return false;
  std::vector<std::u16string_view> parts;
  while (!path.empty()) {
    const std::u16string_view part = path.substr(0, path.find_first_of(u"\\/"));
    path.remove_prefix(std::min(path.size(), part.size() + 1));
    if (part == u"..") {
      if (!parts.empty()) parts.pop_back();
    } else if (!part.empty() && part != u".") {
      parts.push_back(part);
    }
  }
  for (const std::u16string_view part : parts) {
    if (!name.empty()) name += '/';
    name += ToUtf8(part);
  }
  return true;
}

}  // namespace platform
