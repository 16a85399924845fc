#include "geo/lines/Polylines.h"

#include <gtest/gtest.h>

#include "geo/lines/SegmentIntersection.h"

namespace {

TEST(Polylines, Midpoint) {
  const ScreenPoint corner[] = {{0, 0}, {10, 0}, {10, 10}};
  LineMiddle middle = PolylineMidpoint(corner);
  EXPECT_EQ(middle.segment, 1);
  EXPECT_EQ(middle.point, (ScreenPoint{10, 0}));
  EXPECT_EQ(middle.segmentLength, 10);
  EXPECT_EQ(middle.lineLength, 20);

  const ScreenPoint longFirst[] = {{0, 0}, {30, 0}, {30, 10}};
  middle = PolylineMidpoint(longFirst);
  EXPECT_EQ(middle.segment, 0);
  EXPECT_EQ(middle.point, (ScreenPoint{20, 0}));

  const ScreenPoint point[] = {{7, 7}, {7, 7}};
  EXPECT_EQ(PolylineMidpoint(point).point, (ScreenPoint{7, 7}));
  EXPECT_EQ(PolylineMidpoint({}).segment, -1);
}

TEST(Polylines, PointAlong) {
  const PointD line[] = {{0, 0}, {6, 8}, {6, 28}};
  EXPECT_EQ(PolylineLength(line), 30);
  const std::pair<double, PointD> cases[] = {{-0.5, {0, 0}}, {-1.0 / 3, {3, 4}}, {0, {6, 13}}, {0.5, {6, 28}}};
  PlaceOnLine place;
  for (const auto& [fraction, expected] : cases) {
    ASSERT_TRUE(PointAlongPolyline(line, 30, 0, place, fraction));
    EXPECT_NEAR(place.point.x, expected.x, 1e-9);
    EXPECT_NEAR(place.point.y, expected.y, 1e-9);
  }
  EXPECT_EQ(place.direction, (PointD{0, 20}));
  EXPECT_FALSE(PointAlongPolyline(line, 30, 0, place, 0.6));
  EXPECT_FALSE(PointAlongPolyline({}, 0, 0, place));
  ASSERT_TRUE(PointAlongPolyline(line, 30, 31, place));  // too short to have a middle
  EXPECT_EQ(place.direction, PointD{});
}

TEST(Polylines, RegionCode) {
  const MapRect box = {10, 10, 20, 20};
  const std::pair<PointD, int> cases[] = {{{10, 20}, 0}, {{9, 15}, 1}, {{21, 15}, 2}, {{9, 9}, 4}, {{21, 21}, 8}};
  for (const auto& [point, code] : cases) EXPECT_EQ(ClipRegionCode(box, point), code);
}

TEST(IntersectSegments, EveryKind) {
  // q runs from (10, 10) to (20, 10); below it, where y is larger, the cross product is negative.
  const struct {
    MapPoint p1, p2;
    int kind;
    MapPoint at;
  } cases[] = {
      {{13, 5}, {13, 15}, 2, {13, 10}},
      {{13, 15}, {13, 5}, 1, {13, 10}},
      {{5, 5}, {15, 15}, 4, {10, 10}},
      {{15, 15}, {5, 5}, 3, {10, 10}},
      {{25, 5}, {15, 15}, 6, {20, 10}},
      {{15, 15}, {25, 5}, 5, {20, 10}},
      {{13, 10}, {9, 15}, 8, {13, 10}},
      {{13, 10}, {9, 5}, 7, {13, 10}},
      {{9, 5}, {13, 10}, 10, {13, 10}},
      {{9, 15}, {13, 10}, 9, {13, 10}},
      {{10, 10}, {9, 15}, 11, {10, 10}},
      {{9, 15}, {10, 10}, 12, {10, 10}},
      {{20, 10}, {9, 5}, 13, {20, 10}},
      {{9, 5}, {20, 10}, 14, {20, 10}},
      // Past the ends, on one side, touching q's line outside q.
      {{5, 5}, {5, 15}, 0, {}},
      {{13, 5}, {15, 8}, 0, {}},
      {{5, 10}, {5, 15}, 0, {5, 10}},
      // On one line: apart, touching, across, inside either way.
      {{1, 10}, {9, 10}, 0, {}},
      {{1, 10}, {10, 10}, 12, {}},
      {{1, 10}, {25, 10}, 17, {}},
      {{12, 10}, {18, 10}, 21, {}},
      {{18, 10}, {12, 10}, 31, {}},
      {{20, 10}, {10, 10}, 28, {}},
      {{10, 10}, {20, 10}, 19, {}},
      {{22, 10}, {15, 10}, 32, {}},
  };
  for (const auto& c : cases) {
    MapPoint at;
    EXPECT_EQ(IntersectSegments(c.p1, c.p2, {10, 10}, {20, 10}, at), SegmentMeeting{c.kind}) << c.p1.x << ',' << c.p1.y;
    EXPECT_EQ(at, c.at) << c.p1.x << ',' << c.p1.y;
  }
  // q is a point; the nearest integer to the place.
  MapPoint at;
  PointD exact;
  EXPECT_EQ(IntersectSegments({5, 5}, {7, 7}, {6, 6}, {6, 6}, at), SegmentMeeting::kNone);
  EXPECT_EQ(IntersectSegments({6, 6}, {7, 7}, {6, 6}, {6, 6}, at), SegmentMeeting::kNone);
  EXPECT_EQ(IntersectSegments({0, 0}, {3, 3}, {0, 3}, {3, 0}, at, &exact), SegmentMeeting::kCrossesFromRight);
  EXPECT_EQ(exact, (PointD{1.5, 1.5}));
  EXPECT_EQ(at, (MapPoint{2, 2}));
}

}  // namespace
