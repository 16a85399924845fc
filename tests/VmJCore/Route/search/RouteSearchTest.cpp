#include "VmJCore/Route/search/RouteSearch.h"

#include <gtest/gtest.h>

#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/search/PathItems.h"

namespace {

using Ways = std::vector<int32_t>;

// A toll road between two towns, a free way round it, a street that may only be driven towards the second town, and a
// field track beside all that.
constexpr int32_t kHome = 1, kToll = 2, kRound = 3, kTown = 4, kOneWay = 5, kTrack = 6;

RoadChart Land() {
  RoadChart chart;
  chart.Add({{0, 0}, {1000, 0}}, {.from = 1, .to = 2, .street = 11});
  chart.Add({{1000, 0}, {5000, 0}},
            {.from = 2, .to = 3, .speedKmh = 90, .speedBackKmh = 90, .flags = RoadSpeeds::kToll});
  chart.Add({{1000, 0}, {1000, 1000}, {5000, 1000}, {5000, 0}},
            {.from = 2, .to = 3, .speedKmh = 60, .speedBackKmh = 60});
  chart.Add({{5000, 0}, {6000, 0}}, {.from = 3, .to = 4, .street = 12});
  chart.Add({{1000, 0}, {3000, -600}, {5000, 0}}, {.from = 2, .to = 3, .speedKmh = 20, .speedBackKmh = 0});
  chart.Add({{1000, 0}, {5000, 10}}, {.from = 2, .to = 3, .speedKmh = 6, .speedBackKmh = 6, .category = kGroundRoad});
  return chart;
}

jRoadPoint At(int32_t element, uint8_t position) { return {.element = element, .position = position}; }

struct LandSearch {
  RoadDevice device{Land().Build()};
  RouteSearch search;

  jSearchResult Find(jRoadPoint start, jRoadPoint finish) {
    return search.FindRoute(*device.router, device.settings, {&start, 1}, {&finish, 1});
  }
  Ways WaysOf(jRoadPoint start, jRoadPoint finish) {
    Ways ways;
    for (const jPathItem& item : Find(start, finish).items) ways.push_back(item.way);
    return ways;
  }
};

}  // namespace

TEST(RouteSearch, GoesTheWayTheSettingsWant) {
  LandSearch land;
  jRouteSettings& settings = land.device.settings;
  const jRoadPoint home = At(kHome, 0), town = At(kTown, 255);
  EXPECT_EQ(land.WaysOf(home, town), (Ways{kTown, kToll, kHome}));
  settings.usePaidRoads = false;
  land.device.router->Reload();
  EXPECT_EQ(land.WaysOf(home, town), (Ways{kTown, kRound, kHome}));
  settings.routeType = kShortestRoute;
  EXPECT_EQ(land.WaysOf(home, town), (Ways{kTown, kTrack, kHome}));
  settings.useGroundRoads = false;
  land.device.router->Reload();
  EXPECT_EQ(land.WaysOf(home, town), (Ways{kTown, kOneWay, kHome}));
  EXPECT_EQ(land.WaysOf(town, home), (Ways{-kHome, -kRound, -kTown}));
  settings.routeType = kWalkingRoute;
  land.device.router->Reload();
  EXPECT_EQ(land.WaysOf(town, home), (Ways{-kHome, -kToll, -kTown}));
}

TEST(RouteSearch, LeavesClosedRoadsAndKeepsThemClosed) {
  LandSearch land;
  land.device.settings.usePaidRoads = false;
  const jNdxGraph& graph = *land.device.router->Graph();
  EXPECT_EQ(land.WaysOf(At(kToll, 100), At(kTown, 100)), (Ways{kTown, kToll}));
  EXPECT_TRUE(graph.IsClosed(graph.StateOf(kToll)));
  EXPECT_EQ(land.WaysOf(At(kHome, 100), At(kTown, 100)), (Ways{kTown, kRound, kHome}));
}

