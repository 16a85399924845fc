// Road networks made in code: junctions, the roads between them, and which turns are forbidden. They become a graph and
// its cache the way a chart's do, through the streams that the program reads.
#pragma once

#include <cmath>
#include <cstdint>
#include <random>
#include <utility>
#include <vector>

#include "TrUtils/jStream.h"
#include "VmJCore/Route/jNdxCache.h"
#include "VmJCore/Route/jNdxGraph.h"

class TestRoads {
public:
  struct Road {
    uint32_t from = 0;  // junctions
    uint32_t to = 0;
    uint32_t length = 0;  // 0: the distance between them
    uint8_t speed = 50;   // 0: can't be driven in this direction
    uint8_t speedBack = 50;
    uint32_t category = 4;
  };

  uint32_t AddJunction(int32_t x, int32_t y) {
    junctions_.push_back({x, y, {}});
    return static_cast<uint32_t>(junctions_.size() - 1);
  }
  // Answers the element.
  int32_t Add(Road road) {
    const Junction &from = junctions_[road.from], &to = junctions_[road.to];
    if (road.length == 0) road.length = static_cast<uint32_t>(std::lround(std::hypot(to.x - from.x, to.y - from.y)));
    const int32_t element = static_cast<int32_t>(roads_.size());
    roads_.push_back(road);
    junctions_[road.from].ways.push_back(element);
    junctions_[road.to].ways.push_back(-element);
    return element;
  }
  // From one way to the next.
  void Forbid(int32_t way, int32_t next) { forbidden_.emplace_back(way, next); }

  // Once all roads are there.
  bool Build(uint32_t turnUnit = 1) {
    const uint32_t count = static_cast<uint32_t>(roads_.size());
    std::vector<uint32_t> states(2 * count);
    std::vector<RoadLink> links;
    for (uint32_t state = 1; state < 2 * count; ++state) {
      const int32_t way = static_cast<int32_t>(state - count);
      if (way == 0) continue;
      const size_t first = links.size();
      for (const int32_t next : junctions_[EndOf(way)].ways) {
        if (next != -way) links.push_back(RoadLink::Make(count + static_cast<uint32_t>(next), TurnClass(way, next)));
      }
      states[state] = StateWord::Make(static_cast<uint32_t>(first), static_cast<uint32_t>(links.size() - first));
    }

    std::vector<uint8_t> bytes;
    const auto write = [&bytes](const void* data, size_t size) {
      bytes.insert(bytes.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
    };
    const auto writeAll = [&write](const auto& records) { write(records.data(), records.size() * sizeof records[0]); };
    CacheHeader cacheHeader;
    cacheHeader.elementCount = count;
    cacheHeader.turnUnit = turnUnit;
    write(&cacheHeader, sizeof cacheHeader);
    const auto speedByte = [](uint8_t speed) { return static_cast<uint8_t>(speed ? speed << 1 | 1 : 0); };
    for (const Road& road : roads_) {
      const uint8_t speeds[3] = {speedByte(road.speed), speedByte(road.speedBack), 0};
      write(speeds, sizeof speeds);
    }
    for (uint32_t element = 0; element < count; ++element) {
      const uint32_t record = RoadRecord::Make(element & RoadRecord::kMaxStreet, 0, roads_[element].category);
      write(&record, sizeof record);
    }
    jMemStream cacheStream(std::move(bytes));
    if (!cache_.Load(cacheStream, {})) return false;

    bytes = {};
    GraphHeader header;
    header.elementCount = count;
    header.linkCount = static_cast<uint32_t>(links.size());
    write(&header, sizeof header);
    for (const Road& road : roads_) write(&road.length, 3);
    writeAll(states);
    writeAll(links);
    jMemStream stream(std::move(bytes));
    if (!graph_.Load(stream, {}, cache_)) return false;
    for (const auto& [way, next] : forbidden_) {
      uint32_t link = graph_.States()[graph_.StateOf(way)].FirstLink();
      while (graph_.Links()[link].Target() != graph_.StateOf(next)) ++link;
      graph_.SetBlocked(link, true);
    }
    return true;
  }

  jNdxGraph& Graph() { return graph_; }
  jNdxCache& Cache() { return cache_; }
  const std::vector<Road>& Roads() const { return roads_; }

private:
  struct Junction {
    int32_t x = 0, y = 0;
    std::vector<int32_t> ways;  // that leave it
  };

  uint32_t StartOf(int32_t way) const { return way > 0 ? roads_[way].from : roads_[-way].to; }
  uint32_t EndOf(int32_t way) const { return StartOf(-way); }
  uint32_t TurnClass(int32_t way, int32_t next) const {
    const auto angle = [this](int32_t w) {
      const Junction &from = junctions_[StartOf(w)], &to = junctions_[EndOf(w)];
      return std::atan2(to.y - from.y, to.x - from.x);
    };
    const double turn = std::fabs(std::remainder(angle(next) - angle(way), 2 * M_PI));
    return std::min(3u, static_cast<uint32_t>(std::lround(turn / (M_PI / 4))));
  }

  std::vector<Junction> junctions_;
  std::vector<Road> roads_ = {Road()};  // element 0 is none
  std::vector<std::pair<int32_t, int32_t>> forbidden_;
  jNdxCache cache_;
  jNdxGraph graph_;
};

// Streets in rows and columns: some missing, some driven in one direction only, every eighth a fast one.
inline void AddGrid(TestRoads& roads, uint32_t width, uint32_t height, std::minstd_rand& random) {
  for (uint32_t y = 0; y < height; ++y) {
    for (uint32_t x = 0; x < width; ++x) {
      roads.AddJunction(static_cast<int32_t>(x * 1000 + random() % 400), static_cast<int32_t>(y * 1000 + random() % 400));
    }
  }
  const auto add = [&](uint32_t from, uint32_t to, uint32_t line) {
    const bool isFast = line % 8 == 0;
    const uint32_t kind = random() % 10;
    if (kind == 0 && !isFast) return;
    const uint8_t speed = static_cast<uint8_t>(isFast ? 80 : 30 + random() % 4 * 10);
    roads.Add({.from = from, .to = to, .speed = speed, .speedBack = kind == 1 ? uint8_t{0} : speed});
  };
  for (uint32_t y = 0; y < height; ++y) {
    for (uint32_t x = 0; x < width; ++x) {
      const uint32_t here = y * width + x;
      if (x + 1 < width) add(here, here + 1, y);
      if (y + 1 < height) add(here, here + width, x);
    }
  }
}
