// Cameras, limits, reports and lanes, as the driver hears and sees them.
#include <gtest/gtest.h>

#include <set>

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "View/places/OnlinePoiLayer.h"
#include "core/Settings.h"
#include "core/TrApp.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/NaviWarnings.h"
#include "navi/TrNaviView.h"
#include "navi/follow/TrAutoScale.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "support/MapRecords.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/StoryWarnings.h"

namespace {

using Said = std::vector<std::string>;

constexpr uint16_t kFacing = 1705, kHoldsFor = 1708, kChecks = 1709;

struct Warnings : testing::Test {
  static TrNaviView& View() { return *GetCoreContext().view; }
  static std::span<const WarnObject> Ahead() { return View().Warnings().Store()->GetAheadList(); }
  // The acronym of a warning's picture, if the skin has that picture.
  static std::u16string Picture(std::u16string_view key) {
    const std::u16string name(GetSkinResources().PeekPublished(key));
    return !name.empty() && GetImageContainer().GetImage(key) ? name.substr(name.find(u':') + 1, 6) : u"";
  }
  void Look(const std::string& name) {
    if (const char* folder = std::getenv("WARNING_PICTURES")) story.SavePicture(folder + ('/' + name) + ".bmp");
  }

  // Out at sea there are no roads with limits or signs of their own.
  static GeoPoint Sea(double northM, double eastM = 5) {
    return OffsetPoint(OffsetPoint({46.44, -14.11}, northM, 0), eastM, 90);
  }
  // The speed changes gently, since the program carries a sudden change on beyond the fix.
  void SailTo(double northM, double wantedKmh) {
    if (drivenM == 0) speedKmh = wantedKmh;
    for (; drivenM < northM; drivenM += speedKmh / 3.6) {
      speedKmh += std::clamp((wantedKmh - speedKmh) / 2, -6.0, 6.0);
      Fix(story, Sea(drivenM, 0), speedKmh);
      story.Wait(1000);
    }
  }

  // From the middle of the capital.
  RouteLine MakeRoute(GeoPoint finish) {
    for (int i = 0; i < 3; ++i, story.Wait(1000)) Fix(story, {46.5, -14});
    story.Do([&] { GetApp().SetRouteFinish(finish); });
    return RouteLine(View().GetRouteManager()->GetRouteAccess().Records());
  }
  template <class EachSecond>
  void Follow(const RouteLine& line, EachSecond eachSecond) {
    for (const demo::CarState& car : line.Drive()) {
      Fix(story, line.ToGeo(car.at), car.speedKmh, car.courseDeg);
      story.Wait(1000);
      eachSecond(car);
    }
  }

  Story story{{.screen = std::getenv("WARNING_PICTURES") ? platform::Size{800, 480} : platform::Size{400, 240}}};
  double drivenM = 0;
  double speedKmh = 0;
};

}  // namespace

TEST_F(Warnings, ACameraIsAnnouncedOnceAndShownWithAFallingDistance) {
  PutObjects(story, ObjectLayer::kOwnCameras,
             {{u"RADAR1", Sea(700), {{kFacing, 180}}}, {u"RADAR2", Sea(500), {{kFacing, 0}}}, {u"RADAR3", Sea(-50)}});
  SailTo(150, 50);
  EXPECT_TRUE(Ahead().empty());
  uint32_t beforeM = 500;
  for (const double northM : {300, 450, 600}) {
    SailTo(northM, 50);
    ASSERT_EQ(Ahead().size(), 1u);
    EXPECT_LT(Ahead()[0].distanceM, std::exchange(beforeM, Ahead()[0].distanceM));
    EXPECT_NEAR(beforeM, 700 - northM, 30);
  }
  EXPECT_EQ(Picture(u"@warn_PICT1"), u"RADAR1");
  const ScreenPicture withPanel = story.Picture();
  EXPECT_FALSE(View().Warnings().Covered().IsEmpty()) << "the map's names keep off it";
  story.Do([] {
    GetApp().SetViewWarnPanel(0);
    View().Update(kKeptFrame);
  });
  EXPECT_LT(story.Picture().SharedWith(withPanel), 0.995);
  EXPECT_TRUE(View().Warnings().Covered().IsEmpty());

  SailTo(800, 50);
  EXPECT_TRUE(Ahead().empty());
  EXPECT_EQ(Picture(u"@warn_PICT1"), u"");
  EXPECT_EQ(Spoken(story), Said{"in0500 radar1"});
}

