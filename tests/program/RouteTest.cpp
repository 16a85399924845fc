// Routes in the running program, on the demo country.
#include <gtest/gtest.h>

#include <random>

#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/lists/ScrollListElement.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "country/Country.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "platform/Messages.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

constexpr GeoPoint kCapitalYard = {46.496758, -13.997989}, kCapitalStreet = {46.503, -14.008};
constexpr GeoPoint kSouthYard = {46.405362, -13.632946}, kFarCity = {46.37, -12.73};

TrNaviView& View() { return *GetCoreContext().view; }
jRouteManager& Manager() { return *View().GetRouteManager(); }
std::span<const jRouteRecord> Records() { return Manager().GetRouteAccess().Records(); }

void SetRoute(Story& story, GeoPoint start, GeoPoint finish) {
  story.Do([=] {
    GetApp().SetRouteStart(start);
    GetApp().SetRouteFinish(finish);
  });
}

// How many pixels of the picture have the colour of the route's line.
int RoutePixels(const Story& story) {
  const ScreenPicture picture = story.Picture();
  const uint32_t color = GetApp().GetRouteColors().inner;
  int count = 0;
  for (int y = 0; y < picture.size.height; ++y) {
    for (int x = 0; x < picture.size.width; ++x) {
      const auto isNear = [bgr = picture.At(x, y), color](int i) {
        return std::abs(bgr[i] - int(color >> (16 - 8 * i) & 255)) < 9;
      };
      count += isNear(0) && isNear(1) && isNear(2);
    }
  }
  return count;
}

void ExpectJoined(GeoPoint start, GeoPoint finish) {
  constexpr double kCoarseM = 25;  // so far a road of the country's chart may lie from the true one
  ASSERT_FALSE(Records().empty());
  EXPECT_EQ(Records().front().start.point, start);
  EXPECT_EQ(Records().back().finish.point, finish);
  for (size_t i = 1; i < Records().size(); ++i) {
    const jRouteRecord &before = Records()[i - 1], &next = Records()[i];
    EXPECT_LT(GeoDistanceMeters(before.ToGeo(before.points.back()), next.ToGeo(next.points.front())), kCoarseM) << i;
    EXPECT_EQ(before.finishKind, next.startKind);
  }
}

// A junction stands twice among the record's points, whose y grows southwards.
bool TurnsRightAt(const jRouteRecord& record, GeoPoint junction) {
  const auto at = std::ranges::find(record.points, junction, [&](PlanePoint point) { return record.ToGeo(point); });
  const PlanePoint before = at[-1], after = at[2];
  return double(at->x - before.x) * (after.y - at->y) > double(at->y - before.y) * (after.x - at->x);
}

TEST(Route, ShowsSurvivesARestartAndGoes) {
  Story story;
  story.Command(u"route_view");
  const int without = RoutePixels(story);
  SetRoute(story, kCapitalYard, kSouthYard);
  story.Do([] { GetApp().AddRouteVia(kCapitalStreet); });
  EXPECT_EQ(Records().front().layer, RouterKind::kYards);
  ExpectJoined(kCapitalYard, kSouthYard);
  const double lengthM = Manager().GetRouteView().GetDistanceToEnd();
  story.Command(u"route_view");
  story.Wait(2000);
  EXPECT_GT(RoutePixels(story), without + 5000);
  for (const GeoPoint end : {kCapitalYard, kSouthYard}) {
    const ScreenPoint at = View().GetCamera().GeoToScreenPoint(end);
    EXPECT_TRUE(at.x > 0 && at.x < 800 && at.y > 0 && at.y < 480);
  }

  story.Do([] { GetApp().AddHistoryPoint(kFarCity, u"Far", u"away"); });
  story.Restart();
  EXPECT_NEAR(Manager().GetRouteView().GetDistanceToEnd(), lengthM, 1);
  EXPECT_GT(RoutePixels(story), without + 5000);
  ASSERT_EQ(GetApp().GetHistoryLayer()->Items().size(), 1u);

  story.Command(u"route_off");
  EXPECT_LT(RoutePixels(story), without + 500);
  story.Restart();
  EXPECT_FALSE(GetApp().HasRoutePoints());
}

