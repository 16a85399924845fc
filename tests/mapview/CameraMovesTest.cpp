// Moves that the view makes by itself, and what buttons and keys do.
#include "mapview/ViewFixture.h"

namespace {

constexpr GeoPoint kNear = {50.01, 20.01};

}  // namespace

TEST_F(ViewTest, AMoveTakesItsTimeAndEndsAtItsTarget) {
  for (const uint32_t pictureMs : {3, 30, 100}) {
    View().pictureMs = pictureMs;
    Look({.scale = 20'000, .centre = kCentre, .rotationDeg = 350, .pitchDeg = 0});
    for (int i = 0; i < 5; ++i) View().Update(kKeptFrame);
    View().pictures.clear();
    const uint32_t start = platform::TickCount();
    EXPECT_TRUE(
        View().MoveCamera({.scale = 30'001, .centre = kNear, .rotationDeg = 20, .pitchDeg = 33}, {.durationMs = 1000}));
    const uint32_t took = platform::TickCount() - start;
    EXPECT_GE(took, 800u);
    EXPECT_LE(took, 1000 + 2 * pictureMs);
    EXPECT_LE(View().pictures.size(), 31u);
    EXPECT_GE(View().pictures.size(), 800 / std::max(pictureMs, 34u));
    EXPECT_EQ(View().pictures.back().level, kKeptFrame);
    const CameraState end = View().GetCameraState();
    EXPECT_EQ(end.scale, 30'001u);
    EXPECT_EQ(end.rotationDeg, 20);
    EXPECT_EQ(end.pitchDeg, 33);
    ExpectAt(end, kNear);
    // Each picture is further on, and the map turned the short way.
    for (size_t i = 1; i < View().pictures.size(); ++i) {
      EXPECT_GE(View().pictures[i].camera.scale, View().pictures[i - 1].camera.scale);
      const double rotation = View().pictures[i].camera.rotationDeg;
      EXPECT_TRUE(rotation >= 350 || rotation <= 20) << rotation;
    }
  }
}

TEST_F(ViewTest, AShortMoveIsAJump) {
  View().pictureMs = 200;
  for (int i = 0; i < 5; ++i) View().Update(kKeptFrame);
  View().pictures.clear();
  EXPECT_TRUE(View().MoveCamera({.centre = kNear}, {.durationMs = 140}));
  EXPECT_EQ(View().pictures.size(), 1u);
  ExpectAt(View().GetCameraState(), kNear);
  EXPECT_TRUE(
      View().MoveCamera({.centre = kCentre}, {.durationMs = 2000, .stepCount = 5}));  // but not when it must not
  EXPECT_GT(View().pictures.size(), 5u);
}

TEST_F(ViewTest, APressCutsAMoveShort) {
  View().Update(kKeptFrame);
  View().pictures.clear();
  View().onPicture = [&] {
    if (View().pictures.size() == 4) Press();
  };
  EXPECT_FALSE(View().MoveCamera({.scale = 10'000, .centre = kNear}, {.durationMs = 1000}));
  EXPECT_EQ(View().pictures.size(), 8u) << "a few more, so that it doesn't leap";
  EXPECT_EQ(View().GetCameraState().scale, 10'000u);
  ExpectAt(View().GetCameraState(), kNear);
}

TEST_F(ViewTest, DoesntMoveWhereNoChartsAre) {
  const GeoPoint outside = {50, 31};
  EXPECT_FALSE(View().MoveCamera({.centre = outside}, {.durationMs = 1000}));
  View().FlyTo({.scale = 1'000, .centre = outside}, 1000);
  EXPECT_FALSE(View().SetCamera({.centre = outside}));
  EXPECT_FALSE(View().SetCamera({.scale = 10, .centre = kNear}));
  EXPECT_FALSE(View().SetCamera({.centre = kNear, .pitchDeg = 90}, false));
  ExpectAt(View().GetCameraState(), kCentre);
  EXPECT_TRUE(View().pictures.empty());
  EXPECT_TRUE(View().SetCamera({.centre = outside}, false));

  View().SetMapContext(nullptr);
  Look({.centre = kCentre});
  EXPECT_FALSE(View().SetCamera({.centre = kNear}, false));
  // Without any charts the view still follows the car.
  EXPECT_TRUE(View().MoveCamera({.centre = kNear}, {.durationMs = 1000}));
  ExpectAt(View().GetCameraState(), kNear);
  View().FlyTo({.centre = outside}, 1000);
  ExpectAt(View().GetCameraState(), outside);
}

TEST_F(ViewTest, FliesHighOverALongWay) {
  View().Update(kKeptFrame);
  const GeoPoint far = {55, 28};
  for (const bool disturbed : {false, true}) {
    Look({.scale = 20'000, .centre = kCentre, .rotationDeg = 0, .pitchDeg = 60});
    View().onPicture = [&] {
      if (disturbed && View().pictures.size() == 3) Press();
    };
    View().FlyTo({.centre = far, .rotationDeg = 90, .pitchDeg = 45}, 3000);
    uint32_t highest = 0;
    for (const auto& picture : View().pictures) highest = std::max(highest, picture.camera.scale);
    EXPECT_GT(highest, 1'000'000u);
    EXPECT_EQ(View().GetCameraState().scale, 20'000u);
    EXPECT_EQ(View().GetCameraState().rotationDeg, 90);
    EXPECT_EQ(View().GetCameraState().pitchDeg, 45);
    ExpectAt(View().GetCameraState(), far);
    EXPECT_EQ(View().pictures.back().level, kKeptFrame);
    EXPECT_EQ(View().pictures.size() < 10, disturbed);
  }
}

TEST_F(ViewTest, ZoomsStepByStep) {
  View().Update(kKeptFrame);
  View().ZoomIn();
  EXPECT_EQ(View().GetCameraState().scale, 10'000u);
  EXPECT_EQ(View().GetUserPitch(), 0);
  EXPECT_EQ(View().moved, TrView::kScaleMoved);
  // Zooming out far enough makes the map lie flat.
  Look({.scale = 100'000, .pitchDeg = 60});
  View().ZoomOut();
  EXPECT_EQ(View().GetCameraState().scale, 150'000u);
  EXPECT_EQ(View().GetCameraState().pitchDeg, 0);
  Look({.scale = 800});
  EXPECT_FALSE(View().CanZoomIn());
  View().ZoomIn();
  EXPECT_TRUE(View().pictures.empty());
}

TEST_F(ViewTest, ALongZoomGoesOnUntilAPressOrTheEnd) {
  View().Update(kKeptFrame);
  Look({.scale = 60'000, .rotationDeg = 90, .pitchDeg = 60});
  View().LongZoom(false);
  CameraState end = View().GetCameraState();
  EXPECT_EQ(end.scale, 20'000'000u);
  EXPECT_EQ(end.rotationDeg, 0);
  EXPECT_EQ(end.pitchDeg, 0);
  EXPECT_EQ(View().GetUserPitch(), 60);
  EXPECT_TRUE(View().Params().dynamicLayers);

  View().LongZoom(true);
  EXPECT_EQ(View().GetCameraState().scale, 800u);

  Look({.scale = 60'000});
  View().onPicture = [&] {
    if (View().pictures.size() == 3) Press();
  };
  View().LongZoom(false);
  EXPECT_EQ(View().pictures.size(), 3u);
}

TEST_F(ViewTest, ALongZoomOnAFastDeviceCanBeStoppedInTime) {
  View().pictureMs = 2;
  View().Update(kKeptFrame);
  Look({.scale = 10'000});
  View().LongZoom(false);
  ASSERT_GT(View().pictures.size(), 25u);
  EXPECT_GE(View().pictures[1].tick - View().pictures[0].tick, 40u);
}

TEST_F(ViewTest, ObeysKeys) {
  View().Update(kKeptFrame);
  const struct {
    ViewCommand command;
    uint32_t scale;
    double rotation, pitch;
  } cases[] = {
      {ViewCommand::kZoomIn, 10'000, 0, 0},      {ViewCommand::kZoomOut, 50'000, 0, 0},
      {ViewCommand::kTurnRight, 20'000, 10, 74}, {ViewCommand::kTurnLeft, 20'000, 350, 74},
      {ViewCommand::kTiltUp, 20'000, 0, 75},     {ViewCommand::kTiltDown, 20'000, 0, 72},
  };
  for (const auto& test : cases) {
    Look({.scale = 20'000, .centre = kCentre, .rotationDeg = 0, .pitchDeg = 74});
    EXPECT_TRUE(View().HandleKey(test.command));
    const CameraState state = View().GetCameraState();
    EXPECT_EQ(state.scale, test.scale);
    EXPECT_EQ(state.rotationDeg, test.rotation);
    EXPECT_EQ(state.pitchDeg, test.pitch);
  }
  EXPECT_FALSE(View().HandleKey(static_cast<ViewCommand>(11)));

  Look({.centre = kCentre, .pitchDeg = 0});
  const GeoPoint right = View().GetCamera().ScreenToGeoPoint({600, 240});
  EXPECT_TRUE(View().HandleKey(ViewCommand::kRight));
  ExpectAt(View().GetCameraState(), right);
  View().HandleKey(ViewCommand::kUp);
  EXPECT_GT(View().GetCameraState().centre.lat, right.lat);
}

// A tilted map shows more land, and so it comes closer; it has to go back again.
TEST_F(ViewTest, TiltingUpAndBackLeavesTheScale) {
  Look({.scale = 10'000, .pitchDeg = 0});
  for (int round = 0; round < 3; ++round) {
    View().PitchUp();
    while (View().CanPitchDown()) View().PitchDown();
    EXPECT_EQ(View().GetCameraState().scale, 10'000u);
  }
}
