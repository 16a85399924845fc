// What is known of each element of a found path: its street, how much of it is driven, and how long that takes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/CostModels.h"
#include "VmJCore/Route/RouteTypes.h"

// In the order of the ways, which run from the finish back to the start. Without times.
std::vector<jPathItem> MakeItems(const jNdxGraph& graph, const jNdxCache& cache, std::span<const int32_t> ways,
                                 const jRoadPoint& start, const jRoadPoint& finish);

// Sets time and speed. Elements count whole, also at both ends of a path.
void SetTime(jPathItem& item, uint32_t timeUnits);

// With the turn onto the next way; 0 is none. kUnknownTime where it doesn't follow.
constexpr uint32_t kUnknownTime = UINT32_MAX;
template <class Cost>
uint32_t TimeOfWay(const jNdxGraph& graph, Cost& cost, int32_t way, int32_t next) {
  const uint32_t state = graph.StateOf(way);
  if (next == 0) return cost.TimeOf(state);
  if (next == -way) return cost.TimeTo(state, graph.UturnOf(state), kUturn);
  uint32_t place = graph.States()[state].FirstLink();
  for (const RoadLink link : graph.LinksOf(state)) {
    if (link.Target() == graph.StateOf(next)) return cost.TimeTo(state, link, place);
    ++place;
  }
  return kUnknownTime;
}

enum class PathOrder { kFromStart, kFromFinish };

template <class Cost>
void TimeItems(const jNdxGraph& graph, Cost cost, std::span<jPathItem> items, PathOrder order) {
  for (size_t i = 0; i < items.size(); ++i) {
    const size_t next = order == PathOrder::kFromStart ? i + 1 : i - 1;  // past either end there is none
    SetTime(items[i], TimeOfWay(graph, cost, items[i].way, next < items.size() ? items[next].way : 0));
  }
}
