// Finds routes on a chart's roads as the driver wants them: the fastest or the shortest way, or one on foot, with the
// traffic of the moment or without.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/graph/jNdxYard.h"
#include "VmJCore/Route/search/PathItems.h"

class MapRouter;
struct jRouteSettings;

// One object serves all charts and reuses its memory from search to search. Core thread only.
class RouteSearch {
public:
  // Points that lie on no road of the chart are ignored; points on closed roads are allowed.
  jSearchResult FindRoute(MapRouter& router, const jRouteSettings& settings, std::span<const jRoadPoint> starts,
                          std::span<const jRoadPoint> finishes);
  // Gives an older route on this chart, from its start to its finish, the times that it would take now.
  static void UpdateTimes(MapRouter& router, const jRouteSettings& settings, std::span<jPathItem> route);
  // From the first point to each of the others, or when not forward from each of the others to the last. There is one result
  // for each of the others, in their order.
  std::vector<jSearchResult> FindRouteThrough(MapRouter& router, const jRouteSettings& settings,
                                              std::span<const jRoadPoint> points, bool forward);

  // Finds a route between two points of one yard.
  jSearchResult FindYardRoute(const jNdxYard& yard, const jRoadPoint& start, const jRoadPoint& finish);
  // A route from a place in a yard to an exit that can be reached, or from the exit to the place.
  struct ExitRoute {
    jNdxYard::Exit exit;
    jSearchResult route;
  };
  enum class YardDrive { kOut, kIn };
  std::vector<ExitRoute> FindExitRoutes(const jNdxYard& yard, jRoadPoint place, YardDrive drive);

  size_t GetDataSize() const { return search_.GetDataSize(); }

private:
  PathSearch search_;
};
