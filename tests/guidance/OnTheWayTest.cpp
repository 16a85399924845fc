// What may happen between the start of a route and its finish.
#include <gtest/gtest.h>

#include <cmath>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/RouteHooks.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/traffic/TariRecord.h"
#include "guidance/Guidance.h"
#include "mapdata/MapFolder.h"
#include "platform/Clock.h"
#include "support/Navigator.h"
#include "support/RouteLand.h"

namespace {

struct Arrivals final : RouteHooks {
  void OnRouteChanged() override {}
  void OnRoutePointReached(GeoPoint, std::u16string_view) override { ++count; }
  int count = 0;
};

class OnTheWay : public testing::Test {
protected:
  void Open(const std::vector<LandChart>& charts) {
    land.emplace(charts);
    land->manager->SetGuidance(&guidance);
    land->manager->SetRouteHooks(&arrivals);
  }
  void Fix(Spot at, double speedKmh, double courseDeg) {
    RouteEndpoint fix;
    fix.position = PlaceAt(at);
    fix.courseDeg = courseDeg;
    fix.speedKmh = speedKmh;
    fix.hdop = 1;
    clock.Advance(1000);
    land->manager->CalcStateOnRoute(fix, platform::TickCount());
  }
  // Eastwards, with a fix each second.
  void Drive(double fromX, double toX, double speedKmh = 50) {
    for (double x = fromX; x <= toX; x += speedKmh / 3.6) Fix({x, 0}, speedKmh, 90);
  }
  void Stand(double x) {
    for (int second = 0; second < 8; ++second) Fix({x, 0}, 0, 90);
  }
  void Set(auto change) {
    RouteSettingsRecord settings = land->manager->GetRouteSettings();
    change(settings);
    land->manager->SetRouteSettings(settings);
  }

  platform::TestClock clock{1000, 0};
  Guidance guidance;
  Arrivals arrivals;
  std::optional<RouteLand> land;
};

}  // namespace

TEST_F(OnTheWay, AStopLeavesAFinishToWhichThereIsNoWay) {
  std::vector<LandChart> charts = TownsInACountry(1);
  charts[0].Road({{200, 800}, {600, 800}});  // an island
  Open(charts);
  ASSERT_TRUE(land->Route({{100, 0}, {900, 0}, {400, 800}}));
  Drive(100, 905);
  Stand(905);
  EXPECT_EQ(arrivals.count, 1);
  EXPECT_EQ(land->points.CountVias(), 0);
  EXPECT_TRUE(land->points.GetFinish().IsSet());
}

// The way is searched for again and again.
TEST_F(OnTheWay, ACarWithoutAWayToItsFinishKeepsItsRoad) {
  std::vector<LandChart> charts = TownsInACountry(1);
  charts[0].Road({{200, 800}, {600, 800}});
  Open(charts);
  EXPECT_FALSE(land->Route({{100, 0}, {400, 800}}));
  for (double x = 100; x < 700; x += 14) {
    Fix({x, 8}, 50, 90);
    RouteEndpoint shown;
    ASSERT_TRUE(land->manager->GetRouteView().GetRoutePosition(shown)) << x;
    EXPECT_LT(MetresBetween(shown.position, {x, 0}), 1) << x;
  }
}

TEST_F(OnTheWay, ADetailedChartWithoutRoadsIsNoReasonForAnotherRoute) {
  std::vector<LandChart> charts = TownsInACountry(1);
  charts[0] = LandChart({0, -1000}, {3000, 1000});
  charts[0].hasRoadGraph = false;
  Open(charts);
  ASSERT_TRUE(land->Route({{200, 0}, {2900, 0}}));
  const uint32_t before = land->manager->GetMakeCounter();
  Drive(200, 2400, 30);
  EXPECT_LE(land->manager->GetMakeCounter() - before, 1);
}

