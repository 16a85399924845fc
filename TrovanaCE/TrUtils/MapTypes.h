// The points and boxes that everything about the map speaks in. Four kinds of coordinates exist, and they have types
// of their own so that they can't be mixed up:
//   GeoPoint    degrees
//   MapPoint    map units: 360 / 2^32 degree, x = longitude, y = latitude, growing north; longitudes wrap
//   PlanePoint  units of one chart sheet: x right, y down, the origin at the sheet's centre
//   ScreenPoint pixels: x right, y down
#pragma once

#include <algorithm>
#include <cfloat>
#include <cstdint>

struct GeoPoint {
  double lat = DBL_MAX;
  double lon = DBL_MAX;

  bool IsSet() const { return lat < DBL_MAX && lon < DBL_MAX; }
  bool operator==(const GeoPoint&) const = default;
};

struct MapPoint {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const MapPoint&) const = default;
};

struct PlanePoint {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const PlanePoint&) const = default;
};

struct ScreenPoint {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const ScreenPoint&) const = default;
};

// A box of map units or of pixels, stored in this order. On the map top is the southern side, since y grows north.
struct MapRect {
  int32_t left = 0;
  int32_t top = 0;
  int32_t right = 0;
  int32_t bottom = 0;

  bool IsEmpty() const { return left >= right || top >= bottom; }
  // Whether the boxes have some area in common. A common edge is not enough.
  bool Overlaps(const MapRect& other) const {
    return left < other.right && other.left < right && top < other.bottom && other.top < bottom;
  }
  // The same, but a common edge or corner is enough.
  bool Touches(const MapRect& other) const {
    return left <= other.right && other.left <= right && top <= other.bottom && other.top <= bottom;
  }
  // The other box may reach to the edges.
  bool Contains(const MapRect& other) const {
    return left <= other.left && other.right <= right && top <= other.top && other.bottom <= bottom;
  }
  // A point on an edge is outside.
  template <class Point>
  bool HasInside(const Point& point) const {
    return left < point.x && point.x < right && top < point.y && point.y < bottom;
  }
  MapRect Moved(int32_t x, int32_t y) const { return {left + x, top + y, right + x, bottom + y}; }
  MapRect Widened(int32_t by) const { return {left - by, top - by, right + by, bottom + by}; }
  // Shrinks the box to its intersection with the other, which may be empty.
  void Intersect(const MapRect& other) {
    left = std::max(left, other.left);
    top = std::max(top, other.top);
    right = std::min(right, other.right);
    bottom = std::min(bottom, other.bottom);
  }
  void Extend(int32_t x, int32_t y) {
    left = std::min(left, x);
    top = std::min(top, y);
    right = std::max(right, x);
    bottom = std::max(bottom, y);
  }
  void Extend(const MapRect& other) {
    Extend(other.left, other.top);
    Extend(other.right, other.bottom);
  }

  bool operator==(const MapRect&) const = default;
};

// The bounds of no points, ready to be extended point by point.
constexpr MapRect kNoBounds = {INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
// A clip that lets every point through.
constexpr MapRect kOpenClip = {-INT32_MAX, -INT32_MAX, INT32_MAX, INT32_MAX};

static_assert(sizeof(GeoPoint) == 16 && sizeof(MapPoint) == 8 && sizeof(MapRect) == 16);
