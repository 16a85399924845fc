// Which road element a position belongs to. All positions and distances are units of the road sheet.
//
// The elements around the last position are kept, so that a car that drives on seldom reads the sheet anew. Whoever
// follows a position keeps a cache of his own. Core thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Route/EdgeProjection.h"
#include "VmJCore/Route/RouteTypes.h"

class MapRouter;
class jRouteMapSource;

// The elements of all roads whose bounds overlap the rectangle, appended.
void FindElementsIn(jRouteMapSource& source, const MapRect& rect, std::vector<uint32_t>& elements);

class NearEdgeCache {
public:
  void Read(jRouteMapSource& source, PointD position, double radius);
  // Has most of the elements around the position.
  bool IsAround(const jRouteMapSource& source, PointD position, double radius) const;
  // All elements are there that lie nearer to the position than this.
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
  // Unless empty, both ends of the element must lie there.
  std::function<bool(GeoPoint)> isInArea = {};
  bool log = false;
};

struct NearestEdge {
  uint32_t element = 0;
  bool along = false;  // the directions that it can be driven in; with a heading, the one that fits
  bool against = false;
  EdgeProjection projection;  // with both lengths, as the road graph measures them
};

// False leaves the result as it was.
bool FindNearestEdge(MapRouter& router, const NearestEdgeQuery& query, NearEdgeCache& cache, NearestEdge& result);

// The ends of an element, and its length in metres. False when it has no points.
struct EdgeEnds {
  GeoPoint start;
  GeoPoint end;
  uint32_t pointCount = 0;
  double lengthM = 0;
};
bool GetEdgeEnds(jRouteMapSource& source, uint32_t element, EdgeEnds& ends);
