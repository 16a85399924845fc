// Trips through the whole program with a poor receiver. What the driver is told is checked against the demo country's model,
// of which the program knows nothing.
#include <gtest/gtest.h>

#include <random>

#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TripDuties.h"

namespace {

using demo::Road;
using demo::Vec;

jRouteManager& Routes() { return *GetCoreContext().view->GetRouteManager(); }

struct NoisyTrips : testing::Test {
  // The route is made from where the car stands.
  RouteLine Begin(Vec start, Vec finish) {
    CloseScreens(story);
    story.Do([] { GetApp().DeleteRoute(); });
    story.Wait(30'000);
    for (int second = 0; second < 4; ++second, story.Wait(1000)) Fix(story, DemoCountry().ToGeo(start));
    Spoken(story);
    story.Do([&] { GetApp().SetRouteFinish(DemoCountry().ToGeo(finish)); });
    OpenMenu(story);  // The map behind a menu isn't drawn, which keeps the test quick.
    return RouteLine(Routes().GetRouteAccess().Records());
  }
  // The receiver's error wanders slowly, and the slower the car, the less its course says.
  void DriveOneSecond(const RouteLine& line, const demo::CarState& car) {
    constexpr double kMaxErrorM = 10;
    error = error * 0.95 + Vec{normal(random), normal(random)} * 1.5;
    error = error * std::min(1.0, kMaxErrorM / Length(error));
    const double courseDeg = car.courseDeg + normal(random) * (2 + 40 / std::max(car.speedKmh, 1.0));
    Fix(story, line.ToGeo(car.at + error), car.speedKmh, std::fmod(courseDeg + 720, 360));
    story.Wait(1000);
  }

  Story story{{.screen = {320, 240}}};
  std::mt19937 random{1};
  std::normal_distribution<double> normal;
  Vec error;
};

}  // namespace

TEST_F(NoisyTrips, TurnsAndExitsAreSpokenInTimeAndTheDistanceIsTrue) {
  constexpr double kHeardWithinM = 300, kToleranceM = 60;
  constexpr Vec kNewEstate = {650, 1550};  // It has the awkward junctions.
  int turns = 0, roundabouts = 0;
  for (int trip = 0; trip < 12; ++trip) {
    SCOPED_TRACE("trip " + std::to_string(trip));
    const demo::Region& region = DemoCountry().regions[trip % 2];
    const auto somewhereNear = [&](Vec centre, double radiusM) {
      for (;;) {
        const Road& road = region.roads[random() % region.roads.size()];
        const Vec middle = demo::PointAt(road.points, Length(road.points) / 2);
        if (road.kind == Road::kPlain && Distance(middle, centre) < radiusM) return middle;
      }
    };
    const Vec start = somewhereNear(region.MainTown().centre, 2000);
    const RouteLine line = Begin(start, trip % 4 == 0   ? somewhereNear(kNewEstate, 450)
                                        : trip % 4 == 1 ? somewhereNear(region.MainTown().centre, 2000)
                                                        : region.yards[random() % 3].parking);
    std::vector<Duty> duties;
    const std::span<const jRouteRecord> records = Routes().GetRouteAccess().Records();
    for (size_t i = 0; i < records.size(); ++i) {
      if (records[i].layer == RouterKind::kRoads)
        std::ranges::copy(TripDuties(region, records[i], line.nodeEnds[i]).List(), std::back_inserter(duties));
    }

    std::vector<Duty> heard;
    std::vector<demo::CarState> drive = line.Drive();
    drive.insert(drive.end(), 10, drive.back());
    for (const demo::CarState& car : drive) {
      DriveOneSecond(line, car);
      for (std::string& phrase : Spoken(story)) heard.push_back({car.along, std::move(phrase)});
      // Without a route the program answers 0, so an early arrival shows here too.
      ASSERT_NEAR(Routes().GetRouteView().GetDistanceToEnd(), Length(line.points) - car.along, kToleranceM);
    }
    EXPECT_FALSE(GetApp().HasRoutePoints());
    for (const Duty& duty : duties) {
      const auto fulfils = [&](const Duty& phrase) {
        const double aheadM = duty.alongM - phrase.alongM;
        return aheadM > 0 && aheadM < kHeardWithinM && phrase.words.find(duty.words) != std::string::npos;
      };
      EXPECT_TRUE(std::ranges::any_of(heard, fulfils)) << duty.words << " at " << duty.alongM;
      ++(duty.words.starts_with("cycle") ? roundabouts : turns);
    }
  }
  EXPECT_GT(turns, 15);
  EXPECT_GT(roundabouts, 1);
}

// The yard's last way runs beside the street, and fits the course of a car there better than the way in does.
TEST_F(NoisyTrips, ACarAtTheGateOfAYardHasNotArrived) {
  const RouteLine line = Begin({256, 350}, {318, 572});
  const double gateM = line.nodeEnds[0].back();
  demo::CarState last;
  for (const demo::CarState& car : line.Drive()) {
    if (car.along > gateM - 2) break;
    Fix(story, line.ToGeo((last = car).at), car.speedKmh, car.courseDeg);
    story.Wait(1000);
  }
  for (int second = 0; second < 10; ++second, story.Wait(1000))
    Fix(story, line.ToGeo(demo::PointAt(line.points, gateM + 10)), 6, last.courseDeg);
  EXPECT_TRUE(GetApp().IsRoute());
}

TEST_F(NoisyTrips, AFinishWhereTwoChartsOverlapIsReached) {
  const RouteLine line = Begin({16900, -9862}, {16436, -9843});
  ASSERT_EQ(Routes().GetRouteAccess().GetRecordCount(), 2u);
  std::vector<demo::CarState> drive = line.Drive();
  drive.insert(drive.end(), 10, drive.back());
  for (const demo::CarState& car : drive) DriveOneSecond(line, car);
  EXPECT_FALSE(GetApp().HasRoutePoints());
}
