// Reads the pixels of a bitmap's row, whatever their format. Only the bitmap code uses it.
#pragma once

#include <bit>
#include <cstring>

#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Graphics/raster/Pixel565.h"

constexpr jBitmap::Channels kSurfaceChannels{kBlueMask, kGreenMask, kRedMask};
constexpr jBitmap::Channels kChannels555{0x001F, 0x03E0, 0x7C00};

// Returns the bits of one channel, moved to the top of a byte.
constexpr uint32_t TopBits(uint32_t word, uint32_t mask) { return (word & mask) << 16 >> (8 + std::bit_width(mask)); }

// Widens a channel to a byte. The low bits repeat the high ones, so that white stays white.
constexpr uint32_t ChannelByte(uint32_t word, uint32_t mask) {
  const uint32_t top = TopBits(word, mask);
  return top | top >> std::popcount(mask);
}

// Returns the bits of a colour that a pixel of this format can represent.
constexpr uint32_t ColorBits(const jBitmap::Channels& channels) {
  return TopBits(0xFFFF, channels.blue) << 16 | TopBits(0xFFFF, channels.green) << 8 | TopBits(0xFFFF, channels.red);
}

constexpr uint32_t WordToColor(uint32_t word, const jBitmap::Channels& channels) {
  return ChannelByte(word, channels.blue) << 16 | ChannelByte(word, channels.green) << 8 |
         ChannelByte(word, channels.red);
}

// Reads a palette index of 1, 2, 4 or 8 bits. The leftmost pixel lies in the top bits of a byte.
inline uint8_t IndexAt(const uint8_t* row, int x, int bits) {
  const size_t bit = static_cast<size_t>(x) * static_cast<size_t>(bits);
  return static_cast<uint8_t>(row[bit / 8] >> (8 - bits - static_cast<int>(bit % 8)) & ((1 << bits) - 1));
}

inline uint16_t WordAt(const uint8_t* row, int x) {
  uint16_t word;
  std::memcpy(&word, row + size_t{2} * static_cast<size_t>(x), sizeof(word));
  return word;
}

// Calls put(i, colour) for i = 0 to count - 1. Each call of column() returns the source column of the next pixel.
template <class Column, class Put>
void ReadColors(const jBitmap& bitmap, int y, int count, Column&& column, Put put) {
  const uint8_t* row = bitmap.GetRow(y);
  const auto read = [&](auto colorAt) {
    for (int i = 0; i < count; ++i) put(i, colorAt(column()));
  };
  const int bits = bitmap.GetBits();
  if (bits <= 8) {
    read([=, palette = bitmap.GetPalette()](int x) { return palette[IndexAt(row, x, bits)]; });
  } else if (bits == 16) {
    read([=, channels = bitmap.GetChannels()](int x) { return WordToColor(WordAt(row, x), channels); });
  } else {
    read([=, size = static_cast<size_t>(bits) / 8](int x) {
      const uint8_t* bytes = row + static_cast<size_t>(x) * size;
      return static_cast<uint32_t>(bytes[0] << 16 | bytes[1] << 8 | bytes[2]);
    });
  }
}

// Returns a column source that steps through the row one pixel at a time.
inline auto FromColumn(int x) {
  return [x]() mutable { return x++; };
}
