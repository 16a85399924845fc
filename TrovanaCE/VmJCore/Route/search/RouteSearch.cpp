#include "VmJCore/Route/search/RouteSearch.h"

#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/search/PathItems.h"
#include "VmJCore/Route/search/TrafficCost.h"
#include "VmJCore/Route/settings/RouteSettings.h"

namespace {

// Null when there is no such layer, or nothing in it.
template <class Layer>
const Layer* As(const jJamLayer* layer) {
  return layer && layer->IsAvailable() ? dynamic_cast<const Layer*>(layer) : nullptr;
}

// Answers what findBy(cost, times) does, with the models that the settings and the router's traffic ask for. The router
// has a graph.
auto WithCostModels(MapRouter& router, const jRouteSettings& settings, std::span<const jRoadPoint> starts,
                    std::span<const jRoadPoint> finishes, auto findBy) {
  const jNdxGraph& graph = *router.Graph();
  const jNdxCache& cache = *router.Cache();
  const std::vector<bool> bypassed = router.Jams().FindBypassedStates();
  const auto findAround = [&](const auto& cost, const auto& times) {
    return bypassed.empty() ? findBy(cost, times) : findBy(BypassingCost(cost, bypassed), times);
  };
  if (settings.routeType >= kWalkingRoute) return findAround(WalkingCost(graph), WalkingCost(graph));

  OpenedRoads opened = router.OpenRoads();
  opened.OpenAround(starts);
  opened.OpenAround(finishes);
  const bool uturns = settings.allowUturn;
  const auto find = [&](const auto& fastest, const auto& times) {
    if (settings.routeType == kShortestRoute) return findAround(ShortestCost(graph, uturns), times);
    return findBy(fastest, times);
  };
  const auto findInTraffic = [&](const auto& speeds) {
    const TrafficTaste taste = {std::min<uint32_t>(settings.smoothRoute, 4) * 32,
                                std::min<uint32_t>(settings.avoidTurns, 4) * 8};
    const TrafficCost times(graph, cache, speeds, uturns);
    if (bypassed.empty()) return find(TrafficCost(graph, cache, speeds, uturns, taste), times);
    return find(TrafficCost(graph, cache, BypassingSpeeds(speeds, bypassed), uturns, taste), times);
  };
  if (settings.calcUsingJams) {
    // The traffic of the moment goes before the usual speeds, whichever form each has.
    const auto* all = As<jJamDense>(router.Traffic());
    const auto *now = As<jJamTable>(router.Traffic()), *usual = As<jJamTable>(router.UsualSpeeds());
    if (!all && !now && !usual) all = As<jJamDense>(router.UsualSpeeds());
    if (all) return findInTraffic(DenseSpeeds(*all));
    if (now || usual || !bypassed.empty()) return findInTraffic(TableSpeeds(cache, now, usual));
  }
  const FastestCost usual(graph, cache, uturns);
  return bypassed.empty() ? find(usual, usual) : find(BypassingCost(usual, bypassed), usual);
}

}  // namespace

jSearchResult RouteSearch::FindRoute(MapRouter& router, const jRouteSettings& settings,
                                     std::span<const jRoadPoint> starts, std::span<const jRoadPoint> finishes) {
  if (!router.Graph()) return {};
  router.PrepareSearch();
  return WithCostModels(router, settings, starts, finishes, [&](const auto& cost, const auto& times) {
    return FindItems(search_, *router.Graph(), *router.Cache(), cost, times, starts, finishes);
  });
}

void RouteSearch::UpdateTimes(MapRouter& router, const jRouteSettings& settings, std::span<jPathItem> route) {
  if (!router.Graph()) return;
  const jNdxGraph& graph = *router.Graph();
  const auto isHere = [count = static_cast<int32_t>(graph.ElementCount())](const jPathItem& item) {
    return -count < item.way && item.way < count;
  };
  if (!std::ranges::all_of(route, isHere)) return;
  WithCostModels(router, settings, {}, {}, [&](const auto&, const auto& times) {
    TimeItems(graph, times, route, PathOrder::kFromStart);
    return true;
  });
}

std::vector<jSearchResult> RouteSearch::FindRouteThrough(MapRouter& router, const jRouteSettings& settings,
                                                         std::span<const jRoadPoint> points, bool forward) {
  std::vector<jSearchResult> results;
  if (points.size() < 2 || !router.Graph()) return results;
  if (!forward) {
    // The graph has no links that lead backwards, so each start has a search of its own.
    for (const jRoadPoint& start : points.first(points.size() - 1)) {
      results.push_back(FindRoute(router, settings, {&start, 1}, points.last(1)));
    }
    return results;
  }
  router.PrepareSearch();
  const jNdxGraph& graph = *router.Graph();
  const std::span<const jRoadPoint> finishes = points.subspan(1);
  WithCostModels(router, settings, points.first(1), finishes, [&](const auto& cost, const auto& times) {
    for (FoundPath& path : search_.FindEach(graph, cost, points[0], finishes)) {
      results.push_back(
          ItemsOf(std::move(path), graph, *router.Cache(), cost, times, points[0], finishes[results.size()]));
    }
  });
  return results;
}
