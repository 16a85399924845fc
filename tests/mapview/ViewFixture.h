// A map view on a screen of 800 x 480, over a country of one chart, with a clock that only pictures and pauses move.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapdata/MapFolder.h"
#include "mapview/TrView.h"
#include "platform/Clock.h"
#include "style/TrResCatalog.h"

class TestView : public TrView {
public:
  explicit TestView(WorkSpace& workSpace, platform::TestClock& clock) : TrView(workSpace), clock_(clock) {}

  struct Picture {
    UpdateLevel level;
    CameraState camera;
    uint32_t tick;
  };
  std::vector<Picture> pictures;
  unsigned moved = 0;  // by the user
  int bottomTaps = 0;
  int routes = 0;           // how often the ground was drawn, and not only copied
  uint32_t pictureMs = 30;  // what each one takes
  std::function<void()> onPicture = [] {};

  using TrView::UpdateScreenAnchor;

  int Count(UpdateLevel level) const { return static_cast<int>(std::ranges::count(pictures, level, &Picture::level)); }

private:
  void DrawRoute() override { ++routes; }
  void DrawOverlays() override {
    clock_.Advance(pictureMs);
    pictures.push_back({Params().level, GetCameraState(), platform::TickCount()});
    onPicture();
  }
  void OnUserMoved(unsigned what) override { moved |= what; }
  void OnBottomTap() override { ++bottomTaps; }

  platform::TestClock& clock_;
};

class ViewTest : public testing::Test {
protected:
  static constexpr GeoPoint kCentre = {50, 20};
  static constexpr int kWidth = 800, kHeight = 480;

  ViewTest() {
    EXPECT_TRUE(catalog_.Parse(u"<c><view_pitches Pitch1=\"20\" Pitch2=\"45\" Pitch3=\"65\"/></c>", u"catalogue"));
    workSpace_.resCatalog = &catalog_;
    folder_.Write("land.trmap", {.box = {10, 40, 30, 60}, .maxScale = 20'000'000});
    maps_.emplace(workSpace_, u"\\Maps", u"\\Maps");
    maps_->Load();
    EXPECT_TRUE(device_.Init(workSpace_, kWidth, kHeight, 96 / 25.4));
    EXPECT_TRUE(copies_.Init(workSpace_, kWidth, kHeight, 96 / 25.4));
    view_.emplace(workSpace_, clock_);
    view_->OnResize(device_);
    EXPECT_TRUE(view_->SetDevice(copies_));
    view_->SetMapContext(&*maps_);
    Look({.scale = 20'000, .centre = kCentre});
  }

  TestView& View() { return *view_; }
  // Begins a test from here, with nothing drawn yet, and no press waiting.
  void Look(const CameraChange& change) {
    for (SystemMessage message; GetCoreContext().events.Take(message);) continue;
    view_->GetCamera().SetState(change);
    view_->pictures.clear();
    view_->moved = 0;
  }
  static void Press() { AddSystemMessage(SystemMessageId::kMouseDown); }

  platform::TestClock clock_{1'000'000, 0};
  MapFolder folder_;
  TrResCatalog catalog_;
  WorkSpace workSpace_;
  std::optional<MapsDocument> maps_;
  MapOutputDevice device_;
  MapOutputDevice copies_;
  std::optional<TestView> view_;
};

inline void ExpectAt(const CameraState& state, GeoPoint centre, double tolerance = 1e-6) {
  EXPECT_NEAR(state.centre.lat, centre.lat, tolerance);
  EXPECT_NEAR(state.centre.lon, centre.lon, tolerance);
}
