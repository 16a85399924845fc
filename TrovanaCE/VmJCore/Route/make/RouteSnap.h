// Puts a place on the roads of a chart, as an end for the path search. Core thread only.
#pragma once

#include <functional>
#include <optional>

#include "VmJCore/Route/result/RouteRecord.h"
#include "VmJCore/Route/roads/EdgeProjection.h"

class MapRouter;

struct SnapRequest {
  GeoPoint point;
  double courseDeg = kUnset;
  double maxRadius = kAnyDistance;  // sheet units
  // Beside a road with separate carriageways, the side that the point lies on tells the direction.
  bool useCarriageSide = false;
  bool allKinds = false;  // also roads where no drive begins
  // Unless it is empty, the place on the road must lie in this area.
  std::function<bool(GeoPoint)> isInArea = {};
};

struct Snap {
  jRoadPoint road;
  RouteEndMatch match;
  double distanceM = 0;  // from the point to the road
};

// Empty when no road is near enough.
std::optional<Snap> SnapToRoadGraph(MapRouter& router, const SnapRequest& request);

// Where on a given element the point lies; empty when the element has no points.
std::optional<RouteEndMatch> MatchOnElement(MapRouter& router, uint32_t element, GeoPoint point);
// The place where a way ends.
std::optional<RouteEndMatch> MatchAtEndOf(MapRouter& router, int32_t way);
