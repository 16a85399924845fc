// The driving view: the car, the camera that follows it, and the panels over the map.
#include <gtest/gtest.h>

#include "TrFind/Base/TrResources.h"
#include "TrUtils/Geo.h"
#include "core/TrApp.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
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
  TapOn(story, u"cm_finish");
  ASSERT_TRUE(GetApp().IsRoute());
  Stand(town, 5);
  TapOn(story, u"route_replay");
  ASSERT_TRUE(GetApp().GetReplayState());
  ASSERT_TRUE(story.WaitUntil([] { return !GetApp().GetReplayState(); }, 600'000));
  const std::vector<std::string> said = Spoken(story);
  EXPECT_TRUE(std::ranges::any_of(said, [](const std::string& phrase) { return phrase.find("turn") != phrase.npos; }));
  EXPECT_FALSE(GetApp().IsRoute());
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
