// Eight pixels at once, and runs of pixels made of such blocks. Vector types of the compiler: they become the vector
// instructions of the machine at hand, or plain ones where it has none.
#pragma once

#include <cstdint>
#include <cstring>

#include "VmJCore/Graphics/raster/Pixel565.h"

constexpr int kBlock = 8;
using Lanes = uint16_t __attribute__((vector_size(2 * kBlock)));

inline Lanes LoadBlock(const void* from) {
  Lanes lanes;
  std::memcpy(&lanes, from, sizeof(lanes));
  return lanes;
}
inline void StoreBlock(void* to, const Lanes& lanes) { std::memcpy(to, &lanes, sizeof(lanes)); }

// Eight bytes, each in a lane of its own.
inline Lanes LoadByteBlock(const uint8_t* from) {
  using Halves = uint64_t __attribute__((vector_size(2 * kBlock)));
  using Bytes = uint8_t __attribute__((vector_size(2 * kBlock)));
  uint64_t bytes;
  std::memcpy(&bytes, from, sizeof(bytes));
  return reinterpret_cast<Lanes>(__builtin_shufflevector(reinterpret_cast<Bytes>(Halves{bytes, 0}), Bytes{}, 0, 16, 1,
                                                         17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23));
}

// The lanes in front of a count, and 0 in the others.
inline Lanes FirstLanes(const Lanes& lanes, int count) {
  return lanes & reinterpret_cast<Lanes>(Lanes{0, 1, 2, 3, 4, 5, 6, 7} < static_cast<uint16_t>(count));
}

inline bool IsZeroBlock(const uint16_t* from) {
  uint64_t first, second;
  std::memcpy(&first, from, sizeof(first));
  std::memcpy(&second, from + kBlock / 2, sizeof(second));
  return (first | second) == 0;
}

// A colour to mix into blocks, its channels laid out once.
class BlockMixer {
public:
  explicit BlockMixer(uint16_t pixel)
      : red_(Lanes{} + static_cast<uint16_t>(pixel >> 11)),
        green_(Lanes{} + static_cast<uint16_t>(pixel >> 5 & 63)),
        blue_(Lanes{} + static_cast<uint16_t>(pixel & 31)) {}

  // Each pixel with a share of its own, in parts of 1 << bits: 6 bits are MixPixel, 8 bits BlendPixel.
  template <int bits = 6>
  void Mix(uint16_t* pixels, const Lanes& shares) const {
    const Lanes old = LoadBlock(pixels), rest = static_cast<uint16_t>(1 << bits) - shares;
    const Lanes red = ((old >> 11) * rest + red_ * shares) >> bits;
    const Lanes green = ((old >> 5 & 63) * rest + green_ * shares) >> bits;
    const Lanes blue = ((old & 31) * rest + blue_ * shares) >> bits;
    StoreBlock(pixels, red << 11 | green << 5 | blue);
  }

private:
  const Lanes red_;
  const Lanes green_;
  const Lanes blue_;
};

// MixPixel and BlendPixel for a run of pixels.
inline void MixSpan(uint16_t* pixels, int count, uint16_t pixel, uint32_t share) {
  const BlockMixer mixer(pixel);
  const Lanes shares = Lanes{} + static_cast<uint16_t>(share);
  int i = 0;
  for (; i + kBlock <= count; i += kBlock) mixer.Mix(pixels + i, shares);
  for (; i < count; ++i) pixels[i] = MixPixel(pixels[i], pixel, share);
}
inline void BlendSpan(uint16_t* pixels, int count, uint16_t pixel, uint32_t opacity) {
  const BlockMixer mixer(pixel);
  const Lanes shares = Lanes{} + static_cast<uint16_t>(opacity);
  int i = 0;
  for (; i + kBlock <= count; i += kBlock) mixer.Mix<8>(pixels + i, shares);
  for (; i < count; ++i) pixels[i] = BlendPixel(pixel, pixels[i], opacity);
}

// The same for a block of pixels, each with a share of its own in parts of 1 << bits.
template <int bits = 8>
void BlendBlock(uint16_t* surface, const Lanes& pixels, const Lanes& shares) {
  const Lanes old = LoadBlock(surface), rest = static_cast<uint16_t>(1 << bits) - shares;
  const Lanes red = ((pixels >> 11) * shares + (old >> 11) * rest) >> bits;
  const Lanes green = ((pixels >> 5 & 63) * shares + (old >> 5 & 63) * rest) >> bits;
  const Lanes blue = ((pixels & 31) * shares + (old & 31) * rest) >> bits;
  StoreBlock(surface, red << 11 | green << 5 | blue);
}

// The same for a run. Most blocks of an icon are clear or solid, and need no arithmetic.
inline void BlendPixels(uint16_t* surface, const uint16_t* pixels, const uint16_t* shares, int count) {
  constexpr uint64_t kSolid = 0x0100'0100'0100'0100;
  int i = 0;
  for (; i + kBlock <= count; i += kBlock) {
    uint64_t halves[2];
    std::memcpy(halves, shares + i, sizeof halves);
    if ((halves[0] & halves[1]) == kSolid) {
      StoreBlock(surface + i, LoadBlock(pixels + i));
    } else if ((halves[0] | halves[1]) != 0) {
      BlendBlock(surface + i, LoadBlock(pixels + i), LoadBlock(shares + i));
    }
  }
  for (; i < count; ++i) {
    if (shares[i] != 0) surface[i] = BlendPixel(pixels[i], surface[i], shares[i]);
  }
}

inline void FillSpan(uint16_t* pixels, int count, uint16_t pixel) {
  if (count < kBlock) {
    for (int i = 0; i < count; ++i) pixels[i] = pixel;
    return;
  }
  const Lanes block = Lanes{} + pixel;
  for (int i = 0; i < count - kBlock; i += kBlock) StoreBlock(pixels + i, block);
  StoreBlock(pixels + count - kBlock, block);  // overlaps the one before
}
