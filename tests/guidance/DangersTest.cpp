// The search for dangers: cones and strips without a route, and the corridor along one.
#include <gtest/gtest.h>

#include "TrUtils/Geo.h"
#include "core/AppTypes.h"
#include "guidance/Streets.h"
#include "guidance/warnings/TrWarnings.h"
#include "support/Allocations.h"

namespace {

using demo::Vec;

constexpr uint32_t kWarned = 0x20;

DangerTraits Facing(int32_t degrees, DangerTraits traits = {}) {
  traits.sides[0].directionDeg = degrees;
  return traits;
}

// A street to the north with a turn to the east at 1000 m. The car has a route only after Route.
struct Dangers : testing::Test, jDangerSource {
  struct Object {
    DangerId id;
    MapPoint at;
    DangerTraits traits;
  };

  Dangers() {
    streets.Add({{0, -2600}, {0, 1000}, {0, 1500}}).Add({{0, 1000}, {1500, 1000}});
    car.emplace(streets.Open());
    search.AddSource(*this);
    search.SetRange(0, 500);
  }

  bool Begin(const Query& query) override {
    next = 0;
    reportsBox = query.reportsBox;
    return true;
  }
  bool Next(DangerId& id, MapPoint& point) override {
    while (next < objects.size() && objects[next].id.IsReport() && !IsInBox(objects[next].at)) ++next;
    if (next == objects.size()) return false;
    id = objects[next].id;
    point = objects[next++].at;
    return true;
  }
  bool IsInBox(MapPoint at) const { return reportsBox.Contains({at.x, at.y, at.x, at.y}); }
  DangerTraits Record() override { return objects[next - 1].traits; }

  DangerId Put(ObjectLayer layer, Vec at, DangerTraits traits = {}) {
    traits.flags |= kWarned;
    objects.push_back({DangerId::Of({layer, 0, static_cast<ObjectHandle>(objects.size())}), Map(at), traits});
    return objects.back().id;
  }
  DangerId PutReport(RoadEvent kind, Vec at) {
    const auto code = static_cast<uint16_t>(kind);
    objects.push_back({DangerId::Of(code, 0, static_cast<uint32_t>(objects.size())), Map(at), {code}});
    return objects.back().id;
  }
  MapPoint Map(Vec at) { return GeoToMap(streets.At(at)); }
  void Route(double fromM = 0) {
    ASSERT_TRUE(car->Route({streets.At({0, fromM}), streets.At({1400, 1000})}));
    drivenM = fromM;
  }

  std::span<const DangerHit> At(Vec place, double courseDeg = 0, double speedKmh = 50) {
    if (!car->manager.IsRoute()) return search.Evaluate(Map(place), courseDeg, speedKmh, nullptr);
    car->Receive(streets.At(place), speedKmh, courseDeg);
    car->Step(1000);
    car->Step(0);
    corridor.SetWidth(50);
    corridor.Update(car->manager, LookAheadDistance(speedKmh));
    search.SetRoad(place.x > 0 ? 2 : 1);
    return search.Evaluate(Map(place), courseDeg, speedKmh, &corridor);
  }
  // Drives up to so many metres along the way, and notes at which distance each object was announced.
  void DriveTo(double metres, double speedKmh = 50) {
    const bool turns = car->manager.IsRoute();
    for (; drivenM <= metres; drivenM += 14) {
      const auto hits =
          turns && drivenM > 1000 ? At({drivenM - 1000, 1000}, 90, speedKmh) : At({0, drivenM}, 0, speedKmh);
      if (!hits.empty() && hits[0].distanceM >= 0) announced[hits[0].id].push_back(hits[0].distanceM);
    }
  }
  void ExpectOnceAt(DangerId id, double metres) {
    ASSERT_EQ(announced[id].size(), 1u);
    EXPECT_NEAR(announced[id][0], metres - 7, 12);
  }

  Streets streets;
  std::optional<Navigator> car;
  std::vector<Object> objects;
  size_t next = 0;
  MapRect reportsBox;
  jDangerAhead search;
  jRouteAhead corridor;
  double drivenM = 0;
  std::map<DangerId, std::vector<double>> announced;
};

}  // namespace

