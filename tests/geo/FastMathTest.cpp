#include "geo/FastMath.h"

#include <gtest/gtest.h>

#include <cmath>

#include "geo/SpeedColours.h"
#include "geo/earth/Mercator.h"

namespace {

TEST(FastMath, WholeDegrees) {
  for (int d = 0; d <= 360; ++d) {
    EXPECT_NEAR(SinDeg(d), std::sin(d * M_PI / 180), 1e-7) << d;
    EXPECT_NEAR(CosDeg(d), std::cos(d * M_PI / 180), 1e-7) << d;
  }
  EXPECT_EQ(SinDeg(90), 1);
  EXPECT_EQ(CosDeg(180), -1);
  EXPECT_EQ(FastSin(-0.01), -SinDeg(1));
  EXPECT_EQ(FastCos(2 * M_PI), 1);
  double x = 3, y = 0;
  RotateDeg(x, y, 90);
  EXPECT_NEAR(x, 0, 1e-6);
  EXPECT_NEAR(y, 3, 1e-6);
}

TEST(FastMath, Arctangent) {
  EXPECT_EQ(FastAtan2(0, 0), M_PI / 2);
  EXPECT_EQ(FastAtan2(-1, 0), -M_PI / 2);
  for (double angle = -3.14; angle < 3.14; angle += 0.01) {
    EXPECT_NEAR(FastAtan2(7 * std::sin(angle), 7 * std::cos(angle)), angle, 2e-6);
  }
}

TEST(FastMath, Roots) {
  const std::pair<uint32_t, uint32_t> cases[] = {
      {0, 0}, {2, 1}, {3, 2}, {12, 3}, {15, 4}, {16777216, 4096}, {4294967295u, 65536}, {4294836225u, 65535}};
  for (const auto& [n, root] : cases) EXPECT_EQ(IntSqrt(n), root) << n;
  for (uint32_t r = 1; r < 65536; r += 7) {  // the halves between r and r + 1
    EXPECT_EQ(IntSqrt(r * r + r), r);
    EXPECT_EQ(IntSqrt(r * r + r + 1), r + 1);
  }
  EXPECT_NEAR(FastSqrt(2), 1.4, 1e-12);
  EXPECT_EQ(FastSqrt(42949672.0), std::sqrt(42949672.0));
}

TEST(Mercator, ThereAndBack) {
  jMercator projection(6378137, 0.0818191908, 4);
  EXPECT_FALSE(projection.SetScale(0.5));
  EXPECT_FALSE(projection.SetScale(2e10));
  EXPECT_TRUE(projection.SetScale(100000));
  EXPECT_FALSE(projection.SetScale(100000));
  const GeoRadians centre = {0.9, 0.5};
  EXPECT_TRUE(projection.SetOrigin({400, 240}, centre));
  EXPECT_FALSE(projection.SetOrigin({400, 240}, centre));
  EXPECT_FALSE(projection.SetOrigin({0, 0}, {M_PI / 2, 0}));

  for (const int rotation : {0, 30}) {
    projection.SetRotation(rotation);
    for (const GeoRadians point : {centre, GeoRadians{0.93, 0.45}, GeoRadians{-0.4, 0.6}}) {
      PointD plane;
      EXPECT_TRUE(projection.Forward(point, plane));
      const GeoRadians back = projection.Inverse(plane);
      EXPECT_NEAR(back.lat, point.lat, 1e-6);
      EXPECT_NEAR(back.lon, point.lon, 1e-8);
    }
  }
  projection.SetRotation(0);

  // The middle keeps its place and gets the true scale: 100 m there are 1 mm, which is 4 units.
  projection.FitExtent({0, 0}, {800, 480});
  PointD plane, north;
  projection.Forward(centre, plane);
  EXPECT_NEAR(plane.x, 400, 0.01);
  EXPECT_NEAR(plane.y, 240, 0.01);
  projection.Forward({centre.lat + 100 / 6380000.0, centre.lon}, north);
  EXPECT_NEAR(plane.y - north.y, 4, 0.03);
}

TEST(SpeedColours, Ramps) {
  const std::pair<int, uint32_t> absolute[] = {{0, 0x606080},  {1, 0x0005FF},  {39, 0x00C6FF},
                                               {40, 0x00AFFF}, {49, 0x00CAFF}, {50, 0x00AFFF},
                                               {60, 0x00AF7F}, {70, 0x00AF00}, {500, 0x00AF00}};
  for (const auto& [speed, color] : absolute) EXPECT_EQ(AbsoluteSpeedColour(speed), color) << speed;
  const std::pair<int, uint32_t> relative[] = {
      {0, 0x606080}, {25, 0x007FFF}, {50, 0x00FFFF}, {75, 0x00FF7F}, {100, 0x00FF00}};
  for (const auto& [percent, color] : relative) EXPECT_EQ(RelativeSpeedColour(percent), color) << percent;

  EXPECT_EQ(SpeedColour(40, true), 0x00AFFFu);
  EXPECT_EQ(SpeedColour(200, true), 0x00AF00u);
  EXPECT_EQ(SpeedColour(-1, false), SpeedColour(127, false));
  EXPECT_EQ(SpeedColour(70, false), 0x005700u);  // half as light
  EXPECT_EQ(LabelHaloColour(true), 0xFFFFFFu);
  EXPECT_EQ(LabelHaloColour(false), 0x7F7F7Fu);
}

}  // namespace
