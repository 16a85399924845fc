#include "VmJCore/Route/RouteSearch.h"

#include "VmJCore/Route/MapRouter.h"
#include "VmJCore/Route/PathItems.h"
#include "VmJCore/Route/PathShortcuts.h"
#include "VmJCore/Route/RouteSettings.h"
#include "VmJCore/Route/TrafficCost.h"

namespace {

struct Request {
  const jNdxGraph& graph;
  const jNdxCache& cache;
  std::span<const jRoadPoint> starts;
  std::span<const jRoadPoint> finishes;
  std::span<jPathItem> olderRoute;

  // The path is the cheapest by the one model and gets its times from the other.
  template <class Cost, class Times>
  jSearchResult Find(PathSearch& search, const Cost& cost, const Times& times) const {
    const auto isHere = [this](const jPathItem& item) {
      return static_cast<uint32_t>(std::abs(item.way)) < graph.ElementCount();
    };
    if (std::ranges::all_of(olderRoute, isHere)) TimeItems(graph, times, olderRoute, PathOrder::kFromStart);
    FoundPath path = search.Find(graph, cost, starts, finishes);
    if (path.ways.empty()) return {};
    const jRoadPoint &start = starts[path.start], &finish = finishes[path.finish];
    std::ranges::reverse(path.ways);
    PathShortcuts(graph, cache, cost, finish).Apply(path.ways);
    std::ranges::reverse(path.ways);

    jSearchResult result = {MakeItems(graph, cache, path.ways, start, finish), path.start, path.finish};
    TimeItems(graph, times, result.items, PathOrder::kFromFinish);
    return result;
  }
};

// Tables hold what little is known of the chart's roads, the others know them all.
struct Traffic {
  explicit Traffic(const MapRouter& router)
      : now(dynamic_cast<const jJamTable*>(router.Traffic())),
        usual(dynamic_cast<const jJamTable*>(router.UsualSpeeds())) {
    const jJamLayer* layer = router.Traffic() ? router.Traffic() : router.UsualSpeeds();
    if (layer && layer->IsAvailable()) all = dynamic_cast<const jJamDense*>(layer);
  }
  bool HasTables() const { return now || usual; }

  const jJamTable* now;
  const jJamTable* usual;
  const jJamDense* all = nullptr;
};

}  // namespace

jSearchResult RouteSearch::FindRoute(MapRouter& router, const jRouteSettings& settings,
                                     std::span<const jRoadPoint> starts, std::span<const jRoadPoint> finishes,
                                     std::span<jPathItem> olderRoute) {
  if (!router.Graph()) return {};
  const jNdxGraph& graph = *router.Graph();
  const jNdxCache& cache = *router.Cache();
  const Request request = {graph, cache, starts, finishes, olderRoute};
  if (settings.routeType >= kWalkingRoute) {
    const WalkingCost onFoot(graph);
    return request.Find(search_, onFoot, onFoot);
  }

  OpenedRoads opened = router.OpenRoads();
  opened.OpenAround(starts);
  opened.OpenAround(finishes);
  const auto find = [&](const auto& fastest, const auto& times) {
    if (settings.routeType == kShortestRoute) return request.Find(search_, ShortestCost(graph), times);
    return request.Find(search_, fastest, times);
  };
  const bool uturns = settings.allowUturn;
  const auto findInTraffic = [&](const auto& speeds) {
    const TrafficTaste taste = {std::min<uint32_t>(settings.smoothRoute, 4) * 32,
                                std::min<uint32_t>(settings.avoidTurns, 4) * 8};
    return find(TrafficCost(graph, cache, speeds, uturns, taste), TrafficCost(graph, cache, speeds, uturns));
  };
  if (settings.calcUsingJams) {
    const Traffic traffic(router);
    if (traffic.HasTables()) return findInTraffic(TableSpeeds(cache, traffic.now, traffic.usual));
    if (traffic.all) return findInTraffic(DenseSpeeds(*traffic.all));
  }
  const FastestCost usual(graph, cache, uturns);
  return find(usual, usual);
}
