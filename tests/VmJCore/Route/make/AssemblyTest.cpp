// How a route is put together: on one chart, across several, and through yards.
#include <gtest/gtest.h>

#include "mapdata/MapsDocument.h"
#include "support/RouteLand.h"

namespace {

using Ways = std::vector<int32_t>;
using enum RouteEndKind;

struct Piece {
  int chart;
  RouterKind layer;
  RouteEndKind start, finish;

  bool operator==(const Piece&) const = default;
};
constexpr RouterKind kRoads = RouterKind::kRoads, kYards = RouterKind::kYards;

std::vector<Piece> PiecesOf(const RouteLand& land) {
  std::vector<Piece> pieces;
  for (const jRouteRecord& r : land.Records()) pieces.push_back({r.chart, r.layer, r.startKind, r.finishKind});
  return pieces;
}

// The records follow each other without a gap, and everything that tells a length or a time agrees.
void ExpectWhole(RouteLand& land, double lengthM, double toleranceM = 3) {
  double itemsM = 0, timeSec = 0, legendM = 0, legendSec = 0;
  std::optional<GeoPoint> end;
  for (const jRouteRecord& record : land.Records()) {
    if (end) { EXPECT_LT(GeoDistanceMeters(*end, record.ToGeo(record.points.front())), toleranceM); }
    end = record.ToGeo(record.points.back());
    for (const jPathItem& item : record.items) {
      itemsM += item.coveredLength * record.MetresPerUnit();
      timeSec += item.coveredLength * record.MetresPerUnit() / item.speed;
    }
  }
  for (const RouteLegendEntry& entry : land.manager->Legend()) {
    for (const jLegendItem& item : entry.items) {
      if (item.kind < jLegendItem::kLastStretch) continue;
      legendM += item.lengthM;
      legendSec += item.timeSec;
    }
  }
  const jRouteResult& view = land.manager->GetRouteView();
  EXPECT_NEAR(view.GetDistanceToEnd(), lengthM, toleranceM);
  EXPECT_NEAR(itemsM, lengthM, 8.0 * land.Records().size());  // items know their ends to a 255th of an element
  EXPECT_NEAR(legendM, itemsM, 1e-6);
  EXPECT_NEAR(view.GetTimeToEnd(), timeSec, 1e-6);
  EXPECT_NEAR(legendSec, timeSec, 1e-6);
}

void Change(RouteLand& land, uint8_t RouteSettingsRecord::*field, uint8_t value) {
  RouteSettingsRecord settings = land.manager->GetRouteSettings();
  settings.*field = value;
  land.manager->SetRouteSettings(settings);
}

// A yard between two streets, with a gate on each. The streets meet far in the east.
LandChart YardBetweenStreets() {
  LandChart town({-1000, -1000}, {3000, 1000});
  const int32_t south = town.Road({{-500, 0}, {500, 0}});
  town.Road({{500, 0}, {1500, 0}, {1500, 200}, {500, 200}});
  const int32_t north = town.Road({{-500, 200}, {500, 200}});
  town.YardExit(-town.YardWay({{2, 0}, {2, 80}}), south, 128);
  town.YardExit(town.YardWay({{2, 80}, {2, 200}}), north, 128);
  town.YardWay({{2, 80}, {102, 80}});
  return town;
}

}  // namespace

TEST(Assembly, JoinsPiecesOnTownCountryAndTown) {
  RouteLand land(TownsInACountry(2));
  const int a = land.Chart(1), b = land.Chart(2), country = land.Chart(3);
  ASSERT_TRUE(land.Route({{1510, 400}, {5490, 300}}));
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{a, kRoads, kRouteEnd, kBorder},
                                                {country, kRoads, kBorder, kBorder},
                                                {b, kRoads, kBorder, kRouteEnd}}));
  ExpectWhole(land, 400 + 4000 + 300);
  EXPECT_NEAR(land.manager->GetRouteView().GetRouteTotals().offRouteM, 10, 0.5);
  EXPECT_EQ(land.manager->GetMapIndexArray(16), (std::vector{std::min(a, b), std::max(a, b), country}));
  EXPECT_TRUE(land.manager->GetRouteAccess().GetBounds().Contains(PlaceAt({3500, 200})));

  // An end in the open country needs no piece of its own.
  ASSERT_TRUE(land.Route({{3700, 50}, {1500, 400}}));
  EXPECT_EQ(PiecesOf(land),
            (std::vector<Piece>{{country, kRoads, kRouteEnd, kBorder}, {a, kRoads, kBorder, kRouteEnd}}));
  ExpectWhole(land, 2200 + 400);

  // Without detail the finish stays on the chart that covers everything.
  Change(land, &RouteSettingsRecord::detailedRoute, 0);
  ASSERT_TRUE(land.Route({{1500, 400}, {5500, 300}}));
  EXPECT_EQ(PiecesOf(land),
            (std::vector<Piece>{{a, kRoads, kRouteEnd, kBorder}, {country, kRoads, kBorder, kRouteEnd}}));
}

