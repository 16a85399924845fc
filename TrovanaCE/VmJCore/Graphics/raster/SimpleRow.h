// A row of an anti-aliased shape in which each of the four sub-lines has one span. Nearly all rows of a wide line are such.
//
// Its coverage is worked out straight from the ends of the spans, and only near them. It is the same as CoverageRow's.
#pragma once

#include <algorithm>
#include <cstdint>

#include "VmJCore/Graphics/raster/Crossings.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"

class SimpleRow {
public:
  // Columns are quarters of a pixel, and must fit 16 bits with a block to spare.
  static constexpr int kMaxRight = INT16_MAX - 8 * kBlock;

  // Takes the row's spans, cut to the columns from left to right. False when it is no such row.
  bool Read(Crossings& crossings, int y, int left, int right) {
    for (int sub = 0; sub < 4; ++sub) {
      const std::span<const int32_t> xs = crossings.Line(4 * y + sub);
      if (xs.size() != 2) return false;
      from_[sub] = std::min(xs[0], xs[1]);
      to_[sub] = std::max(xs[0], xs[1]);
    }
    const auto [firstFrom, lastFrom] = Bounds(from_);
    const auto [firstTo, lastTo] = Bounds(to_);
    if (lastFrom >= right || firstTo < left) return false;
    begin_ = std::max(firstFrom, left) >> 2;
    solidBegin_ = (std::max(lastFrom, left) + 3) >> 2;
    solidEnd_ = std::min(firstTo, right) >> 2;
    end_ = (std::min(lastTo, right) >> 2) + 1;
    if (firstFrom < left || lastTo > right) {
      for (int& from : from_) from = std::max(from, left);
      for (int& to : to_) to = std::min(to, right);
    }
    // A span inside one pixel counts a quarter more, so that thin shapes don't vanish.
    for (int sub = 0; sub < 4 && solidEnd_ <= solidBegin_; ++sub) to_[sub] += from_[sub] >> 2 == to_[sub] >> 2;
    return true;
  }

  // The mixer is that of the pixel. The last block may reach past the row's end, where it changes nothing.
  void Paint(uint16_t* row, uint16_t pixel, const BlockMixer& mixer) const {
    if (solidEnd_ - solidBegin_ < kBlock) {
      for (int at = begin_; at < end_; at += kBlock) mixer.Mix(row + at, ShareBefore(to_, at) - ShareBefore(from_, at));
      return;
    }
    for (int at = begin_; at < solidBegin_; at += kBlock) mixer.Mix(row + at, 64 - ShareBefore(from_, at));
    for (int at = solidEnd_; at < end_; at += kBlock) mixer.Mix(row + at, ShareBefore(to_, at));
    FillSpan(row + solidBegin_, solidEnd_ - solidBegin_, pixel);
  }

private:
  using Quarters = int16_t __attribute__((vector_size(2 * kBlock)));

  static std::pair<int, int> Bounds(const int (&xs)[4]) {
    return {std::min(std::min(xs[0], xs[1]), std::min(xs[2], xs[3])),
            std::max(std::max(xs[0], xs[1]), std::max(xs[2], xs[3]))};
  }

  // How many 64ths of each pixel lie before these columns of the four sub-lines, for the block that begins at this pixel.
  static Lanes ShareBefore(const int (&xs)[4], int at) {
    const Quarters begins = Quarters{0, 4, 8, 12, 16, 20, 24, 28} + static_cast<int16_t>(4 * at), ends = begins + 4;
    const auto clamped = [&](int x) {
      const Quarters all = Quarters{} + static_cast<int16_t>(x), raised = all > begins ? all : begins;
      return reinterpret_cast<Lanes>((raised < ends ? raised : ends) - begins);
    };
    return (clamped(xs[0]) + clamped(xs[1]) + clamped(xs[2]) + clamped(xs[3])) << 2;
  }

  int from_[4];
  int to_[4];
  // These are pixels: where the spans reach at all, and what all four of them cover.
  int begin_, end_;
  int solidBegin_, solidEnd_;
};