// The next exit of the motorway lies beyond the town's chart. The coarse chart's motorway runs 20 m beside the true one,
// where each of the town's bridges is nearer.
TEST_F(OnTheWay, ACarOnTheMotorwayIsNotPutOnABridgeAboveIt) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  town.Road({{0, 0}, {2900, 0}}, {.speedBackKmh = 0});
  for (double x = 0; x < 3000; x += 20) {
    town.Road({{x, 300}, {x + 20, 300}});
    town.Road({{x, 300}, {x, -300}});
  }
  town.Road({{3000, 300}, {3100, 300}});
  country.Road({{0, -20}, {5000, -20}}, {.speedBackKmh = 0});
  country.Road({{5000, -20}, {5000, 300}, {0, 300}});
  Open({town, country});
  ASSERT_TRUE(land->Route({{100, 0}, {50, 300}}));
  for (double x = 100; x < 2500; x += 14) {
    Fix({x, 0}, 50, 90);
    ASSERT_GT(land->manager->GetRouteView().GetDistanceToEnd(), 5000) << x;
  }
}

// The town's chart ends before the bend, the coarse one's road lies beyond the border there, and the way on touches the town
// once more.
TEST_F(OnTheWay, ACarThatLeavesAChartIsNotSentBack) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  town.Road({{2995, 0}, {0, 0}, {0, 800}, {2995, 800}});
  country.Road({{0, -30}, {3010, -30}, {3010, 800}, {2000, 800}, {2000, 4000}});
  Open({town, country});
  ASSERT_TRUE(land->Route({{2000, 0}, {2000, 4000}}));
  const auto restM = [this] { return land->manager->GetRouteView().GetDistanceToEnd(); };
  Drive(2000, 3010);
  for (double y = 5; y < 400; y += 10) {
    Fix({3010, y}, 36, 0);
    ASSERT_LT(restM(), 5100) << y;
  }
  EXPECT_NEAR(restM(), 4605, 20);
}

// The car goes north on a street that only the town's chart has. On the coarse one a trunk road to the north lies nearest.
TEST_F(OnTheWay, ACarOnARoadThatTheCoarseChartLacksIsNotLedAstray) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  for (LandChart* chart : {&town, &country}) {
    for (const double x : {0, 1000, 2000, 3000}) chart->Road({{x, 0}, {x + 1000, 0}});
    chart->Road({{1000, 0}, {940, 60}, {940, 2900}});
  }
  town.Road({{1000, 0}, {1000, 300}, {2000, 300}, {2000, 0}});
  country.Road({{4000, 0}, {8000, 0}});
  country.Road({{940, 2900}, {8000, 2900}, {8000, 0}});
  Open({town, country});
  for (double y = 100; y < 150; y += 10) Fix({1000, y}, 36, 0);
  land->points.SetFinish(PlaceAt({7000, 0}));
  land->manager->MakeRoute();
  Fix({1000, 150}, 36, 0);
  EXPECT_NEAR(land->manager->GetRouteView().GetDistanceToEnd(), 6450, 20);
}

// The coarse chart's motorway lies 10 m beside the true one, so that its other carriageway is nearer.
TEST_F(OnTheWay, ACarOnTheMotorwayIsNotSentBackByTheCoarseChart) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  for (const auto& [chart, y] : {std::pair(&town, 0.0), std::pair(&country, -10.0)}) {
    chart->Road({{-1500, y}, {2000, y}}, {.speedBackKmh = 0});
    chart->Road({{2000, y}, {3500, y}}, {.speedBackKmh = 0});
    chart->Road({{3500, y + 15}, {2000, y + 15}}, {.speedBackKmh = 0});
    chart->Road({{2000, y + 15}, {-1500, y + 15}}, {.speedBackKmh = 0});
    chart->Road({{2000, y}, {2000, y + 15}});
  }
  country.Road({{-1500, 5}, {-4000, 5}, {-4000, -10}, {-1500, -10}}, {.speedBackKmh = 0});
  country.Road({{3500, -10}, {8000, -10}}, {.speedBackKmh = 0});
  Open({town, country});
  Drive(100, 500, 90);
  land->points.SetFinish(PlaceAt({7000, -12}));
  land->manager->MakeRoute();
  Fix({525, 0}, 90, 90);
  EXPECT_NEAR(land->manager->GetRouteView().GetDistanceToEnd(), 6475, 20);
}