TEST(Assembly, AnEndCloseToABorderStillEndsTheRoute) {
  RouteLand land(TownsInACountry(2));
  ASSERT_TRUE(land.Route({{1500, 400}, {3020, 0}}));  // 20 m beyond the town
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{land.Chart(1), kRoads, kRouteEnd, kRouteEnd}}));
  ASSERT_TRUE(land.Route({{2995, 0}, {3800, 0}}));  // 5 m before it ends
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{land.Chart(3), kRoads, kRouteEnd, kRouteEnd}}));
  ASSERT_TRUE(land.Route({{2995, 0}, {3020, 0}}));
  ExpectWhole(land, 25);
}

// The carriageways of a motorway meet in the middle of the town, and again a kilometre beyond its eastern border.
TEST(Assembly, LeavesAChartAndComesBackWhereItsOneWayRoadsDemandIt) {
  constexpr LandChart::Look kOneWay = {.speedBackKmh = 0};
  LandChart town({0, -1000}, {3000, 1000}), country({-1000, -3000}, {6000, 3000}, true);
  town.Road({{500, 0}, {1500, 0}});
  town.Road({{1500, 0}, {1600, -10}, {3100, -10}}, kOneWay);
  town.Road({{3100, 10}, {1600, 10}, {1500, 0}}, kOneWay);
  // The country's roads lie so far south that each place on the leaving carriageway is nearer to the entering one.
  country.Road({{500, -15}, {1500, -15}});
  country.Road({{1500, -15}, {1600, -22}, {3900, -22}, {4000, -15}}, kOneWay);
  country.Road({{4000, -15}, {3900, -8}, {1600, -8}, {1500, -15}}, kOneWay);
  RouteLand land({town, country});
  const int a = land.Chart(1), coarse = land.Chart(2);
  ASSERT_TRUE(land.Route({{1000, 0}, {2500, 12}}));
  EXPECT_EQ(land.Records().front().chart, a);
  EXPECT_EQ(land.Ways(), (Ways{1, 2, 2, 3, 3}));
  EXPECT_EQ(land.Records().back().finish.point, PlaceAt({2500, 12}));
  ASSERT_TRUE(land.Route({{2500, -11}, {1000, 0}}));
  EXPECT_EQ(PiecesOf(land),
            (std::vector<Piece>{{coarse, kRoads, kRouteEnd, kBorder}, {a, kRoads, kBorder, kRouteEnd}}));
  EXPECT_EQ(land.Ways(), (Ways{2, 3, 3, -1}));
  EXPECT_EQ(land.manager->GetOutcome(), RouteOutcome::kWhole);
}

TEST(Assembly, BeginsOnFootOnTheNearestRoadThatLeadsSomewhere) {
  LandChart town({-1000, -1000}, {2000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  town.Road({{200, 20}, {800, 20}}, {.speedKmh = 0, .speedBackKmh = 0, .category = 14});  // a path on its own
  RouteLand land({town});
  Change(land, &RouteSettingsRecord::routeType, kWalkingRoute);
  ASSERT_TRUE(land.Route({{500, 21}, {900, 0}}));
  EXPECT_EQ(land.Ways(), Ways{1});
}

// The same motorway, of which the country has only the middle.
TEST(Assembly, TurnsRoundAtTheNextExitBeyondABorderAndNotAtTheBorder) {
  constexpr LandChart::Look kOneWay = {.speedBackKmh = 0};
  LandChart town({0, -1000}, {3000, 1000}), country({-1000, -3000}, {6000, 3000}, true);
  town.Road({{500, 0}, {1500, 0}});
  town.Road({{1500, 0}, {1600, -10}, {3100, -10}}, kOneWay);
  town.Road({{3100, 10}, {1600, 10}, {1500, 0}}, kOneWay);
  country.Road({{500, 0}, {4000, 0}});
  country.Road({{4000, 0}, {5000, 0}});
  RouteLand land({town, country});
  ASSERT_TRUE(land.Route({{2500, -11}, {1000, 0}}));
  EXPECT_NEAR(land.manager->GetRouteView().GetDistanceToEnd(), 1500 + 3000, 15);
  ASSERT_TRUE(land.Route({{1000, 0}, {2500, 11}}));
  EXPECT_NEAR(land.manager->GetRouteView().GetDistanceToEnd(), 3000 + 1500, 15);
}

TEST(Assembly, BeginsInItsOwnChartHoweverFarTheCountrysRoadsAreThere) {
  LandChart town({0, -1000}, {9000, 1000}), country({-2000, -3000}, {13000, 3000}, true);
  town.Road({{100, 0}, {9100, 0}});
  country.Road({{-200, -2000}, {-200, 2000}});  // nearer to the start, but outside the town
  country.Road({{8000, 0}, {12000, 0}});
  RouteLand land({town, country});
  ASSERT_TRUE(land.Route({{200, 0}, {11000, 0}}));
  EXPECT_NEAR(land.manager->GetRouteView().GetDistanceToEnd(), 10800, 3);
}

TEST(Assembly, TheCountryStandsInForAChartWithoutRoads) {
  std::vector<LandChart> charts = TownsInACountry(1);
  charts[0] = LandChart({0, -1000}, {3000, 1000});
  charts[0].hasRoadGraph = false;
  RouteLand land(charts);
  ASSERT_TRUE(land.Route({{200, 0}, {2200, 0}}));
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{land.Chart(2), kRoads, kRouteEnd, kRouteEnd}}));
}

