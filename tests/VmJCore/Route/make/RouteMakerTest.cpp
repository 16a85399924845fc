#include "VmJCore/Route/make/RouteMaker.h"

#include <gtest/gtest.h>

#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Route/make/RouteState.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "mapdata/MapFolder.h"
#include "support/RouteLand.h"

namespace {

using enum RouteEndKind;

// A record that was taken over from the route before shares its camera with the old one.
std::vector<std::shared_ptr<const TrCamera>> CamerasOf(std::span<const jRouteRecord> records) {
  std::vector<std::shared_ptr<const TrCamera>> cameras;
  for (const jRouteRecord& record : records) cameras.push_back(record.camera);
  return cameras;
}

// A maker of its own, beside the manager that provides the routers.
struct Making {
  explicit Making(const std::vector<Spot>& spots) : land(TownsInACountry(2)) {
    land.Route(spots);
    maker.SetRouteSet(&land.points);
    maker.Make(MakeReason::kNewPoints);
  }

  platform::TestClock clock{1000, 0};
  RouteLand land;
  RouteMapSet maps{land.Maps()};
  jRouteSettings settings = {.sayNewRoute = true};
  int newRoutes = 0;
  jRouteMaker maker{maps, settings, {.onNewRoute = [this] { ++newRoutes; }}};
};

RouteEndpoint CarAt(Spot spot, double courseDeg) {
  RouteEndpoint car;
  car.position = PlaceAt(spot);
  car.courseDeg = courseDeg;
  car.speedKmh = 40;
  return car;
}

// A state file is taken only for a route with as many records as legs. These charts overlap so little that no leg is cut.
struct FourCharts {
  FourCharts() : land(Charts()) { EXPECT_TRUE(land.Route({{100, 0}, {1004, 0}, {2004, 0}, {3004, 0}, {3500, 0}})); }

  static std::vector<LandChart> Charts() {
    std::vector<LandChart> charts;
    for (double west = 0; west < 4000; west += 1000) {
      charts.emplace_back(Spot{west, -500}, Spot{west + 1008, 500}).Road({{west, 0}, {west + 1008, 0}});
    }
    return charts;
  }

  RouteLand land;
};

}  // namespace

TEST(RouteMaker, MovingAViaPointRoutesOnlyItsLegs) {
  RouteLand land(TownsInACountry(1));
  ASSERT_TRUE(land.Route({{100, 0}, {600, 0}, {1500, 300}, {2000, 0}, {2900, 0}}));
  const auto before = CamerasOf(land.Records());
  ASSERT_TRUE(land.Route({{100, 0}, {600, 0}, {1500, 400}, {2000, 0}, {2900, 0}}));
  const auto after = CamerasOf(land.Records());
  ASSERT_EQ(after.size(), 4u);
  for (size_t leg = 0; leg < 4; ++leg) EXPECT_EQ(before[leg] == after[leg], leg == 0 || leg == 3) << leg;
  const RouteTotals& totals = land.manager->GetRouteView().GetRouteTotals();
  EXPECT_NEAR(totals.distToEndM, 500, 1);
  EXPECT_NEAR(totals.laterLegsM, 1300 + 900 + 900, 2);

  // A via point that becomes the finish ends the route.
  ASSERT_TRUE(land.Route({{100, 0}, {600, 0}}));
  EXPECT_EQ(land.Records()[0].camera, before[0]);
  EXPECT_EQ(land.Records()[0].finishKind, kRouteEnd);
}