// The finish lies behind: once round and back to the same road.
TEST(RouteSearch, GoesRoundForAFinishBehindOnAOneWayRoad) {
  LandSearch land;
  EXPECT_EQ(land.WaysOf(At(kOneWay, 200), At(kOneWay, 50)), (Ways{kOneWay, -kToll, kOneWay}));
  EXPECT_EQ(land.WaysOf(At(kOneWay, 50), At(kOneWay, 200)), (Ways{kOneWay}));
  const jSearchResult round = land.Find(At(kOneWay, 200), At(kOneWay, 50));
  EXPECT_EQ(round.items.front().coveredLength, round.items.front().length * 50 / 255);
  EXPECT_EQ(round.items.back().coveredLength, round.items.back().length * 55 / 255);
}

TEST(RouteSearch, TellsStreetsLengthsAndTimes) {
  LandSearch land;
  const jSearchResult result = land.Find(At(kHome, 51), At(kTown, 102));
  ASSERT_EQ(result.items.size(), 3u);
  const jPathItem &town = result.items[0], &toll = result.items[1], &home = result.items[2];
  EXPECT_EQ(home.street, 11u);
  EXPECT_EQ(town.street, 12u);
  EXPECT_EQ(home.coveredLength, 800u);
  EXPECT_EQ(town.coveredLength, 400u);
  EXPECT_EQ(toll.coveredLength, 4000u);
  constexpr uint32_t kStraightOn = 2 * 60;
  EXPECT_EQ(toll.timeUnits, 4000u * 64 / 90 + kStraightOn);
  EXPECT_EQ(town.timeUnits, 1000u * 64 / 50);
  EXPECT_NEAR(town.speed, 50 / 3.6, 0.01);

  // The shortest way takes as long as it takes.
  land.device.settings.routeType = kShortestRoute;
  EXPECT_EQ(land.Find(At(kHome, 51), At(kTown, 102)).items[0].timeUnits, town.timeUnits);
  land.device.settings.routeType = kWalkingRoute;
  EXPECT_NEAR(land.Find(At(kHome, 51), At(kTown, 102)).items[0].speed, 5 / 3.6, 0.01);
}

TEST(RouteSearch, AvoidsTraffic) {
  LandSearch land;
  MapRouter& router = *land.device.router;
  const jNdxGraph& graph = *router.Graph();
  const jRoadPoint home = At(kHome, 0), town = At(kTown, 255);
  jSearchResult before = land.Find(home, town);
  std::ranges::reverse(before.items);
  const uint32_t timeBefore = before.items[1].timeUnits;
  const auto jam = [&](auto layer) {
    layer->SetSpeed(graph.StateOf(kToll), {10});
    layer->Finish();
    router.SetTraffic(std::move(layer));
  };
  for (const bool isTable : {false, true}) {
    if (isTable) {
      jam(std::make_unique<jJamTable>(graph, jJamTable::kTraffic));
    } else {
      jam(std::make_unique<jJamDense>(graph, *router.Cache()));
    }
    land.device.settings.calcUsingJams = true;
    EXPECT_EQ(land.WaysOf(home, town), (Ways{kTown, kRound, kHome})) << isTable;
    EXPECT_EQ(land.WaysOf(town, home), (Ways{-kHome, -kToll, -kTown})) << isTable;
    // The route that was being driven takes longer now.
    RouteSearch::UpdateTimes(router, land.device.settings, before.items);
    EXPECT_GT(before.items[1].timeUnits, 5 * timeBefore) << isTable;
    land.device.settings.calcUsingJams = false;
    EXPECT_EQ(land.WaysOf(home, town), (Ways{kTown, kToll, kHome})) << isTable;
  }
}