// A fast car hears of cameras from twice as far, so those behind the first may come into reach at the same moment. The first
// two watch a lane each, and are one to the driver.
TEST_F(Warnings, CamerasThatComeIntoReachTogetherAreAllNamed) {
  PutObjects(story, ObjectLayer::kOwnCameras,
             {{u"RADAR1", Sea(1750), {{kFacing, 180}}},
              {u"RADAR1", Sea(1530), {{kFacing, 180}}},
              {u"RADAR1", Sea(1505)},
              {u"RADAR1", Sea(1500)}});
  SailTo(800, 50);
  SailTo(1490, 90);
  EXPECT_EQ(Spoken(story), (Said{"in0600 radar1", "in0500 radar1", "in0600 radar1"}));
}

// It may drive off in the other direction.
TEST_F(Warnings, AParkedCarHearsOfACameraOnlyWhenItStartsOff) {
  PutObjects(story, ObjectLayer::kOwnCameras, {{u"RADAR1", Sea(400), {{kFacing, 180}}}});
  for (int second = 0; second < 10; ++second, story.Wait(1000)) Fix(story, Sea(0));
  EXPECT_EQ(Spoken(story), Said());
  SailTo(60, 6);  // Walkers count, too.
  EXPECT_EQ(Spoken(story), Said{"in0400 radar1"});
}

TEST_F(Warnings, AReportIsToldOnceWhileOthersConfirmItAndGoesWhenItEnds) {
  for (int northM = 100; northM <= 500; northM += 100) {
    const MapRecords confirmed = std::move(MapRecords().Report(4, Sea(650), TimeNow()));
    GetApp().DinPoiLayerUpdate(confirmed.Groups(), confirmed.Points());
    SailTo(northM, 20);
    EXPECT_EQ(Ahead().size(), northM > 100 ? 1u : 0u) << northM;
  }
  EXPECT_EQ(Spoken(story), Said{"in0500 appr2accident"});
  GetApp().DinPoiLayerUpdate({}, {});
  SailTo(520, 20);
  EXPECT_TRUE(Ahead().empty());
}

// As on a ferry, or on a street that is newer than the chart.
TEST_F(Warnings, ARouteElsewhereSilencesNothing) {
  story.Do([] {
    GetApp().SetRouteStart({46.5, -14});
    GetApp().SetRouteFinish({46.52, -13.98});
  });
  PutObjects(story, ObjectLayer::kOwnCameras, {{u"RADAR1", Sea(700), {{kFacing, 180}}}});
  SailTo(800, 50);
  ASSERT_TRUE(GetApp().IsRoute());
  EXPECT_EQ(Spoken(story), Said{"in0500 radar1"});
}

TEST_F(Warnings, TheMapShowsTheSignsOfTheDriversDirectionHoweverItIsTurned) {
  constexpr uint16_t kOtherSide = 1707;
  PutObjects(story, ObjectLayer::kOwnSigns,
             {{u"SPD050", Sea(400), {{kFacing, 180}}},
              {u"SPD060", Sea(700), {{kFacing, 0}, {kOtherSide, 180}}},
              {u"SPD070", Sea(550), {{kFacing, 0}}},
              {u"SPD080", Sea(850), {{kFacing, 90}}}});
  for (const bool isCourseUp : {true, false}) {
    drivenM = 0;
    story.Do([isCourseUp] {
      GetApp().SetRotateMap(isCourseUp);
      GetApp().SetFollowCar(true);
      View().Follower().SetScaleMode(AutoScale::kNone);
      View().SetCamera({.scale = 9000}, false);
    });
    std::set<ObjectHandle> shown;
    for (double northM = 50; northM < 900; northM += 50) {
      SailTo(northM, 40);
      for (const auto& place : View().Places().Drawn()) shown.insert(place.object.object);
    }
    EXPECT_EQ(shown.size(), 2u) << isCourseUp;
  }
}

