// How an end of a leg that lies in a yard gets to the roads: by which exits, and along which ways. Core thread only.
#pragma once

#include <optional>
#include <vector>

#include "VmJCore/Route/make/RouteAssembly.h"

class MapRouter;

enum class LegSide { kStart, kFinish };

struct LegYardAccess {
  double distanceM = 0;  // from the point to the nearest way of the yard
  // From the point to each exit, or for a finish from each exit to the point; the cheapest comes first.
  std::vector<jRouteRecord> routes;
  // Where the routes meet the roads. Each names its route, and has the length of that as its approach.
  std::vector<jRoadPoint> exits;

  // The points that a search on the roads may begin or end at.
  std::vector<jRoadPoint> SearchPoints(MapRouter& roads, LegSide side) const;
};

// Empty unless the end is routed on the router's chart and lies near a yard that has a usable exit.
std::optional<LegYardAccess> PrepareYard(const RouteContext& context, MapRouter& roads, const RouteLegEnd& end,
                                         LegSide side);

// The way between two places of one yard; empty when there is none.
std::optional<jRouteRecord> RouteWithinYard(const RouteContext& context, int chart, const RouteLegEnd& start,
                                            const RouteLegEnd& finish);

// What the driver's kind of route minds: the time, or the length.
double CostOf(const jRouteRecord& record, const jRouteSettings& settings);
