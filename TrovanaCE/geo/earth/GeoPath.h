// A path of places on the earth that remembers how far along each of them lies, and a position that walks along it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"

// These treat places as plain vectors, latitude first.
inline GeoPoint GeoPointDifference(GeoPoint a, GeoPoint b) { return {a.lat - b.lat, a.lon - b.lon}; }
inline double GeoPointCross(GeoPoint a, GeoPoint b) { return a.lat * b.lon - a.lon * b.lat; }

class GeoBounds {
public:
  struct Element {
    GeoPoint point;
    int32_t distanceM = 0;        // along the path from its start
    int32_t inverseCosLat16 = 0;  // how much longer a metre is in map units of longitude, 16 bits below the point
    // For searches beside the path: the quadrilateral around the stretch that ends here, and its bounds.
    std::array<MapPoint, 4> corridor = {};
    MapRect corridorBounds;
  };

  // Resets the path to the state of a new one, but keeps the position.
  void Reset();
  void Add(GeoPoint point);

  std::span<Element> Elements() { return elements_; }
  std::span<const Element> Elements() const { return elements_; }
  int32_t TotalDistance() const { return elements_.empty() ? 0 : elements_.back().distanceM; }
  // False while the bounds are empty, as those of a single point are.
  bool GetBounds(MapRect& bounds) const;

  struct Step {
    GeoPoint position;
    double headingDeg = 0;
    bool moved = false;  // or else only set on a point of the path
  };
  // Moves the position on, but never past the next point; the first call puts it on the path's start. False at the end.
  bool Advance(double distanceM, Step& step);

private:
  void AimAt(GeoPoint point);

  std::vector<Element> elements_;
  MapRect bounds_ = kNoBounds;
  double lengthM_ = 0;

  int32_t cursor_ = -1;  // the element last passed
  GeoPoint position_;
  double headingDeg_ = 0;
  double leftM_ = 0;  // to the next element
};
