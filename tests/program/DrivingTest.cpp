// The driving view: the car, the camera that follows it, and the panels over the map.
#include <gtest/gtest.h>

#include <set>

#include "LibMain/host/GpsPort.h"
#include "TrUtils/Geo.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "core/TrApp.h"
#include "geo/SpeedColours.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/follow/CarTracker.h"
#include "navi/screen/TrMapScreen.h"
#include "skin/TrResources.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

struct Driving : testing::Test {
  static TrNaviView& View() { return *GetCoreContext().view; }
  static const NaviState& Car() { return View().Params().navi; }

  void Stand(GeoPoint point, int seconds) {
    for (int i = 0; i < seconds; ++i) {
      Fix(story, point);
      story.Wait(1000);
    }
  }
  void Script(std::u16string_view text) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
    story.Post(
        {.id = SystemMessageId::kObtainString, .data = std::make_unique<EventData>(bytes, bytes + 2 * text.size())});
  }
  void Send(const std::vector<uint32_t>& words) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(words.data());
    story.Post(
        {.id = SystemMessageId::kObtainData, .data = std::make_unique<EventData>(bytes, bytes + 4 * words.size())});
  }

  Story story;
  const GeoPoint town = GetApp().GetCameraState();
};

}  // namespace

TEST_F(Driving, TwoTapsMakeARouteAndAThirdDrivesIt) {
  Stand(town, 4);
  story.Tap({650, 60});
  TapOn(story, u"SetFinish");
  ASSERT_TRUE(GetApp().IsRoute());
  Stand(town, 5);
  TapOn(story, u"route_replay");
  ASSERT_TRUE(GetApp().GetReplayState());
  ASSERT_TRUE(story.WaitUntil([] { return !GetApp().GetReplayState(); }, 600'000));
  const std::vector<std::string> said = Spoken(story);
  EXPECT_TRUE(std::ranges::any_of(said, [](const std::string& phrase) { return phrase.find("turn") != phrase.npos; }));
}

TEST_F(Driving, ATripCanBePlannedWhileTheCarIsBeyondTheMaps) {
  // In America, between the maps, and where only the map of everything shows the sea.
  for (const GeoPoint home : {GeoPoint{44.07, -121.31}, GeoPoint{48.2, 16.37}, GeoPoint{48.85, 2.35}}) {
    Stand(home, 2);
    story.Do([this] { GetApp().SetRouteFinish(OffsetPoint(town, 600, 45)); });
    Stand(home, 1);
    EXPECT_TRUE(ScreenShows(u"No route was found")) << home.lon;
    CloseScreens(story);
    story.Do([this] { GetApp().SetRouteStart(town); });
    Stand(home, 60);
    EXPECT_TRUE(GetApp().IsRoute()) << home.lon;
    EXPECT_EQ(ScreenName(), u"");
    EXPECT_LT(GeoDistanceM(View().GetCameraState().centre, town), 2000) << home.lon;
    EXPECT_LT(GeoDistanceM(GetApp().GetCarPosition().point, home), 10) << "what friends and the trip computer are told";
    story.Do([] { GetApp().DeleteRoute(); });
  }
}

TEST_F(Driving, WhoeverDrivesOffTheMapsOrAsksForTheCarSeesIt) {
  const GeoPoint edge = {46.5, -14.309}, sea = {46.5, -14.4}, island = {46.5, -14.42};
  const auto isSeen = [] { return GeoDistanceM(View().GetCameraState().centre, Car().fix) < 100; };
  for (const bool hasGeneralMap : {true, false}) {
    SCOPED_TRACE(hasGeneralMap);
    if (!hasGeneralMap) {
      story.Stop();
      std::filesystem::remove(story.Device().Path("TrMaps/Ocean.trmap"));
      ASSERT_TRUE(story.Start());
    }
    Drive(story, {edge, sea}, 90);
    EXPECT_TRUE(isSeen());
    story.Do([this] { GetApp().ShowPointAt(town); });
    Stand(sea, 60);
    EXPECT_FALSE(isSeen());
    story.Command(u"navPanel_mf_invoke");
    Stand(sea, 5);
    EXPECT_TRUE(isSeen());

    story.Do([] { PostGpsFix({.status = kGpsNoFix}); });
    story.Wait(9000);
    ASSERT_FALSE(Car().HasFix());
    Drive(story, {sea, island});
    EXPECT_TRUE(isSeen()) << "behind a tunnel";
  }
}

TEST_F(Driving, ADriveThatWasRecordedBeyondTheMapsIsFollowedAlsoWithoutAReceiver) {
  const GeoPoint sea = {46.5, -14.4};
  story.Do([sea] { View().Car().SimulateAlongPoints(std::vector{sea, OffsetPoint(sea, 3000, 270)}); });
  story.Wait(60'000);
  EXPECT_GT(GeoDistanceM(Car().fix, sea), 300);
  EXPECT_LT(GeoDistanceM(View().GetCameraState().centre, Car().fix), 100);
}

TEST_F(Driving, WhoLivesALittleBeyondTheOnlyMapIsLedFromTheNextRoad) {
  story.Stop();
  for (const char* const name : {"South", "Vedranija", "Country", "Ocean"}) {
    std::filesystem::remove(story.Device().Path(std::string("TrMaps/") + name + ".trmap"));
  }
  ASSERT_TRUE(story.Start());
  const GeoPoint home = {46.6, -14};
  Stand(home, 3);
  story.Do([this] { GetApp().SetRouteFinish(town); });
  Stand(home, 3);
  EXPECT_TRUE(GetApp().IsRoute());
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_LT(GeoDistanceM(View().GetCameraState().centre, home), 100);
}

TEST_F(Driving, WithoutAnyMapsTheCarIsFollowed) {
  story.Stop();
  std::filesystem::remove_all(story.Device().Path("TrMaps"));
  ASSERT_TRUE(story.Start());
  const GeoPoint car = OffsetPoint(town, 3000, 90);
  Stand(car, 5);
  EXPECT_LT(GeoDistanceM(View().GetCameraState().centre, car), 10);
}

TEST_F(Driving, ARedLightBeforeTheFinishIsNoArrivalHoweverFarTheCarMayStray) {
  Stand(town, 4);
  story.Do([this] { GetApp().SetRouteFinish(OffsetPoint(town, 300, 45)); });
  story.Do([] { GetApp().SetRouteRecalcDist(500); });
  Stand(town, 10);
  ASSERT_TRUE(GetApp().IsRoute());
  DriveRoute(story, View().GetRouteManager()->GetRouteAccess());
  EXPECT_FALSE(GetApp().IsRoute());
}

TEST_F(Driving, ACarThatIsParkedAtYesterdaysFinishHasArrived) {
  story.Do([this] { GetApp().SetRouteFinish(OffsetPoint(town, 20, 90)); });
  story.Restart();
  Stand(town, 15);
  EXPECT_FALSE(GetApp().GetRoutePoints()->GetFinish().IsSet());
}

TEST_F(Driving, TheButtonThatBeganASimulatedDriveEndsItAndTheCarIsBack) {
  Stand(town, 4);
  story.Tap({620, 130});
  TapOn(story, u"SetFinish");
  Stand(town, 5);
  const GeoPoint before = View().Params().navi.shown;
  TapOn(story, u"route_replay");
  Stand(town, 20);
  ASSERT_TRUE(GetApp().GetReplayState());
  TapOn(story, u"route_replay_stop");
  EXPECT_FALSE(GetApp().GetReplayState());
  Stand(town, 20);
  EXPECT_TRUE(GetApp().IsRoute());
  const GeoPoint after = View().Params().navi.shown;
  EXPECT_NEAR(after.lat, before.lat, 5e-5);
  EXPECT_NEAR(after.lon, before.lon, 5e-5);
}

TEST_F(Driving, ASimulatedDriveGoesToTheFinishThatIsSetMeanwhile) {
  story.Do([this] {
    GetApp().SetRouteStart(town);
    GetApp().SetRouteFinish(OffsetPoint(town, 1500, 45));
    GetApp().ReplayRoute();
  });
  story.Wait(20'000);
  const GeoPoint finish = OffsetPoint(town, 600, 250);
  story.Do([finish] { GetApp().SetRouteFinish(finish); });
  GeoPoint last;
  ASSERT_TRUE(story.WaitUntil(
      [&last] {
        if (Car().HasFix()) last = Car().shown;
        return !GetApp().GetReplayState();
      },
      600'000));
  EXPECT_LT(GeoDistanceM(last, finish), 100);
}

TEST_F(Driving, ASimulatedDriveEndsWithItsRoute) {
  for (const bool byProgram : {false, true}) {
    Stand(town, 4);
    story.Do([this] {
      GetApp().SetRouteFinish(OffsetPoint(town, 1500, 45));
      GetApp().ReplayRoute();
    });
    story.Wait(20'000);
    ASSERT_TRUE(GetApp().GetReplayState());
    byProgram ? Send({5, 8}) : story.Command(u"route_off");
    EXPECT_FALSE(GetApp().IsRoute());
    EXPECT_FALSE(GetApp().GetReplayState()) << byProgram;
    Stand(town, 4);
    EXPECT_LT(GeoDistanceM(Car().shown, town), 30);
  }
}

// Nothing but the drive itself tells then where the car is.
TEST_F(Driving, WithoutAReceiverEachSimulatedDriveBeginsAtTheStartAndEndsAtOnce) {
  story.Do([this] {
    GetApp().SetRouteStart(town);
    GetApp().SetRouteFinish(OffsetPoint(town, 100, 0));
    GetApp().AddRouteVia(OffsetPoint(town, 120, 45));
  });
  story.Wait(3000);
  for (const uint32_t seconds : {15, 20, 25, 30}) {
    SCOPED_TRACE(seconds);
    const jRouteRecord& first = View().GetRouteManager()->GetRouteAccess().Records()[0];
    const GeoPoint start = first.ToGeo(first.points[0]);
    TapOn(story, u"route_replay");
    story.Wait(4000);
    EXPECT_LT(GeoDistanceM(Car().fix, start), 50);
    EXPECT_LT(GeoDistanceM(Car().shown, Car().fix), 5);
    story.Wait(seconds * 1000);
    story.Press('F');
    EXPECT_TRUE(FindCell(u"route_replay"));
    EXPECT_TRUE(ScreenShows(u"@txt_GPS_off"));
  }
}

// The map is tilted and turned then, and its centre shows low on the screen.
TEST_F(Driving, TheWholeRouteShowsClearOfTheButtonsAlsoDuringADrive) {
  Stand(town, 4);
  const GeoPoint finish = {town.lat + 0.05, town.lon + 0.01};
  story.Do([finish] { GetApp().SetRouteFinish(finish); });
  Stand(town, 15);
  ASSERT_GT(View().GetCameraState().pitchDeg, 0);
  story.Command(u"route_view");
  story.Wait(2000);
  for (const GeoPoint end : {town, finish}) {
    const ScreenPoint at = View().GetCamera().GeoToScreenPoint(end);
    EXPECT_TRUE(at.x > 70 && at.x < 730 && at.y > 70 && at.y < 410) << at.x << ", " << at.y;
  }
}

TEST_F(Driving, ATapOnTheGuidanceOpensTheTurnsAndIsNoTapOnTheMap) {
  Stand(town, 4);
  story.Do([this] { GetApp().SetRouteFinish({town.lat + 0.01, town.lon + 0.01}); });
  Stand(town, 15);
  story.Tap({80, 80});
  EXPECT_EQ(ScreenName(), u"LegendDlg");
}

// A light under a bridge, and then a tunnel.
TEST_F(Driving, TheGuidanceStaysWhenAFixIsMissed) {
  const auto opensTurns = [this] {
    story.Tap({80, 80});
    const bool hasOpened = ScreenName() == u"LegendDlg";
    CloseScreens(story);
    return hasOpened;
  };
  const auto receiveNothing = [this](int seconds) {
    for (; seconds > 0; --seconds, story.Wait(1000)) story.Do([] { PostGpsFix({.status = kGpsNoFix}); });
  };
  Stand(town, 4);
  story.Do([this] { GetApp().SetRouteFinish({town.lat + 0.01, town.lon + 0.01}); });
  Stand(town, 15);
  receiveNothing(3);
  EXPECT_TRUE(opensTurns());
  Stand(town, 4);
  receiveNothing(9);
  EXPECT_FALSE(opensTurns());
}

TEST_F(Driving, TheMapLetsGoAtADragAndComesBack) {
  Stand(town, 4);
  ASSERT_TRUE(GetApp().IsFollowCar());
  EXPECT_EQ(View().GetCamera().GetScreenAnchor(), (ScreenPoint{400, 360}));

  story.Drag({300, 200}, {450, 260});
  EXPECT_FALSE(GetApp().IsFollowCar());
  EXPECT_FALSE(View().MapScreen().IsPointMenuOpen());
  Stand(town, 58);  // Without a route the long delay holds.
  EXPECT_FALSE(GetApp().IsFollowCar());
  Stand(town, 3);
  EXPECT_TRUE(GetApp().IsFollowCar());
  EXPECT_LT(GeoDistanceM(GetApp().GetCameraState(), Car().shown), 1);

  story.Drag({300, 200}, {450, 260});
  TapOn(story, u"navPanel_mf_invoke");
  EXPECT_TRUE(GetApp().IsFollowCar());
}

TEST_F(Driving, ALostSignalShowsAndRecovers) {
  Stand(town, 4);
  Fix(story, {town.lat + 0.00005, town.lon}, 20);
  story.Wait(130'000);
  EXPECT_FALSE(Car().HasFix());
  EXPECT_FALSE(Localize(u"@navPanel_txt_info", u"").empty());
  Stand({town.lat + 0.002, town.lon}, 4);
  EXPECT_TRUE(GetApp().IsFollowCar());
  EXPECT_NEAR(GetApp().GetCameraState().lat, town.lat + 0.002, 0.0005);
  EXPECT_TRUE(Localize(u"@navPanel_txt_info", u"").empty());
}

TEST_F(Driving, AStandingCarDrawsOnlyTheIdleFrames) {
  Stand(town, 8);
  const int before = story.FrameCount();
  Stand(town, 30);
  EXPECT_LE(story.FrameCount() - before, 10);
}

TEST_F(Driving, GuidanceGoesOnBehindAMenu) {
  Stand(town, 3);
  story.Do([&] { GetApp().SetRouteFinish({town.lat + 0.006, town.lon + 0.006}); });
  Spoken(story);
  OpenMenu(story);
  DriveRoute(story, View().GetRouteManager()->GetRouteAccess(), 60);
  EXPECT_FALSE(Spoken(story).empty());
  EXPECT_EQ(ScreenName(), u"mainscreens");
}

TEST_F(Driving, ThePointMenuOpensAsTheUserChoseAndClosesByItself) {
  TrMapScreen& screen = View().MapScreen();
  GetApp().SetScale(200'000);  // Closer by a tap opens what lies under the finger.
  story.Tap({400, 200});
  EXPECT_TRUE(screen.IsPointMenuOpen());
  story.Wait(6200);
  EXPECT_FALSE(screen.IsPointMenuOpen());

  GetApp().SetCmMode(PointMenuMode::kLongTap);
  for (const uint32_t heldMs : {500, 520}) {
    story.PutFinger({400, 200});
    story.Wait(heldMs);
    story.LiftFinger({400, 200});
    EXPECT_EQ(screen.IsPointMenuOpen(), heldMs > 500);
  }
  story.Tap({400, 100});
  EXPECT_FALSE(screen.IsPointMenuOpen());

  GetApp().SetCmMode(PointMenuMode::kButton);
  story.Tap({400, 200});
  EXPECT_TRUE(screen.IsTapMarkerShown() && !screen.IsPointMenuOpen());
  TapOn(story, u"navPanel_mf_invoke");
  EXPECT_TRUE(screen.IsPointMenuOpen());
}

TEST_F(Driving, OtherProgramsSetViewAndRouteAndMalformedCommandsChangeNothing) {
  Stand(town, 3);
  const auto text = [](double lat, double lon) {
    const std::string numbers = std::to_string(lat) + " " + std::to_string(lon);
    return std::u16string(numbers.begin(), numbers.end());
  };
  Script(u"trcmd setroute 1 " + text(town.lat + 0.005, town.lon) + u" view " + text(town.lat + 0.01, town.lon) +
         u" 30 0 50000");
  ASSERT_TRUE(GetApp().IsRoute());
  EXPECT_EQ(GetApp().GetScaleDenominator(), 50'000u);
  EXPECT_NEAR(GetApp().GetCameraState().lat, town.lat + 0.01, 1e-5);

  Script(u"trcmd view 0 0 0 0 7 setroute 1 400 400");
  Send({5, 8, 1, 48, 0});  // The record behind the deletion is cut off.
  Send({5, 0});
  Send({4, 12, 0x10000000});
  EXPECT_TRUE(GetApp().IsRoute());
  EXPECT_EQ(GetApp().GetScaleDenominator(), 50'000u);

  Send({5, 8, 0xFFFFFFFF, 8});
  EXPECT_FALSE(GetApp().IsRoute());
}

TEST_F(Driving, ARouteQueryIsAnsweredWithTheTotals) {
  struct {
    uint32_t type, length, id, flag;
    double values[4];
  } record = {2, 48, 77, 1, {town.lat, town.lon, town.lat + 0.009, town.lon}};
  std::vector<uint32_t> words(sizeof record / 4);
  std::memcpy(words.data(), &record, sizeof record);
  GetCoreContext().workSpace->exchangeSink = [&](std::span<const uint8_t> reply) {
    ASSERT_EQ(reply.size(), 40u);
    std::memcpy(&record, reply.data(), reply.size());
  };
  Send(words);
  EXPECT_EQ(record.type, 3u);
  EXPECT_EQ(record.id, 77u);
  EXPECT_TRUE(record.values[0] > 900 && record.values[0] < 3000) << record.values[0];
  EXPECT_GT(record.values[1], 30);
  EXPECT_FALSE(GetApp().HasRoutePoints());
}

TEST_F(Driving, ASavedRouteIsTakenAgainAndDeleted) {
  Stand(town, 3);
  for (const char16_t* name : {u"Work", u"Home"}) {
    story.Do([&] { GetApp().SetRouteFinish({town.lat + (name[0] == 'W' ? 0.004 : -0.004), town.lon}); });
    GetApp().GetRoutePoints()->SaveRouteAs(name);
  }
  story.Command(u"route_off");
  story.Command(u"routelist");
  Choose(story, u"Work");
  EXPECT_EQ(ScreenName(), u"");
  ASSERT_TRUE(GetApp().IsRoute());
  EXPECT_GT(GetApp().GetRoutePoints()->GetFinish().lat, town.lat);

  story.Command(u"routelist");
  TapOn(story, u"Home");
  TapOn(story, u"delete");
  TapOn(story, u"MB_CANCEL");
  EXPECT_TRUE(ScreenShows(u"Home"));
  TapOn(story, u"delete");
  TapOn(story, u"MB_OK");
  EXPECT_FALSE(ScreenShows(u"Home"));
  TapOn(story, u"StdButtonBack");
  const std::string file = story.Device().Read("routes.dat");
  EXPECT_TRUE(file.find("Work") != file.npos && file.find("Home") == file.npos);
}

TEST_F(Driving, TheLegendListsTheTurnsAndShowsOneOnTheMap) {
  Stand(town, 3);
  story.Do([&] { GetApp().SetRouteFinish({town.lat + 0.012, town.lon + 0.012}); });
  Stand(town, 5);
  story.Command(u"r_listing_auto");
  ASSERT_EQ(ScreenName(), u"LegendDlg");
  EXPECT_TRUE(ScreenShows(u" m, 0:01'"));
  std::set<uint32_t> townColours;
  for (int speedKmh = 25; speedKmh <= 70; ++speedKmh) {
    townColours.insert(__builtin_bswap32(AbsoluteSpeedColour(speedKmh)) >> 8);
  }
  for (const SettingsNode& row : *dynamic_cast<TrMenuDialog&>(*TopScreen()).GetItems()) {
    EXPECT_TRUE(row.color == 0 || townColours.contains(row.color)) << "without a jam no street is red";
  }
  story.Wait(4500);
  TapOn(story, u"show");
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_FALSE(GetApp().IsFollowCar());
  EXPECT_GT(GeoDistanceM(GetApp().GetCameraState(), town), 100);
}

TEST_F(Driving, TheTripComputerCountsAndItsTotalsSurviveARestart) {
  story.Stop();
  story.Device().Write("roadcomp.dat", "2 1 10 5000 1000 500 100 0.5 0.1");  // 1 litre on the open road, 10 in towns
  story.Start();
  Drive(story, {town, {town.lat + 0.009, town.lon}});
  story.Restart();
  OpenMenu(story, u"roadcomp");
  story.Command(u"f_roadcomp");
  const auto figure = [](std::u16string_view key) {
    const std::u16string text = Localize(key);
    return std::stod(std::string(text.begin(), text.end()));
  };
  EXPECT_EQ(figure(u"@roadcomp_item_1_1"), 0);
  EXPECT_NEAR(figure(u"@roadcomp_item_1_2"), 2, 0.05);
  EXPECT_NEAR(figure(u"@roadcomp_item_1_3"), 6, 0.05);
  EXPECT_NEAR(figure(u"@roadcomp_item_2_2"), 36, 8) << "km/h";
  EXPECT_EQ(Localize(u"@roadcomp_item_3_3"), u"0.6(1)");
  TapOn(story, u"reset_roadcomp_action");
  EXPECT_TRUE(ScreenShows(u"0.6(1)"));
  EXPECT_EQ(figure(u"@roadcomp_item_1_2"), 0);
  EXPECT_NEAR(figure(u"@roadcomp_item_1_3"), 6, 0.05);
}

TEST_F(Driving, ARecordedTrackShowsAndReplays) {
  story.Do([] {
    GetApp().SetGpsOn(true);
    GetApp().SetTrackOn(true);
  });
  Drive(story, {town, {town.lat + 0.002, town.lon + 0.001}});
  story.Do([] { GetApp().SetTrackOn(false); });
  story.Wait(5000);
  const ScreenPicture bare = story.Picture();
  story.Command(u"tracks");
  EXPECT_TRUE(ScreenShows(u"2026.06.15"));
  TapOn(story, u"load");
  EXPECT_LT(bare.SharedWith(story.Picture()), 0.9999);

  story.Command(u"tracks");
  TapOn(story, u"replay");
  story.Wait(1500);
  ASSERT_TRUE(GetApp().GetReplayState());
  EXPECT_LT(GeoDistanceM(Car().fix, town), 30);
  story.Wait(15'000);
  EXPECT_GT(GeoDistanceM(Car().fix, town), 60);
  // The second half of a double tap doesn't hit the map, where the button was.
  const MapRect button = FindCell(u"route_replay_stop")->GetMarginRect();
  const ScreenPoint middle = {(button.left + button.right) / 2, (button.top + button.bottom) / 2};
  for (int tap = 0; tap < 2; ++tap, story.Wait(90)) {
    story.Post(SystemMessageId::kMouseDown, middle.x, middle.y);
    story.Wait(60);
    story.LiftFinger(middle);
  }
  EXPECT_FALSE(GetApp().GetReplayState());
  EXPECT_EQ(ScreenName(), u"");
}

TEST_F(Driving, ADriveRecordedInAnotherTownIsShownThere) {
  story.Device().Write("Tracks/holiday.plt", "Track\nWGS 84\n\n\n0,2\n0\n46.41,-13.63,0\n46.42,-13.64,0\n");
  Stand(town, 3);
  story.Command(u"tracks");
  TapOn(story, u"load");
  story.Wait(3000);
  EXPECT_LT(GeoDistanceM(GetApp().GetCameraState(), {46.41, -13.63}), 50);
}

// At the desk there is no reception.
TEST_F(Driving, TheDriveThatIsBeingRecordedIsShownAgainAfterAnother) {
  story.Do([] { GetApp().SetGpsOn(true), GetApp().SetTrackOn(true); });
  Drive(story, {town, OffsetPoint(town, 200, 45)});
  story.Device().Write("Tracks/holiday.plt", "Track\nWGS 84\n\n\n0,2\n0\n46.41,-13.63,0\n46.42,-13.64,0\n");
  story.Wait(140'000);
  story.Command(u"tracks");
  Choose(story, u"holiday");
  if (TopScreen()) TapOn(story, u"load");
  story.Wait(20'000);
  ASSERT_GT(GeoDistanceM(GetApp().GetCameraState(), town), 10'000);
  story.Command(u"tracks");
  TapOn(story, u"load");
  story.Wait(20'000);
  EXPECT_LT(GeoDistanceM(GetApp().GetCameraState(), town), 300);
}

TEST_F(Driving, ADriveIsShownWhoseRecordingBeganWithoutAPosition) {
  const GeoPoint away = OffsetPoint(town, 5000, 45);
  story.Do([] { GetApp().SetTrackOn(true); });
  for (int i = 0; i < 2; ++i) story.Command(u"navPanel_mf_invoke"), story.Wait(2000);  // It searches, and gives up.
  story.Command(u"navPanel_mf_invoke");
  Drive(story, {away, OffsetPoint(away, 200, 45)});
  story.Do([] { GetApp().SetTrackOn(false); });
  Stand(town, 70);
  story.Command(u"tracks");
  TapOn(story, u"load");
  story.Wait(2000);
  EXPECT_LT(GeoDistanceM(GetApp().GetCameraState(), away), 50);
}

// Through a whole drive the panel and the voice tell the same turn, in every mode of the camera.
TEST_F(Driving, ArrowVoiceAndDistanceAgreeAndTheMapFollows) {
  int turnsSaid = 0;
  for (const AutoScale mode : {AutoScale::kNone, AutoScale::kFixed, AutoScale::k2DTo3D, AutoScale::k3DTo2D}) {
    Stand(town, 5);
    story.Do([&] {
      GetApp().SetAutoScaleMode(mode);
      GetApp().SetRouteFinish({town.lat + 0.006, town.lon + (mode == AutoScale::kFixed ? -0.006 : 0.006)});
      GetApp().ReplayRoute();
    });
    story.Wait(3000);
    Spoken(story);
    const jRouteResult& route = View().GetRouteManager()->GetRouteView();
    std::set<uint32_t> scales;
    std::pair<uint32_t, double> last = {kNoIndex16, 0};
    for (int step = 0; step < 600 && GetApp().GetReplayState(); ++step) {
      scales.insert(GetApp().GetScaleDenominator());
      EXPECT_LT(GeoDistanceM(GetApp().GetCameraState(), Car().shown), 15);
      if (route.GetNextNode() == last.first) { EXPECT_LE(route.GetDistanceToManeuver(), last.second + 3); }
      last = {route.GetNextNode(), route.GetDistanceToManeuver()};
      story.Wait(500);
      for (const std::string& phrase : Spoken(story)) {
        const std::string first = phrase.substr(0, phrase.find("then"));
        const bool left = first.find("turnleft") != first.npos, right = first.find("turnright") != first.npos;
        if (!left && !right) continue;
        ++turnsSaid;
        EXPECT_EQ(route.GetNextKind(), left ? PanelKind::kLeft : PanelKind::kRight) << phrase;
      }
    }
    EXPECT_FALSE(GetApp().GetReplayState());
    EXPECT_EQ(scales.size() > 1, mode != AutoScale::kNone);
  }
  EXPECT_GT(turnsSaid, 0);
}

TEST_F(Driving, ADriveGoesOnThroughARotationAndARestart) {
  Stand(town, 3);
  story.Do([&] { GetApp().SetRouteFinish({town.lat + 0.012, town.lon + 0.012}); });
  DriveRoute(story, View().GetRouteManager()->GetRouteAccess(), 15);
  story.Resize({480, 800});
  Stand(Car().fix, 4);
  EXPECT_EQ(View().GetCamera().GetScreenAnchor(), (ScreenPoint{240, 600}));
  const GeoPoint there = Car().fix;
  story.Restart();
  Stand(there, 3);
  ASSERT_TRUE(GetApp().IsRoute());
  Spoken(story);
  DriveRoute(story, View().GetRouteManager()->GetRouteAccess());
  EXPECT_TRUE(Spoken(story).back().ends_with("finish"));
}
