// The fastest way through live traffic in the great demo country.
#include "VmJCore/Route/search/TrafficCost.h"
#include "routes/CompareSearch.h"

namespace {

// A fifth of the speeds are for single turns.
void AddJams(const jNdxGraph& graph, jJamLayer& layer, size_t count) {
  std::minstd_rand random(2);
  for (size_t i = 0; i < count; ++i) {
    const auto state = static_cast<uint32_t>(2 + random() % (graph.StateCount() - 2));
    const auto links = graph.LinksOf(state);
    const bool isTurn = i % 5 == 0 && !links.empty();
    layer.SetSpeed(state, {static_cast<uint32_t>(3 + random() % 60), isTurn ? links.front().Target() : 0});
  }
  layer.Finish();
}

const Bench trafficWay([] {
  constexpr size_t kSearches = 60;
  const GreatRoads roads;
  jJamDense dense(roads.graph, roads.Cache());
  AddJams(roads.graph, dense, 100'000);
  CompareSearch("traffic_way_dense", roads.graph, TrafficCost(roads.graph, roads.Cache(), DenseSpeeds(dense), true),
                kSearches);

  jJamTable table(roads.graph, jJamTable::kTraffic);
  AddJams(roads.graph, table, 2000);
  const TableSpeeds speeds(roads.Cache(), &table, nullptr);
  CompareSearch("traffic_way_table_smoothed", roads.graph,
                TrafficCost(roads.graph, roads.Cache(), speeds, true, {.smoothing = 32}), kSearches);
});

}  // namespace
