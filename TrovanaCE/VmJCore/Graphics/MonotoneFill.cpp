// The quick way to fill small polygons without anti-aliasing: most areas of a map are such. A ring whose two sides only
// ever run down has one span in each row, so both sides are followed at once and nothing is sorted.
#include <algorithm>
#include <span>

#include "VmJCore/Graphics/jGraphics.h"

namespace {

constexpr size_t kMaxPoints = 20;

// A ring's vertices, without the closing one.
struct Polygon {
  std::span<const PathPoint> points;
  int count = static_cast<int>(points.size());

  int Next(int i, int step) const { return i + step == count ? 0 : i + step < 0 ? count - 1 : i + step; }
  int X(int i) const { return points[i].x >> 2; }
  int Y(int i) const { return points[i].y >> 2; }

  // Whether y never decreases on the way.
  bool RunsDown(int from, int to, int step) const {
    for (int i = from; i != to;) {
      const int next = Next(i, step);
      if (points[next].y < points[i].y) return false;
      i = next;
    }
    return true;
  }
};

// One side on its way down: the edge that leads to vertex `at`.
struct Side {
  const Polygon& polygon;
  int step;
  int from;
  int at = polygon.Next(from, step);

  void Advance() {
    from = at;
    at = polygon.Next(at, step);
  }
  int XAt(int y) {
    while (polygon.Y(at) < y) Advance();
    const int64_t x0 = polygon.X(from), y0 = polygon.Y(from);
    return static_cast<int>(x0 + (y - y0) * (polygon.X(at) - x0) / (polygon.Y(at) - y0));
  }
};

}  // namespace

// False when the shape is none of these.
bool jGraphics::FillMonotone(Shape shape, uint16_t pixel) {
  if (shape.size() < 2 || shape.size() > kMaxPoints) return false;
  if (shape.front().x != shape.back().x || shape.front().y != shape.back().y) return false;
  for (size_t i = 0; i < shape.size(); ++i) {
    if ((shape[i].step == PathStep::kMoveTo) != (i == 0)) return false;
  }
  const Polygon polygon{shape.first(shape.size() - 1)};
  const auto higher = [](const PathPoint& a, const PathPoint& b) { return a.y != b.y ? a.y < b.y : a.x < b.x; };
  const auto lower = [](const PathPoint& a, const PathPoint& b) { return a.y != b.y ? a.y > b.y : a.x < b.x; };
  const auto begin = polygon.points.begin(), end = polygon.points.end();
  const int top = static_cast<int>(std::min_element(begin, end, higher) - begin);
  const int bottom = static_cast<int>(std::min_element(begin, end, lower) - begin);
  if (polygon.count >= 4 && !(polygon.RunsDown(top, bottom, 1) && polygon.RunsDown(top, bottom, -1))) return false;

  const int lastRow = std::min(polygon.Y(bottom), clip_.bottom - 1);
  const int firstRow = std::max(polygon.Y(top) + 1, clip_.top);
  if (firstRow > lastRow) return true;

  const int64_t x = polygon.X(top), y = polygon.Y(top);
  const int before = polygon.Next(top, -1), after = polygon.Next(top, 1);
  const bool beforeIsLeft =
      (polygon.Y(before) - y) * (polygon.X(after) - x) > (polygon.Y(after) - y) * (polygon.X(before) - x);
  Side left{polygon, beforeIsLeft ? -1 : 1, top};
  Side right{polygon, beforeIsLeft ? 1 : -1, top};
  for (int row = firstRow; row <= lastRow; ++row) {
    const auto fill = [&](int a, int b) {
      const int from = std::max(std::min(a, b), clip_.left);
      const int to = std::min(std::max(a, b), clip_.right - 1);
      if (from <= to) PaintRun(row, from, to + 1, pixel, 64);
    };
    fill(left.XAt(row), right.XAt(row));
    // A level edge on the right side belongs to the row above it.
    while (right.at != bottom && polygon.Y(right.at) == row && polygon.Y(polygon.Next(right.at, right.step)) == row) {
      right.Advance();
      fill(polygon.X(right.from), polygon.X(right.at));
    }
  }
  return true;
}