TEST(Route, StaysVisibleAmongBuildingsAndRisesWithItsBridge) {
  Story story;
  SetRoute(story, {46.4945, -13.9990}, kCapitalStreet);
  const auto pixelsWith = [&](int buildings) {
    story.Do([=] {
      GetApp().Set3DObjectsMode(buildings);
      View().SetCamera({.scale = 6000, .centre = {46.4964, -13.9991}, .rotationDeg = 40, .pitchDeg = 60});
      GetApp().RedrawMap(true);
    });
    return RoutePixels(story);
  };
  const int flat = pixelsWith(0);
  ASSERT_GT(flat, 1000);
  for (const int buildings : {1, 2, 3, 4}) EXPECT_GT(pixelsWith(buildings), flat * 0.9) << buildings;

  // Seen from the side, the middle of the bridge has its shadow below it, and the route seven metres higher.
  story.Do([] {
    View().SetCamera({.scale = 4000, .centre = {46.49588, -13.99910}, .rotationDeg = 90, .pitchDeg = 60});
    GetApp().RedrawMap(true);
  });
  const TrCamera& camera = View().GetCamera();
  const ScreenPoint below = camera.GetScreenAnchor();
  ScreenPoint above;
  camera.Perspective().ProjectPointScaled(below, static_cast<int32_t>(camera.ScaleLength(7)), above);
  EXPECT_GT(story.Picture().At(above.x, above.y)[0], 220) << "the route is blue";
  EXPECT_LT(story.Picture().At(below.x, below.y)[0], 200);

  // Without raised junctions the bridge lies flat, and the route with it.
  story.Do([] {
    GetApp().SetPerspMode(GetApp().GetPerspMode() & ~kPersp3DJunctions);
    GetApp().RedrawMap(true);
  });
  const auto blueAround = [picture = story.Picture()](ScreenPoint at) {
    int count = 0;
    for (int x = at.x - 30; x < at.x + 30; ++x) count += picture.At(x, at.y)[0] > 220 && picture.At(x, at.y)[2] < 150;
    return count;
  };
  EXPECT_GT(blueAround(below), 5);
  EXPECT_EQ(blueAround(above), 0);
}

// Among buildings a straight street is one face, which must not vanish because an end of it lies outside the picture.
TEST(Route, LosesNoStretchAmongBuildingsAtAnyPitch) {
  Story story;
  SetRoute(story, {46.4945, -13.9990}, kCapitalStreet);
  for (CameraChange view : {CameraChange{.scale = 1500, .rotationDeg = 0, .pitchDeg = 20},
                            {.scale = 1500, .rotationDeg = 180, .pitchDeg = 45},
                            {.scale = 1500, .rotationDeg = 0, .pitchDeg = 75},
                            {.scale = 4000, .rotationDeg = 30, .pitchDeg = 10},
                            {.scale = 4000, .rotationDeg = 180, .pitchDeg = 75}}) {
    view.centre = {46.4964, -13.9991};
    const auto pixelsWith = [&](int buildings) {
      story.Do([&] {
        GetApp().Set3DObjectsMode(buildings);
        View().SetCamera(view);
        GetApp().RedrawMap(true);
      });
      return RoutePixels(story);
    };
    const int flat = pixelsWith(0);
    EXPECT_GT(flat, 300) << *view.pitchDeg;
    EXPECT_GT(pixelsWith(1), flat * 0.9) << *view.scale << ' ' << *view.pitchDeg;
  }
}

TEST(Route, TellsTheNamesOfItsRoadsAndTheTurnsBetweenThem) {
  Story story;
  SetRoute(story, kCapitalStreet, kSouthYard);
  std::set<std::u16string> names;
  int turns = 0;
  for (size_t i = 0; i < Records().size(); ++i) {
    for (const jLegendItem& item : Manager().Legend()[i].items) {
      names.insert(item.name);
      if (item.kind != jLegendItem::kRight && item.kind != jLegendItem::kLeft) continue;
      EXPECT_EQ(TurnsRightAt(Records()[i], item.point), item.kind == jLegendItem::kRight);
      ++turns;
    }
  }
  EXPECT_GE(names.size(), 5u);
  EXPECT_GE(turns, 2);
  // Within a record, a street has one name wherever the route comes back to it.
  for (const jRouteRecord& record : Records()) {
    std::map<uint32_t, std::u16string_view> known;
    for (size_t i = 0; i < record.items.size(); ++i) {
      EXPECT_EQ(known.try_emplace(record.items[i].street, record.NameOf(i)).first->second, record.NameOf(i));
    }
  }
}

