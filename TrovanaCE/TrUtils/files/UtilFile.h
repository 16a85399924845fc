// A file of the device that knows its path, and the one way to save.
//
// A file that is written whole is opened with OpenWrite: the data go to a temporary file beside the path, and Close
// puts it in place in one step. When anything failed since the opening, or the object dies without Close, the old file
// stays as it was. Close answers whether the new file is in place, and callers pass that on.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/Files.h"

class UtilFile {
public:
  UtilFile() = default;
  explicit UtilFile(std::u16string_view path) : path_(path) {}
  UtilFile(UtilFile&& other) noexcept = default;
  UtilFile& operator=(UtilFile&& other) noexcept;
  ~UtilFile();

  // Each of these first closes the open file. Without a path it uses the previous one.
  bool OpenRead(std::u16string_view path = {});
  enum Access { kEverybody, kOwnerOnly };
  // Writes a whole new file, which Close puts in place.
  bool OpenWrite(std::u16string_view path = {}, Access access = kEverybody);
  bool OpenUpdate(std::u16string_view path = {});  // Changes an existing file in place.
  // Logs and tracks are written this way.
  bool OpenAppend(std::u16string_view path = {}, Access access = kEverybody);
  [[nodiscard]] bool Close();
  // The same without a wait for the disk, so that a power cut may leave only a part of the file. It is for a cache whose
  // reader notices that, and for many files that one SyncAll follows.
  [[nodiscard]] bool CloseUnsynced();
  // Gives up what was written; the old file stays.
  void Discard();

  bool IsOpen() const { return file_ != nullptr; }
  const std::u16string& Path() const { return path_; }
  std::FILE* Stream() const { return file_.get(); }

  size_t ReadSome(void* buffer, size_t size);
  bool ReadExact(void* buffer, size_t size) { return ReadSome(buffer, size) == size; }
  // A failed write is remembered until Close.
  bool Write(const void* data, size_t size);
  bool Printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
  [[nodiscard]] bool Flush();
  bool Seek(uint32_t position);
  uint32_t Tell() const;
  uint32_t Size() const;

private:
  bool Open(std::u16string_view path, const char* mode);
  bool Finish(bool waitsForDisk);

  platform::File file_;
  std::u16string path_;
  std::u16string temporary_;  // set while a whole file is being written
  bool readOnly_ = false;
  bool failed_ = false;
};

// Reads the whole file, and returns false when that fails.
bool ReadWholeFile(std::u16string_view path, std::vector<uint8_t>& out);
// Saves the bytes as a whole file. A failure is logged, and leaves the old file.
[[nodiscard]] bool WriteWholeFile(std::u16string_view path, const void* data, size_t size,
                                  UtilFile::Access access = UtilFile::kEverybody);