// The town's chart has no road graph, so the car drives by the country's. Its destination lies behind it.
TEST_F(OnTheWay, ACarThatOnlyTheCoarseChartKnowsTheRoadsOfIsNotToldToTurnOnTheSpot) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  town.hasRoadGraph = false;
  for (LandChart* chart : {&town, &country}) {
    chart->Road({{-2000, 0}, {1000, 0}});
    chart->Road({{1000, 0}, {2000, 0}});
  }
  Open({town, country});
  Drive(500, 570);
  land->points.SetFinish(PlaceAt({-1500, 0}));
  land->manager->MakeRoute();
  EXPECT_GT(land->manager->GetRouteView().GetDistanceToEnd(), 2500);
}

// The town's halves are joined only outside its chart, and the coarse one lacks the street that the car is on.
TEST_F(OnTheWay, ACarIsNotLedAstrayOnAWayRoundOutsideTheChartEither) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  for (LandChart* chart : {&town, &country}) {
    for (const double x : {0, 1000, 2000}) chart->Road({{x, 0}, {x + 1000, 0}});
    chart->Road({{1000, 0}, {940, 60}, {940, 2900}});
    chart->Road({{3100, -500}, {2000, -500}});
  }
  town.Road({{3000, 0}, {3100, 0}});
  town.Road({{1000, 0}, {1000, 300}, {2000, 300}, {2000, 0}});
  country.Road({{3000, 0}, {3100, 0}, {3100, -500}});
  country.Road({{940, 2900}, {8000, 2900}, {8000, -500}, {3100, -500}});
  Open({town, country});
  for (double y = 100; y < 150; y += 10) Fix({1000, y}, 36, 0);
  land->points.SetFinish(PlaceAt({2500, -500}));
  land->manager->MakeRoute();
  EXPECT_LT(land->manager->GetRouteView().GetDistanceToEnd(), 4000);
}

TEST_F(OnTheWay, AWalkerMayTurnRoundAtAnySpeed) {
  LandChart town({-1000, -1000}, {3000, 1000});
  town.Road({{0, 0}, {2000, 0}});
  Open({town});
  Set([](RouteSettingsRecord& settings) { settings.routeType = kWalkingRoute; });
  for (const double speedKmh : {0, 4, 7}) {
    Drive(500, 520, speedKmh + 1);
    Fix({520, 0}, speedKmh, 90);
    land->points.SetFinish(PlaceAt({100, 0}));
    land->manager->MakeRoute();
    EXPECT_NEAR(land->manager->GetRouteView().GetDistanceToEnd(), 420, 20) << speedKmh;
  }
}

