#include "navi/TrNaviView.h"

#include <gtest/gtest.h>

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "gpsrx/GpsState.h"
#include "mapdata/MapFolder.h"
#include "platform/Clock.h"
#include "platform/Messages.h"
#include "style/TrResCatalog.h"
#include "support/FakeApp.h"

namespace {

// A land around 50 N 20 E, and a town in it.
struct NaviViewTest : testing::Test {
  NaviViewTest() {
    EXPECT_TRUE(catalog.Parse(u"<c><view_pitches Pitch1=\"20\" Pitch2=\"45\"/></c>", u"catalogue"));
    workSpace.resCatalog = &catalog;
    workSpace.gpsState = &gps;
    folder.Write("land.trmap", {.box = {10, 40, 30, 60}, .mapId = 1, .maxScale = 20'000'000});
    folder.Write("town.trmap", {.box = {15, 45, 16, 46}, .mapId = 2, .maxScale = 50'000});
    maps.emplace(workSpace, u"\\Maps", u"\\Maps");
    maps->Load();
    EXPECT_TRUE(device.Init(workSpace, 800, 480, 96 / 25.4));
    view.emplace(workSpace);
    view->OnResize(device);
    view->SetMapContext(&*maps);
  }
  void ExpectTown() {
    EXPECT_NEAR(view->GetCameraState().centre.lat, 45.5, 1e-6);
    EXPECT_NEAR(view->GetCameraState().centre.lon, 15.5, 1e-6);
    EXPECT_EQ(view->GetCameraState().scale, 25'000u);
  }
  // Ticks as the core does; answers how many new pictures there were.
  int RunMs(uint32_t ms) {
    int pictures = 0;
    for (uint32_t passed = 0; passed < ms; passed += 100) {
      clock.Advance(100);
      const uint32_t last = view->LastUpdateTick();
      view->OnTick(platform::TickCount());
      pictures += view->LastUpdateTick() != last;
    }
    return pictures;
  }

  platform::TestClock clock{1'000'000, 0};
  MapFolder folder;
  TrResCatalog catalog;
  GpsState gps;
  WorkSpace workSpace;
  std::optional<MapsDocument> maps;
  MapOutputDevice device;
  std::optional<TrNaviView> view;
};

}  // namespace

TEST_F(NaviViewTest, AStartShowsWhatTheLastOneLeft) {
  view->SetStartState({{52, 21}, 30'000, 90, 45, 33});
  const TrNaviView::StartState state = view->GetStartState();
  EXPECT_NEAR(state.centre.lat, 52, 1e-6);
  EXPECT_EQ(state.scale, 30'000u);
  EXPECT_EQ(state.rotationDeg, 0) << "north is up again";
  EXPECT_EQ(state.userPitchDeg, 45);
  EXPECT_EQ(state.autoscalePitchDeg, 33);
  EXPECT_EQ(view->GetCameraState().pitchDeg, 45);

  view->SetStartState({{52, 21}, 10'000'000, 0, 90, 0});
  EXPECT_EQ(view->GetStartState().userPitchDeg, 45) << "the table's last";
  EXPECT_EQ(view->GetCameraState().pitchDeg, 0) << "flat from afar";

  view->GetCamera().SetState({.scale = 30'000, .pitchDeg = 20});
  EXPECT_EQ(view->GetStartState().userPitchDeg, 20) << "tilted by a finger";

  const TrNaviView::StartState unusable[] = {{}, {{52, 21}}, {{52, 50}, 30'000}, {{DBL_MAX, 21}, 30'000}};
  for (const TrNaviView::StartState& start : unusable) {
    view->GetCamera().SetState({.scale = 1'000'000, .centre = {55, 25}});
    view->SetStartState(start);
    ExpectTown();
  }
}

TEST_F(NaviViewTest, ComesBackWhenItLeavesTheCharts) {
  view->GetCamera().SetState({.scale = 30'000, .centre = {0, 100}});
  view->Update(kKeptFrame);
  ExpectTown();
  // Without charts there is nowhere to go.
  view->SetMapContext(nullptr);
  view->GetCamera().SetState({.scale = 30'000, .centre = {0, 100}});
  view->SetStartState({});
  view->Update(kKeptFrame);
  EXPECT_NEAR(view->GetCameraState().centre.lon, 100, 1e-6);
  view->SetStartState({{52, 21}, 30'000});
  EXPECT_NEAR(view->GetStartState().centre.lon, 21, 1e-6) << "the charts may be back next time";
}

TEST_F(NaviViewTest, DrawsNowAndThenUnlessItSleeps) {
  view->SetStartState({});
  view->Update(kKeptFrame);
  EXPECT_EQ(RunMs(20'000), 0);
  EXPECT_EQ(RunMs(40'000), 2);
  gps.OnFix({.latitude = 45.5, .longitude = 15.5, .status = 1});
  RunMs(200);
  EXPECT_EQ(RunMs(31'000), 10);
  view->SetIdleValue(true);
  EXPECT_EQ(RunMs(60'000), 0);
  view->SetIdleValue(false);
  EXPECT_EQ(RunMs(100), 1);
}

TEST_F(NaviViewTest, ListenersAndTheApplicationHearOfTheScreen) {
  struct Listener : ViewListener {
    void OnViewResize(int width, int height) override { log += std::to_string(width) + "x" + std::to_string(height); }
    void OnBottomTap(int, int) override { log += " tap"; }
    std::string log;
  } listener;
  struct App : FakeApp {
    void SetSelectedPoint(GeoPoint point) override { selected = point; }
    GeoPoint selected;
  } app;
  const Subscription subscription = view->AddViewListener(listener);
  ASSERT_TRUE(device.Init(workSpace, 640, 360, 96 / 25.4));
  view->OnResize(device);
  view->SetStartState({{52, 21}, 30'000});
  view->OnMouseDown(320, 350);
  view->OnMouseUp(320, 350);
  EXPECT_EQ(listener.log, "640x360 tap");
  EXPECT_NEAR(app.selected.lon, 21, 1e-3);
  EXPECT_LT(app.selected.lat, 52);
}

TEST_F(NaviViewTest, KeysMoveTheMap) {
  using enum platform::Key;
  view->SetStartState({{52, 21}, 30'000});
  const struct {
    int key;
    bool (*hasMoved)(const CameraState& from, const CameraState& to);
  } cases[] = {
      {kKeyRight, [](auto& from, auto& to) { return to.centre.lon > from.centre.lon; }},
      {kKeyLeft, [](auto& from, auto& to) { return to.centre.lon < from.centre.lon; }},
      {kKeyUp, [](auto& from, auto& to) { return to.centre.lat > from.centre.lat; }},
      {kKeyDown, [](auto& from, auto& to) { return to.centre.lat < from.centre.lat; }},
      {kKeyMinus, [](auto& from, auto& to) { return to.scale > from.scale; }},
      {kKeyPlus, [](auto& from, auto& to) { return to.scale < from.scale; }},
      {'R', [](auto&, auto& to) { return to.rotationDeg == 10; }},
      {'L', [](auto&, auto& to) { return to.rotationDeg == 0; }},
      {'V', [](auto&, auto& to) { return to.pitchDeg == 2; }},
      {'W', [](auto&, auto& to) { return to.pitchDeg == 0; }},
  };
  for (const auto& test : cases) {
    const CameraState from = view->GetCameraState();
    EXPECT_TRUE(view->OnKey(test.key));
    EXPECT_TRUE(test.hasMoved(from, view->GetCameraState())) << test.key;
  }
  EXPECT_FALSE(view->OnKey('Q'));
  EXPECT_FALSE(view->OnKey(0));
}
