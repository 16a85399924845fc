// The device's files.
//
// Every path of the program is a device path: absolute from "\", with backslashes (slashes are taken too), found
// without regard to case. The device's root is a folder of this machine, and nothing reaches outside it: ".." never
// climbs above the root, and links that lead out are not followed.
//
// Any thread may call these. A failure is a false, null or empty answer; nothing is logged here.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The root is the folder named by the environment's NAVI_DEVICE, else "device" beside the program file.
// Tests and tools set another one before anything is opened.
void SetDeviceRoot(const std::string& hostFolder);
std::string DeviceRoot();

// "\Navi" unless device.ini names another with "program=". No trailing backslash.
std::u16string ProgramFolder();

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

// Modes are those of fopen. A file that is created takes the name as given; its folder has to exist.
// Files are readable by everybody; MakePrivate leaves a file to its owner alone.
std::FILE* OpenFile(std::u16string_view path, const char* mode);
bool MakePrivate(std::FILE* file);
// Opens an empty file for saving, locked against other writers in any program. Returns null while another writer holds
// it. The leftover of a writer that died is taken over.
std::FILE* OpenOwnFile(std::u16string_view path, bool isPrivate);
// Returns the size on disk, without data that are still in the stream's buffer.
uint64_t FileSize(std::FILE* file);

bool DeleteFile(std::u16string_view path);
// Deletes a file, or a folder with all that it holds. Links in it are deleted, never followed.
void DeleteTree(std::u16string_view path);
// Fails when `to` exists.
[[nodiscard]] bool MoveFile(std::u16string_view from, std::u16string_view to);
// Takes the place of `to` in one step: whoever opens `to` finds the old file or the new one, whole.
[[nodiscard]] bool ReplaceFile(std::u16string_view from, std::u16string_view to);
// Gives the file a second name, so that replacing the first one leaves it. Where a disk has no second names, the file
// is moved. Fails when `to` exists.
[[nodiscard]] bool KeepFileAs(std::u16string_view from, std::u16string_view to);
// Returns true once everything written so far is on the disk. The file's name may need SyncFolder.
[[nodiscard]] bool SyncFile(std::FILE* file);
// Returns once what was made, renamed or deleted in this folder is on the disk. For some seconds a power cut could undo it
// otherwise.
void SyncFolder(std::u16string_view path);
// Returns true once everything that was written to the device is on the disk: one wait for many files.
[[nodiscard]] bool SyncAll();
// Makes one level of folders, on the disk too. Returns false when the folder exists or can't be made.
bool MakeFolder(std::u16string_view path);

enum : uint32_t { kReadOnly = 0x01, kHidden = 0x02, kFolder = 0x10, kNormal = 0x80 };

struct FileEntry {
  std::u16string name;  // as the disk spells it
  uint32_t attributes = 0;
  uint64_t size = 0;
  int64_t lastWrite = 0;  // UTC, in 100 ns units since 1601-01-01; the same at every look until the file changes
};

// Lists a folder in the order of the case-folded names, without "." and "..".
std::vector<FileEntry> ListFolder(std::u16string_view path);
// Names the links, from the root on, that are not followed because they lead out of it or nowhere: the folder or those in it.
std::vector<std::u16string> FindDeadLinks(std::u16string_view folder);
// False when there is no such entry.
bool FindEntry(std::u16string_view path, FileEntry& entry);

// The machine's own path of a device path, for libraries that open files themselves. Empty when nothing is there.
std::string HostPath(std::u16string_view path);

}  // namespace platform
