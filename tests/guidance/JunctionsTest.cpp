#include <gtest/gtest.h>

#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "guidance/Streets.h"
#include "guidance/maneuvers/ManeuverBuilder.h"

namespace {

using Road = Streets::Road;
constexpr Road kOneWay = Streets::kOneWay;
constexpr Road kMotorway = {.speedKmh = 110, .speedBackKmh = 0, .category = 16};
constexpr Road kRamp = {.speedKmh = 60, .speedBackKmh = 0, .kind = RoadKind::kRamp, .category = 11};

// The car comes from the south and reaches the first junction at (0, 0).
void Crossing(Streets& s) { s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{-500, 0}, {0, 0}, {500, 0}}); }
void Star(Streets& s) { Crossing(s), s.Add({{0, 0}, {400, -350}}); }
void Hairpin(Streets& s) { s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {-120, -450}}); }
void SideStreet(Streets& s) { s.Add({{0, -500}, {0, 0}, {100, 490}}).Add({{0, 0}, {-320, 380}}); }
void SideStreetOnOwnSide(Streets& s) { s.Add({{0, -500}, {0, 0}, {-100, 490}}).Add({{0, 0}, {320, 380}}); }
void Fork(Streets& s) { s.Add({{0, -500}, {0, 0}, {-100, 500}}, kOneWay).Add({{0, 0}, {150, 500}}, kOneWay); }
void NarrowFork(Streets& s) { s.Add({{0, -500}, {0, 0}, {0, 500}}, kOneWay).Add({{0, 0}, {79, 500}}, kOneWay); }
void Trident(Streets& s) {
  s.Add({{0, -500}, {0, 0}}).Add({{0, 0}, {0, 500}}, {.category = 13}).Add({{-400, 330}, {0, 0}, {400, 330}});
}
void Motorway(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 2000}, {0, 2500}}, kMotorway).Add({{0, 0}, {150, 500}}, kRamp);
  s.Add({{150, 1500}, {0, 2000}}, kRamp).Add({{600, 1500}, {150, 1500}, {150, 1000}});
}
void Roundabout(Streets& s) {
  s.AddRoundabout({0, 20}).Add({{0, -500}, {0, 0}}).Add({{0, 40}, {0, 500}});
  s.Add({{20, 20}, {500, 20}}).Add({{-20, 20}, {-500, 20}});
}
// The first exit leads back along the circle.
void ExitBackwards(Streets& s) {
  s.AddRoundabout({0, 20}).Add({{0, -500}, {0, 0}}).Add({{0, 40}, {0, 500}}).Add({{20, 20}, {24, -20}, {60, -400}});
}
void Carriageways(Streets& s, double otherX) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}, kOneWay).Add({{otherX, 500}, {otherX, 0}, {otherX, -500}}, kOneWay);
  s.Add({{0, 0}, {otherX, 0}});
}
void Dual(Streets& s) { Carriageways(s, -20); }
void LeftDual(Streets& s) { Carriageways(s, 20); }
void River(Streets& s) {
  s.Add({{0, -500}, {0, 0}}).Add({{0, 500}, {0, 0}, {500, 0}}, {.kind = RoadKind::kBridge});
  s.Add({{0, 0}, {-50, 0}}).Add({{-50, 0}, {-300, 0}}, {.kind = RoadKind::kTunnel}).Add({{-300, 0}, {-500, 0}});
}
void Staggered(Streets& s) {
  s.Add({{0, -500}, {0, 0}}).Add({{-500, 0}, {-150, 0}, {0, 0}, {50, 0}, {500, 0}});
  s.Add({{50, 0}, {50, 500}}).Add({{-150, 0}, {-150, 500}});
}
void BendBehindTurn(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {31, 26}, {402, -124}}).Add({{0, 0}, {410, -287}});
}
void ForkBesideStreet(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {15, 42}, {400, 42}}).Add({{0, 0}, {400, -30}});
}
void TurnBeforeTee(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {50, 0}}).Add({{174, 380}, {50, 0}, {361, -252}});
}
void SecondRightThenLeft(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {52, 30}, {400, 230}}).Add({{0, 0}, {410, -287}});
  s.Add({{52, 30}, {-170, 415}});
}
void Bends(Streets& s) { s.AddCurve({{0, -500}, {0, 0}, {300, 0}}).AddCurve({{300, 0}, {600, 300}}); }
void Corner(Streets& s) { s.AddCurve({{0, -500}, {0, 0}}).AddCurve({{0, 0}, {300, 0}}); }
void CurveInTwoPieces(Streets& s) {
  s.AddCurve({{0, -500}, {0, 0}, {4, 15}, {12, 28}}).AddCurve({{12, 28}, {25, 36}, {40, 40}, {500, 40}});
}
void TightCurve(Streets& s) {
  s.AddCurve({{0, -500}, {0, 0}, {1, 5}, {4.4, 10.6}}).AddCurve({{4.4, 10.6}, {10, 14}, {15, 15}, {500, 15}});
}
void Jog(Streets& s) { s.Add({{0, -500}, {0, 0}, {4, 4}, {4, 500}}).Add({{0, 0}, {-400, 0}}); }
void JogAtCrossing(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {3, 4}, {3, 500}}).Add({{0, 0}, {-250, 433}}).Add({{3, 4}, {400, 4}});
}
void SmallRoundabout(Streets& s) {
  demo::Line ring;
  for (int i = 0; i <= 8; ++i) {
    const double angle = std::numbers::pi * (i / 4.0 - 0.5);
    ring.push_back(demo::Vec{0, 6} + demo::Vec{std::cos(angle), std::sin(angle)} * 6);
  }
  s.Add(ring, {.speedKmh = 30, .speedBackKmh = 0, .kind = RoadKind::kRoundabout});
  s.Add({{0, -500}, {0, 0}}).Add({ring[2], {500, 6}}).Add({ring[4], {0, 500}});
}
void ForkThatTurnsBack(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}, kOneWay).Add({{0, 0}, {-12, 36}, {-60, -400}}, kOneWay);
  s.Add({{-12, 36}, {-200, 300}}, kOneWay);
}
void OwnStreetBendsMore(Streets& s) {
  constexpr Road kOwn = {.street = 1000};
  s.AddCurve({{0, -500}, {0, 0}}, kOwn).AddCurve({{0, 0}, {470, -171}}, kOwn).Add({{0, 0}, {441, 235}});
}
void OwnFootpathCrosses(Streets& s) {
  constexpr Road kOwn = {.street = 1000}, kOwnFootpath = {.speedKmh = 0, .speedBackKmh = 0, .street = 1000};
  s.AddCurve({{0, -500}, {0, 0}}, kOwn).Add({{0, 0}, {0, 500}});
  s.AddCurve({{0, 0}, {200, 0}}, kOwnFootpath).AddCurve({{0, 0}, {-200, 0}}, kOwnFootpath);
}

