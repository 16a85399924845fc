// A seal at the end of a cache file: a mark and a checksum of all that stands before it. Without one, a wrong byte in a
// cache would spoil every start until somebody deletes the file. Readers that don't know it never get that far.
//
// Any thread.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

constexpr size_t kSealBytes = 8;

void AppendSeal(std::vector<uint8_t>& file);
// True when the file has a seal that doesn't fit. A file without one, from another writer, is taken as it is.
bool IsSealBroken(std::span<const uint8_t> file);

template <class T>
void AppendBytes(std::vector<uint8_t>& file, std::span<const T> values) {
  const auto* first = reinterpret_cast<const uint8_t*>(values.data());
  file.resize(file.size() + values.size_bytes());
  std::copy_n(first, values.size_bytes(), file.end() - static_cast<std::ptrdiff_t>(values.size_bytes()));
}
