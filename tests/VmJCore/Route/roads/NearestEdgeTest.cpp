#include "VmJCore/Route/roads/NearestEdge.h"

#include <gtest/gtest.h>

#include <random>

#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/result/ElementChain.h"

namespace {

using Points = RoadChart::Points;

// Towns of short crooked roads, and a few long ones between them.
RoadChart Scattered(GeoPoint centre, int count, std::minstd_rand& random) {
  RoadChart chart(centre);
  const auto step = [&random](int32_t size) { return static_cast<int32_t>(random() % (2 * size + 1)) - size; };
  for (int i = 0; i < count; ++i) {
    const int32_t size = i % 50 == 0 ? 40000 : 600;
    PlanePoint p = {step(60000) / 20000 * 20000 + step(4000), step(60000) / 20000 * 20000 + step(4000)};
    Points points = {p};
    while (points.size() < 2 + random() % 4) {
      p = {p.x + step(size), p.y + step(size)};
      points.push_back(p);
    }
    chart.Add(points, {.from = static_cast<uint32_t>(i), .to = static_cast<uint32_t>(i)});
  }
  return chart;
}

double PlainScan(jRouteMapSource& source, PointD position) {
  double nearest = kAnyDistance;
  EdgeProjection projection;
  for (uint32_t element = 1; element < source.ElementCount(); ++element) {
    if (ProjectOnEdge(position, source, element, nearest, projection)) nearest = projection.distance;
  }
  return nearest;
}

NearestEdge Find(RoadDevice& device, const NearestEdgeQuery& query) {
  NearEdgeCache cache;
  NearestEdge edge;
  FindNearestEdge(*device.router, query, cache, edge);
  return edge;
}

}  // namespace

// Along walks that leave the map, with one cache for each, also where the date line crosses it.
TEST(NearestEdge, IsFoundWhereAPlainScanFindsIt) {
  std::minstd_rand random(3);
  const auto between = [&random](double low, double high) { return low + (high - low) * (random() % 10007) / 10007.0; };
  for (const GeoPoint centre : {GeoPoint{60, 30}, {-17, 180}, {52, -179.99}}) {
    RoadDevice device(Scattered(centre, 400, random).Build());
    jRouteMapSource& source = device.router->Source();
    for (int walk = 0; walk < 30; ++walk) {
      NearEdgeCache cache;
      NearestEdgeQuery query = {.position = {between(-90000, 90000), between(-90000, 90000)},
                                .firstRadius = between(20, 3000),
                                .maxRadius = between(3000, 40000)};
      const double stride = between(10, 3000);
      for (int i = 0; i < 30; ++i) {
        query.position.x += between(-stride, stride);
        query.position.y += between(-stride, stride);
        const double nearest = PlainScan(source, query.position);
        NearestEdge edge;
        ASSERT_EQ(FindNearestEdge(*device.router, query, cache, edge), nearest <= query.maxRadius) << nearest;
        if (edge.element != 0) { ASSERT_DOUBLE_EQ(edge.projection.distance, nearest); }
      }
    }
    const PointD there = {-3210, 45678};
    EXPECT_LT(DistanceSquared(source.GeoToSheet(source.SheetToGeo(there)), there), 9);
  }
}

TEST(NearestEdge, EmptyMapsHaveNone) {
  RoadDevice device(RoadChart().Build());
  EXPECT_EQ(Find(device, {.firstRadius = 100, .maxRadius = 1e9}).element, 0u);
}

