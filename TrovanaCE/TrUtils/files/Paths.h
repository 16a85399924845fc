// Where the program's files lie, and what a path is made of.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The program's folder, without a trailing backslash, and a file in it.
std::u16string GetProgramDir();
std::u16string ProgramPath(std::u16string_view name);

// A file in one of the program's folders, or the folder itself without a name. The folder is made when it is missing.
std::u16string LogPath(std::u16string_view name = {});
std::u16string TracksPath(std::u16string_view name = {});
std::u16string VoicePath(std::u16string_view name = {});
std::u16string ScreenshotsPath(std::u16string_view name = {});
std::u16string MapsPath(std::u16string_view name = {});
std::u16string JamsPath(std::u16string_view name = {});
// Doesn't make the folder.
std::u16string MapsDirNoCreate();

void MakeDirTree(std::u16string_view path);
// Moves a file, and logs it when that fails.
[[nodiscard]] bool MoveFileChecked(std::u16string_view from, std::u16string_view to);

// Parts of a path. The folder ends with its separator; the extension begins with its dot, and a name like ".cfg" has
// none.
std::u16string_view PathFolder(std::u16string_view path);
std::u16string_view PathFile(std::u16string_view path);  // name and extension
std::u16string_view PathName(std::u16string_view path);  // without the extension
std::u16string_view PathExtension(std::u16string_view path);
std::u16string WithExtension(std::u16string_view path, std::u16string_view extension);
std::u16string WithFile(std::u16string_view path, std::u16string_view file);
std::u16string WithSeparator(std::u16string_view path);

// Returns the path below the folder for a name that came from an archive or a server. The result is empty when the name
// has a drive, a "..", or anything else that would leave the folder.
std::u16string ResolveBelow(std::u16string_view folder, std::u16string_view name);

struct FileRecord {
  std::u16string name;
  double time = 0;  // last write, UTC, in days since 1899-12-30
  uint32_t attributes = 0;
  uint64_t size = 0;

  bool IsFolder() const { return attributes & 0x10; }
};
bool GetFileRecord(std::u16string_view path, FileRecord& out);

// True when the name begins with the text before the mask's last '*' and ends with the text after it, in any case.
bool MatchFileMask(std::u16string_view mask, std::u16string_view name);
std::vector<FileRecord> ListFiles(std::u16string_view folder, std::u16string_view mask = u"*");

enum class FindKind { kFiles, kFolders, kBoth };
// Returns full paths with lower-cased names, those in sub-folders first. Folders that begin with a dot are skipped.
std::vector<std::u16string> FindFilesRecursive(std::u16string_view folder, std::u16string_view mask, FindKind kind,
                                               bool recurse);
