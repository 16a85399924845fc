// Finds routes on a chart's roads as the driver wants them: the fastest or the shortest way, or one on foot, with the
// traffic of the moment or without.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/PathSearch.h"
#include "VmJCore/Route/RouteTypes.h"

class MapRouter;
struct jRouteSettings;

// From the finish back to the start.
struct jSearchResult {
  std::vector<jPathItem> items = {};  // none when there is no way
  uint32_t start = 0;                 // which of the points the path begins and ends at
  uint32_t finish = 0;
};

// One for all charts: it keeps the memory of its searches. Core thread only.
class RouteSearch {
public:
  // Points that lie on no road of the chart are passed over. Those on closed roads are fine. An older route on this chart,
  // from its start to its finish, gets the times that it would take now.
  jSearchResult FindRoute(MapRouter& router, const jRouteSettings& settings, std::span<const jRoadPoint> starts,
                          std::span<const jRoadPoint> finishes, std::span<jPathItem> olderRoute = {});

  size_t GetDataSize() const { return search_.GetDataSize(); }

private:
  PathSearch search_;
};
