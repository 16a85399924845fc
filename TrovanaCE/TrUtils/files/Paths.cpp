#include "TrUtils/files/Paths.h"

#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "platform/Files.h"
#include "platform/Text.h"

namespace {

constexpr std::u16string_view kSeparators = u"\\/";

bool EndsWithSeparator(std::u16string_view path) {
  return !path.empty() && kSeparators.find(path.back()) != kSeparators.npos;
}

std::u16string Join(std::u16string_view folder, std::u16string_view name) {
  std::u16string path(folder);
  if (name.empty()) return path;
  if (!EndsWithSeparator(path) && name[0] != u'\\') path += u'\\';
  return path += name;
}

std::u16string InFolder(std::u16string_view folder, std::u16string_view name) {
  const std::u16string path = ProgramPath(folder);
  platform::MakeFolder(path);
  return Join(path, name);
}

// Finds where the extension begins in a file's name: at the last dot that has something other than dots behind it.
size_t ExtensionAt(std::u16string_view file) {
  const size_t last = file.find_last_not_of(u'.');
  const size_t dot = last == file.npos ? file.npos : file.rfind(u'.', last);
  return dot == 0 || dot == file.npos ? file.size() : dot;
}

FileRecord MakeRecord(platform::FileEntry&& entry) {
  constexpr double kDaysFrom1899To1970 = 25569;
  constexpr int64_t kUnixEpoch = 116444736000000000;  // in 100 ns units since 1601
  // Don't simplify this arithmetic: maps are told apart by the exact value that it gives.
  const double seconds = static_cast<double>(entry.lastWrite - kUnixEpoch) / 10000000.0;
  return {std::move(entry.name), seconds / 86400.0 + kDaysFrom1899To1970, entry.attributes, entry.size};
}

}  // namespace

std::u16string GetProgramDir() { return platform::ProgramFolder(); }
std::u16string ProgramPath(std::u16string_view name) { return Join(GetProgramDir(), name); }

std::u16string LogPath(std::u16string_view name) { return InFolder(u"Log", name); }
std::u16string TracksPath(std::u16string_view name) { return InFolder(u"Tracks", name); }
std::u16string VoicePath(std::u16string_view name) { return InFolder(u"Voice", name); }
std::u16string ScreenshotsPath(std::u16string_view name) { return InFolder(u"Screenshots", name); }
std::u16string MapsPath(std::u16string_view name) { return InFolder(u"TrMaps", name); }
std::u16string JamsPath(std::u16string_view name) { return InFolder(u"Jams", name); }
std::u16string MapsDirNoCreate() { return ProgramPath(u"TrMaps"); }

void MakeDirTree(std::u16string_view path) {
  for (size_t end = 0; end < path.size();) {
    end = std::min(path.find_first_of(kSeparators, end + 1), path.size());
    platform::MakeFolder(path.substr(0, end));
  }
}

bool MoveFileChecked(std::u16string_view from, std::u16string_view to) {
  if (platform::MoveFile(from, to)) return true;
  LogPrintf("MoveFile from '%s' to '%s' failed", WcsToMb(from).c_str(), WcsToMb(to).c_str());
  return false;
}

std::u16string_view PathFolder(std::u16string_view path) { return path.substr(0, path.find_last_of(u":\\/") + 1); }
std::u16string_view PathFile(std::u16string_view path) { return path.substr(PathFolder(path).size()); }

std::u16string_view PathName(std::u16string_view path) {
  const std::u16string_view file = PathFile(path);
  return file.substr(0, ExtensionAt(file));
}

std::u16string_view PathExtension(std::u16string_view path) {
  const std::u16string_view file = PathFile(path);
  return file.substr(ExtensionAt(file));
}

std::u16string WithExtension(std::u16string_view path, std::u16string_view extension) {
  return std::u16string(path.substr(0, path.size() - PathExtension(path).size())) += extension;
}

std::u16string WithFile(std::u16string_view path, std::u16string_view file) {
  return std::u16string(PathFolder(path)) += file;
}

std::u16string WithSeparator(std::u16string_view path) {
  std::u16string out(path);
  if (!EndsWithSeparator(path)) out += u'\\';
  return out;
}

std::u16string ResolveBelow(std::u16string_view folder, std::u16string_view name) {
  if (name.empty() || EndsWithSeparator(name.substr(0, 1))) return {};
  std::u16string path(folder);
  while (!name.empty()) {
    const std::u16string_view part = name.substr(0, name.find_first_of(kSeparators));
    name.remove_prefix(std::min(name.size(), part.size() + 1));
    if (part == u"..") return {};
    for (const char16_t c : part) {
      if (c < u' ' || c == u':') return {};
    }
    if (!part.empty() && part != u".") path = Join(path, part);
  }
  return path == folder ? std::u16string() : path;
}

bool MatchFileMask(std::u16string_view mask, std::u16string_view name) {
  if (mask == u"*" || mask == u"*.*") return true;
  const std::u16string wanted = platform::FoldCase(mask), folded = platform::FoldCase(name);
  const size_t star = wanted.rfind(u'*');
  if (star == wanted.npos) return folded.starts_with(wanted);
  const auto prefix = std::u16string_view(wanted).substr(0, star),
             suffix = std::u16string_view(wanted).substr(star + 1);
  return folded.starts_with(prefix) && folded.ends_with(suffix);
}

std::vector<FileRecord> ListFiles(std::u16string_view folder, std::u16string_view mask) {
  std::vector<FileRecord> found;
  for (platform::FileEntry& entry : platform::ListFolder(folder)) {
    if (MatchFileMask(mask, entry.name)) found.push_back(MakeRecord(std::move(entry)));
  }
  return found;
}

bool GetFileRecord(std::u16string_view path, FileRecord& out) {
  platform::FileEntry entry;
  if (!platform::FindEntry(path, entry)) return false;
  out = MakeRecord(std::move(entry));
  return true;
}

std::vector<std::u16string> FindFilesRecursive(std::u16string_view folder, std::u16string_view mask, FindKind kind,
                                               bool recurse) {
  const std::u16string path = WithSeparator(folder);
  std::vector<std::u16string> found;
  if (platform::FoldCase(path) == u"\\windows\\") return found;  // The system's own folder is never searched.
  const std::vector<platform::FileEntry> entries = platform::ListFolder(path);
  const auto isFolder = [](const platform::FileEntry& entry) { return (entry.attributes & platform::kFolder) != 0; };
  for (const platform::FileEntry& entry : entries) {
    if (!recurse || !isFolder(entry) || entry.name.starts_with(u'.')) continue;
    for (std::u16string& inner : FindFilesRecursive(path + entry.name, mask, kind, true)) {
      found.push_back(std::move(inner));
    }
  }
  for (const platform::FileEntry& entry : entries) {
    if (kind == (isFolder(entry) ? FindKind::kFiles : FindKind::kFolders)) continue;
    if (isFolder(entry) && entry.name.starts_with(u'.')) continue;
    if (MatchFileMask(mask, entry.name)) found.push_back(path + platform::FoldCase(entry.name));
  }
  return found;
}
