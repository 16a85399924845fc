#include "VmJCore/Route/search/RouteSearch.h"

#include "VmJCore/Route/MapRouter.h"
#include "VmJCore/Route/RouteSettings.h"
#include "VmJCore/Route/search/PathItems.h"
#include "VmJCore/Route/search/TrafficCost.h"

namespace {

// Null when there is no such layer, or nothing in it.
template <class Layer>
const Layer* As(const jJamLayer* layer) {
  return layer && layer->IsAvailable() ? dynamic_cast<const Layer*>(layer) : nullptr;
}

}  // namespace

jSearchResult RouteSearch::FindRoute(MapRouter& router, const jRouteSettings& settings,
                                     std::span<const jRoadPoint> starts, std::span<const jRoadPoint> finishes,
                                     std::span<jPathItem> olderRoute) {
  if (!router.Graph()) return {};
  const jNdxGraph& graph = *router.Graph();
  const jNdxCache& cache = *router.Cache();
  const auto isHere = [count = static_cast<int32_t>(graph.ElementCount())](const jPathItem& item) {
    return -count < item.way && item.way < count;
  };
  const auto findBy = [&](const auto& cost, const auto& times) {
    if (std::ranges::all_of(olderRoute, isHere)) TimeItems(graph, times, olderRoute, PathOrder::kFromStart);
    return FindItems(search_, graph, cache, cost, times, starts, finishes);
  };
  if (settings.routeType >= kWalkingRoute) return findBy(WalkingCost(graph), WalkingCost(graph));

  OpenedRoads opened = router.OpenRoads();
  opened.OpenAround(starts);
  opened.OpenAround(finishes);
  const auto find = [&](const auto& fastest, const auto& times) {
    if (settings.routeType == kShortestRoute) return findBy(ShortestCost(graph), times);
    return findBy(fastest, times);
  };
  const bool uturns = settings.allowUturn;
  const auto findInTraffic = [&](const auto& speeds) {
    const TrafficTaste taste = {std::min<uint32_t>(settings.smoothRoute, 4) * 32,
                                std::min<uint32_t>(settings.avoidTurns, 4) * 8};
    return find(TrafficCost(graph, cache, speeds, uturns, taste), TrafficCost(graph, cache, speeds, uturns));
  };
  if (settings.calcUsingJams) {
    // The traffic of the moment goes before the usual speeds, whichever form each has.
    if (const auto* all = As<jJamDense>(router.Traffic())) return findInTraffic(DenseSpeeds(*all));
    const auto *now = As<jJamTable>(router.Traffic()), *usual = As<jJamTable>(router.UsualSpeeds());
    if (now || usual) return findInTraffic(TableSpeeds(cache, now, usual));
    if (const auto* all = As<jJamDense>(router.UsualSpeeds())) return findInTraffic(DenseSpeeds(*all));
  }
  const FastestCost usual(graph, cache, uturns);
  return find(usual, usual);
}
