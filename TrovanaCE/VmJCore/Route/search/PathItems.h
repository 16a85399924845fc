// What is known of each element of a found path: its street, how much of it is driven, and how long that takes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/search/PathSearch.h"
#include "VmJCore/Route/search/PathShortcuts.h"

// A found path, ordered from the finish back to the start.
struct jSearchResult {
  std::vector<jPathItem> items = {};  // none when there is no way
  uint32_t start = 0;                 // which of the points the path begins and ends at
  uint32_t finish = 0;
};

// Makes the items in the order of the ways, from the finish back to the start. Their times are left unset.
std::vector<jPathItem> MakeItems(const jNdxGraph& graph, const jNdxCache& cache, std::span<const int32_t> ways,
                                 const jRoadPoint& start, const jRoadPoint& finish);

// Sets the item's time and speed. The whole element counts, also at both ends of a path.
void SetTime(jPathItem& item, uint32_t timeUnits);

// The time of a way includes the turn onto the next way, if that isn't 0. It is kUnknownTime when no link joins them.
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

// A car that drives into a dead end has its path behind it. The driver must hear that, so the path leads in and back.
template <class Cost>
void TurnRoundInDeadEnd(const jNdxGraph& graph, Cost cost, const jRoadPoint& start, const jRoadPoint& finish,
                        std::vector<int32_t>& ways) {
  const int32_t ahead = start.direction ? start.element : -start.element;
  const bool isAtFinish = start.element == finish.element && start.position == finish.position;
  if (!start.oneDirection || isAtFinish || ways.empty() || ways.front() != -ahead) return;
  bool leadsOn = false;
  ForEachTurn(graph, cost, graph.StateOf(ahead), [&](uint32_t, uint32_t) { leadsOn = true; });
  if (!leadsOn) ways.insert(ways.begin(), ahead);
}

// The items of a path that was found by one model, with their times by another.
template <class Cost, class Times>
jSearchResult ItemsOf(FoundPath path, const jNdxGraph& graph, const jNdxCache& cache, const Cost& cost,
                      const Times& times, const jRoadPoint& start, const jRoadPoint& finish) {
  std::ranges::reverse(path.ways);
  PathShortcuts(graph, cache, cost, start, finish).Apply(path.ways);
  TurnRoundInDeadEnd(graph, cost, start, finish, path.ways);
  std::ranges::reverse(path.ways);

  jSearchResult result = {MakeItems(graph, cache, path.ways, start, finish), path.start, path.finish};
  TimeItems(graph, times, result.items, PathOrder::kFromFinish);
  return result;
}

// The cheapest path by one model, with its times by another.
template <class Cost, class Times>
jSearchResult FindItems(PathSearch& search, const jNdxGraph& graph, const jNdxCache& cache, const Cost& cost,
                        const Times& times, std::span<const jRoadPoint> starts, std::span<const jRoadPoint> finishes) {
  FoundPath path = search.Find(graph, cost, starts, finishes);
  if (path.ways.empty()) return {};
  const jRoadPoint &start = starts[path.start], &finish = finishes[path.finish];
  return ItemsOf(std::move(path), graph, cache, cost, times, start, finish);
}
