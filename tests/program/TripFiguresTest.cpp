// What a driver looks at all the time: the remaining way and time, the next turn and the street. Each second it is checked
// against the way that is truly driven, and the streets of the demo country's model.
#include <gtest/gtest.h>

#include "TrUtils/TimeUtils.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/TrNaviView.h"
#include "platform/Clock.h"
#include "skin/TrResources.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TripDuties.h"

namespace {

constexpr GeoPoint kTownWest = {46.492, -14.014}, kTownEast = {46.509, -13.985};
constexpr GeoPoint kField = {46.511285, -13.97084};  // far from the roads

const jRouteResult& View() { return GetCoreContext().view->GetRouteManager()->GetRouteView(); }

struct TripFigures : testing::Test {
  void Begin(GeoPoint start, GeoPoint finish) {
    CloseScreens(story);
    for (int second = 0; second < 8; ++second, story.Wait(1000)) Fix(story, start);
    story.Do([&] { GetApp().SetRouteFinish(finish); });
    TakeRoute();
  }
  void TakeRoute() {
    const auto made = GetCoreContext().view->GetRouteManager()->GetRouteAccess().Records();
    records.assign(made.begin(), made.end());
    line.emplace(records);
  }

  // Empty near junctions, in yards and on the country's own chart.
  std::optional<std::u16string> StreetAt(double along) const {
    double startM = 0;
    for (size_t i = 0; i < records.size(); ++i) {
      const uint32_t mapId = GetCoreContext().maps->GetChart(records[i].chart)->mapId;
      for (size_t way = 0; way < records[i].ways.size(); ++way) {
        const double endM = line->nodeEnds[i][way];
        if (along > startM + 30 && along < endM - 5) {
          if (records[i].layer != RouterKind::kRoads || mapId > DemoCountry().regions.size()) return std::nullopt;
          const demo::Region& region = DemoCountry().regions[mapId - 1];
          const uint32_t street = region.roads[static_cast<size_t>(std::abs(records[i].ways[way]) - 1)].street;
          return street == demo::kNone ? u"" : region.streets[street].name;
        }
        startM = endM;
      }
    }
    return std::nullopt;
  }

  void DriveAndLook() {
    constexpr double kToleranceM = 50, kRounding = 0.01;
    const double saidSec = View().GetTimeToEnd(), lengthM = Length(line->points);
    double beforeM = View().GetDistanceToEnd(), turnM = 0;
    int seconds = 0;
    OpenMenu(story);  // The map behind a menu isn't drawn, which keeps the test quick.
    for (const demo::CarState& car : line->Drive()) {
      Fix(story, line->ToGeo(car.at), car.speedKmh, car.courseDeg);
      if (!GetApp().IsRoute()) break;
      SCOPED_TRACE(testing::Message() << car.along << " of " << lengthM << " m");
      const double restM = View().GetDistanceToEnd();
      ASSERT_NEAR(restM, lengthM - car.along, kToleranceM + kRounding * (lengthM - car.along));
      ASSERT_LT(restM, std::exchange(beforeM, restM) + 10);
      if (const auto street = StreetAt(car.along)) { ASSERT_EQ(View().GetCurrentRoad(), *street); }
      // The turn stays where it is until the car gets there.
      const double toTurnM = View().GetDistanceToManeuver(), oldTurnM = std::exchange(turnM, car.along + toTurnM);
      if (car.along < oldTurnM - kToleranceM) { ASSERT_NEAR(turnM, oldTurnM, 20 + kRounding * toTurnM); }
      story.Wait(1000);
      ++seconds;
    }
    EXPECT_NEAR(seconds, saidSec, 15 + saidSec * 0.05);
  }

  Story story{{.screen = {320, 240}}};
  std::vector<jRouteRecord> records;
  std::optional<RouteLine> line;
};

}  // namespace

TEST_F(TripFigures, AreTrueInTownOnTheMotorwayOnTheFerryAndOverBorders) {
  const std::pair<GeoPoint, GeoPoint> trips[] = {
      {kTownWest, kTownEast},
      {{46.503, -14.008}, {46.405362, -13.632946}},                             // over the border, into a yard
      {DemoCountry().ToGeo({-1800, 500}), DemoCountry().ToGeo({-7500, 3000})},  // on the ferry
  };
  for (const auto& [start, finish] : trips) {
    Begin(start, finish);
    DriveAndLook();
  }
}