TEST(Route, BeginsInTheYardWhereTheCarIsParkedAlsoForTheFirstTime) {
  Story story;
  for (int second = 0; second < 8; ++second, story.Wait(1000)) Fix(story, kCapitalYard);
  story.Do([] { GetApp().SetRouteFinish(kCapitalStreet); });
  ASSERT_FALSE(Records().empty());
  EXPECT_EQ(Records().front().layer, RouterKind::kYards);
}

TEST(Route, IsListedWithoutAFinishAtTheGateOfAYard) {
  Story story;
  SetRoute(story, kSouthYard, kCapitalStreet);
  story.Command(u"r_listing");
  EXPECT_EQ(std::ranges::count(ScreenTexts(), u"улица Стекольщиков"), 1);
}

TEST(Route, JoinsAnyTwoPlacesOfTheCountry) {
  Story story;
  std::minstd_rand random(1);
  const auto somewhere = [&random](int region) -> GeoPoint {
    const double a = random() % 1000 / 1000.0, b = random() % 1000 / 1000.0;
    if (region == 0) return {46.44 + 0.13 * a, -14.08 + 0.28 * b};
    return region == 1 ? GeoPoint{46.335 + 0.11 * a, -13.78 + 0.21 * b} : kFarCity;
  };
  for (int i = 0; i < 900; ++i) {
    const GeoPoint start = somewhere(i % 3), finish = somewhere(i / 3 % 3);
    if (start == finish) continue;
    SCOPED_TRACE(testing::Message() << start.lat << "," << start.lon << " to " << finish.lat << "," << finish.lon);
    story.Do([=] {
      GetApp().GetRoutePoints()->SetStart(start);
      GetApp().GetRoutePoints()->SetFinish(finish);
      Manager().MakeRoute();
    });
    EXPECT_EQ(Manager().GetOutcome(), RouteOutcome::kWhole);
    ExpectJoined(start, finish);
  }
}

// The ramps of these two carriageways lie beyond the border of their region.
TEST(Route, IsDrivenToAndFromACarriagewayThatItsChartDoesNotJoin) {
  constexpr GeoPoint kOnTheWayIn = {46.41816, -13.75396}, kOnTheWayOut = {46.41981, -13.75018};
  Story story;
  SetRoute(story, kOnTheWayOut, kOnTheWayIn);
  ExpectJoined(kOnTheWayOut, kOnTheWayIn);
  DriveRoute(story, Manager().GetRouteAccess());
  EXPECT_FALSE(GetApp().HasRoutePoints()) << "the car has arrived";
}

