#include "TrUtils/Geo.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "TrUtils/GeoRect.h"
#include "TrUtils/HlsColor.h"

namespace {

TEST(GeoRect, LongitudesWrap) {
  EXPECT_TRUE(InLonRange(175, 170, -170));
  EXPECT_TRUE(InLonRange(-175, 170, -170));
  EXPECT_FALSE(InLonRange(0, 170, -170));
  EXPECT_EQ(NormalizeDeg360(-30), 330);
  EXPECT_EQ(NormalizeDeg360(720), 360);
  EXPECT_EQ(NormalizeDeg360(40000), 0);
  EXPECT_EQ(NormalizeDeg360(std::nan("")), 0);

  const GeoRect pacific = {10, 170, -10, -170};
  EXPECT_TRUE(pacific.Contains({0, 180}));
  EXPECT_FALSE(pacific.Contains({0, 0}));
  EXPECT_FALSE(pacific.Contains({11, 180}));
  EXPECT_TRUE(pacific.Intersects({5, -175, 0, -100}));
  EXPECT_TRUE(pacific.Intersects({5, 100, 0, 0}));  // holds it
  EXPECT_FALSE(pacific.Intersects({5, -100, 0, 100}));
  EXPECT_FALSE(GeoRect().Contains({0, 0}));
}

TEST(GeoRect, ExtendsByTheNearerSide) {
  const struct {
    GeoRect box, by, result;
  } cases[] = {
      {{}, {2, 1, 1, 3}, {2, 1, 1, 3}},
      {{5, 10, 0, 20}, {}, {5, 10, 0, 20}},  // an unset box adds nothing
      {{5, 10, 0, 20}, {6, 15, 1, 15}, {6, 10, 0, 20}},
      {{5, 10, 0, 20}, {5, 25, 0, 25}, {5, 10, 0, 25}},
      {{5, 10, 0, 20}, {5, 5, 0, 5}, {5, 5, 0, 20}},
      {{5, 10, 0, 20}, {5, 15, -1, 30}, {5, 10, -1, 30}},
      {{5, 10, 0, 20}, {5, 5, 0, 30}, {5, 5, 0, 30}},
      {{5, 170, 0, 175}, {5, -175, 0, -170}, {5, 170, 0, -170}},
      {{5, 170, 0, 180}, {5, -180, 0, -170}, {5, 170, 0, -170}},
      {{5, -180, 0, -170}, {5, 170, 0, 180}, {5, 170, 0, -170}},
      {{5, 10, 0, 20}, {5, 15, 0, 12}, {5, -180, 0, 180}},  // together all the way round
      {{5, 180, 0, 180}, {5, -180, 0, -180}, {5, 180, 0, 180}},
  };
  for (const auto& c : cases) {
    GeoRect box = c.box;
    box.ExtendByRect(c.by);
    EXPECT_EQ(box, c.result) << box.west << ".." << box.east;
    if (c.by.west != c.by.east) continue;
    box = c.box;
    box.ExtendByPoint({c.by.north, c.by.west});
    box.ExtendByPoint({c.by.south, c.by.west});
    EXPECT_EQ(box, c.result) << box.west << ".." << box.east;
  }
  GeoRect plain;
  plain.Extend({1, -170});
  plain.Extend({2, 170});
  EXPECT_EQ(plain, (GeoRect{2, -170, 1, 170}));
  EXPECT_NEAR(MapRectToGeoRect({-1 << 30, 0, 0, 1 << 29}).north, 45, 1e-6);
  EXPECT_NEAR(MapRectToGeoRect({-1 << 30, 0, 0, 1 << 29}).west, -90, 1e-6);
}

TEST(Geo, Distances) {
  const GeoPoint town = {60, 30};
  const GeoPoint moved = OffsetPoint(town, 1000, 90);
  EXPECT_NEAR(moved.lat, 60, 1e-6);
  EXPECT_NEAR(GeoDistanceM(town, moved), 1000, 0.1);
  EXPECT_NEAR(GeoDistanceM(town, {60.009, 30}), 1000, 0.01);
  EXPECT_NEAR(std::sqrt(MapDistanceSqM({0, 0}, {107374, 0}, 0.5)), 500, 0.01);
  EXPECT_NEAR(std::sqrt(MapDistanceSqM({INT32_MAX, 0}, {INT32_MIN, 0}, 1)), 0, 0.01);  // the date line

  const MapRect box = MapBoxAround({0, 715827882}, 1000);  // 60 degrees north
  EXPECT_EQ(box.bottom - 715827882, 107374);
  EXPECT_NEAR(box.right, 2 * 107374, 2);
  EXPECT_EQ(MapBoxAround({INT32_MAX, 0}, 1000, 1).right, INT32_MAX);
}

TEST(Geo, SegmentsAndPolygons) {
  MapPoint at;
  EXPECT_TRUE(SegmentXAtY({0, 0}, {10, 10}, 5, 0, 10, at));
  EXPECT_EQ(at, (MapPoint{5, 5}));
  EXPECT_FALSE(SegmentXAtY({0, 0}, {10, 10}, 5, 6, 10, at));
  EXPECT_FALSE(SegmentXAtY({0, 5}, {10, 5}, 5, 0, 10, at));
  EXPECT_TRUE(SegmentYAtX({INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}, 7, 0, 10, at));
  EXPECT_EQ(at, (MapPoint{7, 7}));
  EXPECT_FALSE(SegmentYAtX({0, 0}, {10, 10}, 11, 0, 20, at));

  const int32_t far = INT32_MAX;
  for (const int32_t size : {10, far}) {
    std::vector<MapPoint> square = {{-size, -size}, {-size, size}, {size, size}, {size, -size}};
    EXPECT_EQ(std::abs(PointInPolygon({1, 2}, square)), 8);
    for (const MapPoint corner : square) EXPECT_EQ(PointInPolygon(corner, square), 1);
    EXPECT_EQ(PointInPolygon({size, 0}, square), 2);
    square.push_back(square.front());
    EXPECT_EQ(std::abs(PointInPolygon({-1, 2}, square)), 8);
    EXPECT_EQ(PointInPolygon({0, -size}, square), 2);
  }
  const std::vector<MapPoint> notched = {{0, 0}, {0, 10}, {5, 2}, {10, 10}, {10, 0}, {0, 0}};
  EXPECT_EQ(PointInPolygon({5, 5}, notched), 0);
  EXPECT_NE(PointInPolygon({5, 1}, notched), 0);
  EXPECT_EQ(PointInPolygon({20, 0}, notched), 0);

  EXPECT_TRUE(RectTouchesPolygon({1, 1, 2, 2}, notched));            // inside it
  EXPECT_TRUE(RectTouchesPolygon({-100, -100, 100, 100}, notched));  // around it
  EXPECT_TRUE(RectTouchesPolygon({4, 1, 6, 20}, notched));
  EXPECT_FALSE(RectTouchesPolygon({4, 5, 5, 20}, notched));  // in the notch
  EXPECT_FALSE(RectTouchesPolygon({0, 0, 1, 1}, {}));
}

TEST(HlsColor, ShadesAndTints) {
  const uint32_t red = 0x0000FF, blue = 0xFF0000;
  EXPECT_EQ(HlsColor(red).ToRgbScaled(1, 1), red);
  EXPECT_EQ(HlsColor(red).ToRgbAdjusted(0.5, 0, 1), 0xFFFF00u);
  EXPECT_EQ(HlsColor(red).ToRgbAdjusted(0, 1, 1), 0xFFFFFFu);
  EXPECT_EQ(HlsColor(red).ToRgbAdjusted(0, -0.5, 1), 0x00007Fu);
  EXPECT_EQ(HlsColor(blue).ToRgbAdjusted(0.75, 0, 1), 0x7FFF00u);  // past the end of the circle
  for (uint32_t grey = 0; grey < 256; ++grey) {
    EXPECT_EQ(HlsColor(grey * 0x010101).ToRgbAdjusted(0.3, 0, 2), grey * 0x010101);
  }
  EXPECT_EQ(HlsColor(0x336699).ToRgbScaled(1, 1), 0x336699u);
}

}  // namespace
