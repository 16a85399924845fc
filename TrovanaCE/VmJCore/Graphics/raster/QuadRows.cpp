#include "VmJCore/Graphics/raster/QuadRows.h"

namespace {

constexpr int64_t kOne = 0x10000;

// A walk from corner to corner, down one side of the quad.
struct Descent {
  const SegmentQuad& quad;
  int at;
  int step;  // The step is 1 for the next corner or 3 for the previous one.

  int Next() const { return (at + step) % 4; }
  int64_t Width() const { return int64_t{quad[Next()].x} - quad[at].x; }
  int64_t Height() const { return int64_t{quad[Next()].y} - quad[at].y; }
  // The slope is rounded up because columns are rounded down: a side that ended a bit left of its corner would end a
  // whole pixel left of it, and leave a gap to the next segment.
  int64_t Slope() const {
    const int64_t way = Width() * kOne;
    return way / Height() + (way % Height() > 0);
  }
  // The long sides lead from corner 1 to 2 and from 3 to 0.
  bool IsSmooth() const { return (step == 1 ? at : Next()) % 2 == 1; }
};

}  // namespace

QuadRows::QuadRows(const SegmentQuad& quad) {
  int top = 0;
  minX_ = maxX_ = quad[0].x;
  for (int i = 1; i < 4; ++i) {
    if (quad[i].y < quad[top].y || (quad[i].y == quad[top].y && quad[i].x > quad[top].x)) top = i;
    minX_ = std::min<int64_t>(minX_, quad[i].x);
    maxX_ = std::max<int64_t>(maxX_, quad[i].x);
  }
  x_ = quad[top].x * kOne;
  y_ = quad[top].y;
  minX_ *= kOne;
  maxX_ *= kOne;

  // The cross product of the diagonals tells which way round the corners go.
  const auto distance = [](int32_t from, int32_t to) { return static_cast<double>(to) - from; };
  const bool clockwise = distance(quad[0].x, quad[2].x) * distance(quad[1].y, quad[3].y) >
                         distance(quad[0].y, quad[2].y) * distance(quad[1].x, quad[3].x);
  Descent left{quad, top, clockwise ? 3 : 1}, right{quad, top, clockwise ? 1 : 3};
  for (int edges = 4; edges > 0;) {
    if (steps_ == 3 || left.Height() < 0 || right.Height() < 0) {
      steps_ = 0;  // A side turns back up or there are no sides, so this quad can't be a line's segment.
      levelTop_ = levelBottom_ = {};
      return;
    }
    Step& step = step_[steps_++];
    if (left.Height() == 0 || right.Height() == 0) {
      const bool onLeft = left.Height() == 0;
      Descent& side = onLeft ? left : right;
      step = {0, onLeft ? side.Width() * kOne : 0, onLeft ? 0 : side.Width() * kOne, false, false};
      if (side.IsSmooth() && side.Width() != 0) {
        // The shaded rows lie as the shaded columns of an upright line do: the first outside, the last inside.
        const auto [from, end] = std::minmax(quad[side.at].x, quad[side.Next()].x);
        const bool above = quad[side.at].y == y_;
        (above ? levelTop_ : levelBottom_) = {int64_t{quad[side.at].y} - 1, from, end};
        if (!above && steps_ > 1) --step_[steps_ - 2].rows;
      }
      side.at = side.Next();
      --edges;
      continue;
    }
    const int64_t y = std::max(quad[left.at].y, quad[right.at].y);
    const int64_t leftEnd = quad[left.Next()].y, rightEnd = quad[right.Next()].y;
    const int64_t end = std::min(leftEnd, rightEnd);
    step = {end - y, left.Slope(), right.Slope(), left.IsSmooth(), right.IsSmooth()};
    if (leftEnd == end) left.at = left.Next(), --edges;
    if (rightEnd == end) right.at = right.Next(), --edges;
  }
}
