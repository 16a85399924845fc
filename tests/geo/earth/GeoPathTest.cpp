#include "geo/earth/GeoPath.h"

#include <gtest/gtest.h>

#include "TrUtils/Geo.h"

namespace {

TEST(GeoBounds, MeasuresThePath) {
  GeoBounds path;
  MapRect bounds;
  EXPECT_EQ(path.TotalDistance(), 0);
  path.Add({60, 30});
  EXPECT_FALSE(path.GetBounds(bounds));
  path.Add({60.001, 30});
  EXPECT_EQ(path.TotalDistance(), 111);
  path.Add({60.001, 30.002});  // a degree of longitude is half as long here
  EXPECT_EQ(path.TotalDistance(), 222);
  EXPECT_NEAR(path.Elements()[0].inverseCosLat16, 2 * 65536, 1);
  ASSERT_TRUE(path.GetBounds(bounds));
  EXPECT_NEAR(bounds.right - bounds.left, 0.002 * 11930464.7, 2);
  EXPECT_NEAR(bounds.bottom - bounds.top, 0.001 * 11930464.7, 2);

  for (int i = 0; i < 1000; ++i) path.Add({60.001, 30.002 + i * 1e-5});  // many steps of half a metre
  EXPECT_NEAR(path.TotalDistance(), 222 + 999 * 0.5555, 2);
}

TEST(GeoBounds, WalksThePath) {
  GeoBounds path;
  GeoBounds::Step step;
  EXPECT_FALSE(path.Advance(10, step));
  for (const GeoPoint p : {GeoPoint{60, 30}, {60, 30}, {60.001, 30}, {60.001, 30.004}}) path.Add(p);

  ASSERT_TRUE(path.Advance(10, step));  // on the start
  EXPECT_FALSE(step.moved);
  EXPECT_EQ(step.position, (GeoPoint{60, 30}));
  int moves = 0;
  while (path.Advance(10, step) && step.moved) {
    ++moves;
    EXPECT_NEAR(step.headingDeg, 0, 0.1);
  }
  EXPECT_EQ(moves, 11);  // 111 metres, then on the corner
  EXPECT_EQ(step.position, (GeoPoint{60.001, 30}));
  ASSERT_TRUE(path.Advance(50, step));
  EXPECT_NEAR(step.headingDeg, 90, 0.1);
  EXPECT_NEAR(GeoDistanceM({60.001, 30}, step.position), 50, 0.5);

  ASSERT_TRUE(path.Advance(1000, step));  // never past the next point
  EXPECT_EQ(step.position, (GeoPoint{60.001, 30.004}));
  EXPECT_FALSE(path.Advance(10, step));

  path.Reset();
  EXPECT_EQ(path.TotalDistance(), 0);
  EXPECT_FALSE(path.Advance(10, step));
}

TEST(GeoPoint, AreVectorsLatitudeFirst) {
  EXPECT_EQ(GeoPointCross({1, 0}, {0, 1}), 1);
  EXPECT_EQ(GeoPointCross({0, 1}, {1, 0}), -1);
  EXPECT_EQ(GeoPointDifference({3, 5}, {1, 1}), (GeoPoint{2, 4}));
}

}  // namespace
