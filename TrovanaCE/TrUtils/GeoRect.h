// A box in degrees. Its longitudes run eastward from west to east and may pass the date line: west 170, east -170 is a
// box of 20 degrees. A new box is unset: it contains nothing, and the first point or box that extends it sets it.
#pragma once

#include <cfloat>

#include "TrUtils/MapTypes.h"

struct GeoRect {
  double north = DBL_MAX;
  double west = DBL_MAX;
  double south = -DBL_MAX;
  double east = -DBL_MAX;

  bool IsValid() const;
  bool Contains(GeoPoint point) const;
  bool Intersects(const GeoRect& other) const;
  void Reset() { *this = GeoRect(); }
  // Widens each side as plain numbers, without regard to the date line; an unset box becomes the point.
  void Extend(GeoPoint point);
  // These two widen the side that gives the narrower box.
  void ExtendByPoint(GeoPoint point);
  void ExtendByRect(const GeoRect& rect);

  bool operator==(const GeoRect&) const = default;
};
static_assert(sizeof(GeoRect) == 32);

GeoRect MapRectToGeoRect(const MapRect& rect);

// Brings an angle into 0..360, where 360 stays 360. An absurd value becomes 0.
double NormalizeDeg360(double degrees);
bool InLonRange(double lon, double west, double east);
