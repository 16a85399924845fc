#include "VmJCore/Route/search/PathSearch.h"

#include <gtest/gtest.h>

#include <cstring>
#include <optional>

#include "VmJCore/Route/TestRoads.h"
#include "VmJCore/Route/search/PathShortcuts.h"
#include "VmJCore/Route/search/TrafficCost.h"
#include "support/Allocations.h"

namespace {

constexpr uint64_t kNoPath = UINT64_MAX;

class Random {
public:
  explicit Random(uint32_t seed) : engine_(seed) {}
  uint32_t Below(uint32_t end) { return static_cast<uint32_t>(engine_() % end); }

private:
  std::minstd_rand engine_;
};

// The cost rules once more, written down as they would be explained, for roads that aren't long enough to reach any limit.
struct Rules {
  enum Kind { kFastest, kShortest, kWalking, kTraffic };

  const TestRoads& roads;
  Kind kind;
  bool uturns = true;
  const jJamDense* traffic = nullptr;

  bool IsOpen(int32_t way) const { return way != 0 && (kind == kWalking || roads.cache.HasRoad(way)); }
  uint64_t Length(int32_t way) const { return roads.graph.Length(static_cast<uint32_t>(std::abs(way))); }
  uint64_t Drive(int32_t way) const {
    const bool isClosed = roads.cache.IsClosed(way);
    if (kind == kWalking) return Length(way);
    if (kind == kShortest) return Length(way) * (isClosed ? 30 : 1);
    if (isClosed) return Length(way) * 64 / 2;
    return kind == kTraffic ? 0 : Length(way) * 64 / roads.cache.SpeedKmh(way);
  }
  // The element up to its end, where the path ends there.
  uint64_t Part(int32_t way) const {
    if (kind != kTraffic || roads.cache.IsClosed(way)) return Drive(way);
    return Length(way) * 64 / (traffic->States()[roads.graph.StateOf(way)] & 127);
  }
  std::optional<uint64_t> Turn(int32_t way, int32_t next) const {
    const jNdxGraph& graph = roads.graph;
    const uint32_t state = graph.StateOf(way);
    RoadLink link = graph.UturnOf(state);
    uint32_t speed = traffic ? traffic->States()[state] : 0;
    if (next != -way) {
      const auto links = graph.LinksOf(state);
      const auto found = std::ranges::find(links, graph.StateOf(next), &RoadLink::Target);
      if (found == links.end()) return {};
      link = *found;
      if (traffic) speed = traffic->Links()[graph.States()[state].FirstLink() + (found - links.begin())];
    } else if (!uturns && (kind == kFastest || kind == kTraffic)) {
      return {};
    }
    if (kind == kWalking) return 0;
    if (link.IsBlocked()) return {};
    constexpr uint64_t kWeights[] = {2, 4, 12, 12};
    const uint64_t turn = kWeights[link.TurnClass()] * graph.TurnUnit() * link.Factor() / RoadLink::kWholeFactor;
    if (kind == kShortest) return 0;
    if (kind == kFastest) return turn;
    if ((speed & 127) == 0) return {};
    return Length(way) * 64 / (speed & 127) + (speed & 128 ? 0 : turn);
  }
};

// Tries everything until nothing gets cheaper.
uint64_t CheapestCost(const Rules& rules, const jRoadPoint& start, const jRoadPoint& finish) {
  const int32_t count = static_cast<int32_t>(rules.roads.graph.ElementCount());
  const auto ahead = [](int32_t way, uint32_t position) { return way > 0 ? 255 - position : position; };
  std::vector<uint64_t> reached(2 * count, kNoPath);  // beginnings of ways
  const auto reach = [&](int32_t way, uint64_t cost) {
    if (!rules.IsOpen(way) || cost >= reached[way + count]) return false;
    reached[way + count] = cost;
    return true;
  };
  for (const int32_t way : {start.element, -start.element}) {
    if (!rules.IsOpen(way)) continue;
    const uint64_t part = ahead(way, start.position);
    for (int32_t next = 1 - count; next < count; ++next) {
      if (const auto turn = rules.Turn(way, next)) reach(next, part * rules.Drive(way) / 255 + part * *turn / 255);
    }
  }
  for (bool changes = true; changes;) {
    changes = false;
    for (int32_t way = 1 - count; way < count; ++way) {
      if (reached[way + count] == kNoPath || std::abs(way) == finish.element) continue;
      for (int32_t next = 1 - count; next < count; ++next) {
        if (const auto turn = rules.Turn(way, next)) {
          changes |= reach(next, reached[way + count] + rules.Drive(way) + *turn);
        }
      }
    }
  }
  uint64_t best = kNoPath;
  for (const int32_t way : {finish.element, -finish.element}) {
    if (reached[way + count] == kNoPath) continue;
    best = std::min(best, reached[way + count] + (255 - ahead(way, finish.position)) * rules.Part(way) / 255);
  }
  return best;
}

uint64_t CostOf(const Rules& rules, std::vector<int32_t> ways, const jRoadPoint& start, const jRoadPoint& finish) {
  std::ranges::reverse(ways);
  EXPECT_EQ(std::abs(ways.front()), start.element);
  EXPECT_EQ(std::abs(ways.back()), finish.element);
  uint64_t cost = 0;
  for (size_t i = 0; i + 1 < ways.size(); ++i) {
    const auto turn = rules.Turn(ways[i], ways[i + 1]);
    if (!turn || !rules.IsOpen(ways[i + 1])) return kNoPath;
    const uint64_t part = i != 0 ? 255 : ways[0] > 0 ? 255u - start.position : start.position;
    cost += part * rules.Drive(ways[i]) / 255 + part * *turn / 255;
  }
  const uint64_t passed = ways.back() > 0 ? finish.position : 255u - finish.position;
  return cost + passed * rules.Part(ways.back()) / 255;
}

uint64_t CostWithinElement(const Rules& rules, const jRoadPoint& start, const jRoadPoint& finish) {
  if (start.element != finish.element) return kNoPath;
  uint64_t best = kNoPath;
  for (const int32_t way : {start.element, -start.element}) {
    const int length = way > 0 ? finish.position - start.position : start.position - finish.position;
    if (rules.IsOpen(way) && length >= 0) best = std::min(best, static_cast<uint64_t>(length) * rules.Part(way) / 255);
  }
  return best;
}

// Charts may leave out turns, forbid turning round, and make single turns cheaper or dearer.
void ChangeTurns(Random& random, std::vector<uint8_t>& graph) {
  GraphHeader header;
  std::memcpy(&header, graph.data(), sizeof header);
  const size_t states = sizeof header + 3 * header.elementCount, links = states + 8 * header.elementCount;
  const auto change = [&graph](size_t place, auto to) {
    uint32_t word;
    std::memcpy(&word, &graph[place], sizeof word);
    word = to(word);
    std::memcpy(&graph[place], &word, sizeof word);
  };
  const auto someState = [&] { return states + 4 * (1 + random.Below(2 * header.elementCount - 1)); };
  for (uint32_t i = 0; i < header.elementCount / 4; ++i) {
    change(someState(), [](uint32_t word) { return word & StateWord::kMaxLinks ? word - 1 : word; });
    change(someState(), [](uint32_t word) { return word | StateWord::kUturnBlocked; });
    if (header.linkCount == 0) continue;
    const uint32_t factor = random.Below(256);
    change(links + 4 * random.Below(header.linkCount), [&](uint32_t word) { return (word & 0xFFFFFF) | factor << 24; });
  }
}

TestRoads RandomRoads(Random& random) {
  demo::GraphWriter writer;
  const uint32_t junctions = 2 + random.Below(8);
  const uint32_t count = 2 + random.Below(16);
  std::vector<PlanePoint> places(1);
  for (uint32_t i = 0; i < count; ++i) {
    const auto point = [&random](uint32_t junction) {
      return PlanePoint{static_cast<int32_t>(junction * 700 % 2000),
                        static_cast<int32_t>(junction * 300 + random.Below(2))};
    };
    const uint32_t from = random.Below(junctions), to = random.Below(junctions);
    const PlanePoint bend = {static_cast<int32_t>(random.Below(2500)), static_cast<int32_t>(random.Below(2500))};
    const auto speed = [&random] { return static_cast<uint8_t>(random.Below(4) == 0 ? 0 : 6 + random.Below(100)); };
    places.push_back(point(from));
    writer.AddRoad({.from = from, .to = to, .speedKmh = speed(), .speedBackKmh = speed()},
                   std::vector{places.back(), bend, point(to)});
  }
  for (uint32_t i = 0; i < count / 2; ++i) writer.ForbidTurn(1 + random.Below(count), 1 + random.Below(count));
  std::vector<uint8_t> graph = writer.BuildGraph({});
  if (random.Below(2)) ChangeTurns(random, graph);
  TestRoads roads(writer.BuildCache({}, 0.1 + random.Below(10) * 0.1), graph);
  for (uint32_t i = 0; i < count / 8; ++i) {
    const int32_t element = static_cast<int32_t>(1 + random.Below(count));
    roads.cache.SetOpen(element, false);
    roads.cache.SetOpen(-element, false);
    if (roads.graph.LinkCount() != 0) roads.graph.SetBlocked(random.Below(roads.graph.LinkCount()), true);
  }
  roads.graph.Refresh(roads.cache);
  // Roads that meet end a unit apart, and costs are rounded.
  if (random.Below(2)) roads.graph.SetPlaces({std::move(places), 0.99f, static_cast<float>(8 * count)});
  return roads;
}

jRoadPoint At(int32_t element, uint32_t position) {
  return {.element = element, .position = static_cast<uint8_t>(position)};
}

// Calls check(rules, model) for the four kinds of route.
void WithEachModel(const TestRoads& roads, const jJamDense& traffic, bool uturns, auto check) {
  const auto& [isLoaded, cache, graph] = roads;
  check(Rules{roads, Rules::kFastest, uturns}, FastestCost(graph, cache, uturns));
  check(Rules{roads, Rules::kShortest}, ShortestCost(graph));
  check(Rules{roads, Rules::kWalking}, WalkingCost(graph));
  check(Rules{roads, Rules::kTraffic, uturns, &traffic}, TrafficCost(graph, cache, DenseSpeeds(traffic), uturns));
}

}  // namespace

