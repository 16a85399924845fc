#include "geo/lines/BoxClip.h"

#include <gtest/gtest.h>

namespace {

constexpr MapRect kBox = {0, 0, 100, 100};

std::vector<std::array<double, 4>> Feed(const MapRect& box, std::initializer_list<PointD> line) {
  SegmentEmitter emitter(box);
  std::vector<std::array<double, 4>> segments;
  VisibleSegment part;
  for (const PointD point : line) {
    if (emitter.AddPoint(point, part)) segments.push_back({part.from.x, part.from.y, part.to.x, part.to.y});
  }
  return segments;
}

TEST(SegmentEmitter, HandsOutTheVisibleParts) {
  using Segments = std::vector<std::array<double, 4>>;
  EXPECT_EQ(Feed(kBox, {{50, 50}, {150, 50}, {150, 150}, {50, 150}, {50, 50}}),
            (Segments{{50, 50, 100, 50}, {50, 100, 50, 50}}));
  EXPECT_EQ(Feed(kBox, {{-50, 50}, {150, 50}}), (Segments{{0, 50, 100, 50}}));
  EXPECT_EQ(Feed(kBox, {{-50, -50}, {50, 100}}), (Segments{{0, 25, 50, 100}}));
  EXPECT_EQ(Feed(kBox, {{10, 10}, {10, 10}, {20, 10}}), (Segments{{10, 10, 10, 10}, {10, 10, 20, 10}}));
  EXPECT_EQ(Feed(kBox, {{0, -50}, {0, 50}}), (Segments{{0, 0, 0, 50}}));  // along the edge
  // Past a corner, touching one, and beside the box: nothing. Nor is the way back in tied to the way out.
  EXPECT_EQ(Feed(kBox, {{-50, 60}, {60, 200}, {0, 200}, {200, 0}, {200, -100}}), Segments{});
  EXPECT_EQ(Feed(kBox, {{50, 50}, {200, 50}, {200, 20}, {100, 20}, {50, 20}}),
            (Segments{{50, 50, 100, 50}, {100, 20, 50, 20}}));
  EXPECT_EQ(Feed({}, {{0, 0}, {10, 10}}), Segments{});
}

TEST(SegmentEmitter, CarriesValues) {
  SegmentEmitter emitter(kBox);
  VisibleSegment part;
  EXPECT_FALSE(emitter.AddPointValued({-100, 50}, 0, part));
  ASSERT_TRUE(emitter.AddPointValued({300, 50}, 1000, part));
  EXPECT_EQ(part.fromValue, 250);
  EXPECT_EQ(part.toValue, 500);
}

TEST(ClipPolygon, CutsToTheRectangle) {
  const struct {
    std::vector<ScreenPoint> polygon, clipped;
  } cases[] = {
      {{{10, 10}, {90, 10}, {50, 90}}, {{10, 10}, {90, 10}, {50, 90}}},
      {{{110, 10}, {190, 10}, {150, 90}}, {}},
      {{{0, 0}, {100, 0}, {100, 100}, {0, 100}}, {{0, 0}, {100, 0}, {100, 100}, {0, 100}}},
      {{{50, 50}, {150, 50}, {150, 60}, {50, 60}}, {{50, 50}, {100, 50}, {100, 60}, {50, 60}}},
      {{{0, 50}, {50, 0}, {100, 50}, {50, 150}}, {{0, 50}, {50, 0}, {100, 50}, {75, 100}, {25, 100}}},
      // Sides longer than 32 bits can multiply.
      {{{-2000000000, 50}, {2000000000, 50}, {2000000000, 60}, {-2000000000, 60}},
       {{0, 50}, {100, 50}, {100, 60}, {0, 60}}},
  };
  std::vector<ScreenPoint> spare;
  for (const auto& c : cases) {
    std::vector<ScreenPoint> polygon = c.polygon;
    EXPECT_EQ(ClipPolygonToRect(polygon, kBox, spare), !c.clipped.empty());
    // The same ring, wherever it begins.
    const auto start = c.clipped.empty() ? polygon.begin() : std::find(polygon.begin(), polygon.end(), c.clipped[0]);
    std::rotate(polygon.begin(), start, polygon.end());
    EXPECT_EQ(polygon, c.clipped) << c.polygon[0].x << ' ' << c.polygon[0].y;
  }
}

}  // namespace
