#include "support/PowerCut.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/Files.h"

namespace fs = std::filesystem;

namespace {

std::mutex currentMutex;
PowerCut* current = nullptr;

}  // namespace

// The library's own, but for the note.
extern "C" int fsync(int file) {
  const auto result = static_cast<int>(syscall(SYS_fsync, file));
  if (result == 0) PowerCut::OnSync(file);
  return result;
}

extern "C" int syncfs(int file) noexcept {
  const auto result = static_cast<int>(syscall(SYS_syncfs, file));
  if (result == 0) PowerCut::OnSyncAll();
  return result;
}

PowerCut::PowerCut() {
  TakeAll();
  std::lock_guard lock(currentMutex);
  current = this;
}

PowerCut::~PowerCut() {
  std::lock_guard lock(currentMutex);
  current = nullptr;
}

void PowerCut::OnSync(int file) {
  std::lock_guard lock(currentMutex);
  if (!current) return;
  std::lock_guard ownLock(current->mutex_);
  ++current->waits_;
  if (!current->isCut_) current->Take("/proc/self/fd/" + std::to_string(file));
}

void PowerCut::OnSyncAll() {
  std::lock_guard lock(currentMutex);
  if (!current) return;
  std::lock_guard ownLock(current->mutex_);
  ++current->waits_;
  if (!current->isCut_) current->TakeAll();
}

void PowerCut::Cut() {
  std::lock_guard lock(mutex_);
  isCut_ = true;
}

void PowerCut::Restore() {
  for (const fs::path& path : fs::directory_iterator(platform::DeviceRoot())) fs::remove_all(path);
  std::lock_guard lock(mutex_);
  Put(root_, platform::DeviceRoot());
  TakeAll();
  isCut_ = false;
}

int PowerCut::CountWaits() {
  std::lock_guard lock(mutex_);
  return waits_;
}

PowerCut::Id PowerCut::IdOf(const std::string& path) {
  struct statx status = {};
  statx(AT_FDCWD, path.c_str(), 0, STATX_INO | STATX_BTIME, &status);
  return {status.stx_ino, status.stx_btime.tv_sec * 1'000'000'000 + status.stx_btime.tv_nsec};
}

void PowerCut::Take(const std::string& path) {
  if (fs::is_directory(path)) {
    auto& names = folders_[IdOf(path)];
    names.clear();
    for (const fs::path& entry : fs::directory_iterator(path)) {
      const Id id = names[entry.filename()] = IdOf(entry);
      // The disk may know a name before it has anything of what stands behind it.
      fs::is_directory(entry) ? void(folders_.try_emplace(id)) : void(files_.try_emplace(id));
    }
  } else {
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    files_[IdOf(path)] = std::move(content).str();
  }
}

void PowerCut::TakeAll() {
  folders_.clear();
  files_.clear();
  root_ = IdOf(platform::DeviceRoot());
  Take(platform::DeviceRoot());
  for (const fs::path& path : fs::recursive_directory_iterator(platform::DeviceRoot())) Take(path);
}

void PowerCut::Put(Id id, const std::string& path) const {
  fs::create_directory(path);
  for (const auto& [name, entry] : folders_.at(id)) {
    const std::string entryPath = path + "/" + name;
    if (folders_.contains(entry)) {
      Put(entry, entryPath);
    } else {
      std::ofstream(entryPath, std::ios::binary) << files_.at(entry);
    }
  }
}
