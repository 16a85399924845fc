#include "geo/lines/Polylines.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"

double VectorLength(PointD v) { return std::sqrt(LengthSquared(v)); }

double PolylineLength(std::span<const PointD> line) {
  double length = 0;
  for (size_t i = 1; i < line.size(); ++i) length += std::sqrt(DistanceSquared(line[i - 1], line[i]));
  return length;
}

bool PointAlongPolyline(std::span<const PointD> line, double length, double minLength, PlaceOnLine& place,
                        double fraction) {
  if (line.empty()) return false;
  place = {line[0], {0, 0}};
  if (line.size() == 1 || length < minLength) return true;
  double rest = (fraction + 0.5) * length;
  for (size_t i = 1; i < line.size(); ++i) {
    const PointD from = line[i - 1], to = line[i];
    const PointD segment = {to.x - from.x, to.y - from.y};
    const double segmentLength = VectorLength(segment);
    if (segmentLength >= rest) {
      place = {segmentLength > 0 ? Lerp(from, to, rest / segmentLength) : from, segment};
      return true;
    }
    rest -= segmentLength;
  }
  return false;
}

int ClipRegionCode(const MapRect& box, PointD point) {
  if (point.y < box.top) return 4;
  if (point.y > box.bottom) return 8;
  return point.x < box.left ? 1 : point.x > box.right ? 2 : 0;
}

namespace {

// In sixteenths, so that short segments count.
int64_t Length16(ScreenPoint a, ScreenPoint b) {
  const double dx = double(a.x) - b.x, dy = double(a.y) - b.y;
  return static_cast<int64_t>(std::sqrt((dx * dx + dy * dy) * 256.0));
}

ScreenPoint PointAt16(ScreenPoint from, ScreenPoint to, int64_t distance, int64_t length) {
  if (length == 0) return from;
  const double t = static_cast<double>(distance) / static_cast<double>(length);
  return {SaturateCast<int32_t>(from.x + (double(to.x) - from.x) * t),
          SaturateCast<int32_t>(from.y + (double(to.y) - from.y) * t)};
}

}  // namespace

LineMiddle PolylineMidpoint(std::span<const ScreenPoint> line) {
  if (line.size() < 2) return {};
  // Two walks from both ends, the shorter one always a segment ahead, until they meet.
  size_t head = 0, tail = line.size() - 1;
  int64_t fromStart = 0, fromEnd = 0, startStep = 0, endStep = 0;
  while (head < tail) {
    if (fromStart <= fromEnd) {
      startStep = Length16(line[head], line[head + 1]);
      fromStart += startStep;
      ++head;
    } else {
      endStep = Length16(line[tail - 1], line[tail]);
      fromEnd += endStep;
      --tail;
    }
  }
  const bool onEndWalk = fromStart <= fromEnd && tail + 1 < line.size();
  const size_t first = onEndWalk ? tail : head - 1;
  const int64_t length = onEndWalk ? endStep : startStep;
  const int64_t distance = onEndWalk ? (fromEnd - fromStart) / 2 : length - (fromStart - fromEnd) / 2;
  return {static_cast<int>(first), PointAt16(line[first], line[first + 1], distance, length),
          SaturateCast<int32_t>(static_cast<double>(length >> 4)),
          SaturateCast<int32_t>(static_cast<double>((fromStart + fromEnd) >> 4))};
}

bool RectIntersect(const MapRect& a, const MapRect& b, MapRect& common) {
  common = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
  return common.left < common.right && common.top < common.bottom;
}
