// Fingers on the map.
#include <cmath>
#include <thread>

#include "mapview/ViewFixture.h"

class GesturesTest : public ViewTest {
protected:
  // From point to point, a step every so many ms.
  void Drag(std::initializer_list<ScreenPoint> way, uint32_t stepMs = 50) {
    View().OnMouseDown(way.begin()->x, way.begin()->y);
    for (const ScreenPoint* at = way.begin() + 1; at != way.end(); ++at) {
      clock_.Advance(stepMs);
      View().OnMouseMove(at->x, at->y);
    }
  }
  // On the tilted screen.
  ScreenPoint Where(MapPoint place) {
    PointD at;
    EXPECT_TRUE(View().GetCamera().MapToScreen3D(place, at));
    return {static_cast<int>(std::round(at.x)), static_cast<int>(std::round(at.y))};
  }
};

TEST_F(GesturesTest, ThePointUnderTheFingerStaysThere) {
  for (const CameraChange& look : std::initializer_list<CameraChange>{
           {.scale = 1'000, .rotationDeg = 0, .pitchDeg = 0},
           {.scale = 30'000, .rotationDeg = 77, .pitchDeg = 0},
           {.scale = 20'000, .rotationDeg = 0, .pitchDeg = 60},
           {.scale = 50'000, .rotationDeg = 200, .pitchDeg = 30},
           {.scale = 10'000'000, .rotationDeg = 0, .pitchDeg = 0},  // 1 pixel is half a kilometre
       }) {
    CameraChange start = look;
    start.centre = kCentre;
    Look(start);
    View().Update(kKeptFrame);
    MapPoint held;
    ASSERT_TRUE(View().GetCamera().ScreenToMap3D({300, 300}, held));
    View().OnMouseDown(300, 300);
    for (int step = 1; step <= 60; ++step) {
      const ScreenPoint finger = {300 + 5 * step, 300 - (step < 30 ? step : 60 - step) * 3};
      View().OnMouseMove(finger.x, finger.y);
      if (step == 1) continue;  // not far enough yet
      const ScreenPoint at = Where(held);
      ASSERT_NEAR(at.x, finger.x, 2) << *look.scale << " step " << step;
      ASSERT_NEAR(at.y, finger.y, 2) << *look.scale << " step " << step;
    }
    EXPECT_EQ(View().moved, TrView::kCentreMoved);
  }
}

TEST_F(GesturesTest, AShortWayIsNoGestureYet) {
  Drag({{400, 240}, {407, 240}, {400, 247}});
  EXPECT_TRUE(View().pictures.empty());
  EXPECT_FALSE(View().Gestures().HasMoved());
  View().OnMouseMove(408, 240);
  View().OnMouseMove(409, 240);  // now a single pixel counts
  EXPECT_EQ(View().pictures.size(), 2u);
  EXPECT_TRUE(View().Gestures().HasMoved());
}

TEST_F(GesturesTest, UpperAndLowerEdgeTurnTheMap) {
  const struct {
    ScreenPoint from, to;
    double rotation;
  } turns[] = {
      {{400, 20}, {500, 20}, 315},                              // with the finger: clockwise
      {{400, 470}, {500, 470}, 45},                             // along the lower edge the other way round
      {{400, 20}, {300, 20}, 45},   {{400, 20}, {405, 60}, 0},  // down: pans
      {{400, 240}, {500, 240}, 0},
  };
  for (const auto& [from, to, rotation] : turns) {
    Look({.centre = kCentre, .rotationDeg = 0});
    Drag({from, to});
    EXPECT_NEAR(View().GetCameraState().rotationDeg, rotation, 1e-9) << from.x << "," << from.y << " to " << to.x;
    EXPECT_EQ(View().moved, rotation == 0 ? TrView::kCentreMoved : TrView::kRotationMoved);
    View().OnMouseUp(to.x, to.y);
  }
}

TEST_F(GesturesTest, TheSidesTiltTheMap) {
  for (const int x : {30, 770}) {
    Look({.pitchDeg = 0});
    View().OnMouseDown(x, 400);
    double pitches[] = {16.25, 48.75, 65, 32.5};  // slowly at first, and no further than the table
    int y = 340;
    for (const double pitch : pitches) {
      View().OnMouseMove(x, y);
      EXPECT_NEAR(View().GetCameraState().pitchDeg, pitch, 1e-9) << y;
      y += pitch == 65 ? 60 : -60;
    }
    View().OnMouseMove(400, y + 10);  // too far across
    EXPECT_NEAR(View().GetCameraState().pitchDeg, 32.5, 1e-9);
    EXPECT_EQ(View().moved, TrView::kPitchMoved);
    View().OnMouseUp(400, y);
  }
}

TEST_F(GesturesTest, PanningMayFlattenTheMap) {
  View().Params().overview = false;
  Look({.pitchDeg = 60});
  View().Update(kKeptFrame);
  Drag({{400, 240}, {440, 280}, {480, 300}});
  EXPECT_EQ(View().GetCameraState().pitchDeg, 0);
  EXPECT_EQ(View().GetCameraState().scale, 100'000u);
  EXPECT_EQ(View().moved, TrView::kCentreMoved | TrView::kPitchMoved);
}

TEST_F(GesturesTest, AGestureStaysWhatItIs) {
  Drag({{400, 20}, {450, 20}, {450, 240}, {500, 240}});
  EXPECT_EQ(View().moved, TrView::kRotationMoved);
  ExpectAt(View().GetCameraState(), kCentre);
  View().OnMouseUp(500, 240);
  View().OnMouseMove(100, 240);  // no press, no gesture
  ExpectAt(View().GetCameraState(), kCentre);
}

TEST_F(GesturesTest, GlidesOnAndComesToRest) {
  // The way is the same however quick the device is.
  double ends[2];
  for (const bool slow : {false, true}) {
    View().pictureMs = 0;
    Look({.centre = kCentre});
    Drag({{300, 240}, {350, 240}, {400, 240}, {450, 240}});
    const double released = View().GetCamera().GeoToScreen(kCentre).x;
    const uint32_t start = platform::TickCount();
    View().pictureMs = slow ? 120 : 5;
    View().OnMouseUp(450, 240);
    EXPECT_NEAR(platform::TickCount() - start, 1600, 200);
    EXPECT_EQ(View().pictures.back().level, kKeptFrame);
    ends[slow] = View().GetCamera().GeoToScreen(kCentre).x - released;
  }
  EXPECT_NEAR(ends[0], 150, 10);
  EXPECT_NEAR(ends[0], ends[1], 2);
}

TEST_F(GesturesTest, GlidesOnlyFromFullSwing) {
  const struct {
    const char* what;
    std::initializer_list<ScreenPoint> way;
    uint32_t stepMs;
    bool glides;
  } cases[] = {
      {"swing", {{300, 240}, {330, 240}, {360, 240}}, 40, true},
      {"many small steps", {{300, 240}, {309, 240}, {318, 240}, {327, 240}, {336, 240}, {345, 240}}, 8, true},
      {"slow", {{300, 240}, {330, 240}, {360, 240}}, 100, false},
      {"set down", {{300, 240}, {360, 240}, {361, 240}, {362, 240}}, 40, false},
      {"turning", {{300, 20}, {400, 20}, {500, 20}}, 40, false},
  };
  for (const auto& test : cases) {
    View().pictureMs = 0;
    Look({.centre = kCentre});
    Drag(test.way, test.stepMs);
    const size_t before = View().pictures.size();
    View().OnMouseUp(360, 240);
    EXPECT_EQ(View().pictures.size() > before, test.glides) << test.what;
  }
}

TEST_F(GesturesTest, APressFromAnotherThreadStopsTheGlide) {
  Drag({{300, 240}, {400, 240}, {500, 240}});
  const size_t before = View().pictures.size();
  View().onPicture = [&] {
    if (View().pictures.size() == before + 3) std::thread([] { AddSystemMessage(SystemMessageId::kMouseDown); }).join();
  };
  View().OnMouseUp(500, 240);
  EXPECT_EQ(View().pictures.size(), before + 3);
}

TEST_F(GesturesTest, TwoFingersZoomAndTurn) {
  Look({.rotationDeg = 350});
  View().OnMouseDown(300, 240);
  View().OnZoomGestureBegin();
  View().OnZoomGesture(400, 240, 2, 30);
  View().OnZoomGesture(400, 240, 1.5, 20);
  EXPECT_EQ(View().GetCameraState().scale, 30'000u);
  EXPECT_NEAR(View().GetCameraState().rotationDeg, 10, 1e-9);
  EXPECT_EQ(View().moved, TrView::kScaleMoved | TrView::kRotationMoved);
  View().OnZoomGesture(400, 240, 100, 0);
  EXPECT_EQ(View().GetCameraState().scale, 100'000u);
  View().OnZoomGesture(400, 240, 0.0001, 0);
  EXPECT_EQ(View().GetCameraState().scale, 4'000u);
  // The finger that stays behind does nothing, and its release is no tap.
  View().OnZoomGestureEnd();
  View().OnMouseMove(400, 470);
  View().OnMouseUp(400, 470);
  ExpectAt(View().GetCameraState(), kCentre);
  EXPECT_EQ(View().bottomTaps, 0);
  EXPECT_TRUE(View().Gestures().HasMoved());
}

TEST_F(GesturesTest, ATapBelowIsToldFromADragThatEndsThere) {
  View().OnMouseDown(400, 470);
  View().OnMouseUp(400, 470);
  EXPECT_EQ(View().bottomTaps, 1);
  Drag({{400, 300}, {400, 470}}, 2000);
  View().OnMouseUp(400, 470);
  View().OnMouseDown(100, 470);
  View().OnMouseUp(100, 470);
  EXPECT_EQ(View().bottomTaps, 1);
}

TEST_F(GesturesTest, TheMapStaysWithinItsCharts) {
  Look({.scale = 5'000'000, .centre = {50, 10.5}});
  for (int i = 0; i < 20; ++i) {
    Drag({{100, 240}, {400, 240}, {700, 240}});
    View().OnMouseUp(700, 240);
    EXPECT_GT(View().GetCameraState().centre.lon, 10);
  }
  // Without charts it stays where it is.
  View().SetMapContext(nullptr);
  Look({.centre = kCentre});
  Drag({{100, 240}, {400, 240}, {700, 240}});
  View().OnMouseUp(700, 240);
  ExpectAt(View().GetCameraState(), kCentre);
}
