#include "View/lines/OffsetDash.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrPerspective.h"

namespace {

PointD operator+(PointD a, PointD b) { return {a.x + b.x, a.y + b.y}; }
PointD operator-(PointD a, PointD b) { return {a.x - b.x, a.y - b.y}; }
double Cross(PointD a, PointD b) { return a.x * b.y - a.y * b.x; }
double Dot(PointD a, PointD b) { return a.x * b.x + a.y * b.y; }

// To the right of the way, which has a length.
PointD SideOf(PointD way, double distance) {
  const double factor = distance / VectorLength(way);
  return {-way.y * factor, way.x * factor};
}

struct Segment {
  PointD from;
  PointD to;

  PointD Way() const { return to - from; }
};

// Where two sides of a line go on into each other.
void Join(const Segment& a, const Segment& b, double distance, std::vector<PointD>& moved) {
  const PointD wayA = a.Way(), wayB = b.Way();
  const double turn = Cross(wayA, wayB);
  const bool isSharp = Dot(wayA, wayB) < 0;
  const bool isOuter = distance < 0 ? turn > 0 : turn < 0;
  if ((isSharp && isOuter) || std::abs(turn) < 1e-9 * VectorLength(wayA) * VectorLength(wayB)) {
    moved.push_back(a.to);
    moved.push_back(b.from);
    return;
  }
  // On the inner side of a turn the crossing may lie beyond a short segment.
  const PointD between = b.from - a.from;
  const double alongA = Cross(between, wayB) / turn, alongB = Cross(between, wayA) / turn;
  moved.push_back(alongA < 0 ? a.from : Lerp(a.from, a.to, alongA));
  if (alongB > 1) moved.push_back(b.to);
}

// On the ground of a tilted view. False when a corner lies behind the eye.
template <size_t kCount>
bool Project(const TrPerspective& perspective, std::array<PointD, kCount>& corners) {
  return std::all_of(corners.begin(), corners.end(),
                     [&](PointD& corner) { return perspective.ProjectPoint(corner, corner); });
}

void FillRing(jGraphics& graphics, std::span<const PointD> ring) {
  graphics.BeginPath();
  for (const PointD& p : ring)
    graphics.PathAddPointF(p.x, p.y, &p == ring.data() ? PathStep::kMoveTo : PathStep::kLineTo);
  graphics.PathCloseToStart();
  graphics.FillPath(kCurrentColor);
}

void DrawDash(MapOutputDevice& device, const TrPerspective& perspective, PointD from, PointD to, double width) {
  if (!perspective.IsOn()) {
    device.DrawWideSegment(from.x, from.y, to.x, to.y);
    return;
  }
  const PointD side = SideOf(to - from, width);
  std::array<PointD, 4> corners = {to - side, from - side, from + side, to + side};
  if (Project(perspective, corners)) FillRing(device.Graphics(), corners);
}

void DrawSegment3D(jGraphics& graphics, const TrPerspective& perspective, PointD from, PointD to, double halfWidth,
                   int depth) {
  constexpr double kShortest = 0.05;
  constexpr int kMaxDepth = 4;
  const PointD way = to - from;
  if (!(VectorLength(way) >= kShortest)) return;

  const PointD side = SideOf(way, halfWidth), ahead = {side.y, -side.x};
  std::array<PointD, 6> corners = {from - side, from - ahead, from + side, to + side, to + ahead, to - side};
  if (Project(perspective, corners)) {
    const auto& [startLeft, start, startRight, endRight, end, endLeft] = corners;
    const std::array<PointD, 8> ring = {Midpoint(startLeft, start), Midpoint(startRight, start), startRight, endRight,
                                        Midpoint(endRight, end),    Midpoint(endLeft, end),      endLeft,    startLeft};
    FillRing(graphics, ring);
  } else if (depth < kMaxDepth) {
    // Part of it may still lie before the eye.
    const PointD middle = Midpoint(from, to);
    DrawSegment3D(graphics, perspective, from, middle, halfWidth, depth + 1);
    DrawSegment3D(graphics, perspective, middle, to, halfWidth, depth + 1);
  }
}

}  // namespace

void OffsetPolyline(std::span<const PointD> line, double distance, std::vector<PointD>& moved) {
  moved.clear();
  Segment last;
  for (size_t i = 1; i < line.size(); ++i) {
    if (line[i] == line[i - 1]) continue;
    const PointD side = SideOf(line[i] - line[i - 1], distance);
    const Segment next = {line[i - 1] + side, line[i] + side};
    if (moved.empty()) {
      moved.push_back(next.from);
    } else {
      Join(last, next, distance, moved);
    }
    last = next;
  }
  if (!moved.empty()) moved.push_back(last.to);
}

void DrawDashedPolyline(MapOutputDevice& device, const TrPerspective& perspective, std::span<const PointD> line,
                        std::span<const double> pattern, double width) {
  constexpr double kShortestSegment = 0.3;
  constexpr double kLongestSegment = 1e6;
  constexpr double kShortestRest = 1;  // an element that would end so close behind a corner ends at the corner
  // Nobody sees a finer pattern, and drawing it would take long.
  const bool isSolid = std::accumulate(pattern.begin(), pattern.end(), 0.0) < 1;

  device.Graphics().SetLineWidthF(width);
  size_t element = 0;
  bool isDash = true;
  double left = isSolid ? HUGE_VAL : std::max(pattern[0], 0.0);
  for (size_t i = 1; i < line.size(); ++i) {
    const PointD from = line[i - 1], to = line[i];
    const double length = VectorLength(to - from);
    if (length < kShortestSegment) continue;
    if (!(length <= kLongestSegment)) return;
    for (double at = 0; at < length;) {
      const double end = at + left;
      if (isDash && end > at) {
        const PointD dashEnd = end < length ? Lerp(from, to, end / length) : to;
        DrawDash(device, perspective, Lerp(from, to, at / length), dashEnd, width);
      }
      if (end > length + kShortestRest) {
        left = end - length;
        break;
      }
      at = end;
      isDash = !isDash;
      element = (element + 1) % pattern.size();
      left = std::max(pattern[element], 0.0);
    }
  }
}

void DrawThickSegment3D(jGraphics& graphics, const TrPerspective& perspective, PointD from, PointD to,
                        double halfWidth) {
  DrawSegment3D(graphics, perspective, from, to, halfWidth, 0);
}
