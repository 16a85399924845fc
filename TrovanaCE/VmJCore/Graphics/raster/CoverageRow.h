// How much of each pixel of a row a shape covers, in sixteenths: four sub-lines of four quarters.
//
// A span is added as the change of coverage around its two ends, whatever its length, and the row is read back in blocks
// of pixels. Between rows the buffer is all zero.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "VmJCore/Graphics/raster/PixelBlock.h"

class CoverageRow {
public:
  explicit CoverageRow(int width) : change_(width + 2 + kBlock) {}

  // Adds a span of one sub-line, given in quarter pixels. It must lie within the row.
  void Add(int from, int to) {
    const int first = from >> 2, last = to >> 2;
    // A span inside one pixel counts a quarter more, so that thin shapes don't vanish.
    const int thin = first == last;
    change_[first] += 4 - (from & 3) + thin;
    change_[first + 1] += (from & 3) - thin;
    change_[last] -= 4 - (to & 3);
    change_[last + 1] -= to & 3;
    begin_ = std::min(begin_, first);
    end_ = std::max(end_, last + 2);
  }

  // Calls varied(at, coverage) or even(at, coverage) for each block with any coverage, from left to right, and empties
  // the row. The last block may reach past the row's end, with no coverage there.
  template <class Varied, class Even>
  void Take(Varied varied, Even even) {
    uint16_t coverage = 0;
    for (int at = begin_; at < end_; at += kBlock) {
      if (IsZeroBlock(&change_[at])) {
        if (coverage > 0) even(at, coverage);
        continue;
      }
      constexpr Lanes kZero{};
      Lanes sum = LoadBlock(&change_[at]);
      StoreBlock(&change_[at], kZero);
      sum += __builtin_shufflevector(sum, kZero, 8, 0, 1, 2, 3, 4, 5, 6);
      sum += __builtin_shufflevector(sum, kZero, 8, 8, 0, 1, 2, 3, 4, 5);
      sum += __builtin_shufflevector(sum, kZero, 8, 8, 8, 8, 0, 1, 2, 3);
      sum += coverage;
      coverage = sum[kBlock - 1];
      varied(at, sum);
    }
    begin_ = INT32_MAX;
    end_ = 0;
  }

private:
  std::vector<uint16_t> change_;
  int begin_ = INT32_MAX;
  int end_ = 0;
};
