// Arrays of small records from the road data of a chart.
#pragma once

#include <cstring>
#include <vector>

#include "TrUtils/files/jStream.h"

// Returns false when the stream ends early. Memory is reserved only for the records that were really read.
template <class T>
bool ReadRecords(jStream& stream, uint32_t count, std::vector<T>& records) {
  const size_t size = size_t{count} * sizeof(T);
  const std::span<const uint8_t> bytes = stream.ReadTemp(size);
  if (bytes.size() != size) return false;
  records.resize(count);
  if (size != 0) std::memcpy(static_cast<void*>(records.data()), bytes.data(), size);
  return true;
}