TEST(RouteMaker, KeepsTheRouteThatTheCarIsOnAndTellsOfAnother) {
  Making making({{1500, 400}, {2900, 0}});
  jRouteMaker& maker = making.maker;
  const auto first = CamerasOf(maker.Records());
  RouteEndpoint car = CarAt({2000, 0}, 90);
  EXPECT_FALSE(maker.Make(MakeReason::kLeftRoute, &car));
  EXPECT_EQ(CamerasOf(maker.Records()), first);
  EXPECT_EQ(making.land.points.GetStart(), PlaceAt({1500, 400}));

  // Each of these leaves the route before it; the driver hears of that at most once in five seconds.
  const std::tuple<uint32_t, RouteEndpoint, int> turns[] = {{2000, CarAt({1000, 0}, 90), 0},
                                                            {4000, CarAt({1000, 0}, 270), 1},
                                                            {3000, CarAt({1500, 200}, 0), 1},
                                                            {3000, CarAt({900, 0}, 90), 2}};
  for (const auto& [waitMs, position, told] : turns) {
    making.clock.Advance(waitMs);
    EXPECT_TRUE(maker.Make(MakeReason::kLeftRoute, &position));
    EXPECT_EQ(making.land.points.GetStart(), position.position);
    EXPECT_EQ(making.newRoutes, told);
  }
  // At the border of a chart the driver stays on his road.
  making.clock.Advance(10'000);
  car = CarAt({1500, 200}, 0);
  EXPECT_TRUE(maker.Make(MakeReason::kLeftChart, &car));
  EXPECT_EQ(making.newRoutes, 2);
}

TEST(RouteMaker, GoesOnFromAStopoverAndEndsAtTheLastRecord) {
  Making making({{1500, 400}, {5500, 300}, {6500, 0}});
  jRouteMaker& maker = making.maker;
  ASSERT_EQ(maker.Records().size(), 4u);
  EXPECT_EQ(maker.Records()[2].ordinal, 2);
  const auto lastLeg = maker.Records()[3].camera;
  maker.DropPassedPoint();
  EXPECT_EQ(maker.Current(), &maker.Records()[1]);
  EXPECT_NEAR(maker.ComputeRouteTotals().restOfLegM, 1800, 3);

  maker.StopoverReached(nullptr);
  ASSERT_EQ(maker.Records().size(), 1u);
  EXPECT_EQ(maker.Current()->camera, lastLeg);
  EXPECT_EQ(maker.Current()->startKind, kRouteEnd);
  SavedRoutes saved;
  saved.SetFolder(u"\\Navi\\");
  ASSERT_TRUE(saved.Load());
  EXPECT_LT(MetresBetween(saved.GetStart(), {5500, 300}), 0.1);
  EXPECT_EQ(saved.CountVias(), 0u);

  maker.DropPassedPoint();
  EXPECT_TRUE(maker.Records().empty());
  EXPECT_FALSE(making.land.points.HasPoints());
  EXPECT_TRUE(maker.GetElementFlags(making.land.Chart(2), RouterKind::kRoads).empty());
}

TEST(RouteMaker, DropsViaPointsThatLeadNowhere) {
  RouteLand land(TownsInACountry(1));
  ASSERT_TRUE(land.Route({{100, 0}, {600, 0}, {600, 0}, {900, 0}, {900, 0}}));
  land.points.AddVia({0, 0});
  ASSERT_TRUE(land.manager->MakeRoute());
  EXPECT_EQ(land.points.CountVias(), 1u);
  EXPECT_EQ(land.Records().size(), 2u);
}

TEST(RouteState, HandsARouteOverManyChartsToTheNextMaker) {
  FourCharts four;
  RouteLand& land = four.land;
  const std::vector<int32_t> ways = land.Ways();
  const double lengthM = land.manager->GetRouteView().GetDistanceToEnd();
  ASSERT_EQ(ways.size(), 4u);
  land.Restart();
  std::vector<uint8_t> file;
  EXPECT_FALSE(ReadWholeFile(u"\\Navi\\rmstate.bin", file));
  EXPECT_EQ(land.manager->GetOutcome(), RouteOutcome::kWhole);
  const auto loaded = CamerasOf(land.Records());
  ASSERT_TRUE(land.manager->MakeRoute());
  EXPECT_EQ(CamerasOf(land.Records()), loaded);
  EXPECT_EQ(land.Ways(), ways);
  EXPECT_EQ(land.manager->GetRouteView().GetDistanceToEnd(), lengthM);

  // With other charts the file is of no use.
  land.manager.reset();
  land.Maps().SetChartEnabled(land.Chart(4), false);
  land.Restart();
  EXPECT_FALSE(land.manager->IsRoute());
}

TEST(RouteState, RefusesWhatIsCutOrDoesNotFit) {
  FourCharts four;
  four.land.manager.reset();
  std::vector<uint8_t> file;
  ASSERT_TRUE(ReadWholeFile(u"\\Navi\\rmstate.bin", file));
  four.land.Restart();
  const std::optional<RouteState> whole = ReadRouteState(file);
  ASSERT_TRUE(whole);
  EXPECT_EQ(WriteRouteState(*whole), file);
  for (size_t size = 0; size < file.size(); ++size) EXPECT_FALSE(ReadRouteState(std::span(file).first(size))) << size;
  EXPECT_EQ(WriteRouteState({{}, {jRouteRecord()}, {jRouteSegment()}}).size(), 8u + 4 + 4 + 361 + 4 + 120);

  const std::function<void(jRouteRecord&)> damages[] = {
      [](jRouteRecord& r) { r.heights.pop_back(); },    [](jRouteRecord& r) { r.itemNames[0] = 7; },
      [](jRouteRecord& r) { r.firstPoints[0] = 1; },    [](jRouteRecord& r) { r.chart = 9; },
      [](jRouteRecord& r) { r.layer = RouterKind{5}; }, [](jRouteRecord& r) { r.ways[0] = r.items[0].way = 2; }};
  for (const auto& damage : damages) {
    RouteState state = *whole;
    damage(state.records[1]);
    std::optional<RouteState> read = ReadRouteState(WriteRouteState(state));
    EXPECT_FALSE(read && BindToCharts(*read, RouteMapSet(four.land.Maps()))) << &damage - damages;
  }
}
