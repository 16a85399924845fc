#include "support/FakeApp.h"

#include <gtest/gtest.h>

namespace {

// Writes down what it is asked for.
struct RecordingApp : FakeApp {
  void SetRouteStart(GeoPoint) override { log += "start "; }
  void SetRouteFinish(GeoPoint) override { log += "finish "; }
  void AddRouteVia(GeoPoint) override { log += "via "; }
  GeoPoint GetSelectedPoint() const override { return selected; }
  void PlaySound(std::u16string_view, bool) override { log += "sound "; }
  void Vibrate() override { log += "vibrate "; }
  bool IsPlayTick() const override { return playTick; }
  bool IsVibroTick() const override { return vibroTick; }

  GeoPoint selected;
  bool playTick = false;
  bool vibroTick = false;
  std::string log;
};

}  // namespace

TEST(TrApp, TheNewestOneAnswers) {
  EXPECT_EQ(GetApp().GetMapsDocument(), nullptr);  // the fake that every test program has
  const TrApp* before = &GetApp();
  {
    auto outer = std::make_unique<FakeApp>();
    FakeApp inner;
    EXPECT_EQ(&GetApp(), &inner);
    outer.reset();
    EXPECT_EQ(&GetApp(), &inner);
  }
  EXPECT_EQ(&GetApp(), before);
}

TEST(TrApp, FoundPlacesGoIntoTheRoute) {
  RecordingApp app;
  app.SetStartAtCursor();  // nothing is selected
  EXPECT_EQ(app.log, "");
  app.selected = {48.2, 16.3};
  app.SetStartAtCursor();
  app.SetFinishAtCursor();
  app.AddPointAtCursor();
  EXPECT_EQ(app.log, "start finish via ");
}

TEST(TrApp, ATapIsHeardAndFeltAsTheUserWants) {
  RecordingApp app;
  GetApp().PlayTick();
  app.vibroTick = true;
  GetApp().PlayTick();
  app.playTick = true;
  GetApp().PlayTick();
  EXPECT_EQ(app.log, "vibrate sound vibrate ");
}