// What is said of each maneuver when it is 300 m away, but for that distance.
std::string Instructions(const ManeuverList& list, bool leftTraffic) {
  Phrases phrases;
  for (const ManeuverNode& node : list.nodes) {
    if (node.type == ManeuverType::kNone || !node.next) continue;
    ComposePhrase(phrases, {u"in0300", 300, leftTraffic}, node, node.next->nextManeuver);
    phrases.Say({}, false);
  }
  std::string text;
  for (const std::string& phrase : phrases.said) text += (text.empty() ? "" : "; ") + phrase.substr(7);
  return text;
}

// Traffic closes all roads but those of the route. Drivers see them still, so nothing else may be said.
std::string InstructionsWhenOthersClose(MapsDocument& maps, const jRouteRecord& route, bool leftTraffic) {
  const std::shared_ptr<MapRouter> router = RouteMapSet(maps).GetRouter(0);
  std::vector<int32_t> others;
  for (int32_t element = 1; element < static_cast<int32_t>(router->Graph()->ElementCount()); ++element) {
    for (const int32_t way : {element, -element}) {
      if (std::ranges::count(route.ways, way) == 0) others.push_back(way);
    }
  }
  router->CloseWays(others);
  return Instructions(*BuildManeuverList(*router, route), leftTraffic);
}

