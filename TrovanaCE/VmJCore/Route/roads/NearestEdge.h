// Finds the road element that a position belongs to. All positions and distances are in units of the road sheet.
//
// The elements around the last position are cached, so that a moving car seldom causes the sheet to be read again. Each
// caller that follows a position keeps its own cache. Core thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/roads/EdgeProjection.h"

class MapRouter;
class jRouteMapSource;

// Appends the elements of all roads whose bounds overlap the rectangle.
void FindElementsIn(jRouteMapSource& source, const MapRect& rect, std::vector<uint32_t>& elements);

class NearEdgeCache {
public:
  void Read(jRouteMapSource& source, PointD position, double radius);
  // True when the cache holds most of the elements within the radius of the position.
  bool IsAround(const jRouteMapSource& source, PointD position, double radius) const;
  // Returns the distance from the position within which the cache holds every element.
  double Reach(PointD position) const;
  const std::vector<uint32_t>& Elements() const { return elements_; }

  bool headingCounts = true;  // not where the last search found no road in the usual distance

private:
  jMapIdentity map_;
  PointD centre_;
  double radius_ = 0;
  std::vector<uint32_t> elements_;
};

struct NearestEdgeQuery {
  PointD position = {};
  std::optional<double> headingDeg = {};  // of the car
  double firstRadius = 0;                 // roads within it are looked at first
  double maxRadius = 0;
  uint32_t preferred = 0;  // the element where the car was last; it counts as nearer by the factor, 1 to 1000
  double preference = 1;
  bool allKinds = false;  // also roads where nobody begins a drive
  // If this test is set, the place on the road must pass it.
  std::function<bool(GeoPoint)> isInArea = {};
  bool log = false;
};

struct NearestEdge {
  uint32_t element = 0;
  bool along = false;  // the directions that it can be driven in; with a heading, the one that fits
  bool against = false;
  EdgeProjection projection;  // with both lengths, as the road graph measures them
};

// Returns false, and leaves the result unchanged, when no element fits the query.
bool FindNearestEdge(MapRouter& router, const NearestEdgeQuery& query, NearEdgeCache& cache, NearestEdge& result);
