#include "VmJCore/Route/roads/EdgeProjection.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Route/roads/RouteMapSource.h"
#include "geo/FastMath.h"

namespace {

PointD ToPointD(PlanePoint point) { return {static_cast<double>(point.x), static_cast<double>(point.y)}; }

struct Chord {
  PointD from;
  PointD step;
};

// Around a segment, and long enough to have a direction: points stand on a grid.
Chord ChordAround(std::span<const PlanePoint> line, size_t segment) {
  constexpr double kMinExtent = 10;
  size_t first = segment, last = segment + 1;
  for (;;) {
    const PointD from = ToPointD(line[first]), to = ToPointD(line[last]);
    const PointD step = {to.x - from.x, to.y - from.y};
    const bool isWhole = first == 0 && last + 1 == line.size();
    if (isWhole || std::max(std::abs(step.x), std::abs(step.y)) > kMinExtent) return {from, step};
    if (first > 0) --first;
    if (last + 1 < line.size()) ++last;
  }
}

int16_t HeightAt(std::span<const int16_t> heights, const EdgeProjection& at) {
  if (heights.size() < at.segment + 2) return 0;
  const double from = heights[at.segment], to = heights[at.segment + 1];
  return RoundCast<int16_t>(from + (to - from) * std::clamp(at.t, 0.0, 1.0));
}

}  // namespace

bool ProjectOnLine(PointD position, std::span<const PlanePoint> line, double limit, EdgeProjection& projection) {
  double best = limit * limit;
  bool found = false;
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const PointD from = ToPointD(line[i]), to = ToPointD(line[i + 1]);
    const PointD step = {to.x - from.x, to.y - from.y};
    const double length = LengthSquared(step);
    const double ahead = (position.x - from.x) * step.x + (position.y - from.y) * step.y;
    const double t = length > 0 ? ahead / length : 0;
    const PointD nearest = Lerp(from, to, std::clamp(t, 0.0, 1.0));
    const double distance = DistanceSquared(position, nearest);
    if (distance >= best) continue;
    best = distance;
    found = true;
    projection.point = nearest;
    // A bend belongs to the segment that begins there. Past an end of the line, t tells how far.
    const bool isBend = t >= 1 && i + 2 < line.size();
    projection.segment = static_cast<uint32_t>(isBend ? i + 1 : i);
    projection.t = isBend ? 0 : t;
  }
  if (!found) return false;
  projection.distance = std::sqrt(best);
  projection.segmentCount = static_cast<uint32_t>(line.size() - 1);
  return true;
}

bool ProjectOnEdge(PointD position, jRouteMapSource& source, uint32_t element, double limit,
                   EdgeProjection& projection) {
  SheetElement geometry;
  if (!source.ReadElement(element, geometry)) return false;
  projection = {};
  if (!ProjectOnLine(position, geometry.points, limit, projection)) return false;
  projection.height = HeightAt(geometry.heights, projection);
  const auto [from, step] = ChordAround(geometry.points, projection.segment);
  if (step == PointD{}) return true;
  projection.isOnRight = step.x * (position.y - from.y) - step.y * (position.x - from.x) > 0;
  projection.bearingDeg = FastAtan2(step.x, -step.y) * kDegPerRad;
  return true;
}

double LineLength(std::span<const PlanePoint> line) {
  return line.size() < 2 ? 0 : LineLengthTo(line, static_cast<uint32_t>(line.size() - 2), 1);
}

double LineLengthTo(std::span<const PlanePoint> line, uint32_t segment, double t) {
  double length = 0;
  for (size_t i = 0; i <= segment && i + 1 < line.size(); ++i) {
    const double part = std::sqrt(DistanceSquared(ToPointD(line[i]), ToPointD(line[i + 1])));
    length += i == segment ? part * t : part;
  }
  return length;
}