TEST_F(Warnings, SpeedingWithinTheToleranceIsNotTold) {
  GetApp().SetWarnSpeed(10);
  PutObjects(story, ObjectLayer::kOwnSigns, {{u"SPD060", Sea(300), {{kFacing, 180}, {kHoldsFor, 2500}}}});
  SailTo(1000, 66);
  EXPECT_EQ(Spoken(story), Said{"in0200 spd060"});
}

TEST_F(Warnings, SpeedingIsToldOnceAndAgainOnlyAfterSlowingDown) {
  GetApp().SetWarnSpeed(10);
  PutObjects(story, ObjectLayer::kOwnSigns,
             {{u"SPD060", Sea(300), {{kFacing, 180}, {kHoldsFor, 2500}}},
              {u"SPD070", Sea(2820), {{kFacing, 180}, {kHoldsFor, 500}}}});
  SailTo(250, 75);
  EXPECT_EQ(Spoken(story), Said{"in0200 spd060"});
  EXPECT_EQ(Picture(u"@warn_SPD"), u"");
  SailTo(1700, 75);
  EXPECT_EQ(Spoken(story), Said{"warnhighspeed"});
  EXPECT_EQ(Picture(u"@warn_PICT1"), u"SPD060");

  SailTo(1800, 66);
  SailTo(1900, 75);
  EXPECT_EQ(Spoken(story), Said());
  SailTo(2000, 58);
  EXPECT_EQ(Picture(u"@warn_SPD"), u"SPD060");
  SailTo(2100, 54);
  EXPECT_EQ(Picture(u"@warn_SPD"), u"");
  SailTo(2200, 75);
  EXPECT_EQ(Spoken(story), Said{"warnhighspeed"});

  SailTo(2950, 75);
  EXPECT_EQ(Picture(u"@warn_SPD"), u"SPD070");
  EXPECT_EQ(Spoken(story), Said{"in0200 spd070"});
}

