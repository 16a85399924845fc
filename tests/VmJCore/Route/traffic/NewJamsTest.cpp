// What becomes of a route when the traffic on it changes.
#include <gtest/gtest.h>

#include "TrUtils/TimeUtils.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "navserv/JamPacketWriter.h"
#include "platform/Clock.h"
#include "support/RouteLand.h"

namespace {

// Two towns on a highway, and in each of them a straight road between two junctions, with a way round it.
struct NewJams : testing::Test {
  static constexpr int32_t kStraight = 2, kRound = 3;

  static std::vector<LandChart> Charts() {
    constexpr LandChart::Look kFast = {.speedKmh = 90, .speedBackKmh = 90};
    std::vector<LandChart> charts;
    LandChart country({-1000, -3000}, {13000, 3000}, true);
    for (const double west : {0.0, 6000.0}) {
      LandChart& town = charts.emplace_back(Spot{west, -1000}, Spot{west + 5000, 1000});
      town.Road({{west - 100, 0}, {west + 1000, 0}}, kFast);
      town.Road({{west + 1000, 0}, {west + 3000, 0}}, {.speedKmh = 90, .speedBackKmh = 90, .flags = RoadSpeeds::kToll});
      town.Road({{west + 1000, 0}, {west + 1000, 500}, {west + 3000, 500}, {west + 3000, 0}}, kFast);
      town.Road({{west + 3000, 0}, {west + 5100, 0}}, kFast);
    }
    for (double x = -500; x < 12000; x += 1000) country.Road({{x, 0}, {x + 1000, 0}}, kFast);
    charts.push_back(country);
    return charts;
  }

  NewJams() : land(Charts()) {
    maker.SetRouteSet(&land.points);
    car.position = PlaceAt({300, 0});
    car.courseDeg = 90;
    car.speedKmh = 40;
  }

  void Route(const std::vector<Spot>& spots) {
    land.Route(spots);
    maker.Make(MakeReason::kNewPoints);
  }
  // On the straight road of the town with this map id.
  bool Hear(uint32_t town, std::initializer_list<navserv::Jam> jams) {
    constexpr uint32_t kPauseMs = 10'000;
    const std::vector<uint8_t> packet = navserv::WriteJamPacket(jams);
    clock.Advance(kPauseMs);
    maps.GetRouter(land.Chart(town))->Jams().RefreshJams({packet, RouterTraffic::kRecords, 0, OleNow()}, OleNow());
    return maker.Make(MakeReason::kNewJams, &car);
  }
  bool Takes(int32_t way, size_t record) const {
    return std::ranges::count(maker.Records()[record].ways, way) +
           std::ranges::count(maker.Records()[record].ways, -way);
  }
  double TotalSec() const {
    const RouteTotals totals = maker.ComputeRouteTotals();
    return totals.timeToEndSec + totals.restOfLegSec + totals.laterLegsSec;
  }

  platform::TestClock clock{1000, 1'262'563'200'000'000};
  RouteLand land;
  RouteMapSet maps{land.Maps()};
  jRouteSettings settings = {.sayNewRoute = true};
  int announced = 0;
  jRouteMaker maker{maps, settings, {.onNewRoute = [this] { ++announced; }}};
  RouteEndpoint car;
};

}  // namespace

TEST_F(NewJams, BehindTheNextStopMoveTheWayThere) {
  Route({{200, 0}, {800, 0}, {4000, 0}, {800, 0}});
  const double usualSec = TotalSec();
  ASSERT_EQ(maker.Records().size(), 3u);
  const auto firstLeg = maker.Records()[0].camera;

  // A small one costs only time.
  EXPECT_FALSE(Hear(1, {{kStraight, 0, 60, 60}}));
  EXPECT_NEAR(TotalSec(), usualSec + 40, 2);
  EXPECT_TRUE(Hear(1, {{kStraight, 0, 60, 10}}));
  EXPECT_TRUE(Takes(kRound, 1));
  EXPECT_TRUE(Takes(kStraight, 2));  // That is the way back.
  EXPECT_NEAR(TotalSec(), usualSec + 40, 15);
  EXPECT_TRUE(Hear(1, {{kRound, 0, 60, 0}, {-kStraight, 0, 60, 0}}));
  EXPECT_TRUE(Takes(kStraight, 1));
  EXPECT_TRUE(Takes(kRound, 2));
  // Where every way is closed, the route stays and keeps its time.
  const double before = TotalSec();
  EXPECT_FALSE(Hear(1, {{kRound, 0, 60, 0}, {kStraight, 0, 60, 0}, {-kRound, 0, 60, 0}, {-kStraight, 0, 60, 0}}));
  EXPECT_NEAR(TotalSec(), before, 1);

  EXPECT_TRUE(Hear(1, {{4, 0, 60, 90}}));
  EXPECT_NEAR(TotalSec(), usualSec, 1);
  EXPECT_EQ(maker.Records()[0].camera, firstLeg);
  EXPECT_EQ(land.points.GetStart(), PlaceAt({200, 0}));
  // The driver would look for the new route ahead of him.
  EXPECT_EQ(announced, 0);
}

TEST_F(NewJams, OnAnotherChartMoveTheWayThereOnceTheyCostAMinute) {
  for (const bool hasStop : {false, true}) {
    Route(hasStop ? std::vector<Spot>{{200, 0}, {800, 0}, {10000, 0}} : std::vector<Spot>{{200, 0}, {10000, 0}});
    const size_t last = maker.Records().size() - 1;
    ASSERT_EQ(maker.Records()[last].chart, land.Chart(2));
    const double usualSec = TotalSec();
    EXPECT_FALSE(Hear(2, {{kStraight, 0, 60, 60}}));
    EXPECT_NEAR(TotalSec(), usualSec + 40, 2);
    EXPECT_TRUE(Hear(2, {{kStraight, 0, 60, 10}})) << hasStop;
    EXPECT_TRUE(Takes(kRound, last)) << hasStop;
    EXPECT_NEAR(TotalSec(), usualSec + 40, 15);
    EXPECT_EQ(std::exchange(announced, 0), hasStop ? 0 : 1);
    Hear(2, {{4, 0, 60, 90}});
    announced = 0;
  }
}

TEST_F(NewJams, LeadOverATollRoadOnlyWhileThereIsNoOtherWay) {
  settings.usePaidRoads = false;
  RouteSettingsRecord record = land.manager->GetRouteSettings();
  record.usePaidRoads = 0;
  land.manager->SetRouteSettings(record);
  for (const bool hasStop : {false, true}) {
    Route(hasStop ? std::vector<Spot>{{200, 0}, {800, 0}, {4000, 0}} : std::vector<Spot>{{200, 0}, {4000, 0}});
    const size_t last = maker.Records().size() - 1;
    EXPECT_TRUE(Takes(kRound, last));
    Hear(1, {{kRound, 0, 60, 0}});
    EXPECT_TRUE(Takes(kStraight, last));
    Hear(1, {{4, 0, 60, 90}});
    EXPECT_TRUE(Takes(kRound, last)) << hasStop;
  }
}
