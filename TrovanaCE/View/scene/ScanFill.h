// Turns polygons and lines into runs of pixels, in integers and without anti-aliasing, for those who draw through masks
// of their own. Nothing outside the clip is ever visited. Coordinates lie within kScanLimit.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

constexpr int32_t kScanLimit = 1 << 28;

// The nearest pixel within the limit.
inline ScreenPoint ToScanPoint(PointD point) {
  const auto round = [](double v) {
    return static_cast<int32_t>(std::min(std::max(0.0, v + (kScanLimit + 0.5)), 2.0 * kScanLimit)) - kScanLimit;
  };
  return {round(point.x), round(point.y)};
}

// An edge that is walked downwards, row by row. Two polygons that share it get the same columns.
class ScanEdge {
public:
  ScanEdge() = default;
  // The lower end has to lie below the upper one.
  ScanEdge(ScreenPoint upper, ScreenPoint lower, int row)
      : step_((int64_t{lower.x - upper.x} << 32) / (lower.y - upper.y)),
        x_((int64_t{upper.x} << 32) + (int64_t{1} << 31) + step_ * (row - upper.y)) {}

  // The column in this row; then the edge moves on to the next.
  int32_t Next() {
    const auto column = static_cast<int32_t>(x_ >> 32);
    x_ += step_;
    return column;
  }

private:
  int64_t step_ = 0;  // 32 bits below the point
  int64_t x_ = 0;
};

// True when the ring runs down from its top on one side and up on the other, so that no row meets it twice.
bool IsYMonotone(std::span<const ScreenPoint> ring);

// Every visitor is called as visit(row, first column, end column), the end excluded.
class PolygonScanner {
public:
  // Rings follow one another in the points; without sizes all points are one. They may repeat their first point or not.
  template <class Visit>
  void Scan(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes, const MapRect& clip, Visit visit) {
    if (sizes.size() <= 1 && IsYMonotone(points)) return ScanMonotone(points, clip, visit);
    FindCrossings(points, sizes, clip);
    for (size_t i = 0; i + 1 < crossings_.size(); i += 2) {
      VisitRun(crossings_[i].y, crossings_[i].x, crossings_[i + 1].x, clip, visit);
    }
  }

  // Visits the rows below the top one, down to the last.
  template <class Visit>
  static void ScanMonotone(std::span<const ScreenPoint> ring, const MapRect& clip, Visit visit) {
    if (ring.empty()) return;
    const auto [top, bottom] = std::ranges::minmax_element(ring, {}, &ScreenPoint::y);
    const int end = std::min(bottom->y + 1, clip.bottom);
    const size_t last = ring.size() - 1;
    size_t at[2] = {static_cast<size_t>(top - ring.begin()), static_cast<size_t>(top - ring.begin())};
    ScanEdge edges[2];
    for (int y = std::max(top->y + 1, clip.top); y < end;) {
      for (const int side : {0, 1}) {
        size_t& i = at[side];
        if (ring[i].y >= y) continue;
        ScreenPoint upper;
        while (ring[i].y < y) {
          upper = ring[i];
          i = side == 0 ? (i == last ? 0 : i + 1) : (i == 0 ? last : i - 1);
        }
        edges[side] = ScanEdge(upper, ring[i], y);
      }
      for (const int stop = std::min({ring[at[0]].y + 1, ring[at[1]].y + 1, end}); y < stop; ++y) {
        const int32_t a = edges[0].Next(), b = edges[1].Next();
        VisitRun(y, std::min(a, b), std::max(a, b), clip, visit);
      }
    }
  }

private:
  template <class Visit>
  static void VisitRun(int y, int32_t first, int32_t last, const MapRect& clip, Visit& visit) {
    const int32_t from = std::max(first, clip.left), end = std::min(last + 1, clip.right);
    if (from < end) visit(y, from, end);
  }
  // By the even-odd rule: sorted by rows and columns, each pair is a run. An edge doesn't cross its lowest row.
  void FindCrossings(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes, const MapRect& clip);

  std::vector<ScreenPoint> crossings_;
};

// Calls visit(x, y) for each pixel of the line, both ends included.
template <class Visit>
void ScanLine(ScreenPoint a, ScreenPoint b, const MapRect& clip, Visit visit) {
  // A level line is walked as an edge with its axes swapped.
  const bool isLevel = std::abs(b.x - a.x) > std::abs(b.y - a.y);
  const auto turned = [isLevel](ScreenPoint p) { return isLevel ? ScreenPoint{p.y, p.x} : p; };
  a = turned(a);
  b = turned(b);
  if (a.y > b.y) std::swap(a, b);
  const ScreenPoint low = turned({clip.left, clip.top}), high = turned({clip.right, clip.bottom});
  const int first = std::max(a.y, low.y), end = std::min(b.y + 1, high.y);
  if (first >= end) return;
  ScanEdge edge(a, {b.x, std::max(b.y, a.y + 1)}, first);
  for (int y = first; y < end; ++y) {
    const int32_t x = edge.Next();
    if (x >= low.x && x < high.x) isLevel ? visit(y, x) : visit(x, y);
  }
}
