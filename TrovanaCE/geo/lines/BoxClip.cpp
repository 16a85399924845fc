#include "geo/lines/BoxClip.h"

#include <algorithm>
#include <cassert>

#include "TrUtils/NumCast.h"

namespace {

// Narrows the part of a segment between two fractions of its length to one axis of the box.
bool ClipAxis(double start, double length, double low, double high, double& from, double& to) {
  if (length == 0) return low <= start && start <= high;
  const double a = (low - start) / length, b = (high - start) / length;
  from = std::max(from, std::min(a, b));
  to = std::min(to, std::max(a, b));
  return from < to;
}

// Wide enough for any 32-bit points: the distance from the plane's line takes 66 bits, times a side 99.
using Wide = __int128;

Wide Side(const HalfPlane& plane, ScreenPoint p) {
  return Wide{int64_t{p.x} - plane.point.x} * plane.direction.y -
         Wide{int64_t{p.y} - plane.point.y} * plane.direction.x;
}

}  // namespace

bool SegmentEmitter::AddPointValued(PointD point, int16_t value, VisibleSegment& visible) {
  const PointD start = previous_;
  const int16_t startValue = previousValue_;
  const bool isSegment = started_;
  previous_ = point;
  previousValue_ = value;
  started_ = true;
  if (!isSegment || box_.IsEmpty()) return false;

  const PointD length = {point.x - start.x, point.y - start.y};
  double from = 0, to = 1;
  if (!ClipAxis(start.x, length.x, box_.left, box_.right, from, to) ||
      !ClipAxis(start.y, length.y, box_.top, box_.bottom, from, to)) {
    return false;
  }
  const auto at = [&](double t) {
    // Rounding must not carry a crossing over the edge.
    return PointD{std::clamp<double>(start.x + length.x * t, box_.left, box_.right),
                  std::clamp<double>(start.y + length.y * t, box_.top, box_.bottom)};
  };
  const auto valueAt = [&](double t) { return SaturateCast<int16_t>(startValue + (value - startValue) * t); };
  visible = {from > 0 ? at(from) : start, to < 1 ? at(to) : point, valueAt(from), valueAt(to)};
  return true;
}

void ClipPolygonHalfPlane(std::span<const ScreenPoint> polygon, const HalfPlane& plane,
                          std::vector<ScreenPoint>& clipped) {
  assert(polygon.empty() || polygon.data() != clipped.data());
  clipped.clear();
  if (polygon.empty()) return;
  ScreenPoint from = polygon.back();
  Wide fromSide = Side(plane, from);
  for (const ScreenPoint to : polygon) {
    if (to == from) continue;
    const Wide toSide = Side(plane, to);
    if ((fromSide < 0 && toSide > 0) || (fromSide > 0 && toSide < 0)) {
      const auto cross = [&](int32_t a, int32_t b) {
        return static_cast<int32_t>(a - (int64_t{b} - a) * fromSide / (toSide - fromSide));
      };
      clipped.push_back({cross(from.x, to.x), cross(from.y, to.y)});
    }
    if (toSide >= 0) clipped.push_back(to);
    from = to;
    fromSide = toSide;
  }
}

bool ClipPolygonToRect(std::vector<ScreenPoint>& polygon, const MapRect& rect, std::vector<ScreenPoint>& spare) {
  const ScreenPoint topLeft = {rect.left, rect.top}, bottomRight = {rect.right, rect.bottom};
  const HalfPlane planes[] = {
      {topLeft, {0, 1}},
      {topLeft, {-1, 0}},
      {bottomRight, {0, -1}},
      {bottomRight, {1, 0}},
  };
  for (const HalfPlane& plane : planes) {
    ClipPolygonHalfPlane(polygon, plane, spare);
    polygon.swap(spare);
  }
  return polygon.size() >= 3;
}