TEST(PathSearch, CostsWhatTryingEverythingCosts) {
  Random random(1);
  PathSearch search;
  int found = 0;
  for (int round = 0; round < 600; ++round) {
    const TestRoads roads = RandomRoads(random);
    ASSERT_TRUE(roads.isLoaded);
    const uint32_t count = roads.graph.ElementCount() - 1;
    jJamDense traffic(roads.graph, roads.cache);
    for (uint32_t i = 0; i < count; ++i) {
      const uint32_t state = 2 + random.Below(2 * count);
      const auto links = roads.graph.LinksOf(state);
      const uint32_t target =
          links.empty() || random.Below(2) ? 0 : links[random.Below(static_cast<uint32_t>(links.size()))].Target();
      traffic.SetSpeed(state, {1 + random.Below(99), target});
    }
    const jRoadPoint start = At(static_cast<int32_t>(1 + random.Below(count)), random.Below(256));
    const jRoadPoint finish = At(static_cast<int32_t>(1 + random.Below(count)), random.Below(256));
    WithEachModel(roads, traffic, random.Below(4) != 0, [&](const Rules& rules, const auto& cost) {
      SCOPED_TRACE(testing::Message() << "round " << round << ", kind " << rules.kind);
      const FoundPath path = search.Find(roads.graph, cost, {&start, 1}, {&finish, 1});
      if (start.element == finish.element && path.ways.size() == 1) return;  // along the road
      const uint64_t cheapest = CheapestCost(rules, start, finish);
      ASSERT_EQ(path.ways.empty(), cheapest == kNoPath);
      if (path.ways.empty()) return;
      ++found;
      EXPECT_EQ(CostOf(rules, path.ways, start, finish), cheapest);

      std::vector<int32_t> shortened = {path.ways.rbegin(), path.ways.rend()};
      PathShortcuts(roads.graph, roads.cache, cost, start, finish).Apply(shortened);
      std::ranges::reverse(shortened);
      // A few seconds for each that it took, and only ways and turns that are allowed.
      const uint64_t mostSteps = path.ways.size();
      EXPECT_LE(CostOf(rules, shortened, start, finish), cheapest + mostSteps * cost.DearestTurn());
      const Rules byLength{roads, Rules::kWalking};
      EXPECT_LE(CostOf(byLength, shortened, start, finish), CostOf(byLength, path.ways, start, finish));
    });
  }
  EXPECT_GT(found, 1000);
}

