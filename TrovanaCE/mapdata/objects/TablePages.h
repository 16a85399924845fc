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

// Records in tables aren't aligned, so they are copied out.
template <class T>
T LoadBytes(std::span<const uint8_t> bytes) {
  T value;
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}

class TablePages {
public:
  // The stream must outlive the table. Returns false when the stream is too short for the table.
  bool Attach(jStream& stream, uint32_t offset, uint64_t size);

  uint32_t Size() const { return size_; }
  // Returns at least `size` contiguous bytes from an offset; fewer at the table's end, and none when reading fails.
  // They are valid until the next call with a size above kJoined, or until Trim.
  std::span<const uint8_t> At(uint32_t place, size_t size) const {
    const size_t page = place / kPageSize, within = place % kPageSize;
    if (page < pages_.size() && within + size <= pages_[page].size) {
      return {pages_[page].bytes.get() + within, pages_[page].size - within};
    }
    return Read(place, size);
  }
  static constexpr size_t kJoined = 1024;

  // Drops cached pages, in turn, if there are too many: the next letter typed finds most of what this one read. Call it only
  // between searches.
  void Trim() const;

private:
  static constexpr size_t kPageSize = 16384;
  static constexpr size_t kMaxPages = 4096;  // those of a million streets

  // A page also holds the beginning of the next one, so that a short record never spans two pages.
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
  mutable size_t next_ = 0;              // to be dropped
  mutable std::vector<uint8_t> joined_;  // what is too long for a page
};
