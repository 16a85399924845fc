// The fastest and the shortest way without traffic.
#include "CompareSearch.h"

namespace {

const Bench routes([] {
  const GreatRoads roads;
  std::fprintf(stderr, "%u elements\n", roads.graph.ElementCount());
  CompareSearch("fastest_way_x200", roads.graph, FastestCost(roads.graph, roads.Cache(), true));
  CompareSearch("shortest_way_x200", roads.graph, ShortestCost(roads.graph));
});

}  // namespace
