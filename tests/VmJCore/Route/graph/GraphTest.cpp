#include <gtest/gtest.h>

#include "TrUtils/files/jStream.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"
#include "tools/demo/charts/writers/GraphWriter.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr jMapIdentity kMap = {.mapId = 7, .version = 3, .subversion = 1, .stamp = 0};

// Element 1 runs east to a junction, from where 2 goes straight on and 3 turns off at a right angle. 4 is a one-way
// street back to the start of 1, and nobody may turn from 1 into 3.
demo::GraphWriter SmallTown() {
  demo::GraphWriter town;
  town.AddRoad({.from = 1, .to = 2, .street = 5}, std::vector<PlanePoint>{{0, 0}, {500, 0}, {1000, 0}});
  town.AddRoad({.from = 2, .to = 3, .speedKmh = 60, .speedBackKmh = 30, .category = 16},
               std::vector<PlanePoint>{{1000, 0}, {3000, 0}});
  town.AddRoad({.from = 2, .to = 4, .flags = RoadSpeeds::kToll, .kind = RoadKind::kBridge},
               std::vector<PlanePoint>{{1000, 0}, {1000, 600}});
  town.AddRoad({.from = 4, .to = 1, .speedBackKmh = 0}, std::vector<PlanePoint>{{1000, 600}, {0, 0}});
  town.ForbidTurn(1, 3);
  return town;
}

struct Roads {
  bool LoadCache(Bytes bytes) {
    jMemStream stream(std::move(bytes));
    return cache.Load(stream, kMap);
  }
  bool LoadGraph(Bytes bytes) {
    jMemStream stream(std::move(bytes));
    return graph.Load(stream, kMap, cache);
  }
  std::vector<int32_t> Successors(int32_t way) const {
    std::vector<int32_t> ways;
    graph.AddSuccessors(way, ways);
    return ways;
  }

  jNdxCache cache;
  jNdxGraph graph;
};

template <class T>
Bytes With(Bytes bytes, size_t place, T value) {
  std::memcpy(bytes.data() + place, &value, sizeof value);
  return bytes;
}

}  // namespace

TEST(Graph, ComesBackAsWritten) {
  const demo::GraphWriter town = SmallTown();
  Roads roads;
  ASSERT_TRUE(roads.LoadCache(town.BuildCache(kMap, 0.1)));
  ASSERT_TRUE(roads.LoadGraph(town.BuildGraph(kMap)));
  const jNdxGraph& graph = roads.graph;
  EXPECT_EQ(graph.ElementCount(), 5u);
  EXPECT_EQ(graph.TurnUnit(), 60u);
  EXPECT_EQ(graph.Length(1), 1000u);
  EXPECT_EQ(graph.Length(4), 1166u);

  // One way is driven after the other where they meet, and none against a one-way street.
  EXPECT_EQ(roads.Successors(1), (std::vector{2, 3}));
  EXPECT_EQ(roads.Successors(-2), (std::vector{-1, 3}));
  EXPECT_EQ(roads.Successors(3), (std::vector{4}));
  EXPECT_EQ(roads.Successors(-1), (std::vector<int32_t>{}));
  EXPECT_TRUE(graph.HasLink(-1, -4));
  EXPECT_FALSE(graph.HasLink(1, -1));
  EXPECT_FALSE(graph.IsDrivable(graph.StateOf(-4)));

  const auto links = graph.LinksOf(graph.StateOf(1));
  EXPECT_EQ(links[0].word, RoadLink::Make(graph.StateOf(2), 0).word);
  EXPECT_EQ(links[1].word, RoadLink::Make(graph.StateOf(3), 2).word | RoadLink::kBlocked);
  const RoadLink uturn = graph.UturnOf(graph.StateOf(1));
  EXPECT_EQ(graph.WayOf(uturn.Target()), -1);
  EXPECT_EQ(uturn.TurnClass(), 3u);

  // Length * 64 / km/h, each direction with its own speed.
  EXPECT_EQ(graph.States()[graph.StateOf(2)].driveTime, 2000u * 64 / 60);
  EXPECT_EQ(graph.States()[graph.StateOf(-2)].driveTime, 2000u * 64 / 30);
  EXPECT_EQ(graph.States()[graph.StateOf(-4)].driveTime, kNeverCost);

  RoadElementInfo info;
  ASSERT_TRUE(roads.cache.GetInfo(-2, info));
  EXPECT_EQ(info.speed, 30);
  EXPECT_EQ(info.speedBack, 60);
  EXPECT_EQ(info.usualSpeed, 110);
  EXPECT_EQ(roads.cache.Street(1), 5u);
  EXPECT_EQ(roads.cache.Kind(3), 5u);
  EXPECT_FALSE(roads.cache.GetInfo(5, info));
}

