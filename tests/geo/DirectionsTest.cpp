#include "geo/Directions.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <random>

#include "geo/lines/WideSegments.h"

namespace {

TEST(Direction, Axes) {
  const struct {
    int32_t a, b;
    uint32_t octant, index;
    int degrees;
    int32_t ua, ub;
  } cases[] = {
      {0, 5, 0, 0, 0, 0, 1}, {5, 0, 1, 2048, 90, 1, 0}, {0, -5, 3, 2048, 180, 0, -1}, {-5, 0, 6, 0, 270, -1, 0}};
  for (const auto& c : cases) {
    const Direction direction(c.a, c.b);
    EXPECT_EQ(direction.octant, c.octant);
    EXPECT_EQ(direction.index, c.index);
    EXPECT_NEAR(direction.angle16 / 65536.0, c.degrees, 0.0003);
    EXPECT_EQ(direction.ua16, c.ua * 65536);
    EXPECT_EQ(direction.ub16, c.ub * 65536);
    EXPECT_EQ(direction.Length(), 5);
  }
  EXPECT_FALSE(Direction(0, 0).IsSet());
  EXPECT_EQ(Direction(0, 0).angle16, 0xFFFFFFFF);
  EXPECT_EQ(Direction(0, 0).ub16, 65536);
  EXPECT_FALSE(DirectionD(0, 0).IsSet());
}

// Both forms agree with trigonometry to the table's step, for short vectors and for those across the world.
TEST(Direction, AgreesWithTrigonometry) {
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    const int shift = static_cast<int>(random() % 28);
    const int32_t a = static_cast<int32_t>(random()) >> shift, b = static_cast<int32_t>(random()) >> shift;
    if (std::abs(double(a)) + std::abs(double(b)) < 3) continue;
    double expected = std::atan2(a, b) * 180 / M_PI;
    if (expected < 0) expected += 360;
    const auto off = [&](double degrees) { return std::fabs(std::remainder(degrees - expected, 360)); };
    const Direction direction(a, b);
    const DirectionD directionD(a, b);
    ASSERT_LT(off(direction.angle16 / 65536.0), 0.12) << a << ' ' << b;
    ASSERT_LT(off(directionD.angleDeg), 0.06) << a << ' ' << b;
    ASSERT_NEAR(directionD.ua, std::sin(directionD.angleDeg * M_PI / 180), 1e-4);
    ASSERT_NEAR(directionD.ub, std::cos(directionD.angleDeg * M_PI / 180), 1e-4);
  }
}

TEST(Direction, TurnsLeft) {
  Direction direction;
  direction.angle16 = 10 << 16;
  const std::pair<uint32_t, bool> cases[] = {{350, true}, {100, false}, {189, false}, {190, false}, {191, true}};
  for (const auto& [degrees, left] : cases) EXPECT_EQ(direction.TurnsLeft(degrees << 16), left) << degrees;
  direction.angle16 = 190 << 16;
  EXPECT_TRUE(direction.TurnsLeft(10 << 16));
}

TEST(Direction, ThereAndBack) {
  const Direction direction(30, 40);
  const DirectionD directionD(30, 40);
  const auto near = [](ScreenPoint a, ScreenPoint b) { return std::abs(a.x - b.x) <= 1 && std::abs(a.y - b.y) <= 1; };
  EXPECT_TRUE(near(direction.Unrotate({0, 1000}), {600, 800}));  // ahead becomes along the vector
  EXPECT_TRUE(near(direction.Rotate({600, 800}), {0, 1000}));
  EXPECT_TRUE(near(directionD.Unrotate({0, 1000}), {600, 800}));
  EXPECT_TRUE(near(directionD.Rotate({600, 800}), {0, 1000}));
  EXPECT_EQ(NormalizeDeg180(270), -90);
  EXPECT_EQ(NormalizeDeg180(180), 180);
}

TEST(WideSegments, Corners) {
  const auto quad = [](int x0, int y0, int x1, int y1, int x2, int y2, int x3, int y3) {
    return SegmentQuad{{{x0, y0}, {x1, y1}, {x2, y2}, {x3, y3}}};
  };
  const Direction down(0, 1), right(1, 0);
  // Down the screen, right comes first; one pixel further at both ends.
  EXPECT_EQ(WideSegmentQuad(down, {20, 10}, {20, 50}, 8, 8), quad(24, 9, 16, 9, 16, 51, 24, 51));
  EXPECT_EQ(WideSegmentQuad(down, {20, 10}, {20, 50}, 8, 4), quad(24, 9, 16, 9, 18, 51, 22, 51));
  // Below 3 pixels at the start both ends are 2 wide; a thin end of a wide line has 3.
  EXPECT_EQ(WideSegmentQuad(down, {20, 10}, {20, 50}, 2, 10), quad(21, 9, 19, 9, 19, 51, 21, 51));
  EXPECT_EQ(WideSegmentQuad(down, {20, 10}, {20, 50}, 10, 2), quad(25, 9, 15, 9, 18, 51, 21, 51));
  // A view that squeezes what runs sideways leaves upright lines alone.
  const WidthScale squeezed = {.vertical = 1, .horizontal = 0.5};
  EXPECT_EQ(WideSegmentQuad(down, {20, 10}, {20, 50}, 8, 8, squeezed, squeezed), quad(24, 9, 16, 9, 16, 51, 24, 51));
  EXPECT_EQ(WideSegmentQuad(right, {20, 10}, {60, 10}, 8, 8, squeezed, squeezed), quad(19, 8, 19, 12, 61, 12, 61, 8));

  EXPECT_EQ(FixedLineQuad(down, {160, 80}, {160, 400}, 4, 2), quad(144, 88, 176, 88, 168, 392, 152, 392));
  EXPECT_EQ(FixedLineOffset(down, 0x10000, {100, 100}, {100, 200}, 20), quad(90, 90, 110, 90, 110, 210, 90, 210));
}

}  // namespace
