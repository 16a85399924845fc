#include "TrUtils/wire/MapKey.h"

namespace {

// Whole cycles first, with a copy of the key that the data can't alias: the compiler turns that into wide operations.
template <size_t kCycle>
void XorCycle(MapKey key, uint8_t* data, size_t size) {
  size_t i = 0;
  for (; i + kCycle <= size; i += kCycle) {
    for (size_t k = 0; k < kCycle; ++k) data[i + k] ^= key[k];
  }
  for (size_t k = 0; i + k < size; ++k) data[i + k] ^= key[k];
}

}  // namespace

void XorWithKey32(const MapKey& key, uint8_t* data, size_t size) { XorCycle<32>(key, data, size); }

void XorWithKey31(const MapKey& key, uint8_t* data, size_t size) { XorCycle<31>(key, data, size); }

void XorWithKeyByte(const MapKey& key, uint8_t* data, size_t size) {
  const uint8_t first = key[0];
  for (size_t i = 0; i < size; ++i) data[i] ^= first;
}

void ScrambleKeyMix(MapKey& key, uint32_t value) {
  for (size_t i = 0; i < key.size(); ++i) key[i] ^= static_cast<uint8_t>(value >> (i % 4 * 8));
}

void ScrambleKeyMixBytes(MapKey& key, const uint8_t* bytes, size_t count) {
  if (count == 0) return;
  for (size_t i = 0; i < key.size(); ++i) key[i] ^= bytes[i % count];
}
