// What is known of each element of a found path: how long it is and how long it takes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/CostModels.h"
#include "VmJCore/Route/PathSearch.h"
#include "VmJCore/Route/RouteTypes.h"

constexpr uint32_t kUnknownTime = UINT32_MAX;  // from one way to another that doesn't follow it

// With the turn onto the next way; 0 is none.
template <class Graph, class Cost>
uint32_t TimeOfWay(const Graph& graph, Cost& cost, int32_t way, int32_t next) {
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

// The elements at both ends count whole.
void SetTime(jPathItem& item, uint32_t timeUnits);

enum class PathOrder { kFromStart, kFromFinish };

template <class Graph, class Cost>
void TimeItems(const Graph& graph, Cost cost, std::span<jPathItem> items, PathOrder order) {
  for (size_t i = 0; i < items.size(); ++i) {
    // At the front of a path that runs from the finish this passes 0, where nothing follows.
    const size_t next = order == PathOrder::kFromStart ? i + 1 : i - 1;
    SetTime(items[i], TimeOfWay(graph, cost, items[i].way, next < items.size() ? items[next].way : 0));
  }
}

// In the path's order, without times and streets.
template <class Graph>
std::vector<jPathItem> MakeItems(const Graph& graph, std::span<const int32_t> ways, const jRoadPoint& start,
                                 const jRoadPoint& finish) {
  std::vector<jPathItem> items(ways.size());
  for (size_t i = 0; i < items.size(); ++i) {
    jPathItem& item = items[i];
    item.way = ways[i];
    item.length = item.coveredLength = graph.Length(static_cast<uint32_t>(std::abs(item.way)));
    if (i != 0 && i + 1 != items.size()) continue;
    const bool isAlong = item.way > 0;
    const int from = i + 1 == items.size() ? start.position : isAlong ? 0 : 255;
    const int to = i == 0 ? finish.position : isAlong ? 255 : 0;
    const uint64_t covered = static_cast<uint64_t>(isAlong ? to - from : from - to);
    item.coveredLength = std::max(1u, static_cast<uint32_t>(covered * item.length / 255));
  }
  return items;
}
