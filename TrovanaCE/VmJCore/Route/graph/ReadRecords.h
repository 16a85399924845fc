// Arrays of small records from the road data of a chart.
#pragma once

#include <cstring>
#include <vector>

#include "TrUtils/jStream.h"

// False when the stream ends before. Reserves only what really came.
template <class T>
bool ReadRecords(jStream& stream, uint32_t count, std::vector<T>& records) {
  const size_t size = size_t{count} * sizeof(T);
  const std::span<const uint8_t> bytes = stream.ReadTemp(size);
  if (bytes.size() != size) return false;
  records.resize(count);
  if (size != 0) std::memcpy(static_cast<void*>(records.data()), bytes.data(), size);
  return true;
}
