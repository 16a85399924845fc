#include "TrUtils/Geo.h"

#include <cmath>

#include "TrUtils/NumCast.h"

namespace {

double Square(double v) { return v * v; }

// Longitudes wrap, so the difference is the shorter way round.
double MapDelta(int32_t from, int32_t to) {
  return static_cast<int32_t>(static_cast<uint32_t>(to) - static_cast<uint32_t>(from));
}

bool Between(int32_t v, int32_t a, int32_t b) { return a < b ? a <= v && v <= b : b <= v && v <= a; }

MapPoint Swapped(MapPoint p) { return {p.y, p.x}; }

// Returns the point's quadrant, numbered in order round the centre. Each half axis belongs to exactly one.
int Quadrant(MapPoint centre, MapPoint p) {
  if (p.x < centre.x) return p.y > centre.y ? 1 : 0;
  if (p.x > centre.x) return p.y < centre.y ? 3 : 2;
  return p.y < centre.y ? 0 : 2;
}

// The sign of the result tells on which side of the line from a to b the point lies; 0 is on the line. The differences
// need 33 bits.
int SideOfLine(MapPoint point, MapPoint a, MapPoint b) {
  const auto cross = static_cast<__int128>(int64_t{point.x} - a.x) * (int64_t{b.y} - a.y) -
                     static_cast<__int128>(int64_t{point.y} - a.y) * (int64_t{b.x} - a.x);
  return cross > 0 ? 1 : cross < 0 ? -1 : 0;
}

bool CrossesSide(const MapRect& r, MapPoint a, MapPoint b) {
  MapPoint at;
  return SegmentXAtY(a, b, r.top, r.left, r.right, at) || SegmentXAtY(a, b, r.bottom, r.left, r.right, at) ||
         SegmentYAtX(a, b, r.left, r.top, r.bottom, at) || SegmentYAtX(a, b, r.right, r.top, r.bottom, at);
}

}  // namespace

double GeoDistanceM(GeoPoint a, GeoPoint b) { return std::sqrt(GeoDistanceSqM(a, b, std::cos(b.lat * kRadPerDeg))); }

double GeoDistanceSqM(GeoPoint a, GeoPoint b, double cosLat) {
  return Square((b.lat - a.lat) * kMetersPerDeg) + Square((b.lon - a.lon) * cosLat * kMetersPerDeg);
}

double MapDistanceSqM(MapPoint a, MapPoint b, double cosLat) {
  return Square(MapDelta(a.y, b.y) * kMetersPerMapUnit) + Square(MapDelta(a.x, b.x) * cosLat * kMetersPerMapUnit);
}

GeoPoint OffsetPoint(GeoPoint origin, double distanceM, double bearingDeg) {
  constexpr double kDegPerMeter = 9e-6;
  const double bearing = bearingDeg * kRadPerDeg;
  return {origin.lat + std::cos(bearing) * distanceM * kDegPerMeter,
          origin.lon + std::sin(bearing) * distanceM / std::cos(origin.lat * kRadPerDeg) * kDegPerMeter};
}

MapRect MapBoxAround(MapPoint centre, double radiusM) {
  return MapBoxAround(centre, radiusM, std::cos(centre.y * kRadPerMapUnit));
}

MapRect MapBoxAround(MapPoint centre, double radiusM, double cosLat) {
  const double halfHeight = std::trunc(radiusM * kMapUnitsPerMeter);
  const double halfWidth = std::trunc(radiusM * kMapUnitsPerMeter / cosLat);
  return {SaturateCast<int32_t>(centre.x - halfWidth), SaturateCast<int32_t>(centre.y - halfHeight),
          SaturateCast<int32_t>(centre.x + halfWidth), SaturateCast<int32_t>(centre.y + halfHeight)};
}

bool SegmentXAtY(MapPoint a, MapPoint b, int32_t y, int32_t xmin, int32_t xmax, MapPoint& out) {
  if (a.y == b.y || !Between(y, a.y, b.y)) return false;
  const double slope = (static_cast<double>(b.x) - a.x) * (static_cast<double>(y) - a.y);
  out = {SaturateCast<int32_t>(a.x + slope / (static_cast<double>(b.y) - a.y)), y};
  return xmin <= out.x && out.x <= xmax;
}

bool SegmentYAtX(MapPoint a, MapPoint b, int32_t x, int32_t ymin, int32_t ymax, MapPoint& out) {
  MapPoint swapped;
  const bool crosses = SegmentXAtY(Swapped(a), Swapped(b), x, ymin, ymax, swapped);
  out = Swapped(swapped);
  return crosses;
}

int PointInPolygon(MapPoint point, std::span<const MapPoint> ring) {
  if (ring.empty()) return 0;
  MapPoint from = ring.back();
  if (from == point) return 1;
  int quadrant = Quadrant(point, from);
  int steps = 0;  // quadrants passed on the way round the point
  for (const MapPoint to : ring) {
    if (to == point) return 1;
    const int next = Quadrant(point, to);
    int step = next - quadrant;
    if (step == 2 || step == -2) {
      step = 2 * SideOfLine(point, from, to);
      if (step == 0) return 2;
    } else if (step == 3 || step == -3) {
      step = step > 0 ? -1 : 1;
    }
    steps += step;
    from = to;
    quadrant = next;
  }
  return 2 * steps;
}

bool RectTouchesPolygon(const MapRect& rect, std::span<const MapPoint> points) {
  for (size_t i = 0; i < points.size(); ++i) {
    const MapPoint p = points[i];
    if (rect.left < p.x && p.x < rect.right && rect.top < p.y && p.y < rect.bottom) return true;
    if (i > 0 && CrossesSide(rect, points[i - 1], p)) return true;
  }
  return PointInPolygon({rect.left, rect.top}, points) != 0;
}