std::string Mirrored(std::string text) {
  for (size_t at = 0; (at = std::min(text.find("left", at), text.find("right", at))) != text.npos;) {
    const bool left = text[at] == 'l';
    text.replace(at, left ? 4 : 5, left ? "right" : "left");
    at += left ? 5 : 4;
  }
  return text;
}

}  // namespace

TEST(JunctionsTest, EachJunctionGetsItsKindSideAndCount) {
  const struct {
    void (*draw)(Streets&);
    demo::Vec finish;
    const char* expected;
    demo::Vec start = {0, -450};
  } cases[] = {
      {Crossing, {0, 400}, ""},
      {Crossing, {400, 0}, "turnright"},
      {Crossing, {-400, 0}, "turnleft"},
      {Star, {400, 0}, "2 turnright"},
      {Hairpin, {-100, -375}, "rapid turnleft"},
      {SideStreet, {90, 441}, ""},
      {SideStreetOnOwnSide, {-90, 441}, ""},
      {Fork, {-80, 400}, "keepleft"},
      {Fork, {120, 400}, "keepright"},
      {NarrowFork, {0, 450}, "keepleft"},
      {Trident, {0, 400}, "keepcenter"},
      {Motorway, {0, 2400}, ""},
      {Motorway, {120, 400}, "keepright highwayexit"},
      {Motorway, {0, 2400}, "turnright highwayentry; highwayentry", {550, 1500}},
      {Roundabout, {400, 20}, "cycle 1 exit"},
      {Roundabout, {0, 400}, "cycle 2 exit"},
      {Roundabout, {-400, 20}, "cycle 3 exit"},
      {Roundabout, {15, 33}, "cycle 2 exit"},  // It ends there.
      {Roundabout, {15, 33}, "cycle 2 exit", {15, 7}},
      {ExitBackwards, {0, 400}, "cycle 2 exit"},
      {ExitBackwards, {55, -350}, "cycle 1 exit"},
      {Dual, {-20, -400}, "uturn"},
      {LeftDual, {20, -400}, "uturnright"},
      {River, {400, 0}, "turnright tobridge"},
      {River, {-400, 0}, "turnleft beforebridge totunnel"},
      {Staggered, {50, 400}, "rightthenleft; turnleft"},
      {Staggered, {-150, 400}, "turnleft then in0150 turnright; turnright"},
      {Staggered, {100, 0}, "turnright then in0100 finish"},
      {BendBehindTurn, {390, -119}, "2 turnright"},
      {ForkBesideStreet, {390, 42}, "keepright then turnright; turnright"},
      {TurnBeforeTee, {330, -227}, "rightagainright; turnright"},
      {SecondRightThenLeft, {-150, 380}, "2 turnright then turnleft; turnleft"},
      {Bends, {550, 250}, ""},
      {Corner, {250, 0}, "turnright"},
      {CurveInTwoPieces, {450, 40}, ""},
      {TightCurve, {450, 15}, ""},
      {JogAtCrossing, {3, 450}, ""},
      {SmallRoundabout, {450, 6}, "cycle 1 exit"},
      {SmallRoundabout, {0, 450}, "cycle 2 exit"},
      {Jog, {4, 450}, ""},
      {ForkThatTurnsBack, {-54, -350}, "keepleft then uturn; uturn"},
      {OwnStreetBendsMore, {397, 211}, "2 turnright"},
      {OwnFootpathCrosses, {0, 450}, ""},
  };
  for (const auto& one : cases) {
    for (const bool isMirrored : {false, true}) {
      Streets streets(isMirrored);
      one.draw(streets);
      MapsDocument& maps = streets.Open();
      Navigator car(maps);
      ASSERT_TRUE(car.Route({streets.At(one.start), streets.At(one.finish)})) << one.expected;
      std::string expected = isMirrored ? Mirrored(one.expected) : one.expected;
      if (isMirrored && expected.ends_with(" exit")) expected += "left";
      const ManeuverList& list = *car.View().GetManeuvers();
      EXPECT_EQ(Instructions(list, isMirrored), expected) << "case " << &one - cases;
      EXPECT_EQ(InstructionsWhenOthersClose(maps, list.route, isMirrored), expected) << "case " << &one - cases;
    }
  }
}

