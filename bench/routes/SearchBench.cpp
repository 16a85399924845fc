// The fastest and the shortest way without traffic.
#include "CompareSearch.h"

namespace {

const Bench routes([] {
  const TestRoads roads(GridTown(525, 525, 1));
  std::fprintf(stderr, "%u elements\n", roads.graph.ElementCount());
  CompareSearch("fastest_way_x200", roads.graph, FastestCost(roads.graph, roads.cache, true));
  CompareSearch("shortest_way_x200", roads.graph, ShortestCost(roads.graph));
});

}  // namespace
