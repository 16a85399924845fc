// One bit for each pixel of a picture, which tells that something has taken it. Whoever draws only what it could take
// draws no pixel twice, and what came first stays in front. Runs have to lie inside the picture.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

#include "VmJCore/Graphics/raster/jBitMask.h"

class CoverageMask {
public:
  // So many pixels fit a word wherever in a byte they begin. Longer stretches are visited in pieces.
  static constexpr int kLongestStretch = 56;

  // Frees all pixels of a picture of this size.
  void Reset(int width, int height) {
    bits_.Resize(width + kWordBits, height);  // a whole word can be loaded at every pixel
    if (!bits_.IsCleared()) bits_.Clear();
  }
  bool IsEmpty() const { return bits_.IsCleared(); }

  // Takes the run, and calls visit(first, end) for each stretch of it that was still free.
  template <class Visit>
  void Take(int y, int first, int end, Visit visit) {
    bits_.MarkUsed();
    for (; first < end; first += kLongestStretch) {
      uint8_t* const place = bits_.Row(y) + (first >> 3);
      const uint64_t word = Load(place), run = Run(first, end);
      const uint64_t taken = word | run;
      std::memcpy(place, &taken, sizeof taken);
      VisitOnes(run & ~word, first & ~7, visit);
    }
  }
  // Calls visit(first, end) for each stretch of the run that is taken.
  template <class Visit>
  void ForEachTaken(int y, int first, int end, Visit visit) {
    for (; first < end; first += kLongestStretch)
      VisitOnes(Load(bits_.Row(y) + (first >> 3)) & Run(first, end), first & ~7, visit);
  }

private:
  static constexpr int kWordBits = 64;

  static uint64_t Load(const uint8_t* place) {
    uint64_t word;
    std::memcpy(&word, place, sizeof word);
    return word;
  }
  static uint64_t Run(int first, int end) {
    return ((uint64_t{1} << std::min(end - first, kLongestStretch)) - 1) << (first & 7);
  }
  template <class Visit>
  static void VisitOnes(uint64_t word, int x, Visit& visit) {
    while (word != 0) {
      // The carry of the lowest one runs through its stretch and stops behind it.
      const uint64_t carried = word + (word & -word);
      visit(x + std::countr_zero(word), x + std::countr_zero(carried));
      word &= carried;
    }
  }

  jBitMask bits_;
};