// The words must pick out the route among the roads that may be entered, and there are none where the driver needs none.
TEST(JunctionsTest, ADriverHearsWhichOfTheRoadsToTake) {
  constexpr Road kMain = {.speedKmh = 60, .speedBackKmh = 60, .category = 2}, kStreet = {}, kFootpath = {0, 0, 0, 0};
  constexpr Road kLane = {.speedKmh = 30, .speedBackKmh = 30, .category = 14};
  constexpr Road kNoEntry = {.speedKmh = 0, .speedBackKmh = 40}, kSideRoad = {.kind = RoadKind::kSideWay};
  struct Arm {
    double toTheRightDeg;
    Road road;
  };
  const struct {
    Road from;
    std::vector<Arm> arms;  // The route takes the first.
    const char* expected;
  } cases[] = {
      // It leaves the main road, or bears off a road that goes straight on.
      {kMain, {{15, kStreet}, {0, kMain}}, "keepright"},
      {kMain, {{15, kStreet}, {0, kMain}, {95, kStreet}}, "keepright"},
      {kMain, {{5, kStreet}, {30, kMain}, {95, kStreet}}, "keepleft"},
      {kStreet, {{8, kStreet}, {0, kStreet}}, "keepright"},
      {kStreet, {{20, kStreet}, {0, kStreet}, {-90, kStreet}}, "keepright"},
      {kStreet, {{-12, kStreet}, {12, kStreet}, {90, kStreet}, {-90, kStreet}}, "keepleft"},
      {kStreet, {{10, kStreet}, {-14, kStreet}}, "keepright"},
      {kStreet, {{20, kStreet}, {-22, kStreet}, {52, kStreet}}, "2 turnright"},
      {kMain, {{5, kStreet}, {-150, kMain}}, "keepcenter"},
      {kRamp, {{25, kStreet}, {-8, kRamp}}, "keepright"},
      {kStreet, {{24, kStreet}, {10, kRamp}}, ""},
      // The road only bends, whatever joins it there.
      {kMain, {{8, kMain}, {-60, kStreet}}, ""},
      {kStreet, {{25, kStreet}, {140, kStreet}}, ""},
      {kStreet, {{11, kStreet}, {100, kStreet}, {140, kStreet}}, ""},
      {kStreet, {{55, kStreet}, {160, kNoEntry}}, ""},
      {kStreet, {{50, kStreet}, {100, kNoEntry}}, ""},
      {kStreet, {{37, kStreet}, {-15, kNoEntry}}, ""},
      {kStreet, {{40, kStreet}, {95, kStreet}}, ""},
      {kStreet, {{20, kStreet}, {95, kStreet}, {-95, kStreet}}, ""},
      {kMain, {{50, kMain}, {-110, kStreet}}, ""},
      {kStreet, {{80, kStreet}, {120, kNoEntry}}, "turnright"},
      {kStreet, {{90, kStreet}, {140, kStreet}}, "turnright"},
      {kStreet, {{155, kStreet}, {95, kStreet}, {0, kStreet}}, "rapid turnright"},
      {kStreet, {{140, kStreet}, {90, kStreet}}, "rapid turnright"},
      {kStreet, {{111, kStreet}, {70, kStreet}, {0, kStreet}}, "rapid turnright"},
      {kStreet, {{140, kStreet}, {0, kStreet}}, "rapid turnright"},
      {kStreet, {{36, kStreet}, {-65, kStreet}, {-150, kStreet}}, "turnright"},
      {kStreet, {{36, kStreet}, {-50, kStreet}, {58, kStreet}}, "2 turnright"},
      {kStreet, {{38, kStreet}, {74, kStreet}, {-104, kStreet}}, "2 turnright"},
      {kMain, {{5, kStreet}, {-95, kMain}}, "keepcenter"},
      {kMain, {{48, kMain}, {100, kLane}, {0, kMain}}, "2 turnright"},
      // Only roads that the car may enter are counted.
      {kStreet, {{75, kStreet}, {110, kStreet}}, "2 turnright"},
      {kStreet, {{60, kStreet}, {120, kStreet}, {0, kStreet}}, "2 turnright"},
      {kStreet, {{42, kStreet}, {95, kStreet}, {0, kStreet}}, "keepright"},
      {kStreet, {{15, kStreet}, {40, kStreet}, {0, kStreet}}, "2 turnright"},
      {kSideRoad, {{42, kStreet}, {95, kStreet}}, "2 turnright fromsideway"},
      {kStreet, {{60, kStreet}, {120, kFootpath}, {0, kStreet}}, "turnright"},
      {kStreet, {{60, kStreet}, {120, kNoEntry}, {0, kStreet}}, "turnright"},
  };
  for (const auto& one : cases) {
    for (const double side : {1, -1}) {
      const auto towards = [&](const Arm& arm, double metres) {
        const double angle = side * arm.toTheRightDeg * std::numbers::pi / 180;
        return demo::Vec{std::sin(angle), std::cos(angle)} * metres;
      };
      Streets streets;
      streets.Add({{0, -500}, {0, 0}}, one.from);
      for (const Arm& arm : one.arms) streets.Add({{0, 0}, towards(arm, 500)}, arm.road);
      MapsDocument& maps = streets.Open();
      Navigator car(maps);
      ASSERT_TRUE(car.Route({streets.At({0, -450}), streets.At(towards(one.arms[0], 450))}));
      const ManeuverList& list = *car.View().GetManeuvers();
      const std::string expected = side > 0 ? one.expected : Mirrored(one.expected);
      EXPECT_EQ(Instructions(list, false), expected) << "case " << &one - cases;
      EXPECT_EQ(InstructionsWhenOthersClose(maps, list.route, false), expected) << "case " << &one - cases;
    }
  }
}