// Two streets side by side, driven in one direction each; a path; and the ends of what can be measured.
TEST(NearestEdge, FitsDirectionAndHabit) {
  RoadChart chart;
  const uint32_t east = chart.Add({{0, 0}, {500, 0}, {1000, 0}}, {.from = 1, .to = 2, .speedBackKmh = 0});
  const uint32_t west = chart.Add({{1000, 100}, {0, 100}}, {.from = 3, .to = 4, .speedBackKmh = 0});
  const uint32_t both = chart.Add({{0, 1000}, {1000, 1000}}, {.from = 5, .to = 6});
  const uint32_t path = chart.Add({{0, 2000}, {1000, 2000}}, {.from = 7, .to = 8, .category = 7});
  RoadDevice device(chart.Build());
  const auto find = [&device](PointD position, std::optional<double> heading, NearestEdgeQuery query = {}) {
    query.position = position;
    query.headingDeg = heading;
    query.firstRadius = query.maxRadius = 1500;
    return Find(device, query);
  };

  EXPECT_EQ(find({300, 45}, {}).element, east);
  EXPECT_EQ(find({300, 45}, 90).element, east);
  EXPECT_EQ(find({300, 45}, 270).element, west);
  EXPECT_EQ(find({300, 55}, 90).element, east);

  const NearestEdge free = find({300, 990}, {});
  EXPECT_EQ(free.element, both);
  EXPECT_TRUE(free.along && free.against);
  const NearestEdge headed = find({300, 990}, 270);
  EXPECT_EQ(headed.element, both);
  EXPECT_TRUE(!headed.along && headed.against);
  EXPECT_EQ(headed.projection.along, 300);
  EXPECT_EQ(headed.projection.elementLength, 1000);
  EXPECT_FALSE(headed.projection.isOnRight);  // north of a road that runs east
  EXPECT_NEAR(*headed.projection.bearingDeg, 90, 1e-3);

  // The road of the last time holds against a nearer one.
  EXPECT_EQ(find({300, 60}, {}, {.preferred = east, .preference = 10}).element, east);
  EXPECT_EQ(find({300, 60}, {}, {.preferred = both, .preference = 10}).element, west);

  EXPECT_EQ(find({300, 2000}, {}).element, both);
  EXPECT_EQ(find({300, 2000}, {}, {.allKinds = true}).element, path);
  EXPECT_EQ(find({300, 1000}, {}, {.isInArea = [](GeoPoint p) { return p.lat > 59.9996; }}).element, west);

  const NearestEdge beyond = find({1200, 1000}, {});
  EXPECT_DOUBLE_EQ(beyond.projection.t, 1.2);
  EXPECT_EQ(beyond.projection.along, 1000);
}

TEST(EdgeProjection, TakesTheNearestPlace) {
  const Points line = {{0, 0}, {100, 0}, {100, 100}, {100, 100}};
  EdgeProjection at;
  const auto project = [&](PointD position, double limit = kAnyDistance) {
    at = {};
    return ProjectOnLine(position, line, limit, at);
  };
  ASSERT_TRUE(project({50, 10}));
  EXPECT_EQ(at.segment, 0u);
  EXPECT_EQ(at.t, 0.5);
  EXPECT_EQ(at.segmentCount, 3u);
  ASSERT_TRUE(project({120, -20}));  // the bend belongs to what begins there
  EXPECT_EQ(at.segment, 1u);
  EXPECT_EQ(at.t, 0);
  ASSERT_TRUE(project({-30, 0}));
  EXPECT_DOUBLE_EQ(at.t, -0.3);
  EXPECT_EQ(at.point, (PointD{0, 0}));
  EXPECT_FALSE(project({50, 10}, 10));
  EXPECT_TRUE(project({50, 10}, 10.5));
  EXPECT_EQ(LineLength(line), 200);
  EXPECT_EQ(LineLengthTo(line, 1, 0.5), 150);
  EXPECT_EQ(LineLength({}), 0);
}

TEST(ElementChain, IsCutAtBothEnds) {
  RoadChart chart;
  chart.Add({{0, 0}, {100, 0}, {200, 0}, {300, 0}}, {.from = 1, .to = 2});
  chart.Add({{300, 200}, {300, 100}, {300, 0}}, {.from = 3, .to = 2});
  RoadDevice device(chart.Build());
  const auto line = [&device](const std::vector<int32_t>& ways, PlaceOnElement start, PlaceOnElement end) {
    return BuildChainLine(device.router->Source(), ways, start, end);
  };
  EXPECT_EQ(line({1}, {0, 0.25}, {2, 0.5}).points, (Points{{25, 0}, {100, 0}, {200, 0}, {250, 0}}));
  EXPECT_EQ(line({-1}, {2, 0.5}, {0, 0.25}).points, (Points{{250, 0}, {200, 0}, {100, 0}, {25, 0}}));
  EXPECT_TRUE(line({1}, {2, 0.5}, {0, 0.25}).points.empty());
  EXPECT_EQ(line({1}, {1, 0.5}, {9, 0}).points, (Points{{150, 0}, {200, 0}, {300, 0}}));

  const ChainLine both = line({1, -2}, {2, 0.5}, {0, 0.5});
  EXPECT_EQ(both.points, (Points{{250, 0}, {300, 0}, {300, 0}, {300, 100}, {300, 150}}));
  EXPECT_EQ(both.firstPoints, (std::vector<uint32_t>{0, 2}));
  EXPECT_EQ(both.heights, std::vector<int16_t>(5));
  EXPECT_EQ(line({1, 77}, {2, 0.5}, {0, 0.5}).points, (Points{{250, 0}, {300, 0}}));  // there is no element 77
}