// The motorway passes under a road there, on which the country's chart must not turn round.
TEST(Route, LeavesTheMotorwayOnlyByItsExits) {
  const demo::Country country = demo::MakeCountry({});
  const GeoPoint nearTheBorder = country.ToGeo({16409, -8279}), behind = country.ToGeo({15590, -7987});
  Story story;
  SetRoute(story, nearTheBorder, behind);
  ExpectJoined(nearTheBorder, behind);
  EXPECT_GT(Manager().GetRouteView().GetDistanceToEnd(), 10'000);

  // Behind the last exit of a region the way back into it leads over the border.
  const GeoPoint onTheWayOut = country.ToGeo({21124, -9881}), inTheTown = country.ToGeo({28126, -10460});
  SetRoute(story, onTheWayOut, inTheTown);
  EXPECT_EQ(Manager().GetOutcome(), RouteOutcome::kWhole);
  ExpectJoined(onTheWayOut, inTheTown);
}

TEST(Route, ItsWaysAreAsLongAsItsLineInTheYardsOfEitherSheetFormat) {
  const demo::Country country = demo::MakeCountry({});
  Story story;
  SetRoute(story, country.ToGeo({146, -349}), country.ToGeo({28260, -10276}));
  ASSERT_TRUE(Records().front().layer == RouterKind::kYards && Records().back().layer == RouterKind::kYards);
  for (const jRouteRecord& record : Records()) {
    double units = 0;
    for (const jPathItem& item : record.items) units += item.coveredLength;
    EXPECT_NEAR(units * record.MetresPerUnit(), record.lengthM, 5 + record.lengthM / 100);
  }
}

// The short way between two streets of the capital's new estate is for residents, the one between two others a footpath.
TEST(Route, LeavesResidentsAndWalkersTheirStreets) {
  const demo::Country country = demo::MakeCountry({});
  Story story;
  const auto lengthM = [&](demo::Vec start, demo::Vec finish) {
    SetRoute(story, country.ToGeo(start), country.ToGeo(finish));
    return Manager().GetRouteView().GetDistanceToEnd();
  };
  EXPECT_GT(lengthM({396, 1470}, {622, 1440}), 400);
  EXPECT_LT(lengthM({396, 1470}, {510, 1440}), 150) << "a guest may drive up to the door";
  EXPECT_GT(lengthM({472, 1720}, {420, 1735}), 150);
  story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
  EXPECT_LT(lengthM({396, 1470}, {622, 1440}), 300);
  EXPECT_LT(lengthM({472, 1720}, {420, 1735}), 150);
}

TEST(Route, OnFootBeginsInEitherDirectionAlsoWhenItWasFirstOneByCar) {
  Story story;
  for (int second = 0; second < 5; ++second, story.Wait(1000)) Fix(story, kCapitalStreet);
  story.Do([] { GetApp().SetRouteFinish({46.497, -13.99}); });
  story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
  const double lengthM = Manager().GetRouteView().GetDistanceToEnd();
  story.Do([] { GetApp().RebuildRoute(); });
  EXPECT_NEAR(lengthM, Manager().GetRouteView().GetDistanceToEnd(), 1);
}

TEST(Route, IsNotGivenUpForAWorseOneUnasked) {
  const demo::Country country = demo::MakeCountry({});
  Story story;
  const RouteMapSet charts(*GetApp().GetMapsDocument());
  const jRouteSettings settings;
  SavedRoutes points;
  jRouteMaker maker(charts, settings);
  maker.SetRouteSet(&points);
  const auto make = [&](demo::Vec start, demo::Vec finish) {
    points.SetStart(country.ToGeo(start));
    points.SetFinish(country.ToGeo(finish));
    maker.Make(MakeReason::kNewPoints);
    return maker.Records().front();
  };
  RouteEndpoint car;
  car.speedKmh = 20;

  // Traffic news come while the car is in a junction, where its place fits every road.
  const jRouteRecord inTown = make({45, 355}, {190, 603});
  for (const uint32_t junction : std::span(inTown.firstPoints).subspan(1)) {
    car.position = inTown.ToGeo(inTown.points[junction]);
    for (car.courseDeg = 0; car.courseDeg < 360; car.courseDeg += 45)
      EXPECT_FALSE(maker.Make(MakeReason::kNewJams, &car)) << junction << " " << car.courseDeg;
  }

  // Only the country's chart has a way to this place on the motorway.
  make({1492, 8217}, {3874, 7332});
  car.position = country.ToGeo({1501, 8211});
  car.courseDeg = 125;
  maker.Make(MakeReason::kBetterChart, &car);
  EXPECT_EQ(maker.GetOutcome(), RouteOutcome::kWhole);
  EXPECT_FALSE(maker.Records().empty());
}

TEST(Route, TellsOnceWhenThereIsNoWay) {
  constexpr GeoPoint kOpenSea = {44, -20};
  Story story;
  story.Do([=] { GetApp().SetRouteFinish(kOpenSea); });
  story.Wait(1000);
  EXPECT_EQ(ScreenName(), u"") << "nothing was tried without a start";

  story.Do([] { GetApp().SetRouteStart(kCapitalStreet); });
  story.Wait(1000);
  EXPECT_TRUE(ScreenShows(u"No route was found"));
  story.Wait(30000);
  EXPECT_EQ(ScreenName(), u"");

  story.Do([] { GetApp().AddRouteVia(kSouthYard); });
  story.Wait(1000);
  EXPECT_TRUE(ScreenShows(u"The route is incomplete"));
  EXPECT_TRUE(GetApp().IsRoute());
}

TEST(Route, ANewFinishAsksAboutTheViaPoints) {
  Story story;
  SetRoute(story, kCapitalYard, kSouthYard);
  story.Do([] { GetApp().AddRouteVia(kCapitalStreet); });
  for (const bool clear : {false, true}) {
    story.Do([] { GetApp().SetRouteFinish(kFarCity); });
    TapOn(story, clear ? u"Yes" : u"No");
    EXPECT_EQ(Records().back().leg, clear ? 0 : 1);
  }

  story.Command(u"routesave");
  Type(story, u"Coast");
  story.Press(platform::kKeyEnter);
  story.Restart();
  ASSERT_TRUE(GetApp().GetRoutePoints()->FindGroup(u"Coast"));
}

TEST(Route, AnOfferedOneTakesThePlaceOfTheOldOneWithItsStops) {
  Story story;
  SetRoute(story, kCapitalYard, kSouthYard);
  const GeoPoint offered[] = {kCapitalStreet, kSouthYard, kFarCity};
  story.Do([&] {
    GetApp().AddRouteVia(kFarCity);
    GetApp().SetRouteFromPoints(offered);
  });
  const SavedRoutes& points = *GetApp().GetRoutePoints();
  ASSERT_EQ(points.CountVias(), 2u);
  EXPECT_EQ(points.GetVia(0), offered[0]);
  EXPECT_EQ(points.GetFinish(), offered[2]);
  story.Command(u"route_delstop");
  ASSERT_EQ(points.CountVias(), 1u);
  EXPECT_EQ(points.GetVia(0), offered[1]) << "the next stop is the one that is left out";
}

TEST(Route, TakesItsOptionsAndColoursFromTheSettings) {
  Story story;
  SetRoute(story, kCapitalStreet, kSouthYard);
  const double fastestM = Manager().GetRouteView().GetDistanceToEnd();
  const uint32_t makes = Manager().GetMakeCounter();
  const uint32_t color = GetApp().GetRouteColors().inner;
  story.Do([] {
    GetApp().BeginApplySettings();
    GetApp().SetRouteType(kShortestRoute);
    GetApp().SetUseInnerPassages(false);
    GetApp().SetRouteColor(1);
    GetApp().EndApplySettings();
  });
  EXPECT_EQ(Manager().GetMakeCounter(), makes + 1);
  const double shortestM = Manager().GetRouteView().GetDistanceToEnd();
  EXPECT_LT(shortestM, fastestM - 200);
  story.Restart();
  EXPECT_NEAR(Manager().GetRouteView().GetDistanceToEnd(), shortestM, 1);
  EXPECT_NE(GetApp().GetRouteColors().inner, color);
}

// All of the names but one are also keys of the skin's texts.
TEST(SavedRoutesList, ShowsNamesAsTheyWereTypedAndDeletesTheSelectedOfTwoThatAreEqual) {
  Story story;
  double lat = 46.52;
  for (const char16_t* name : {u"title", u"message", u"@home", u"Work", u"Work"}) {
    SetRoute(story, {46.5, -14}, {lat += 0.001, -13.97});
    story.Command(u"routesave");
    Type(story, name);
    TapOn(story, u"Button_Done");
  }
  const auto finishes = [] {
    std::vector<GeoPoint> all;  // in the order of the list
    for (const BookmarkGroup& route : GetApp().GetRoutePoints()->Groups()) {
      if (route.name != SavedRoutes::kCurrentName) all.push_back(route.finish->position);
    }
    return all;
  };
  std::vector<GeoPoint> left = finishes();
  story.Command(u"routelist");
  for (const char16_t* name : {u"title", u"message", u"@home"}) EXPECT_TRUE(ScreenShows(name)) << WcsToMb(name);

  const auto list = TopScreen()->GetKeyboard()->Find<ScrollListElement>(u"list");
  const MapRect last = list->GetChildren().back()->GetFullRect();
  story.Tap({(last.left + last.right) / 2, (last.top + last.bottom) / 2});
  TapOn(story, u"delete");
  TapOn(story, u"MB_OK");
  left.pop_back();
  EXPECT_EQ(finishes(), left);
}

TEST(Route, ReportsItsWaypointsWhenTheyChange) {
  Story story;
  SetRoute(story, kCapitalYard, kSouthYard);
  story.Do([] {
    RouteReport report;
    GetApp().AddRouteVia(kCapitalStreet);
    EXPECT_TRUE(GetApp().GetRouteWaypoints(report));
    EXPECT_EQ(report.position, kCapitalYard);
    ASSERT_EQ(report.waypoints.size(), 2u);
    EXPECT_GT(report.waypoints[1].arrival, 0);
    EXPECT_FALSE(GetApp().GetRouteWaypoints(report));
    GetApp().SetSelectedPoint(kCapitalStreet);
    GetApp().DeletePointAtCursor();
    EXPECT_TRUE(GetApp().GetRouteWaypoints(report));
    EXPECT_EQ(report.waypoints.size(), 1u);
  });
}

}  // namespace
