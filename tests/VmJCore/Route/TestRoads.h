// Road networks without a chart around them, for searches.
#pragma once

#include <cstdint>
#include <random>
#include <span>
#include <utility>
#include <vector>

#include "TrUtils/files/jStream.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"
#include "tools/demo/charts/writers/GraphWriter.h"

struct TestRoads {
  using Road = demo::GraphWriter::Road;

  explicit TestRoads(const demo::GraphWriter& writer, double metresPerUnit = 0.1)
      : TestRoads(writer.BuildCache({}, metresPerUnit), writer.BuildGraph({})) {}
  TestRoads(const std::vector<uint8_t>& cacheFile, const std::vector<uint8_t>& graphFile) {
    jMemStream cacheStream(cacheFile), graphStream(graphFile);
    isLoaded = cache.Load(cacheStream, {}) && graph.Load(graphStream, {}, cache);
  }

  bool isLoaded;
  jNdxCache cache;
  jNdxGraph graph;
};

// A town of straight streets in rows and columns, 100 m apart: one in ten pieces is missing, one in ten is driven in one
// direction only, every eighth street is a fast one.
inline demo::GraphWriter GridTown(uint32_t width, uint32_t height, uint32_t seed) {
  std::minstd_rand random(seed);
  std::vector<PlanePoint> crossings;
  for (uint32_t i = 0; i < width * height; ++i) {
    const auto place = [&random](uint32_t row) { return static_cast<int32_t>(row * 1000 + random() % 400); };
    const int32_t x = place(i % width);
    crossings.push_back({x, place(i / width)});
  }
  demo::GraphWriter town;
  const auto add = [&](uint32_t from, uint32_t to, uint32_t street) {
    const bool isFast = street % 8 == 0;
    const uint32_t chance = random() % 10;
    if (chance == 0 && !isFast) return;
    const uint8_t speed = static_cast<uint8_t>(isFast ? 80 : 30 + random() % 4 * 10);
    const PlanePoint points[] = {crossings[from], crossings[to]};
    town.AddRoad({.from = from, .to = to, .speedKmh = speed, .speedBackKmh = chance == 1 ? uint8_t{0} : speed}, points);
  };
  for (uint32_t y = 0; y < height; ++y) {
    for (uint32_t x = 0; x < width; ++x) {
      const uint32_t here = y * width + x;
      if (x + 1 < width) add(here, here + 1, y);
      if (y + 1 < height) add(here, here + width, x);
    }
  }
  return town;
}
