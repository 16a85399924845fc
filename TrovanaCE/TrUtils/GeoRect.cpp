#include "TrUtils/GeoRect.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"

bool GeoRect::IsValid() const {
  return north < DBL_MAX && west < DBL_MAX && south < DBL_MAX && east < DBL_MAX && north >= south;
}

bool GeoRect::Contains(GeoPoint point) const {
  return IsValid() && south <= point.lat && point.lat <= north && InLonRange(point.lon, west, east);
}

bool GeoRect::Intersects(const GeoRect& other) const {
  if (other.south > north || other.north < south) return false;
  return InLonRange(other.west, west, east) || InLonRange(other.east, west, east) ||
         InLonRange(west, other.west, other.east) || InLonRange(east, other.west, other.east);
}

void GeoRect::Extend(GeoPoint point) {
  if (!IsValid()) {
    *this = {point.lat, point.lon, point.lat, point.lon};
    return;
  }
  north = std::max(north, point.lat);
  south = std::min(south, point.lat);
  west = std::min(west, point.lon);
  east = std::max(east, point.lon);
}

void GeoRect::ExtendByPoint(GeoPoint point) {
  if (!point.IsSet()) return;
  if (!IsValid()) {
    *this = {point.lat, point.lon, point.lat, point.lon};
    return;
  }
  north = std::max(north, point.lat);
  south = std::min(south, point.lat);
  if (InLonRange(point.lon, west, east)) return;
  (NormalizeDeg360(east - point.lon) < NormalizeDeg360(point.lon - west) ? west : east) = point.lon;
}

void GeoRect::ExtendByRect(const GeoRect& rect) {
  if (!rect.IsValid()) return;
  if (!IsValid()) {
    *this = rect;
    return;
  }
  north = std::max(north, rect.north);
  south = std::min(south, rect.south);
  if (west == rect.west && east == rect.east) return;

  const bool holdsWest = InLonRange(rect.west, west, east);
  const bool holdsEast = InLonRange(rect.east, west, east);
  const bool westHeld = InLonRange(west, rect.west, rect.east);
  const bool eastHeld = InLonRange(east, rect.west, rect.east);
  if (holdsWest && holdsEast && westHeld && eastHeld) {
    // The two ranges are either the same, written with 180 here and -180 there, or together they go all the way round.
    if (std::fmod(rect.west - west, 360) == 0) return;
    west = -180;
    east = 180;
  } else if (!holdsWest && !holdsEast && !westHeld && !eastHeld) {
    if (NormalizeDeg360(east - rect.west) < NormalizeDeg360(rect.east - west)) {
      west = rect.west;
    } else {
      east = rect.east;
    }
  } else {
    // Where the two only touch at the date line, just one of them holds an edge of the other.
    if (westHeld || (holdsEast && !holdsWest)) west = rect.west;
    if (eastHeld || (holdsWest && !holdsEast)) east = rect.east;
  }
}

GeoRect MapRectToGeoRect(const MapRect& rect) {
  const auto degrees = [](int32_t units) { return (units + 0.9) * kDegPerMapUnit; };
  return {degrees(rect.bottom), degrees(rect.left), degrees(rect.top), degrees(rect.right)};
}

double NormalizeDeg360(double degrees) {
  if (!(degrees >= -36000 && degrees <= 36000)) return 0;
  while (degrees < 0) degrees += 360;
  while (degrees > 360) degrees -= 360;
  return degrees;
}

bool InLonRange(double lon, double west, double east) {
  return NormalizeDeg360(lon - west) <= NormalizeDeg360(east - west);
}
