// The folder of this machine that holds the device's files: the one place that turns a device's name into a file.
// For the platform's own use; everybody else sees platform/Files.h.
//
// Names here are relative to the root, UTF-8, with slashes. A name is first taken as it is spelled, which costs one
// system call; only when nothing is there are the folders on the way searched without regard to case. What a folder
// holds is remembered until the folder changes.
#pragma once

#include <sys/stat.h>
#include <sys/types.h>

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace platform {

class Descriptor {
public:
  Descriptor() = default;
  explicit Descriptor(int fd) : fd_(fd) {}
  Descriptor(Descriptor&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(fd_, other.fd_);
    return *this;
  }
  ~Descriptor();

  int Get() const { return fd_; }
  int Release() { return std::exchange(fd_, -1); }
  explicit operator bool() const { return fd_ >= 0; }

private:
  int fd_ = -1;
};

inline std::string JoinNames(const std::string& folder, const std::string& name) {
  return folder.empty() || name.empty() ? folder + name : folder + "/" + name;
}

// Where a name stands on the disk, or where it would be made.
struct Place {
  Descriptor folder;
  std::string folderName;
  std::string name;  // as the disk spells it when it exists
  bool exists = false;

  std::string FullName() const { return JoinNames(folderName, name); }
};

class Root {
public:
  explicit Root(std::string hostFolder);
  // The folder as it was named.
  const std::string& HostFolder() const { return hostFolder_; }
  bool IsOpen() const { return static_cast<bool>(root_); }

  // Opens exactly this name, and nothing outside the root: links that lead out fail. Flags and mode are those of open.
  Descriptor Open(const std::string& name, int flags, mode_t mode = 0) const;
  // False when there is no such folder.
  bool Locate(const std::string& name, Place& place);
  // Opens an existing file in whatever case it is spelled, and changes `name` to the disk's spelling.
  Descriptor OpenExisting(std::string& name, int flags);

private:
  // Maps the case-folded names in a folder to their names on the disk.
  struct Spellings {
    ino_t inode = 0;
    timespec changed = {};
    bool settled = false;
    std::unordered_map<std::u16string, std::string> names;
  };
  // The disk's spelling of a name in a folder, empty when nothing there is called so.
  std::string Spell(const std::string& folder, const std::string& name);
  Descriptor OpenResolved(const std::string& name, int flags, mode_t mode) const;

  const std::string hostFolder_;
  const Descriptor root_;
  std::mutex mutex_;  // guards folders_
  std::map<std::string, Spellings> folders_;
};

std::shared_ptr<Root> CurrentRoot();

// Converts a device path to a name below the root, which is empty for the root itself. Returns false for an invalid
// path.
bool RootName(std::u16string_view path, std::string& name);

}  // namespace platform