TEST(Assembly, ChartsThatTouchOrOverlapNeedNoMiddle) {
  for (const double overlap : {0, 400}) {
    std::vector<LandChart> charts = TownsInACountry(2);
    charts[1] = LandChart({3000 - overlap, -1000}, {7000, 1000});
    charts[1].Road({{2500, 0}, {6000, 0}});
    RouteLand land(charts);
    ASSERT_TRUE(land.Route({{1500, 400}, {5000, 0}}));
    EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{land.Chart(1), kRoads, kRouteEnd, kBorder},
                                                  {land.Chart(2), kRoads, kBorder, kRouteEnd}}));
    EXPECT_NEAR(land.manager->GetRouteView().GetDistanceToEnd(), 400 + 3500, 3) << overlap;
  }
}

TEST(Assembly, LeavesAndEntersAYardByTheCheapestExit) {
  RouteLand land({YardBetweenStreets()});
  ASSERT_TRUE(land.Route({{90, 82}, {-400, 0}}));
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{0, kYards, kRouteEnd, kYardExit}, {0, kRoads, kYardExit, kRouteEnd}}));
  EXPECT_EQ(land.Ways(), (Ways{-3, -1, -1}));
  ExpectWhole(land, 88 + 80 + 402);
  EXPECT_EQ(land.manager->Legend()[0].turnAtGate, jLegendItem::kRight);

  // The farther gate saves the long way round.
  ASSERT_TRUE(land.Route({{-400, 200}, {90, 82}}));
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{0, kRoads, kRouteEnd, kYardExit}, {0, kYards, kYardExit, kRouteEnd}}));
  EXPECT_EQ(land.Ways(), (Ways{3, -2, 3}));
  ExpectWhole(land, 402 + 120 + 88);
  EXPECT_EQ(land.manager->Legend()[0].turnAtGate, jLegendItem::kRight);

  ASSERT_TRUE(land.Route({{90, 82}, {3, 150}}));
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{0, kYards, kRouteEnd, kRouteEnd}}));
  ExpectWhole(land, 88 + 70);

  ASSERT_TRUE(land.Route({{30, 3}, {-400, 0}}));  // on the street beside the gate
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{0, kRoads, kRouteEnd, kRouteEnd}}));

  Change(land, &RouteSettingsRecord::useYards, 0);
  ASSERT_TRUE(land.Route({{90, 82}, {-400, 0}}));
  EXPECT_EQ(PiecesOf(land), (std::vector<Piece>{{0, kRoads, kRouteEnd, kRouteEnd}}));
  Change(land, &RouteSettingsRecord::useYards, 1);
  EXPECT_EQ(land.Records().front().layer, kYards);
}

TEST(Assembly, AYardMayOpenOntoAJunctionOfOneWayRoads) {
  LandChart town({-1000, -1000}, {1000, 1000});
  const int32_t in = town.Road({{-500, 0}, {0, 0}}, {.speedBackKmh = 0});
  const int32_t out = town.Road({{0, 0}, {500, 0}}, {.speedBackKmh = 0});
  town.YardExit(-town.YardWay({{0, 0}, {0, 100}}), in, 254);
  RouteLand land({town});
  ASSERT_TRUE(land.Route({{0, 90}, {300, 0}}));
  EXPECT_EQ(land.Records().back().ways, Ways{out});
  ExpectWhole(land, 390);
  ASSERT_TRUE(land.Route({{-300, 0}, {0, 90}}));
  EXPECT_EQ(land.Records().front().ways.front(), in);
  ExpectWhole(land, 390);
}