TEST(Graph, ClosedRoadsAreSlowAndMissingOnesNever) {
  const demo::GraphWriter town = SmallTown();
  Roads roads;
  ASSERT_TRUE(roads.LoadCache(town.BuildCache(kMap, 0.1)));
  ASSERT_TRUE(roads.LoadGraph(town.BuildGraph(kMap)));
  roads.cache.SetOpen(2, false);
  roads.cache.SetSpeed(3, 0);
  roads.graph.Refresh(roads.cache);
  const auto state = [&roads](int32_t way) { return roads.graph.States()[roads.graph.StateOf(way)]; };
  EXPECT_TRUE(state(2).Has(RoadState::kClosed));
  EXPECT_EQ(state(2).driveTime, 2000u * 64 / 2);
  EXPECT_TRUE(state(3).Has(RoadState::kNoWay));
  EXPECT_FALSE(state(-3).Has(RoadState::kNoWay));

  roads.cache.SetOpen(2, true);
  EXPECT_EQ(roads.cache.SpeedKmh(2), 60u);
  // A road that came to be closed before that is no road afterwards; an open one without a speed is none either.
  roads.cache.SetOpen(2, false);
  roads.cache.SetOpen(3, true);
  roads.cache.DropClosed();
  EXPECT_FALSE(roads.cache.HasRoad(2));
  EXPECT_FALSE(roads.cache.HasRoad(3));
  EXPECT_TRUE(roads.cache.HasRoad(-2));
}

// Large graphs store lengths in coarser units.
TEST(Graph, LengthsHaveAScale) {
  const demo::GraphWriter town = SmallTown();
  Roads roads;
  ASSERT_TRUE(roads.LoadCache(town.BuildCache(kMap, 0.1)));
  ASSERT_TRUE(roads.LoadGraph(With<uint8_t>(town.BuildGraph(kMap), sizeof(GraphHeader) - 1, 128)));
  EXPECT_EQ(roads.graph.Length(1), 1000u * 255 / 128);
  EXPECT_EQ(roads.graph.TurnUnit(), 128u * 60 / 255);
}

TEST(Graph, RefusesWhatIsDamagedOrForeignAndKeepsTheOld) {
  const demo::GraphWriter town = SmallTown();
  const Bytes graph = town.BuildGraph(kMap), cache = town.BuildCache(kMap, 0.1);
  Roads roads;
  ASSERT_TRUE(roads.LoadCache(cache));
  ASSERT_TRUE(roads.LoadGraph(graph));

  for (size_t size = 0; size < graph.size(); ++size) {
    EXPECT_FALSE(roads.LoadGraph({graph.begin(), graph.begin() + size})) << size;
  }
  for (size_t size = 0; size < cache.size(); ++size) {
    EXPECT_FALSE(roads.LoadCache({cache.begin(), cache.begin() + size})) << size;
  }
  constexpr size_t kMapId = 7, kCount = 19, kLinkCount = 23, kScale = 27;
  constexpr size_t kStates = sizeof(GraphHeader) + 5 * 3, kLinks = kStates + 10 * 4;
  const uint32_t last = StateWord::Make(0, 1);
  const std::pair<const char*, Bytes> damaged[] = {
      {"marker", With<uint8_t>(graph, 0, 0)},
      {"tag", With<uint8_t>(graph, 2, 'M')},
      {"another chart", With<uint32_t>(graph, kMapId, 8)},
      {"another version", With<uint16_t>(graph, kMapId + 4, 4)},
      {"no elements", With<uint32_t>(graph, kCount, 0)},
      {"too many elements", With<uint32_t>(graph, kCount, 0x100000)},
      {"too many links", With<uint32_t>(graph, kLinkCount, 0x7FFFFFFF)},
      {"scale", With<uint8_t>(graph, kScale, 0)},
      {"links past the end", With<uint32_t>(graph, kStates + 6 * 4, StateWord::Make(StateWord::kMaxFirstLink, 1))},
      {"a link to state 0", With<uint32_t>(With(graph, kStates + 6 * 4, last), kLinks, 0)},
      {"a link past the states", With<uint32_t>(With(graph, kStates + 6 * 4, last), kLinks, 10)},
  };
  for (const auto& [what, bytes] : damaged) EXPECT_FALSE(roads.LoadGraph(bytes)) << what;
  EXPECT_FALSE(roads.LoadCache(With<uint32_t>(cache, 6, 8)));

  // Another subversion is the same map.
  EXPECT_TRUE(roads.LoadGraph(With<uint16_t>(graph, kMapId + 6, 9)));
  EXPECT_EQ(roads.Successors(1), (std::vector{2, 3}));

  // A cache that fits the chart, but knows fewer roads than the graph.
  demo::GraphWriter village;
  village.AddRoad({.from = 1, .to = 2}, std::vector<PlanePoint>{{0, 0}, {1000, 0}});
  ASSERT_TRUE(roads.LoadCache(village.BuildCache(kMap, 0.1)));
  EXPECT_FALSE(roads.LoadGraph(graph));
}

TEST(Graph, LongCacheRecordsAreReadToo) {
  const demo::GraphWriter town = SmallTown();
  Bytes cache = town.BuildCache(kMap, 0.1);
  constexpr size_t kLongCount = 22, kRecords = sizeof(CacheHeader) + 5 * 3;
  cache = With<uint32_t>(cache, kLongCount, 1);
  cache = With<uint32_t>(cache, kRecords + 1 * 4, RoadRecord::kIsLong | 0);
  cache = With<uint32_t>(cache, kRecords + 2 * 4, RoadRecord::kIsLong | 1);  // there is none
  const uint32_t record = RoadRecord::Make(77, 1, 9);
  cache.insert(cache.end(), reinterpret_cast<const uint8_t*>(&record), reinterpret_cast<const uint8_t*>(&record) + 4);
  cache.insert(cache.end(), 3, 0);
  Roads roads;
  ASSERT_TRUE(roads.LoadCache(cache));
  EXPECT_EQ(roads.cache.Street(1), 77u);
  EXPECT_EQ(roads.cache.Category(1), 9u);
  EXPECT_EQ(roads.cache.Record(2), 0u);
}