TEST_F(TripFigures, AreTrueWithAStopOnTheWay) {
  Begin(kTownWest, kTownEast);
  const GeoPoint stop = line->ToGeo(demo::PointAt(line->points, 1500));
  story.Do([&] { GetApp().AddRouteVia(stop); });
  TakeRoute();
  ASSERT_EQ(records.size(), 2u);
  DriveAndLook();
}

// The way leads round the roundabouts against the traffic.
TEST_F(TripFigures, AreTrueOnFoot) {
  story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
  Begin(kTownWest, kTownEast);
  DriveAndLook();
}

// On foot no road counts that is farther away than a few metres.
TEST_F(TripFigures, BeginAtOnceAlsoForAWalkerFarFromTheRoads) {
  story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
  for (int second = 0; second < 8; ++second, story.Wait(1000)) Fix(story, kField);
  story.Do([] { GetApp().SetRouteFinish(kTownWest); });
  EXPECT_TRUE(GetApp().IsRoute());
}

// New traffic, which is looked at right after the route is made, must not turn the route to the receiver's idle course.
TEST_F(TripFigures, StayAsTheyAreWhileTheCarIsParkedFarFromTheRoads) {
  Begin(kField, {46.492665, -13.99988});
  const double saidM = View().GetDistanceToEnd();
  for (int second = 0; second < 10; ++second, story.Wait(1000)) Fix(story, kField);
  EXPECT_NEAR(View().GetDistanceToEnd(), saidM, 1);
}

TEST_F(TripFigures, StayAsTheyAreWhileAWalkerStandsFarFromTheRoads) {
  constexpr GeoPoint kMeadow = {46.48992, -13.9708};
  constexpr double kIdleCourseDeg = 126;
  story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
  Begin(kMeadow, {46.492665, -13.99988});
  const double saidM = View().GetDistanceToEnd();
  for (int second = 0; second < 10; ++second, story.Wait(1000)) Fix(story, kMeadow, 0, kIdleCourseDeg);
  EXPECT_NEAR(View().GetDistanceToEnd(), saidM, 1);
}

TEST_F(TripFigures, TheListOfTurnsHasNoStartOrFinishAtABorder) {
  Begin({46.503, -14.008}, {46.405362, -13.632946});
  const double borderM = line->nodeEnds[0].back();
  const auto motorway = [&](double along) { return line->ToGeo(demo::PointAt(line->points, along)); };
  Begin(motorway(borderM - 1000), motorway(borderM + 1000));
  ASSERT_EQ(records.size(), 2u);
  story.Command(u"r_listing");
  EXPECT_EQ(std::ranges::count(ScreenTexts(), u"Автострада А1"), 3);  // the start, and the way on each chart
}

TEST_F(TripFigures, TheListOfTurnsTellsStreetsApartThatBeginWithTheSameWord) {
  Begin({46.49907, -14.01362}, {46.51153, -14.0129});
  std::vector<std::u16string> streets;
  for (const jLegendItem& item : GetCoreContext().view->GetRouteManager()->Legend()[0].items)
    streets.push_back(item.name);
  EXPECT_EQ(std::ranges::count(streets, u"Gornja Slastičarska ulica"), 1);
  EXPECT_EQ(std::ranges::count(streets, u"Gornja Orahova ulica"), 1);
}

TEST_F(TripFigures, TheArrivalAfterMidnightIsTomorrow) {
  const TimeParts lateInTheMonth = {.year = 2025, .month = 2, .day = 28, .hour = 23, .minute = 58};
  platform::SetUtcMicros(LocalToUnix(lateInTheMonth) * 1'000'000);
  Begin(kTownWest, kTownEast);
  story.Wait(1000);
  EXPECT_EQ(Localize(u"@navPanel_txt_date_fin"), u"01.03.25");
  EXPECT_EQ(Localize(u"@navPanel_txt_time_fin"), u"0:02");
}