TEST_F(Dangers, WithoutARouteOnlyCamerasThatSeeTheCarCount) {
  const DangerId plain = Put(ObjectLayer::kCameras, {5, 700});
  const DangerId facing = Put(ObjectLayer::kCameras, {5, 900}, Facing(180));
  Put(ObjectLayer::kCameras, {-5, 800}, Facing(0));
  Put(ObjectLayer::kCameras, {5, -60}, Facing(180));
  Put(ObjectLayer::kCameras, {200, 600});
  Put(ObjectLayer::kCameras, {30, 1000}, Facing(180, {.cameraType = DangerTraits::kCorridor}));
  DriveTo(1100);
  EXPECT_EQ(announced.size(), 2u);
  ExpectOnceAt(plain, 500);
  ExpectOnceAt(facing, 500);
  EXPECT_TRUE(search.GetZones().empty());
}

TEST_F(Dangers, AFastCarHearsOfCamerasAndPatrolsTwiceAsEarly) {
  search.SetWideCodes({static_cast<uint16_t>(RoadEvent::kPolice)});
  const DangerId camera = Put(ObjectLayer::kCameras, {5, 1200}, {.sides = {{{180, 400}}}});
  const DangerId patrol = PutReport(RoadEvent::kPolice, {5, 1150}), hole = PutReport(RoadEvent::kBadRoad, {5, 850});
  DriveTo(1300, 81);
  ExpectOnceAt(camera, 800);
  ExpectOnceAt(patrol, 1000);
  ExpectOnceAt(hole, 500);
}

TEST_F(Dangers, ADriverWhoSlowsDownForACameraOrAPatrolKeepsItsWarning) {
  search.SetWideCodes({static_cast<uint16_t>(RoadEvent::kPolice)});
  PutReport(RoadEvent::kPolice, {5, 950});
  const DangerId camera = Put(ObjectLayer::kCameras, {5, 900}, Facing(180));
  DriveTo(200, 100);
  for (double metres = 300; metres < 850; metres += 100) {
    DriveTo(metres, 60);
    EXPECT_EQ(search.GetZones().size(), 2u) << metres;
  }
  ExpectOnceAt(camera, 900);
}

TEST_F(Dangers, OfObjectsThatAppearTogetherTheCameraIsAnnounced) {
  Put(ObjectLayer::kSigns, {5, 150}, Facing(180));
  const DangerId camera = Put(ObjectLayer::kCameras, {5, 300}, Facing(180));
  const auto hits = At({0, 0});
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_EQ(hits[0].id, camera);
  EXPECT_NEAR(hits[0].distanceM, 300, 2);
  EXPECT_EQ(hits[1].distanceM, DangerHit::kEntered);
}

TEST_F(Dangers, ARouteIsFollowedRoundTheCornerAndNotIntoOtherRoads) {
  search.SetCorridorCodes({7});
  const DangerId atCorner = Put(ObjectLayer::kCameras, {20, 995}, Facing(270));
  const DangerId behindTurn = Put(ObjectLayer::kCameras, {300, 995}, Facing(270));
  const DangerId place = Put(ObjectLayer::kPlaces, {900, 1020});
  Put(ObjectLayer::kCameras, {5, 1200}, Facing(180));
  Put(ObjectLayer::kCameras, {30, 600}, Facing(180));
  Put(ObjectLayer::kCameras, {600, 1005}, Facing(90));
  Put(ObjectLayer::kSigns, {8, 300}, Facing(180, {.code = 7}));
  Route();
  DriveTo(850);
  ASSERT_EQ(search.GetZones().size(), 2u);
  EXPECT_NEAR(search.GetZones()[1].distanceM, 450, 20) << "along the route, and not across the houses";
  DriveTo(2000);
  EXPECT_EQ(announced.size(), 3u);
  ExpectOnceAt(atCorner, 500);
  ExpectOnceAt(behindTurn, 500);
  ExpectOnceAt(place, 500);
  EXPECT_TRUE(search.GetZones().empty());
}

// From so far away the corridor doesn't reach round the corner yet.
TEST_F(Dangers, ACameraRightBehindATurnIsKnownFromFarAway) {
  const DangerId atCorner = Put(ObjectLayer::kCameras, {20, 995}, Facing(270));
  Route(-2500);
  DriveTo(2000);
  ExpectOnceAt(atCorner, 500);
}

// The corridor ends with the road that the camera stands at.
TEST_F(Dangers, ACameraAtALongStraightRoadIsKnownInTime) {
  const DangerId camera = Put(ObjectLayer::kCameras, {5, -1500}, Facing(180));
  Route(-2500);
  DriveTo(0);
  ExpectOnceAt(camera, 500);
}