TEST(Assembly, EverySettingChangesTheRouteAsItSays) {
  LandChart town({-1000, -2000}, {6000, 2000});
  town.Road({{-500, 0}, {0, 0}});
  const int32_t side = town.Road({{0, 0}, {4000, 0}}, {.speedKmh = 120, .speedBackKmh = 0, .kind = RoadKind::kSideWay});
  const auto bow = [&](double north, LandChart::Look look) {
    return town.Road({{0, 0}, {2000, north}, {4000, 0}}, look);
  };
  const int32_t toll = bow(900, {.speedKmh = 110, .flags = RoadSpeeds::kToll});
  const int32_t ground = bow(-900, {.speedKmh = 90, .category = kGroundRoad});
  const int32_t free = bow(1200, {.speedKmh = 70});
  const int32_t slow = bow(400, {.speedKmh = 20});
  town.Road({{4000, 0}, {4500, 0}});
  RouteLand land({town});
  ASSERT_TRUE(land.Route({{-400, 0}, {4400, 0}}));
  EXPECT_EQ(land.Ways()[1], toll);
  using S = RouteSettingsRecord;
  const std::tuple<uint8_t S::*, uint8_t, int32_t> steps[] = {
      {&S::usePaidRoads, 0, ground},        {&S::useGroundRoads, 0, free},        {&S::routeType, kShortestRoute, slow},
      {&S::routeType, kWalkingRoute, side}, {&S::routeType, kFastestRoute, free}, {&S::useSideWays, 1, side}};
  for (const auto& [field, value, way] : steps) {
    Change(land, field, value);
    EXPECT_EQ(land.Ways()[1], way);
  }
}

TEST(Assembly, BeginsOnThePointsSideOfAWideRoad) {
  for (const bool leftTraffic : {false, true}) {
    LandChart town({-1000, -1000}, {3000, 1000});
    town.leftTraffic = leftTraffic;
    const int32_t avenue = town.Road({{0, 0}, {1000, 0}}, {.category = 16});
    town.Road({{1000, 0}, {1000, 100}, {0, 100}, {0, 0}});
    town.Road({{0, 0}, {-500, 0}});
    RouteLand land({town});
    ASSERT_TRUE(land.Route({{500, leftTraffic ? 8.0 : -8.0}, {-400, 0}}));
    EXPECT_EQ(land.Ways()[0], avenue);
    EXPECT_EQ(land.Ways()[1], -avenue);
    EXPECT_EQ(land.manager->Legend()[0].items[2].kind, jLegendItem::kUturn);
    EXPECT_EQ(land.manager->GetRouteView().IsDriveOnLeft(), leftTraffic);
    Change(land, &RouteSettingsRecord::allowUturn, 0);
    EXPECT_EQ(land.Ways(), (Ways{avenue, 2, 3}));
    Change(land, &RouteSettingsRecord::routeType, kShortestRoute);
    EXPECT_EQ(land.Ways(), (Ways{avenue, 2, 3}));
    Change(land, &RouteSettingsRecord::checkTwoWay, 0);
    EXPECT_EQ(land.Ways(), (Ways{-avenue, 3}));
  }
}

TEST(Assembly, TakesElementsOfAnySizeAndShape) {
  LandChart town({-1000, -1000}, {9000, 1000});
  std::vector<Spot> winding;
  for (int i = 0; i <= 200; ++i) winding.push_back({i * 4.0, i % 2 * 3.0});
  town.Road(winding);
  for (double x = 800; x < 810; ++x) town.Road({{x, 0}, {x + 1, 0}});
  town.Road({{810, 0}, {8810, 0}});
  RouteLand land({town});
  ASSERT_TRUE(land.Route({{0, 0}, {805.5, 0}}));
  EXPECT_EQ(land.Ways(), (Ways{1, 2, 3, 4, 5, 6, 7}));
  ExpectWhole(land, 1005.5);
  // Both lie within the same 255th of the long road.
  ASSERT_TRUE(land.Route({{830, 0}, {820, 0}}));
  EXPECT_EQ(land.Ways(), Ways{-12});
  EXPECT_NEAR(land.manager->GetRouteView().GetDistanceToEnd(), 10, 0.5);
}
