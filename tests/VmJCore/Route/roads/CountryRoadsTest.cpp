// The roads of the demo country, as the program reads them.
#include <gtest/gtest.h>

#include <set>

#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/graph/jNdxYard.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "VmJCore/Route/search/RouteSearch.h"
#include "VmJCore/Route/search/TrafficCost.h"
#include "charts/Charts.h"
#include "mapdata/chart/ChartDescriptor.h"

namespace {

enum class Chart { kWest, kSouth, kCountry, kNeighbour };

demo::Country WriteChart(Chart chart) {
  constexpr std::u16string_view kPath = u"\\Maps\\a.trmap";
  demo::Country country = chart == Chart::kNeighbour ? demo::MakeNeighbour() : demo::MakeCountry({});
  if (chart == Chart::kSouth) demo::AddSecondRegion(country);
  const uint32_t format = chart == Chart::kSouth ? kSheetFormatB : kSheetFormatA;
  EXPECT_TRUE(chart == Chart::kCountry ? demo::WriteCountryChart(country, {}, kPath)
                                       : demo::WriteRegionChart(country, country.regions.back(), 1, kPath, format));
  return country;
}

class CountryRoads : public testing::Test {
protected:
  explicit CountryRoads(Chart chart = Chart::kWest) : country_(WriteChart(chart)) {
    start_ = std::make_unique<Start>();
    router_ = MapRouter::Create(start_->maps, budget_, 0, settings_);
  }

  PlanePoint EndOf(int32_t way) {
    const auto points = router_->Source().ReadPoints(static_cast<uint32_t>(std::abs(way)));
    return way > 0 ? points.back() : points.front();
  }

  struct Budget final : SizeBudget {
    void Add(int, size_t) override {}
    void Release(size_t) override {}
  };

