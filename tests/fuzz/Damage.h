// Damages good files as a fuzzer's input says.
#pragma once

#include <algorithm>
#include <cstring>
#include <vector>

#include "TrUtils/files/jStream.h"

// Takes its changes from the input: how much is cut, how many words change, and for each its place and value.
class Damage {
public:
  using Bytes = std::vector<uint8_t>;

  Damage(const uint8_t* data, size_t size) : stream_({data, size}) {}

  Bytes Apply(const Bytes& good) {
    const size_t cut = Next<uint8_t>();
    Bytes bytes(good.begin(), good.end() - std::min(cut, good.size()));
    for (int changes = Next<uint8_t>() % 8; changes > 0 && bytes.size() > 4; --changes) {
      const size_t place = Next<uint16_t>() % (bytes.size() - 4);
      const auto value = Next<uint32_t>();
      std::memcpy(bytes.data() + place, &value, sizeof value);
    }
    return bytes;
  }

private:
  template <class T>
  T Next() {
    T value = 0;
    stream_.Read(&value, sizeof value);
    return value;
  }
  jMemStream stream_;
};