// The best pair of many, each with its own way to the road.
TEST(PathSearch, ChoosesAmongStartsAndFinishes) {
  Random random(2);
  PathSearch search;
  int found = 0;
  for (int round = 0; round < 300; ++round) {
    const TestRoads roads = RandomRoads(random);
    const uint32_t count = roads.graph.ElementCount() - 1;
    const auto somePoints = [&] {
      std::vector<jRoadPoint> points(2 + random.Below(3));
      for (jRoadPoint& point : points) {
        point = At(static_cast<int32_t>(1 + random.Below(count)), random.Below(256));
        point.approach = random.Below(500);
        point.approachSpeedKmh = static_cast<uint8_t>(random.Below(2) * 5);
      }
      return points;
    };
    const std::vector<jRoadPoint> starts = somePoints(), finishes = somePoints();
    const FoundPath path = search.Find(roads.graph, ShortestCost(roads.graph), starts, finishes);

    const Rules rules{roads, Rules::kShortest};
    const auto approach = [](const jRoadPoint& point) { return point.approachSpeedKmh ? point.approach : 0; };
    uint64_t cheapest = kNoPath;
    for (const jRoadPoint& start : starts) {
      for (const jRoadPoint& finish : finishes) {
        const uint64_t cost = std::min(CheapestCost(rules, start, finish), CostWithinElement(rules, start, finish));
        if (cost != kNoPath) cheapest = std::min(cheapest, cost + approach(start) + approach(finish));
      }
    }
    ASSERT_EQ(path.ways.empty(), cheapest == kNoPath) << round;
    if (path.ways.empty()) continue;
    ++found;
    const jRoadPoint &start = starts[path.start], &finish = finishes[path.finish];
    const uint64_t cost =
        path.ways.size() == 1 ? CostWithinElement(rules, start, finish) : CostOf(rules, path.ways, start, finish);
    EXPECT_EQ(cost + approach(start) + approach(finish), cheapest) << round;
  }
  EXPECT_GT(found, 150);
}

