// The 32-byte key that map data is scrambled with. Scrambling twice restores the data.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

using MapKey = std::array<uint8_t, 32>;

void XorWithKey32(const MapKey& key, uint8_t* data, size_t size);
// Some tables were scrambled with a cycle of 31 bytes, and their readers have to follow.
void XorWithKey31(const MapKey& key, uint8_t* data, size_t size);
void XorWithKeyByte(const MapKey& key, uint8_t* data, size_t size);

// These derive the key of one block from the base key and the block's number, or from other bytes.
void ScrambleKeyMix(MapKey& key, uint32_t value);
void ScrambleKeyMixBytes(MapKey& key, const uint8_t* bytes, size_t count);
