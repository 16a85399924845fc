#include "TrUtils/files/ByteStream.h"

#include <algorithm>
#include <cstring>

bool ByteStream::Peek(void* data, size_t size) {
  if (failed_ || size > Left()) return false;
  if (!data) return true;
  const uint32_t position = Tell();
  return Read(data, size) && Seek(position);
}

bool ByteStream::ReadCount(uint32_t& count, size_t itemSize) {
  if (ReadValue(count) && uint64_t{count} * itemSize <= Left()) return true;
  count = 0;
  failed_ = true;
  return false;
}

bool ByteStream::WriteText(std::u16string_view text) {
  return WriteValue(static_cast<uint32_t>(text.size())) && Write(text.data(), text.size() * sizeof(char16_t));
}

bool ByteStream::ReadText(std::u16string& text) {
  uint32_t count;
  text.clear();
  if (!ReadCount(count, sizeof(char16_t))) return false;
  text.resize(count);
  if (Read(text.data(), count * sizeof(char16_t))) return true;
  text.clear();
  return false;
}

bool FileByteStream::Write(const void* data, size_t size) {
  if (!failed_ && size && std::fwrite(data, 1, size, file_) != size) failed_ = true;
  return !failed_;
}

bool FileByteStream::Read(void* data, size_t size) {
  if (!failed_ && size && std::fread(data, 1, size, file_) != size) failed_ = true;
  return !failed_;
}

bool FileByteStream::Seek(uint32_t position) { return file_ && std::fseek(file_, position, SEEK_SET) == 0; }

uint32_t FileByteStream::Tell() const {
  const long position = file_ ? std::ftell(file_) : 0;
  return static_cast<uint32_t>(std::clamp<long>(position, 0, UINT32_MAX));
}

uint32_t FileByteStream::Size() const {
  const uint32_t position = Tell();
  if (!file_ || std::fseek(file_, 0, SEEK_END) != 0) return 0;
  const uint32_t size = Tell();
  std::fseek(file_, position, SEEK_SET);
  return size;
}

void FileByteStream::Flush() {
  if (file_ && std::fflush(file_) != 0) failed_ = true;
}

bool MemoryStream::Read(void* data, size_t size) {
  if (failed_ || size > Left()) {
    position_ = Size();
    failed_ = true;
    return false;
  }
  if (size) std::memcpy(data, Data() + position_, size);
  position_ += static_cast<uint32_t>(size);
  return true;
}

bool MemoryByteStream::Write(const void* data, size_t size) {
  const uint64_t end = uint64_t{position_} + size;
  if (end > UINT32_MAX) failed_ = true;
  if (failed_) return false;
  if (end > bytes_.size()) bytes_.resize(end);
  if (size) std::memcpy(bytes_.data() + position_, data, size);
  position_ = static_cast<uint32_t>(end);
  return true;
}

MemoryReader::MemoryReader(const void* data, size_t size)
    : data_(static_cast<const uint8_t*>(data)), size_(static_cast<uint32_t>(std::min<size_t>(size, UINT32_MAX))) {}