TEST(JunctionsTest, WhoLeavesTheirStreetStraightOnHearsItOnlyWhenItHasAName) {
  constexpr Road kOwn = {.street = 1000};
  Streets streets;
  streets.AddCurve({{0, -500}, {0, 0}}, kOwn).AddCurve({{0, 0}, {-320, 380}}, kOwn).Add({{0, 0}, {0, 500}});
  MapsDocument& maps = streets.Open();
  Navigator car(maps);
  ASSERT_TRUE(car.Route({streets.At({0, -450}), streets.At({0, 450})}));
  jRouteRecord record = car.View().GetManeuvers()->route;
  const std::shared_ptr<MapRouter> router = RouteMapSet(maps).GetRouter(0);
  EXPECT_EQ(Instructions(*BuildManeuverList(*router, record), false), "");
  record.names = {u"Main Street"};
  record.itemNames = {0, jRouteRecord::kNoName};
  EXPECT_EQ(Instructions(*BuildManeuverList(*router, record), false), "keepright");
}

TEST(JunctionsTest, TurningBackOnTheSpotIsNoTurnToOneSide) {
  for (const auto draw : {Crossing, Bends}) {
    Streets streets;
    draw(streets);
    MapsDocument& maps = streets.Open();
    Navigator car(maps);
    jRouteRecord record;
    record.ways = {1, -1};
    record.items.resize(2, {.coveredLength = 3000, .speed = 10});
    record.itemNames.resize(2, jRouteRecord::kNoName);
    EXPECT_EQ(Instructions(*BuildManeuverList(*RouteMapSet(maps).GetRouter(0), record), false), "uturnasap");
  }
}