TEST_F(Warnings, EachSettingSwitchesWhatItNames) {
  TrApp& app = GetApp();
  const struct {
    const char* name;
    std::function<void(bool)> set;
    Said said;
    size_t shown;
  } cases[] = {{"nothing", [](bool) {}, {"in0500 radar1", "in0200 obgonz", "warnhighspeed", "in0500 appr2accident"}, 3},
               {"camera's voice",
                [&](bool on) { app.SetWarnRadars(WarnBy::kVoice, on); },
                {"in0200 obgonz", "warnhighspeed", "in0500 appr2accident"},
                3},
               {"camera's picture",
                [&](bool on) { app.SetWarnRadars(WarnBy::kPanel, on); },
                {"in0500 radar1", "in0200 obgonz", "warnhighspeed", "in0500 appr2accident"},
                2},
               {"sign's voice",
                [&](bool on) { app.SetWarnTrafficSigns(WarnBy::kVoice, on); },
                {"in0500 radar1", "warnhighspeed", "in0500 appr2accident"},
                3},
               {"sign's picture",
                [&](bool on) { app.SetWarnTrafficSigns(WarnBy::kPanel, on); },
                {"in0500 radar1", "in0500 appr2accident"},
                2},
               {"speed",
                [&](bool on) { app.SetWarnSpeed(on ? 5 : 0); },
                {"in0500 radar1", "in0200 obgonz", "in0500 appr2accident"},
                3},
               {"accidents",
                [&](bool on) { app.SetDinPoiWarnings(on ? 0x7E : 0x76); },
                {"in0500 radar1", "in0200 obgonz", "warnhighspeed"},
                2},
               {"distance", [&](bool on) { app.SetWarnApproach(on ? 500 : 0); }, {}, 0}};

  PutObjects(story, ObjectLayer::kOwnCameras, {{u"RADAR1", Sea(530), {{kFacing, 180}, {kChecks, 60}}}});
  PutObjects(story, ObjectLayer::kOwnSigns, {{u"OBGONZ", Sea(280), {{kFacing, 180}}}});
  const TrDinPoiLayer::KindRecord accident = {Sea(650).lat, Sea(650).lon, 45000.5};
  View().OnlineLayers().Reports().SetKindRecords(4, {reinterpret_cast<const uint8_t*>(&accident), sizeof accident}, 1,
                                                 true);

  for (const auto& [name, set, said, shown] : cases) {
    story.Do([&] { set(false); });
    drivenM = 0;
    SailTo(110, 50);
    SailTo(200, 70);
    EXPECT_EQ(Spoken(story), said) << name;
    EXPECT_EQ(Ahead().size(), shown) << name;
    Look(name);
    story.Wait(130'000);  // The signal is lost, and with it all that was ahead.
    story.Do([&] { set(true); });
    EXPECT_TRUE(Ahead().empty());
  }
}

TEST_F(Warnings, TheCorridorsWidthDecidesWhetherACameraBesideTheRouteCounts) {
  const RouteLine line = MakeRoute({46.508, -13.99});
  const auto drive = line.Drive();
  const demo::CarState& there = drive[20];
  PutObjects(story, ObjectLayer::kOwnCameras,
             {{u"RADAR3", OffsetPoint(line.ToGeo(there.at), 40, there.courseDeg + 90)}});
  size_t second = 0;
  const auto isCameraAhead = [&] {
    for (const size_t end = second + 5; second < end; ++second, story.Wait(1000))
      Fix(story, line.ToGeo(drive[second].at), drive[second].speedKmh, drive[second].courseDeg);
    return std::ranges::any_of(Ahead(), [](const WarnObject& object) { return object.acronym == u"RADAR3"; });
  };
  EXPECT_FALSE(isCameraAhead());
  GetApp().SetRouteDetectionDist(100);
  EXPECT_TRUE(isCameraAhead());
}

TEST_F(Warnings, TheCarsZoneShowsOnlyWhenItIsWanted) {
  SailTo(60, 50);
  const auto pictureWith = [&](bool zone) {
    story.Do([zone] {
      GetApp().SetViewCarZone(zone);
      View().Update(kKeptFrame);
    });
    return story.Picture();
  };
  const ScreenPicture without = pictureWith(false);
  EXPECT_LT(pictureWith(true).SharedWith(without), 0.97);
  EXPECT_GT(pictureWith(false).SharedWith(without), 0.99);
}

TEST_F(Warnings, PlacesAndCamerasAtAnAngleAreToldOnlyWhenTheUserAsks) {
  constexpr uint16_t kCameraType = 1713;
  PutObjects(story, ObjectLayer::kOwnPlaces, {{u"FUEL__", Sea(700)}, {u"CAFE__", Sea(600)}});
  PutObjects(story, ObjectLayer::kOwnCameras, {{u"RADAR1", Sea(400), {{kFacing, 190}, {kCameraType, 1}}}});
  GetApp().SetCodirDetectedAngle(5);
  SailTo(300, 50);
  EXPECT_EQ(Spoken(story), Said());

  story.Wait(130'000);
  SettingsList categories;
  categories.AddOption(u"CAR___", true);
  GetApp().ApplyPoiWarnList(categories);
  GetApp().SetCodirDetectedAngle(45);
  drivenM = 0;
  SailTo(300, 50);
  EXPECT_EQ(Spoken(story), (Said{"in0400 radar1", "in0500 fuel__"}));
}

TEST_F(Warnings, TheSettingsLastAndLanesDontTurnTheSignsOn) {
  EXPECT_EQ(GetApp().GetWarnApproach(), 500);
  story.Do([] {
    GetApp().SetWarnApproach(200);
    GetApp().SetDinPoiWarnings(8);
    GetApp().SetCodirDetectedAngle(30);
    GetApp().SetRouteDetectionDist(0);
    GetApp().SetWarnTrafficSigns(WarnBy::kPanel, false);
    GetApp().SetShowTraffic(false);
    GetApp().SetTrLane(1);
  });
  story.Restart();
  EXPECT_EQ(GetApp().GetWarnApproach(), 200);
  EXPECT_EQ(GetApp().GetDinPoiWarnings(), 8u);
  EXPECT_EQ(GetApp().GetCodirDetectedAngle(), 30);
  EXPECT_EQ(GetApp().GetRouteDetectionDist(), 50);
  EXPECT_FALSE(GetApp().IsTrafficSignWarned(WarnBy::kPanel) || GetApp().IsShowTraffic());
}

TEST_F(Warnings, ADriveThroughTheCapitalHasLimitsCamerasAndLanesBetweenItsTurns) {
  std::set<uint32_t> marked;
  int second = 0;
  GetApp().SetAutoDayNight(false);
  Follow(MakeRoute({46.508, -13.99}), [&](const demo::CarState&) {
    const jRouteResult& route = View().GetRouteManager()->GetRouteView();
    const std::optional<LaneRecord> lanes = View().Warnings().FindLanes(&route);
    if (++second == 45) story.Do([] { GetApp().SetNightPalette(true); });
    if (second % 5 == 0) Look("drive" + std::to_string(1000 + second));
    if (!lanes) return;
    GetApp().SetTrLane(0);
    EXPECT_FALSE(View().Warnings().FindLanes(&route));
    GetApp().SetTrLane(1);
    // The lanes are those of a junction ahead, and before a turn they lead to its side.
    const double toTurnM = route.GetDistanceToManeuver();
    EXPECT_LT(lanes->distanceM, toTurnM + 30);
    uint32_t directions = 0;
    for (const LaneEntry& entry : lanes->Lanes()) directions |= entry.recommended;
    marked.insert(directions);
    if (toTurnM - lanes->distanceM > 25) return;
    if (route.GetNextKind() == PanelKind::kLeft) { EXPECT_TRUE(directions & (lane::kLeft | lane::kSlightLeft)); }
    if (route.GetNextKind() == PanelKind::kRight) { EXPECT_TRUE(directions & (lane::kRight | lane::kSlightRight)); }
  });
  EXPECT_GE(marked.size(), 2u);
  EXPECT_FALSE(View().Warnings().FindLanes(&View().GetRouteManager()->GetRouteView()));

  // A warning is a phrase of its own, so none has cut into a turn's.
  std::set<std::string> warnings;
  for (const std::string& phrase : Spoken(story)) {
    const size_t word = std::min(phrase.find("radar"), phrase.find("spd"));
    if (word == phrase.npos) continue;
    EXPECT_TRUE(phrase.size() == word + 6 && (word == 0 || word == 7)) << phrase;
    warnings.insert(phrase.substr(word, 3));
  }
  EXPECT_EQ(warnings, (std::set<std::string>{"rad", "spd"}));
}

// The view lets go of the chart; matching each fix to its roads takes it up again.
TEST_F(Warnings, TheChartsCamerasAreToldWhileTheMapShowsOtherLand) {
  GetApp().SetGpsAutoFix(false);
  const RouteLine line = MakeRoute({46.508, -13.99});
  story.Do([] {
    GetApp().SetFollowCar(false);
    View().SetCamera({.scale = 3'000'000}, false);
    View().Update(kKeptFrame);
  });
  Follow(line, [](const demo::CarState&) {});
  EXPECT_EQ(View().GetCameraState().scale, 3'000'000u);
  EXPECT_TRUE(std::ranges::any_of(Spoken(story),
                                  [](const std::string& phrase) { return phrase.find("radar") != phrase.npos; }));
}

TEST(WarningTexts, DistancesAndTimes) {
  const std::pair<int32_t, std::u16string_view> distances[] = {{49, u"49"},      {59, u"50"},    {1999, u"1990"},
                                                               {12999, u"12.9"}, {-57, u"(50)"}, {-2345, u"(2.3)"}};
  for (const auto& [metres, text] : distances) EXPECT_EQ(FormatPoiDistance(metres, 2000), text);
  EXPECT_EQ(FormatReportTime(1430, 120), u"01:50");
  EXPECT_EQ(FormatReportTime(10, -60), u"23:10");
}