  MapFolder folder_;
  demo::Country country_;
  std::unique_ptr<Start> start_;
  Budget budget_;
  jRouteSettings settings_;
  std::shared_ptr<MapRouter> router_;
};

struct EveryChart : CountryRoads, testing::WithParamInterface<Chart> {
  EveryChart() : CountryRoads(GetParam()) {}
  void ExpectGraphAndRoadSheetAreOne();
  void ExpectRoadsHangTogether();
  template <class Cost>
  uint64_t CheapestWays(const Cost& cost);
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Demo, EveryChart,
                         testing::Values(Chart::kWest, Chart::kSouth, Chart::kCountry, Chart::kNeighbour));

TEST_P(EveryChart, CanBeDriven) {
  ExpectGraphAndRoadSheetAreOne();
  ExpectRoadsHangTogether();
}

void EveryChart::ExpectGraphAndRoadSheetAreOne() {
  ASSERT_TRUE(router_ && router_->Graph());
  const jNdxGraph& graph = *router_->Graph();
  jRouteMapSource& source = router_->Source();
  ASSERT_EQ(graph.ElementCount(), source.ElementCount());
  ASSERT_EQ(graph.ElementCount(), start_->maps.GetChart(0)->roadElements);
  for (uint32_t state = 2; state < graph.StateCount(); ++state) {
    EXPECT_NEAR(graph.Length(graph.ElementOf(state)), LineLength(source.ReadPoints(graph.ElementOf(state))), 1);
    const PlanePoint end = EndOf(graph.WayOf(state));
    for (const RoadLink link : graph.LinksOf(state)) EXPECT_EQ(EndOf(-graph.WayOf(link.Target())), end);
  }
}

// A search that knows where the finish lies looks at fewer roads, and finds ways that cost the same.
TEST_P(EveryChart, PlacesChangeNoCost) {
  const jNdxGraph& graph = *router_->Graph();
  const jNdxCache& cache = *router_->Cache();
  std::minstd_rand random(1);
  jJamDense traffic(graph, cache);
  std::vector<bool> bypassed(graph.StateCount());
  for (uint32_t i = 0; i < graph.StateCount() / 4; ++i) {
    const uint32_t state = static_cast<uint32_t>(2 + random() % (graph.StateCount() - 2));
    const auto links = graph.LinksOf(state);
    traffic.SetSpeed(state, {static_cast<uint32_t>(random() % 127), i % 3 || links.empty() ? 0 : links[0].Target()});
    if (i % 10 == 0) bypassed[state] = true;
  }
  traffic.Finish();
  const auto cheapest = [&] {
    const ShortestCost shortest(graph);
    return std::vector{CheapestWays(FastestCost(graph, cache, true)),
                       CheapestWays(FastestCost(graph, cache, false)),
                       CheapestWays(shortest),
                       CheapestWays(BypassingCost(shortest, bypassed)),
                       CheapestWays(WalkingCost(graph)),
                       CheapestWays(TrafficCost(graph, cache, DenseSpeeds(traffic), true)),
                       CheapestWays(TrafficCost(graph, cache, BypassingSpeeds(DenseSpeeds(traffic), bypassed), true)),
                       CheapestWays(TrafficCost(graph, cache, DenseSpeeds(traffic), true, {.smoothing = 64}))};
  };
  ASSERT_TRUE(graph.GetPlaces().points.empty());
  const std::vector<uint64_t> before = cheapest();
  for (int search = 0; search < 2; ++search) router_->PrepareSearch();
  ASSERT_FALSE(graph.GetPlaces().points.empty());
  EXPECT_EQ(cheapest(), before);
}

// The sum over ways from the beginning of one road to that of another.
template <class Cost>
uint64_t EveryChart::CheapestWays(const Cost& cost) {
  const jNdxGraph& graph = *router_->Graph();
  std::minstd_rand random(2);
  PathSearch search;
  uint64_t sum = 0;
  for (int i = 0; i < 8; ++i) {
    jRoadPoint ends[2];
    for (jRoadPoint& end : ends) {
      end = {.element = static_cast<int32_t>(1 + random() % (graph.ElementCount() - 1)),
             .oneDirection = jRoadPoint::kStrictly,
             .direction = 1};
    }
    std::vector<int32_t> ways = search.Find(graph, cost, {&ends[0], 1}, {&ends[1], 1}).ways;
    std::ranges::reverse(ways);
    Cost model = cost;
    for (size_t way = 0; way + 1 < ways.size(); ++way) {
      const uint32_t state = graph.StateOf(ways[way]);
      sum += model.Drive(state, graph.States()[state]);
      ForEachTurn(graph, model, state, [&](uint32_t target, uint32_t turn) {
        if (target == graph.StateOf(ways[way + 1])) sum += turn;
      });
    }
  }
  return sum;
}

TEST_F(CountryRoads, HaveEverythingThatRoutesCanMeet) {
  ASSERT_TRUE(router_ && router_->Graph());
  const jNdxGraph& graph = *router_->Graph();
  const jNdxCache& cache = *router_->Cache();
  std::set<uint32_t> kinds, categories;
  uint32_t tolls = 0, oneWays = 0, deadEnds = 0, forbiddenTurns = 0;
  for (uint32_t element = 1; element < graph.ElementCount(); ++element) {
    kinds.insert(cache.Kind(element));
    categories.insert(cache.Category(element));
    tolls += (cache.Flags(element) & RoadSpeeds::kToll) != 0;
    oneWays += !cache.HasRoad(-static_cast<int32_t>(element));
    deadEnds += graph.LinksOf(graph.StateOf(static_cast<int32_t>(element))).empty();
  }
  for (const RoadLink link : graph.Links()) forbiddenTurns += link.IsBlocked();
  for (const RoadKind kind : {RoadKind::kRoundabout, RoadKind::kRamp, RoadKind::kBridge, RoadKind::kTunnel}) {
    EXPECT_TRUE(kinds.contains(static_cast<uint32_t>(kind))) << static_cast<uint32_t>(kind);
  }
  EXPECT_TRUE(categories.contains(kGroundRoad));
  EXPECT_TRUE(categories.contains(16));  // a motorway
  EXPECT_GT(tolls, 0u);
  EXPECT_GT(oneWays, 0u);
  EXPECT_GT(deadEnds, 0u);
  EXPECT_GT(forbiddenTurns, 0u);
}

TEST_F(CountryRoads, YardsLeadOutOntoTheirRoads) {
  ChartDescriptor chart;
  ChartSheet ways;
  ASSERT_TRUE(chart.Open(u"\\Maps\\a.trmap") && ways.Open(chart, ChartText::kYards));
  jNdxYard yards;
  ASSERT_TRUE(
      yards.Load(*chart.OpenObjectStream(u"", ChartText::kYardGraph, false, false), {.mapId = 1, .version = 1}));
  const demo::Region& region = country_.regions[0];
  ASSERT_GE(region.yards.size(), 10u);
  const auto routes =
      RouteSearch().FindExitRoutes(yards, {.element = 6, .position = 200}, RouteSearch::YardDrive::kOut);
  ASSERT_EQ(routes.size(), 2u);
  for (const auto& [exit, route] : routes) {
    SheetElement way;
    ASSERT_TRUE(ways.ReadGeometry(-exit.way, way));
    const demo::Line& road = region.roads[exit.roadElement - 1].points;
    const demo::Vec gate = country_.FromGeo(ways.Camera().ScreenToGeo(way.points[0]));
    EXPECT_LT(Distance(gate, PointAt(road, Length(road) * exit.position / 255)), 2);
  }
}

// Whoever drives off somewhere gets nearly everywhere, and back.
void EveryChart::ExpectRoadsHangTogether() {
  ASSERT_TRUE(router_ && router_->Graph());
  const jNdxGraph& graph = *router_->Graph();
  std::vector<bool> seen(graph.StateCount());
  std::vector<uint32_t> reached = {graph.StateOf(1)};
  const auto reach = [&](RoadLink link) {
    if (link.IsBlocked() || !graph.IsDrivable(link.Target()) || seen[link.Target()]) return;
    seen[link.Target()] = true;
    reached.push_back(link.Target());
  };
  for (size_t i = 0; i < reached.size(); ++i) {
    const uint32_t state = reached[i];
    for (const RoadLink link : graph.LinksOf(state)) reach(link);
    reach(graph.UturnOf(state));
  }
  uint32_t drivable = 0;
  for (uint32_t state = 2; state < graph.StateCount(); ++state) drivable += graph.IsDrivable(state);
  EXPECT_GT(reached.size(), drivable * 0.99);
}
