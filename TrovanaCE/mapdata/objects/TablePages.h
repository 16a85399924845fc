// A table of a file that is read in pages, each when somebody first needs it, and kept: a search touches little of a large
// table, and the next letter typed touches the same again. Core thread only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <vector>

class jStream;

// Tables have no alignment.
template <class T>
T LoadBytes(std::span<const uint8_t> bytes) {
  T value;
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}

class TablePages {
public:
  // The stream must live as long as the table. False when it can't hold so much.
  bool Attach(jStream& stream, uint32_t offset, uint64_t size);

  uint32_t Size() const { return size_; }
  // What lies at a place, in one piece: so many bytes at least, but fewer at the table's end, and none when they can't be
  // read. Valid until the next call with a size above kJoined, or until Trim.
  std::span<const uint8_t> At(uint32_t place, size_t size) const {
    const size_t page = place / kPageSize, within = place % kPageSize;
    if (page < pages_.size() && within + size <= pages_[page].size) {
      return {pages_[page].bytes.get() + within, pages_[page].size - within};
    }
    return Read(place, size);
  }
  static constexpr size_t kJoined = 1024;

  // Between searches: forgets what was read when that is much.
  void Trim() const;

private:
  static constexpr size_t kPageSize = 16384;
  static constexpr size_t kMaxPages = 2048;

  // With the beginning of the next one, so that what is short never lies in two pieces.
  struct Page {
    std::unique_ptr<uint8_t[]> bytes;
    size_t size = 0;
  };

  std::span<const uint8_t> Read(uint32_t place, size_t size) const;

  jStream* stream_ = nullptr;
  uint32_t offset_ = 0;
  uint32_t size_ = 0;
  mutable std::vector<Page> pages_;
  mutable size_t loaded_ = 0;
  mutable std::vector<uint8_t> joined_;  // what is too long for a page
};
