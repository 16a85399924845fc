#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "geo/camera/TrCamera.h"

namespace {

constexpr MapRect kScreen = {0, 0, 800, 480};

TrCamera Tilted(double pitchDeg) {
  TrCamera camera;
  camera.SetPixelsPerMm(4);
  camera.SetScreenAnchor({400, 300});
  camera.SetState({.scale = 10000, .centre = {60, 30}, .pitchDeg = pitchDeg});
  return camera;
}

TEST(Perspective, IsOffWithoutPitch) {
  TrCamera camera = Tilted(0);
  TrPerspective& flat = camera.Perspective();
  PointD screen;
  double depth = -1;
  RowScale scale = {0, 0};
  EXPECT_TRUE(flat.ProjectPointHeight({-2.9, 5000.5}, 30, screen, &depth, &scale));
  EXPECT_EQ(screen, (PointD{-2.9, 5000.5}));
  EXPECT_EQ(depth, 0);
  EXPECT_EQ(scale, RowScale{});
  ScreenPoint whole;
  EXPECT_TRUE(flat.ProjectPointHeightInt({-2.9, 2.9}, 0, whole));
  EXPECT_EQ(whole, (ScreenPoint{-2, 2}));
  EXPECT_TRUE(flat.ProjectSubpixel({4, -12}, false, screen));
  EXPECT_EQ(screen, (PointD{4, -12}));
  EXPECT_TRUE(flat.ProjectSubpixel({4, -12}, true, screen));
  EXPECT_EQ(screen, (PointD{0.5, -1.5}));
  EXPECT_TRUE(flat.Unproject({1, 2}, screen, &depth));
  EXPECT_EQ(depth, DBL_MAX);
  TrPerspective::Quad area;
  EXPECT_FALSE(flat.VisibleArea(area));
  EXPECT_EQ(flat.HorizonTest({-100000, 0}), kInView);
  EXPECT_EQ(flat.HorizonY(), 0);
  EXPECT_EQ(flat.HeightShift(10), 0);
}

TEST(Perspective, ShrinksTowardsTheHorizon) {
  const TrCamera camera = Tilted(60);  // the eye is 500 pixels away until a frame begins
  const TrPerspective& view = camera.Perspective();
  PointD screen;
  RowScale scale;
  double depth;
  ASSERT_TRUE(view.ProjectPoint({400, 300}, screen, &depth, &scale));
  EXPECT_EQ(screen, (PointD{400, 300}));
  EXPECT_EQ(depth, 500);
  EXPECT_NEAR(scale.x, 1, 1e-9);
  EXPECT_NEAR(scale.y, 0.5, 1e-9);

  // Far away everything comes near the horizon, 500 / tan 60 above the anchor.
  ASSERT_TRUE(view.ProjectPoint({500, -1e9}, screen));
  EXPECT_NEAR(screen.x, 400, 0.01);
  EXPECT_NEAR(screen.y, 300 - 288.675, 0.01);
  EXPECT_FALSE(view.Unproject({400, 11}, screen));
  EXPECT_EQ(screen.y, -2147483648.0);
  ScreenPoint whole;
  EXPECT_FALSE(view.UnprojectPoint({400, 11}, whole));
  EXPECT_EQ(whole.y, INT32_MIN);

  // Behind the eye.
  EXPECT_FALSE(view.ProjectPoint({400, 1300}, screen, &depth, &scale));
  EXPECT_NEAR(depth, 500 - 866.03, 0.01);
  EXPECT_EQ(screen.y, 2147483647.0);
  EXPECT_EQ(scale, (RowScale{0, 0}));
  EXPECT_FALSE(view.ProjectPointScaled({400, 1300}, 0, whole));
  EXPECT_EQ(whole.y, INT32_MAX);
  EXPECT_EQ(view.DepthScale(1300), RowScale{});
  MapRect rect;
  EXPECT_TRUE(view.ProjectRect({300, 200, 500, 400}, rect));
  EXPECT_LT(rect.left, 300);  // its near side is the wider one
  EXPECT_FALSE(view.ProjectRect({300, 200, 500, 1400}, rect));

  for (const ScreenPoint flat : {ScreenPoint{390, 280}, {10, 500}, {800, -200}}) {
    ScreenPoint back;
    ASSERT_TRUE(view.ProjectPoint({1.0 * flat.x, 1.0 * flat.y}, screen));
    PointD exact;
    ASSERT_TRUE(view.Unproject(screen, exact));
    EXPECT_NEAR(exact.x, flat.x, 1e-6);
    EXPECT_NEAR(exact.y, flat.y, 1e-6);
    ASSERT_TRUE(view.ProjectPointInt(flat, whole) && view.UnprojectPoint(whole, back));
    EXPECT_NEAR(back.x, flat.x, 12);
  }
}

TEST(Perspective, RaisesThingsAboveTheGround) {
  TrCamera camera = Tilted(60);
  TrPerspective& view = camera.Perspective();
  ScreenPoint ground, roof, tenth;
  EyePoint eye;
  ASSERT_TRUE(view.ProjectPointScaled({400, 300}, 0, ground));
  ASSERT_TRUE(view.ProjectPointHeightEx({400, 300}, 100, roof, &eye));
  EXPECT_EQ(roof.x, ground.x);
  EXPECT_NEAR(roof.y, 300 - 86.6 * 500 / 450, 1);  // lifted, and nearer to the eye
  EXPECT_NEAR(eye.y, -86.6, 0.01);
  EXPECT_NEAR(eye.depth, 450, 0.01);
  view.SetHeightDivisor(10);
  ASSERT_TRUE(view.ProjectPointScaled({400, 300}, 1000, tenth));
  EXPECT_EQ(tenth, roof);
  EXPECT_NEAR(view.HeightShift(10), 10 * 0.56 * std::tan(M_PI / 3), 1e-6);
}

TEST(Perspective, FindsTheGroundInView) {
  TrCamera camera = Tilted(50);
  TrPerspective& view = camera.Perspective();
  MapRect ground;
  ASSERT_TRUE(view.SetupForView(kScreen, {-30, -30, 830, 510}, ground));
  EXPECT_NEAR(view.EyeDistance(), 400 / std::tan(35 * M_PI / 180), 1e-9);
  EXPECT_EQ(view.FarTop(), ground.top);
  EXPECT_EQ(view.NearBottom(), ground.bottom);
  EXPECT_GT(view.HorizonY(), -30);
  EXPECT_LT(view.HorizonY(), 200);

  TrPerspective::Quad area;
  ASSERT_TRUE(view.VisibleArea(area));
  EXPECT_LT(area[0].x, area[1].x);  // more is seen in the distance
  EXPECT_GT(area[3].x, area[2].x);
  ScreenPoint corner;
  ASSERT_TRUE(view.ProjectPointInt(area[1], corner));
  EXPECT_NEAR(corner.x, -30, 1);
  EXPECT_NEAR(corner.y, 510, 1);
  EXPECT_EQ(view.HorizonTest({400, 300}), kInView);
  EXPECT_EQ(view.HorizonTest({area[0].x - 2, ground.top}), kLeftOfView);
  EXPECT_EQ(view.HorizonTest({area[3].x + 2, ground.top}), kRightOfView);
  EXPECT_EQ(view.HorizonTest({area[0].x, ground.bottom + 50}), kLeftOfView);  // also below the near line

  TrPerspective::Quad near;
  ASSERT_TRUE(view.VisibleArea(near, 100));
  EXPECT_EQ(near[0].y, ground.bottom - 100);
  EXPECT_EQ(near[1], area[1]);
  EXPECT_LT(area[0].x, near[0].x);
  ASSERT_TRUE(view.VisibleArea(near, 1 << 30));
  EXPECT_EQ(near, area);  // no such row: all of it

  // Lines into the distance get wider than their scale, others don't.
  const RowScale far = view.DepthScale(ground.top), nearest = view.DepthScale(ground.bottom);
  EXPECT_GT(view.WidthAt(far, 1, 100), view.WidthAt(far, 0, 100));
  EXPECT_EQ(view.WidthAt(nearest, 1, 100), view.WidthAt(nearest, 0, 100));

  EXPECT_FALSE(view.SetupForView(kScreen, {0, 505, 800, 510}, ground));  // too little of it
  EXPECT_FALSE(view.SetupForView(kScreen, {0, -5000, 800, -4000}, ground));
}

TEST(Perspective, ACopyFollowsItsOwnCamera) {
  TrCamera camera = Tilted(60);
  TrCamera copy = camera;
  copy.SetState({.pitchDeg = 0});
  copy.SetScreenAnchor({0, 0});
  EXPECT_FALSE(copy.Perspective().IsOn());
  PointD screen;
  ASSERT_TRUE(camera.Perspective().ProjectPoint({400, 300}, screen));
  EXPECT_EQ(screen, (PointD{400, 300}));
}

TEST(Perspective, TellsTheSidesOfAWall) {
  const TrCamera camera = Tilted(60);
  const TrPerspective& view = camera.Perspective();
  double front, back, light, otherLight;
  EXPECT_FALSE(view.WallFacing({5, 5}, {5, 5}, front));
  ASSERT_TRUE(view.WallFacing({350, 200}, {450, 200}, front, &light));
  ASSERT_TRUE(view.WallFacing({450, 200}, {350, 200}, back, &otherLight));
  EXPECT_LT(front * back, 0);
  EXPECT_NEAR(light, -otherLight, 1e-9);
  EXPECT_NEAR(std::fabs(light), std::sqrt(0.5), 1e-3);
  ASSERT_TRUE(view.WallFacing({-100000, 0}, {100000, 0}, front, &light));  // however long
  EXPECT_NEAR(std::fabs(light), std::sqrt(0.5), 1e-3);
}

}  // namespace