TEST(RouteSearch, DenseTrafficGoesBeforeATableOfUsualSpeeds) {
  LandSearch land;
  MapRouter& router = *land.device.router;
  const jNdxGraph& graph = *router.Graph();
  auto traffic = std::make_unique<jJamDense>(graph, *router.Cache());
  traffic->SetSpeed(graph.StateOf(kToll), {3});
  router.SetTraffic(std::move(traffic));
  auto usual = std::make_unique<jJamTable>(graph, jJamTable::kUsual);
  usual->SetSpeed(graph.StateOf(-kTrack), {5});
  usual->Finish();
  router.SetUsualSpeeds(std::move(usual));
  EXPECT_EQ(land.WaysOf(At(kHome, 0), At(kTown, 255)), (Ways{kTown, kRound, kHome}));
}

TEST(RouteSearch, WithSmoothingAJamHasToBeWorseToMoveTheWay) {
  LandSearch land;
  MapRouter& router = *land.device.router;
  const auto slowestEndured = [&](uint8_t smoothing) {
    land.device.settings.smoothRoute = smoothing;
    uint32_t speedKmh = 1;
    for (; speedKmh < 100; ++speedKmh) {
      auto traffic = std::make_unique<jJamDense>(*router.Graph(), *router.Cache());
      traffic->SetSpeed(jNdxGraph::StateOf(kToll), {speedKmh});
      router.SetTraffic(std::move(traffic));
      if (land.WaysOf(At(kHome, 0), At(kTown, 255)) == Ways{kTown, kToll, kHome}) break;
    }
    return speedKmh;
  };
  EXPECT_LT(slowestEndured(2), slowestEndured(0));
}

TEST(RouteSearch, AClosedTurnIsNoCheaperFromTheEndOfTheFirstRoad) {
  LandSearch land;
  MapRouter& router = *land.device.router;
  const jNdxGraph& graph = *router.Graph();
  auto traffic = std::make_unique<jJamDense>(graph, *router.Cache());
  traffic->SetSpeed(graph.StateOf(kHome), {0, graph.StateOf(kToll)});
  router.SetTraffic(std::move(traffic));
  land.device.settings.smoothRoute = 1;
  EXPECT_EQ(land.WaysOf(At(kHome, 255), At(kTown, 255)), (Ways{kTown, kRound, kHome}));
}

TEST(RouteSearch, OneToManyGivesTheWaysOfSingleSearches) {
  LandSearch land;
  std::vector<jRoadPoint> places = {At(1000, 0)};
  for (int32_t element = kHome; element <= kTrack; ++element) {
    places.insert(places.end(), {At(element, 30), At(element, 200)});
    places.push_back({.element = element, .position = 120, .oneDirection = 1, .direction = 0});
  }
  const auto waysOf = [](const jSearchResult& result) {
    Ways ways;
    for (const jPathItem& item : result.items) ways.insert(ways.end(), {item.way, int32_t(item.timeUnits)});
    return ways;
  };
  for (const RouteType type : {kFastestRoute, kShortestRoute, kWalkingRoute}) {
    land.device.settings.routeType = type;
    for (const jRoadPoint& end : places) {
      for (const bool forward : {true, false}) {
        std::vector<jRoadPoint> points = places;
        points.insert(forward ? points.begin() : points.end(), end);
        const auto all = land.search.FindRouteThrough(*land.device.router, land.device.settings, points, forward);
        ASSERT_EQ(all.size(), places.size());
        for (size_t i = 0; i < places.size(); ++i) {
          EXPECT_EQ(waysOf(all[i]), waysOf(forward ? land.Find(end, places[i]) : land.Find(places[i], end)))
              << "type " << type << ", from element " << end.element << " at " << int{end.position} << " to " << i;
        }
      }
    }
  }
}

TEST(RouteSearch, FindsNothingWhereThereIsNothing) {
  LandSearch land;
  EXPECT_TRUE(land.WaysOf(At(kHome, 0), At(1000, 0)).empty());
  EXPECT_TRUE(land.WaysOf(At(0, 0), At(0, 0)).empty());
  EXPECT_TRUE(land.WaysOf(At(-kHome, 0), At(kTown, 0)).empty());
  const jRoadPoint home = At(kHome, 0);
  EXPECT_TRUE(land.search.FindRoute(*land.device.router, land.device.settings, {&home, 1}, {}).items.empty());
}