TEST(PathSearch, KeepsItsMemory) {
  const TestRoads roads(GridTown(40, 40, 1));
  const FastestCost cost(roads.graph, roads.cache, true);
  const jRoadPoint start = At(1, 0), finish = At(static_cast<int32_t>(roads.graph.ElementCount()) - 1, 0);
  PathSearch search;
  const FoundPath first = search.Find(roads.graph, cost, {&start, 1}, {&finish, 1});
  EXPECT_GT(first.ways.size(), 70u);
  const size_t before = AllocationCount();
  const FoundPath second = search.Find(roads.graph, cost, {&start, 1}, {&finish, 1});
  EXPECT_EQ(AllocationCount() - before, 1u);  // the path
  EXPECT_EQ(second.ways, first.ways);
}

// A road and a place on it where the car should be on the right side. Roads: 1 - 2 - 3 in a row, 4 back to the beginning.
TEST(PathSearch, BeginsAndEndsOnTheRightSide) {
  demo::GraphWriter writer;
  writer.AddRoad({.from = 1, .to = 2}, std::vector<PlanePoint>{{0, 0}, {1000, 0}});
  writer.AddRoad({.from = 2, .to = 3}, std::vector<PlanePoint>{{1000, 0}, {2000, 0}});
  writer.AddRoad({.from = 3, .to = 4}, std::vector<PlanePoint>{{2000, 0}, {3000, 0}});
  writer.AddRoad({.from = 4, .to = 1}, std::vector<PlanePoint>{{3000, 0}, {1500, 3000}, {0, 0}});
  const TestRoads roads(writer);
  PathSearch search;
  const auto find = [&](jRoadPoint start, jRoadPoint finish) {
    return search.Find(roads.graph, ShortestCost(roads.graph), {&start, 1}, {&finish, 1}).ways;
  };
  const auto headed = [](int32_t way, uint32_t position) {
    jRoadPoint point = At(std::abs(way), position);
    point.oneDirection = 1;
    point.direction = way > 0;
    return point;
  };
  using Ways = std::vector<int32_t>;
  EXPECT_EQ(find(At(2, 100), At(1, 100)), (Ways{-1, -2}));
  EXPECT_EQ(find(headed(2, 100), At(1, 100)), (Ways{-1, -2, 2}));  // turns round at the next junction
  EXPECT_EQ(find(At(1, 100), At(3, 100)), (Ways{3, 2, 1}));
  EXPECT_EQ(find(At(1, 100), headed(-3, 100)), (Ways{-3, 3, 2, 1}));
}

// Round a corner, or by a short street across it that is a little slower.
TEST(PathShortcuts, CutCornersUnlessThatTakesLonger) {
  const auto find = [](uint8_t speedAcross) {
    demo::GraphWriter writer;
    writer.AddRoad({.from = 1, .to = 2}, std::vector<PlanePoint>{{0, 0}, {1000, 0}});
    writer.AddRoad({.from = 2, .to = 3, .speedKmh = 60}, std::vector<PlanePoint>{{1000, 0}, {2000, 0}});
    writer.AddRoad({.from = 3, .to = 4, .speedKmh = 60}, std::vector<PlanePoint>{{2000, 0}, {2000, 1000}});
    writer.AddRoad({.from = 2, .to = 4, .speedKmh = speedAcross}, std::vector<PlanePoint>{{1000, 0}, {2000, 1000}});
    writer.AddRoad({.from = 4, .to = 5}, std::vector<PlanePoint>{{2000, 1000}, {2000, 2000}});
    const TestRoads roads(writer);
    const FastestCost cost(roads.graph, roads.cache, true);
    const jRoadPoint start = At(1, 0), finish = At(5, 255);
    PathSearch search;
    const FoundPath path = search.Find(roads.graph, cost, {&start, 1}, {&finish, 1});
    std::vector<int32_t> ways = {path.ways.rbegin(), path.ways.rend()};
    EXPECT_EQ(ways, (std::vector<int32_t>{1, 2, 3, 5}));
    PathShortcuts(roads.graph, roads.cache, cost, start, finish).Apply(ways);
    return ways;
  };
  EXPECT_EQ(find(30), (std::vector<int32_t>{1, 4, 5}));
  EXPECT_EQ(find(20), (std::vector<int32_t>{1, 2, 3, 5}));
}