TEST_F(OnTheWay, AWalkIsNoPartOfTheDriveThatFollows) {
  LandChart town({-1000, -1000}, {3000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  town.Road({{1000, 0}, {2000, 0}});
  Open({town});
  Drive(100, 200);
  Set([](RouteSettingsRecord& settings) { settings.routeType = kWalkingRoute; });
  Drive(200, 320, 4);
  Set([](RouteSettingsRecord& settings) { settings.routeType = kFastestRoute; });
  Drive(320, 1900);
  std::vector<TariRecord> passages;
  land->manager->Passages().AppendPassages(passages);
  ASSERT_FALSE(passages.empty());
  for (const TariRecord& passage : passages) EXPECT_LT(passage.exitTime - passage.entryTime, 80u);
}

// The next chart takes over only at the border, when the car is nearly there. The yard behind the turn is named then.
TEST_F(OnTheWay, ATurnRightBehindABorderIsToldLikeAnyOther) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  town.Road({{2000, 0}, {3030, 0}});
  country.Road({{2000, 0}, {3050, 0}});
  country.Road({{3050, 0}, {4000, 0}});
  const int32_t street = country.Road({{3050, 0}, {3050, 800}});
  country.YardExit(country.YardWay({{3250, 100}, {3050, 100}}), street, 32);
  Open({town, country});
  Phrases phrases;
  land->manager->SetWavePlayer(&phrases);
  ASSERT_TRUE(land->Route({{2400, 0}, {3230, 100}}));
  const jRouteResult& view = land->manager->GetRouteView();
  for (double x = 2400; x < 3045; x += 10) {
    Fix({x, 0}, 36, 90);
    ASSERT_EQ(view.GetNextKind(), PanelKind::kLeft) << x;
    ASSERT_EQ(view.GetRouteItem(view.GetNextNode())->turnAngle, -90) << x;
    ASSERT_NEAR(view.GetDistanceToManeuver(), 3050 - x, 5) << x;
  }
  EXPECT_EQ(phrases.said,
            (std::vector<std::string>{"in0500 turnleft", "in0150 turnleft", "turnleft then in0100 turnright toyard"}));
}

// At this speed the exit would be named three seconds ahead, if only behind the border.
TEST_F(OnTheWay, AMotorwaysExitBehindABorderIsToldInTime) {
  LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
  constexpr LandChart::Look kMotorway = {.speedKmh = 120, .speedBackKmh = 0, .category = 16};
  town.Road({{1000, 0}, {3030, 0}}, kMotorway);
  country.Road({{1000, 0}, {3240, 0}}, kMotorway);
  country.Road({{3240, 0}, {5000, 0}}, kMotorway);
  country.Road({{3240, 0}, {3340, -20}, {3500, -900}}, {.speedBackKmh = 0, .kind = RoadKind::kRamp});
  Open({town, country});
  Phrases phrases;
  land->manager->SetWavePlayer(&phrases);
  ASSERT_TRUE(land->Route({{1500, 0}, {3480, -800}}));
  Drive(1500, 3200, 120);
  EXPECT_EQ(phrases.said, (std::vector<std::string>{"in1000 keepright highwayexit", "in0500 keepright highwayexit",
                                                    "in0150 keepright highwayexit", "keepright highwayexit"}));
}

// It cuts the ring between the entry and the first exit.
TEST_F(OnTheWay, ABorderWithinARoundaboutHidesNoExit) {
  for (const bool leftTraffic : {false, true}) {
    LandChart town({-1000, -1000}, {3000, 1000}), country({-5000, -5000}, {10000, 5000}, true);
    for (LandChart* chart : {&town, &country}) {
      chart->leftTraffic = leftTraffic;
      const double first = leftTraffic ? 20 : -20;
      const Spot ring[] = {{2990, 0}, {3010, first}, {3030, 0}, {3010, -first}};
      for (int i = 0; i < 4; ++i) {
        chart->Road({ring[i], ring[(i + 1) % 4]}, {.speedBackKmh = 0, .kind = RoadKind::kRoundabout});
        chart->Road({ring[i], {3010 + 50 * (ring[i].x - 3010), 40 * ring[i].y}});
      }
    }
    guidance = {};  // What it has told once it wouldn't repeat.
    Open({town, country});
    Phrases phrases;
    land->manager->SetWavePlayer(&phrases);
    ASSERT_TRUE(land->Route({{2300, 0}, {3900, 0}}));
    Drive(2300, 2985);
    for (const double along : {2, 5, 8}) {
      Fix({2990 + along, leftTraffic ? along : -along}, 12, leftTraffic ? 45 : 135);
      EXPECT_EQ(land->manager->GetRouteView().GetNextKind(), PanelKind::kRoundabout);
    }
    const std::string exit = leftTraffic ? "cycle 2 exitleft" : "cycle 2 exit";
    EXPECT_EQ(phrases.said, (std::vector<std::string>{"in0500 " + exit, "in0150 " + exit, exit}));
  }
}

// The road is one element, and passes beside the finish on its way to the bend.
TEST_F(OnTheWay, AFinishBehindABendIsAsFarAwayAsTheRoadIsLong) {
  LandChart hill({-1000, -1000}, {4000, 1000});
  hill.Road({{0, 0}, {1000, 0}, {1000, 25}, {0, 25}});
  Open({hill});
  ASSERT_TRUE(land->Route({{100, 0}, {500, 25}}));
  for (double x = 100; x < 1000; x += 10) {
    Fix({x, 0}, 36, 90);
    ASSERT_NEAR(land->manager->GetRouteView().GetDistanceToEnd(), 1525 - x, 2);
  }
  for (double x = 1000; x > 540; x -= 10) {
    Fix({x, 25}, 36, 270);
    ASSERT_NEAR(land->manager->GetRouteView().GetDistanceToEnd(), x - 500, 2);
  }
  EXPECT_EQ(arrivals.count, 0);
  for (double x = 540; x > 490; x -= 10) Fix({x, 25}, 36, 270);
  EXPECT_EQ(arrivals.count, 1);
}

// A camera's distance is counted from there.
TEST_F(OnTheWay, TheCarHasItsPlaceOnTheLineAlsoOnTheFinishsRoad) {
  LandChart town({-1000, -1000}, {4000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  town.Road({{3000, 0}, {1000, 0}});
  for (const double startX : {100, 1500}) {
    Open({town});
    ASSERT_TRUE(land->Route({{startX, 0}, {2000, 0}}));
    const jRouteResult& view = land->manager->GetRouteView();
    for (double x = startX + 10; x < 1990; x += 10) {
      Fix({x, 0}, 36, 90);
      const jRouteRecord& record = view.GetManeuvers()->route;
      const size_t segment = view.GetPolylinePosition();
      ASSERT_LT(segment + 1, record.points.size());
      const std::span<const PlanePoint> line(record.points);
      const double lastM = std::abs(line[segment + 1].x - line[segment].x) * record.MetresPerUnit();
      const double restM = LineLength(line.subspan(segment + 1)) * record.MetresPerUnit();
      ASSERT_NEAR(restM + lastM * (1 - view.GetSegmentFraction()), 2000 - x, 2);
    }
  }
}

// With a receiver that is 8 m off, towards a footpath beside the street.
TEST_F(OnTheWay, AWalkerArrives) {
  LandChart town({-1000, -1000}, {4000, 1000});
  town.Road({{0, 0}, {3000, 0}});
  town.Road({{0, 0}, {0, 10}, {3000, 10}, {3000, 0}}, {.speedKmh = 0, .speedBackKmh = 0, .category = 14});
  Open({town});
  Set([](RouteSettingsRecord& settings) { settings.routeType = kWalkingRoute; });
  ASSERT_TRUE(land->Route({{100, 0}, {300, 0}}));
  for (double x = 100; x < 310; x += 1.4) Fix({x, 8}, 5, 90);
  EXPECT_EQ(arrivals.count, 1);
}

TEST_F(OnTheWay, AWalkerIsFollowedAgainstTheTrafficAndWhereNobodyDrives) {
  constexpr LandChart::Look kOneWay = {.speedBackKmh = 0},
                            kFootpath = {.speedKmh = 0, .speedBackKmh = 0, .category = 14};
  for (const LandChart::Look& look : {kOneWay, kFootpath}) {
    LandChart town({-1000, -1000}, {4000, 1000});
    town.Road({{0, 0}, {1000, 0}}, look);
    Open({town});
    Set([](RouteSettingsRecord& settings) { settings.routeType = kWalkingRoute; });
    ASSERT_TRUE(land->Route({{500, 0}, {300, 0}}));
    for (double x = 500; x > 310; x -= 1.4) {
      Fix({x, 0}, 5, 270);
      ASSERT_NEAR(land->manager->GetRouteView().GetDistanceToEnd(), x - 300, 5);
    }
  }
}

// The car still heads north when it comes out, as the street behind the corner does.
TEST_F(OnTheWay, TheCornerBesideAYardsGateIsNotSkipped) {
  LandChart town({-1000, -1000}, {4000, 1000});
  const int32_t street = town.Road({{-200, 0}, {18, 0}});
  town.Road({{18, 0}, {400, 0}});
  town.Road({{18, 0}, {18, 800}});
  town.YardExit(town.YardWay({{0, -60}, {0, 0}}), street, 234);
  Open({town});
  ASSERT_TRUE(land->Route({{0, -50}, {18, 700}}));
  for (double y = -50; y <= 2; y += 3) Fix({0, y}, 10, 0);
  EXPECT_LT(land->manager->GetRouteView().GetDistanceToManeuver(), 25);
  EXPECT_EQ(land->manager->GetRouteView().GetNextKind(), PanelKind::kLeft);
}

// The car was parked there, and the finish was chosen before the first fix.
TEST_F(OnTheWay, WhoWaitsBeforeAYardsGateStillHasToTurnThere) {
  LandChart town({-1000, -1000}, {1000, 1000});
  const int32_t street = town.Road({{-400, 0}, {400, 0}});
  town.YardExit(town.YardWay({{0, -200}, {0, 0}}), street, 127);
  Open({town});
  land->points.SetFinish(PlaceAt({300, 0}));
  ASSERT_FALSE(land->manager->MakeRoute());
  for (int second = 0; second < 8; ++second) Fix({0, -25}, 0, 0);
  EXPECT_EQ(land->manager->GetRouteView().GetNextKind(), PanelKind::kRight);
}

// There is a turn before the gate, too.
TEST_F(OnTheWay, WhoWaitsForMinutesNearAYardsGateIsStillLedOut) {
  LandChart town({-1000, -1000}, {1000, 1000});
  const int32_t street = town.Road({{-400, 0}, {400, 0}});
  town.YardWay({{0, -200}, {0, -20}});
  town.YardExit(town.YardWay({{0, -20}, {0, 0}}), street, 127);
  town.YardWay({{-200, -20}, {0, -20}});
  Open({town});
  ASSERT_TRUE(land->Route({{-100, -20}, {300, 0}}));
  for (double x = -100; x < -8; x += 3) Fix({x, -20}, 10, 90);
  for (int second = 0; second < 150; ++second) Fix({-8, -20}, 0, 90);
  EXPECT_LT(land->manager->GetRouteView().GetDistanceToManeuver(), 10);
}

// The driver misses the turn, and the road ends after one piece or two.
TEST_F(OnTheWay, ADeadEndHasAWayBack) {
  for (const int pieces : {1, 2}) {
    LandChart town({-1000, -1000}, {4000, 1000});
    for (int i = 0; i <= pieces; ++i) town.Road({{1000.0 * i, 0}, {1000.0 * (i + 1), 0}});
    town.Road({{1000, 0}, {1000, 800}});
    Open({town});
    Set([](RouteSettingsRecord& settings) { settings.allowUturn = false; });
    ASSERT_TRUE(land->Route({{100, 0}, {1000, 700}}));
    Drive(100, 1200, 40);
    EXPECT_EQ(land->manager->GetRouteView().GetNextKind(), PanelKind::kUturn) << pieces;
  }
}

// The road behind the detour is to be bypassed as well, and can't be. The arrival counts it as any other.
TEST_F(OnTheWay, ADetourLeavesTheRoadAheadOnEveryKindOfRoute) {
  LandChart town({-1000, -1000}, {4000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  const int32_t ahead = town.Road({{1000, 0}, {2000, 0}});
  town.Road({{2000, 0}, {3000, 0}});
  const int32_t around = town.Road({{1000, 0}, {1000, 300}, {2000, 300}, {2000, 0}});
  for (const uint8_t type : {kFastestRoute, kShortestRoute, kWalkingRoute}) {
    Open({town});
    Set([type](RouteSettingsRecord& settings) { settings.routeType = type; });
    ASSERT_TRUE(land->Route({{100, 0}, {2900, 0}}));
    Drive(100, 130, 6);
    EXPECT_EQ(land->Ways()[1], ahead);
    const double before = land->manager->GetRouteView().GetTimeToEnd();
    land->manager->Bypass();
    EXPECT_EQ(land->Ways()[1], around) << int{type};
    Fix({135, 0}, 6, 90);
    EXPECT_LT(land->manager->GetRouteView().GetTimeToEnd(), 2 * before) << int{type};
  }
}

TEST_F(OnTheWay, WhereThereIsNoDetourTheRouteStaysEvenWhenItIsIncomplete) {
  LandChart town({-1000, -1000}, {4000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  const int32_t ahead = town.Road({{1000, 0}, {2000, 0}});
  town.Road({{2000, 0}, {3000, 0}});
  town.Road({{200, 800}, {600, 800}});  // an island
  for (const bool isWhole : {true, false}) {
    Open({town});
    std::vector<Spot> spots = {{100, 0}, {2900, 0}};
    if (!isWhole) spots.push_back({400, 800});
    ASSERT_TRUE(land->Route(spots));
    ASSERT_EQ(land->manager->GetOutcome(), isWhole ? RouteOutcome::kWhole : RouteOutcome::kPartial);
    Drive(100, 130, 6);
    RouteMapSet(land->Maps()).GetRouter(0)->CloseWays(std::array{ahead, -ahead});
    land->manager->Bypass();
    EXPECT_TRUE(land->manager->IsRoute()) << isWhole;
  }
}
