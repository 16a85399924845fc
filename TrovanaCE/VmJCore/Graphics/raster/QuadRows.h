// A four-cornered shape, row by row, for the wide lines of the map. A row spans the whole way that both sides take
// through it. The long sides are smooth: their outermost pixels are a run of their own that is shaded, not filled.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "geo/lines/WideSegments.h"

class QuadRows {
public:
  // Where a side passes through a row. Fractions have 16 bits.
  struct Side {
    int64_t x;      // This is the side's outermost position in the row.
    int64_t slope;  // This is the change of x towards the next row.
    int64_t run;    // This many pixels are shaded; it is 0 on a side that isn't smooth.

    bool IsSteep() const { return std::abs(slope) <= 0x10000; }
  };
  // A smooth side that is exactly level shades a row of its own, which ForEach leaves out.
  struct Level {
    int64_t y;
    int from;
    int end;
  };

  explicit QuadRows(const SegmentQuad& quad);

  // Calls row(y, left side, right side) for the rows top..end - 1, downwards. The pixels of a row are those from the
  // left x to the one before the right x.
  template <class Row>
  void ForEach(int top, int end, Row row) const {
    int64_t y = y_, left = x_, right = x_;
    for (int i = 0; i < steps_; ++i) {
      const Step& step = step_[i];
      const int64_t last = std::min<int64_t>(step.rows, end - y);
      for (int64_t at = std::max<int64_t>(0, top - y); at < last; ++at) {
        const int64_t l = left + step.leftSlope * at, r = right + step.rightSlope * at;
        row(static_cast<int>(y + at),
            Side{std::max(std::min(l, l + step.leftSlope), minX_), step.leftSlope,
                 RunOf(l, step.leftSlope, step.leftSmooth)},
            Side{std::min(std::max(r, r + step.rightSlope), maxX_), step.rightSlope,
                 RunOf(r, step.rightSlope, step.rightSmooth)});
      }
      const int64_t moves = std::max<int64_t>(step.rows, 1);
      left += step.leftSlope * moves;
      right += step.rightSlope * moves;
      y += step.rows;
    }
  }

  // These return null when the quad has no such horizontal side.
  const Level* LevelTop() const { return levelTop_.from < levelTop_.end ? &levelTop_ : nullptr; }
  const Level* LevelBottom() const { return levelBottom_.from < levelBottom_.end ? &levelBottom_ : nullptr; }

private:
  // A band of rows in which neither side has a corner. In a band without rows, one side moves along a horizontal edge.
  struct Step {
    int64_t rows;
    int64_t leftSlope;
    int64_t rightSlope;
    bool leftSmooth;
    bool rightSmooth;
  };

  static int64_t RunOf(int64_t x, int64_t slope, bool smooth) {
    return smooth ? std::max<int64_t>(std::abs(((x + slope) >> 16) - (x >> 16)), 1) : 0;
  }

  int64_t x_, minX_, maxX_;
  int y_;
  int steps_ = 0;
  Step step_[3];
  Level levelTop_{};
  Level levelBottom_{};
};
