#include "TrUtils/files/jStream.h"

#include <algorithm>
#include <cstring>

size_t jStream::ReadGrowing(std::vector<uint8_t>& bytes, size_t size) {
  // A seekable stream knows what it holds. Of a packed one only a header claims it, so there the buffer grows with the
  // data.
  constexpr size_t kFirstStep = 1024 * 1024;
  const bool sure = IsSeekable();
  if (sure) size = std::min<size_t>(size, Size() - std::min(Tell(), Size()));
  size_t got = 0;
  while (got < size) {
    const size_t step = sure ? size : std::min(size - got, std::max(got, kFirstStep));
    if (bytes.size() < got + step) bytes.resize(got + step);
    const size_t read = Read(bytes.data() + got, step);
    got += read;
    if (read < step) break;
  }
  return got;
}

std::span<const uint8_t> jStream::ReadTemp(size_t size) {
  const size_t got = ReadGrowing(temp_, size);
  return {temp_.data(), got};
}

bool jStream::ReadBytes(std::vector<uint8_t>& bytes, size_t size) {
  bytes.clear();
  if (ReadGrowing(bytes, size) == size) return true;
  bytes.clear();
  return false;
}

jWindowStream::jWindowStream(UtilFile& file, uint32_t start, uint32_t length) : file_(file), start_(start) {
  const uint32_t size = file.IsOpen() ? file.Size() : 0;
  length_ = std::min(length, size - std::min(start, size));
}

bool jWindowStream::Seek(uint32_t position) {
  if (position > length_) return false;
  position_ = position;
  return true;
}

size_t jWindowStream::Read(void* buffer, size_t size) {
  size = std::min<size_t>(size, length_ - position_);
  if (size == 0 || !file_.IsOpen()) return 0;
  // Other windows move the shared file's position. A needless seek would drop the file's buffer.
  const uint32_t place = start_ + position_;
  if (file_.Tell() != place && !file_.Seek(place)) return 0;
  const size_t read = file_.ReadSome(buffer, size);
  position_ += static_cast<uint32_t>(read);
  return read;
}

bool jMemStream::Seek(uint32_t position) {
  if (position > Size()) return false;
  position_ = position;
  return true;
}

size_t jMemStream::Read(void* buffer, size_t size) {
  const std::span<const uint8_t> bytes = ReadTemp(size);
  if (!bytes.empty()) std::memcpy(buffer, bytes.data(), bytes.size());
  return bytes.size();
}

std::span<const uint8_t> jMemStream::ReadTemp(size_t size) {
  const auto bytes = bytes_.subspan(position_, std::min<size_t>(size, Size() - position_));
  position_ += static_cast<uint32_t>(bytes.size());
  return bytes;
}
