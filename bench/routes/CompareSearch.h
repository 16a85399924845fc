// The cheapest way between two places of the great demo country, against the shortest path search of a graph library on
// the same states, links and costs, which stops as soon as it gets there. Both answer the sum of their ways' costs.
#pragma once

#include <boost/graph/compressed_sparse_row_graph.hpp>
#include <boost/graph/dijkstra_shortest_paths.hpp>
#include <chrono>
#include <cstdio>
#include <random>

#include "Bench.h"
#include "MapProgram.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/search/PathSearch.h"

// The roads around the capital.
struct GreatRoads {
  MapProgram program{true};
  jRouteManager manager{*program.maps};  // It makes the routers.
  RouteMapSet maps{*program.maps};
  std::shared_ptr<MapRouter> router = maps.GetRouter(maps.FindMapAt(MapProgram::kCapital));
  const jNdxGraph& graph = SearchedGraph();
  const auto& Cache() const { return *router->Cache(); }

private:
  // As it is after a few searches.
  const jNdxGraph& SearchedGraph() {
    const jNdxGraph& loaded = *router->Graph();
    for (int i = 0; i < 3; ++i) router->PrepareSearch();
    return loaded;
  }
};

struct Weight {
  uint32_t cost;
};
using OtherGraph = boost::compressed_sparse_row_graph<boost::directedS, boost::no_property, Weight, boost::no_property,
                                                      uint32_t, uint32_t>;

struct Arrived {};
struct StopAt : boost::default_dijkstra_visitor {
  explicit StopAt(uint32_t state) : state(state) {}
  void examine_vertex(uint32_t reached, const OtherGraph&) const {
    if (reached == state) throw Arrived();
  }
  uint32_t state;
};

template <class Cost>
OtherGraph MakeOther(const jNdxGraph& graph, Cost cost) {
  std::vector<std::pair<uint32_t, uint32_t>> edges;
  std::vector<Weight> weights;
  for (uint32_t state = 0; state < graph.StateCount(); ++state) {
    const RoadState& road = graph.States()[state];
    if (!cost.IsOpen(road)) continue;
    ForEachTurn(graph, cost, state, [&](uint32_t target, uint32_t turn) {
      edges.emplace_back(state, target);
      weights.push_back({cost.Drive(state, road) + turn});
    });
  }
  return {boost::edges_are_sorted, edges.begin(), edges.end(), weights.begin(), graph.StateCount()};
}

// What a path of ours costs in the other graph.
inline uint64_t CostOf(const FoundPath& path, const jNdxGraph& graph, const OtherGraph& other) {
  uint64_t sum = 0;
  for (size_t i = 1; i < path.ways.size(); ++i) {
    const auto [edge, exists] = boost::edge(graph.StateOf(path.ways[i]), graph.StateOf(path.ways[i - 1]), other);
    sum += exists ? other[edge].cost : kNeverCost;
  }
  return sum;
}

// From the beginning of one way to that of another.
using Pair = std::pair<jRoadPoint, jRoadPoint>;

inline std::vector<Pair> RandomPairs(const jNdxGraph& graph, size_t count) {
  std::minstd_rand random(1);
  const auto somewhere = [&] {
    for (;;) {
      const int32_t element = static_cast<int32_t>(1 + random() % (graph.ElementCount() - 1));
      if (graph.IsDrivable(graph.StateOf(element)))
        return jRoadPoint{.element = element, .oneDirection = jRoadPoint::kStrictly, .direction = 1};
    }
  };
  std::vector<Pair> pairs;
  while (pairs.size() < count) {
    const jRoadPoint start = somewhere();
    pairs.emplace_back(start, somewhere());
  }
  return pairs;
}

template <class Cost>
void CompareSearch(const char* name, const jNdxGraph& graph, const Cost& cost, size_t searches = 200) {
  const std::vector<Pair> pairs = RandomPairs(graph, searches);
  const OtherGraph other = MakeOther(graph, cost);
  const auto index = get(boost::vertex_index, other);
  std::vector<uint32_t> distances(graph.StateCount()), predecessors(graph.StateCount());
  PathSearch search;
  uint64_t settled = 0;
  std::chrono::duration<double> time{};
  const auto ours = [&] {
    const auto begin = std::chrono::steady_clock::now();
    uint64_t sum = settled = 0;
    for (const auto& [start, finish] : pairs) {
      sum += CostOf(search.Find(graph, cost, {&start, 1}, {&finish, 1}), graph, other);
      settled += search.GetSettledCount();
    }
    time = std::chrono::steady_clock::now() - begin;
    return sum;
  };
  const auto theirs = [&] {
    uint64_t sum = 0;
    for (const auto& [start, finish] : pairs) {
      const uint32_t last = graph.StateOf(finish.element);
      try {
        boost::dijkstra_shortest_paths(
            other, graph.StateOf(start.element),
            boost::weight_map(get(&Weight::cost, other))
                .distance_map(boost::make_iterator_property_map(distances.begin(), index))
                .predecessor_map(boost::make_iterator_property_map(predecessors.begin(), index))
                .visitor(StopAt(last)));
      } catch (const Arrived&) { sum += distances[last]; }
    }
    return sum;
  };
  // The other graph knows neither the price of the first turn nor what smoothing does.
  constexpr double kTolerance = 0.002;
  Compare(name, ours, theirs, 1, kTolerance);
  std::fprintf(stderr, "%s: %.1f million states a second, %.1f MB\n", name,
               static_cast<double>(settled) / time.count() / 1e6, static_cast<double>(search.GetDataSize()) / 1e6);
}
