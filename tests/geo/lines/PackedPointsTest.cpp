#include "geo/lines/PackedPoints.h"

#include <gtest/gtest.h>

namespace {

std::vector<MapPoint> RoundTrip(const std::vector<MapPoint>& points, unsigned droppedBits) {
  std::vector<MapPoint> back;
  PackedPoints::Decode(PackedPoints::Encode(points, droppedBits), back);
  return back;
}

TEST(PackedPoints, HaveTheirBytes) {
  const std::vector<MapPoint> corner = {{1000, 1000}, {1010, 1000}, {1010, 1000}, {1010, 1100}};
  const std::vector<uint8_t> packed = PackedPoints::Encode(corner, 0);
  const std::vector<uint8_t> expected = {25,   0,    0, 0, 4,    0,    0, 0, 3,    0, 0, 0,  // the repeated one is gone
                                         0xE8, 0x03, 0, 0, 0xE8, 0x03, 0, 0, 0x0A, 0, 0, 0x80, 100};
  EXPECT_EQ(packed, expected);
  EXPECT_EQ(PackedPoints::Count(packed), 3u);
  EXPECT_TRUE(PackedPoints::Encode({}, 0).empty());

  // The distance decides on the bytes of the second x; y takes one.
  const struct {
    int32_t step;
    size_t bytes;
  } steps[] = {{62, 1}, {-62, 1}, {63, 2}, {-63, 2}, {8190, 2}, {-8190, 2}, {8191, 5}, {INT32_MIN, 5}};
  for (const auto& step : steps) {
    const std::vector<MapPoint> line = {{0, 7}, {step.step, 7}};
    EXPECT_EQ(PackedPoints::Encode(line, 0).size(), 12 + 8 + step.bytes + 1) << step.step;
    EXPECT_EQ(RoundTrip(line, 0), line) << step.step;
  }
}

TEST(PackedPoints, LoseOnlyTheDroppedBits) {
  const std::vector<MapPoint> points = {
      {-2147483647, 1073741824}, {2147483647, -1073741824}, {-5, 4}, {3000, -3000}, {70000, 60}, {-1 << 20, 1 << 24}};
  for (const unsigned bits : {0u, 3u, 7u, 8u, 10u}) {
    const std::vector<MapPoint> back = RoundTrip(points, bits);
    ASSERT_EQ(back.size(), points.size()) << bits;
    for (size_t i = 0; i < points.size(); ++i) {
      EXPECT_EQ(back[i], (MapPoint{points[i].x >> bits << bits, points[i].y >> bits << bits})) << bits << ' ' << i;
    }
  }
}

TEST(PackedPoints, RefuseDamage) {
  const std::vector<uint8_t> good = PackedPoints::Encode(std::vector<MapPoint>{{0, 0}, {100, 0}, {100000, 5}}, 3);
  std::vector<MapPoint> points;
  for (size_t size = 0; size < good.size(); ++size) {  // cut off, with the size put right
    std::vector<uint8_t> cut(good.begin(), good.begin() + size);
    EXPECT_FALSE(PackedPoints::Decode(cut, points));
    if (size >= 12) cut[0] = static_cast<uint8_t>(size);
    EXPECT_FALSE(PackedPoints::Decode(cut, points)) << size;
    EXPECT_TRUE(points.empty());
    EXPECT_EQ(CoveragePolygonContains(cut, {0, 0}), 0);
  }
  std::vector<uint8_t> shifted = good;
  shifted[10] = 32;
  EXPECT_FALSE(PackedPoints::Decode(shifted, points));
  std::vector<uint8_t> more = good;
  more[8] = 200;  // claims more points than there are
  EXPECT_FALSE(PackedPoints::Decode(more, points));
}

// An L: the upper right quarter is missing.
const std::vector<uint8_t> kCoverage = PackedPoints::Encode(
    std::vector<MapPoint>{{0, 0}, {8000, 0}, {8000, 4000}, {4000, 4000}, {4000, 8000}, {0, 8000}, {0, 0}}, 3);

TEST(Coverage, ContainsAPoint) {
  EXPECT_GT(std::abs(CoveragePolygonContains(kCoverage, {2000, 6000})), 2);
  EXPECT_EQ(CoveragePolygonContains(kCoverage, {6000, 4000}), 2);
  EXPECT_EQ(CoveragePolygonContains(kCoverage, {4000, 4000}), 1);
  EXPECT_EQ(CoveragePolygonContains(kCoverage, {6000, 6000}), 0);
  EXPECT_EQ(CoveragePolygonContains(kCoverage, {-1, 1}), 0);
}

TEST(Coverage, TouchesABox) {
  const struct {
    MapRect box;
    bool touches;
  } cases[] = {
      {{-100, -100, 100, 100}, true},      // a corner inside
      {{3000, -100, 5000, 100}, true},     // a side runs through
      {{3000, 3000, 3500, 9000}, true},    // across the top
      {{8000, 4000, 9000, 5000}, true},    // meets in one point
      {{8001, 4001, 9000, 5000}, false},   // just beside it
      {{5000, 5000, 6000, 6000}, false},   // in the missing quarter
      {{1000, 1000, 2000, 2000}, false},   // enclosed
      {{-200, -200, 9000, 9000}, true},    // encloses
      {{-2000, 9000, 9000, 9001}, false},  // beyond
  };
  for (const auto& c : cases)
    EXPECT_EQ(CoverageTouchesRect(kCoverage, c.box), c.touches) << c.box.left << ' ' << c.box.top;

  // From corner to corner, through the box and past it.
  const auto line = [](MapPoint a, MapPoint b) { return PackedPoints::Encode(std::vector<MapPoint>{a, b}, 0); };
  EXPECT_TRUE(CoverageTouchesRect(line({-50, 150}, {150, -50}), {0, 0, 100, 100}));
  EXPECT_FALSE(CoverageTouchesRect(line({-50, 50}, {50, 200}), {0, 0, 100, 100}));
  EXPECT_TRUE(CoverageTouchesRect(line({INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}), {-5, -5, 5, 5}));
  EXPECT_FALSE(CoverageTouchesRect({}, {0, 0, 100, 100}));
}

}  // namespace