TEST(JunctionsTest, TheTurnIntoAStreetThatIsDrivenTwiceIsAnnounced) {
  Streets streets;
  Crossing(streets);
  MapsDocument& maps = streets.Open();
  Navigator car(maps);
  ASSERT_TRUE(car.Route({streets.At({0, -450}), streets.At({400, 0})}));
  jRouteRecord record;
  record.ways = car.View().GetManeuvers()->route.ways;
  record.ways.insert(record.ways.end(), {-record.ways[1], -record.ways[0]});
  record.items.resize(4, {.coveredLength = 3000, .speed = 10});
  record.itemNames.resize(4, jRouteRecord::kNoName);
  EXPECT_EQ(Instructions(*BuildManeuverList(*RouteMapSet(maps).GetRouter(0), record), false),
            "turnright; uturnasap; turnleft");
}

// "Turn round when possible, then turn left in 100 metres" would only be true at the end of the street.
TEST(JunctionsTest, NoDistanceIsToldFromWhereTheDriverTurnsRound) {
  Streets streets;
  Crossing(streets);
  MapsDocument& maps = streets.Open();
  Navigator car(maps);
  ASSERT_TRUE(car.Route({streets.At({400, 0}), streets.At({0, 400})}));
  const std::vector<int32_t> turn = car.View().GetManeuvers()->route.ways;
  jRouteRecord record;
  record.ways = {-turn[0], turn[0], turn[1]};
  record.items.resize(3, {.coveredLength = 1000, .speed = 10});
  record.itemNames.resize(3, jRouteRecord::kNoName);
  EXPECT_EQ(Instructions(*BuildManeuverList(*RouteMapSet(maps).GetRouter(0), record), false),
            "uturnasap; turnright then in0100 finish");
}

TEST(JunctionsTest, ACarThatDrivesAwayFromAFinishOnItsOwnStreetIsToldToTurn) {
  for (const bool isMirrored : {false, true}) {
    Streets streets(isMirrored);
    Crossing(streets);
    Navigator car(streets.Open());
    ASSERT_TRUE(car.Route({streets.At({0, -300}), streets.At({0, -450})}));
    for (int second = 0; second < 15; ++second) {
      car.Receive(streets.At({0, -300.0 + 10 * second}), 36, 0);
      car.Step(1000);
    }
    EXPECT_EQ(Instructions(*car.View().GetManeuvers(), isMirrored), "uturnasap");
    EXPECT_GT(car.View().GetDistanceToManeuver(), 0);
    // The panel's arrow turns round across the oncoming traffic.
    EXPECT_EQ(car.View().GetRouteItem(car.View().GetNextNode())->turnAngle, isMirrored ? 180 : -180);
  }
}

TEST(JunctionsTest, AnItemOutlinesItsJunction) {
  Streets streets;
  Crossing(streets);
  Navigator car(streets.Open());
  ASSERT_TRUE(car.Route({streets.At({0, -450}), streets.At({400, 0})}));
  ASSERT_EQ(car.View().GetItemCount(), 2);
  const RouteItem& item = *car.View().GetRouteItem(0);
  EXPECT_EQ(std::tuple(item.turnAngle, item.itemsAfter, item.enterableCount, item.otherCount), std::tuple(90, 1, 2, 0));
  EXPECT_EQ(std::pair(item.enterableAngles[0], item.enterableAngles[1]), (std::pair<int16_t, int16_t>(0, -90)));
  EXPECT_NEAR(item.distToEnd, 850, 5);
  EXPECT_LT(item.approachPoint.y, item.junctionPoint.y);
  EXPECT_GT(item.departurePoint.x, item.junctionPoint.x);
  EXPECT_EQ(car.View().GetRouteItem(1)->itemsAfter, 0);
}
