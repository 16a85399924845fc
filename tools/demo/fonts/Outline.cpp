#include "fonts/Outline.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double kParts = 256;  // The clipping library works in integers, so a grid unit is split into this many parts.
constexpr double kCurveTolerance = 0.4;  // A polygon may stray this many grid units from its curve.
constexpr double kDiscTolerance = 0.1;   // Discs need a finer tolerance, because symbols are drawn large.
constexpr double kPointTolerance = 0.2;  // A point that changes the outline by less than this is dropped.

ClipperLib::IntPoint Scaled(Outline::Point p) { return {std::llround(p.x * kParts), std::llround(p.y * kParts)}; }

ClipperLib::Path Scaled(const std::vector<Outline::Point>& points) {
  ClipperLib::Path path;
  for (const Outline::Point p : points) path.push_back(Scaled(p));
  return path;
}

ClipperLib::Paths Combine(ClipperLib::ClipType how, const ClipperLib::Paths& a, const ClipperLib::Paths& b) {
  ClipperLib::Clipper clipper;
  clipper.AddPaths(a, ClipperLib::ptSubject, true);
  clipper.AddPaths(b, ClipperLib::ptClip, true);
  ClipperLib::Paths result;
  clipper.Execute(how, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
  return result;
}

ClipperLib::Paths Grow(const ClipperLib::Paths& paths, ClipperLib::EndType ends, double by) {
  ClipperLib::ClipperOffset offset(2, kCurveTolerance * kParts);
  offset.AddPaths(paths, ClipperLib::jtRound, ends);
  ClipperLib::Paths result;
  offset.Execute(result, by * kParts);
  return result;
}

}  // namespace

Outline Outline::FromLetter(const std::vector<std::vector<Point>>& rings) {
  Outline result;
  for (const std::vector<Point>& ring : rings) result.rings_.push_back(Scaled(ring));
  result.rings_ = Combine(ClipperLib::ctUnion, result.rings_, {});
  return result;
}

Outline& Outline::Ring(const std::vector<Point>& points) {
  ClipperLib::Path path = Scaled(points);
  if (!ClipperLib::Orientation(path)) ClipperLib::ReversePath(path);
  rings_ = Combine(ClipperLib::ctUnion, rings_, {path});
  return *this;
}

Outline& Outline::Rect(double left, double top, double right, double bottom) {
  return Ring({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
}

Outline& Outline::Disc(double x, double y, double radius) {
  const int count = static_cast<int>(std::ceil(std::numbers::pi / std::acos(1 - kDiscTolerance / radius)));
  std::vector<Point> points;
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * std::numbers::pi * i / count;
    points.push_back({x + radius * std::cos(angle), y + radius * std::sin(angle)});
  }
  return Ring(points);
}

Outline& Outline::Line(const std::vector<Point>& points, double width) {
  rings_ = Combine(ClipperLib::ctUnion, rings_, Grow({Scaled(points)}, ClipperLib::etOpenRound, width / 2));
  return *this;
}

Outline& Outline::Add(const Outline& other) {
  rings_ = Combine(ClipperLib::ctUnion, rings_, other.rings_);
  return *this;
}

Outline& Outline::Cut(const Outline& other) {
  rings_ = Combine(ClipperLib::ctDifference, rings_, other.rings_);
  return *this;
}

Outline& Outline::Move(double dx, double dy) {
  const ClipperLib::IntPoint by = Scaled(Point{dx, dy});
  for (ClipperLib::Path& ring : rings_) {
    for (ClipperLib::IntPoint& p : ring) p.X += by.X, p.Y += by.Y;
  }
  return *this;
}

Outline& Outline::Widen(double factor) {
  for (ClipperLib::Path& ring : rings_) {
    for (ClipperLib::IntPoint& p : ring) p.X = std::llround(static_cast<double>(p.X) * factor);
  }
  return *this;
}

Outline Outline::Thickened(double by) const {
  Outline result;
  result.rings_ = Grow(rings_, ClipperLib::etClosedPolygon, by);
  return result;
}

std::vector<std::vector<Outline::GridPoint>> Outline::GridRings() const {
  ClipperLib::Paths cleaned;
  ClipperLib::CleanPolygons(rings_, cleaned, kPointTolerance * kParts);
  std::vector<std::vector<GridPoint>> result;
  for (const ClipperLib::Path& ring : cleaned) {
    std::vector<GridPoint> points;
    for (const ClipperLib::IntPoint& p : ring) {
      const GridPoint point{static_cast<int>(std::floor(p.X / kParts + 0.5)),
                            static_cast<int>(std::floor(p.Y / kParts + 0.5))};
      if (points.empty() || points.back() != point) points.push_back(point);
    }
    while (points.size() > 1 && points.front() == points.back()) points.pop_back();
    if (points.size() > 2) result.push_back(std::move(points));
  }
  return result;
}