// Lanes are shown only from signs that lie on the route.
TEST_F(Dangers, ARouteThatIsMadeInSightOfASignFindsItOnTheWay) {
  Put(ObjectLayer::kSigns, {5, 300}, {.sides = {{{170}}}});
  search.SetRoad(1);  // Another road would end the sign's zone.
  At({0, 100});
  ASSERT_EQ(search.GetZones().size(), 1u);
  EXPECT_FALSE(search.GetZones()[0].routeOffsetM);
  Route();
  At({0, 114});
  ASSERT_EQ(search.GetZones().size(), 1u);
  EXPECT_TRUE(search.GetZones()[0].routeOffsetM);
  EXPECT_NEAR(search.GetZones()[0].turnedDeg, 10, 1);
}

TEST_F(Dangers, ASignBehindATurnHoldsForItsLength) {
  const DangerId sign =
      Put(ObjectLayer::kSigns, {40, 995}, {.flags = kFlagWithDistance, .sides = {{{270}, {{}, 300}}}});
  Route();
  DriveTo(1320);
  ExpectOnceAt(sign, 201);
  ASSERT_EQ(search.GetZones().size(), 1u);
  EXPECT_TRUE(search.GetZones()[0].isPassed);
  EXPECT_NEAR(search.GetZones()[0].distanceM, 276, 5);
  DriveTo(1360);
  EXPECT_TRUE(search.GetZones().empty());
}

TEST_F(Dangers, ASignEndsWithItsStreet) {
  Put(ObjectLayer::kSigns, {5, 800}, {.sides = {{{180}, {{}, 5000}}}});
  Route();
  DriveTo(990);
  EXPECT_EQ(search.GetZones().size(), 1u);
  DriveTo(1050);
  EXPECT_TRUE(search.GetZones().empty());
}

// Without a route it takes a moment until the car is known to be in another street, and by then it has passed the sign.
TEST_F(Dangers, ALimitAtTheBeginningOfAStreetHolds) {
  const DangerId limit = Put(ObjectLayer::kSigns, {5, 330}, {.sides = {{{180}, {{}, 300}}}});
  Put(ObjectLayer::kSigns, {25, 330}, {.sides = {{{180}, {{}, 300}}}});  // It belongs to another road.
  for (const double comesFromDeg : {0, 90}) {
    search.Reset();
    search.SetRoad(1);
    At({-comesFromDeg / 3, 310}, comesFromDeg);
    search.SetRoad(2);
    for (double northM = 345; northM < 620; northM += 25) {
      At({0, northM});
      ASSERT_EQ(search.GetZones().size(), 1u) << northM;
      EXPECT_EQ(search.GetZones()[0].id, limit);
      EXPECT_TRUE(search.GetZones()[0].isPassed);
    }
    At({0, 650});
    EXPECT_TRUE(search.GetZones().empty());
  }
}

TEST_F(Dangers, AWarmSearchAllocatesNothing) {
  for (int i = 0; i < 100; ++i) Put(ObjectLayer::kCameras, {i % 10 * 100.0 + 100, i * 5.0});
  Route();
  DriveTo(100);
  const MapPoint place = Map({0, 110});
  const size_t before = AllocationCount();
  corridor.Update(car->manager, 2000);
  search.Evaluate(place, 0, 50, &corridor);
  EXPECT_EQ(AllocationCount(), before);
}

TEST(WarningWords, DistancesAndRepeats) {
  const std::pair<double, std::u16string_view> words[] = {
      {150, u""}, {150.5, u"in0200"}, {1200, u"in1000"}, {1200.1, u"in1500"}};
  for (const auto& [metres, word] : words) EXPECT_EQ(WarningDistanceWord(metres), word);

  platform::TestClock clock{0xFFFFF000, 0};  // The tick count wraps on the way.
  WarningRepeatGuard guard;
  EXPECT_TRUE(guard.Allow(u"radar", {1}, 5000));
  clock.Advance(1000);
  EXPECT_FALSE(guard.Allow(u"radar", {2}, 5000));
  clock.Advance(4000);
  EXPECT_TRUE(guard.Allow(u"radar", {2}, 5000));
  clock.Advance(55000);
  EXPECT_FALSE(guard.Allow(u"radar", {1}, 5000));
  clock.Advance(1);
  EXPECT_TRUE(guard.Allow(u"radar", {1}, 5000));
}
