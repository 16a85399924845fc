#include <gtest/gtest.h>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/graph/jRouUpdate.h"

namespace {

using Words = std::vector<uint32_t>;

// Roads in a row, each with its reason to be closed; the last has none.
constexpr int32_t kToll = 1, kSideWay = 2, kGround = 3, kAvoided = 4, kNeverDriven = 5, kPlain = 6;

RoadChart RowOfRoads() {
  RoadChart chart;
  const RoadChart::Road roads[] = {{.flags = RoadSpeeds::kToll}, {.kind = RoadKind::kSideWay},
                                   {.category = kGroundRoad},    {.flags = RoadSpeeds::kAvoided},
                                   {.kind = RoadKind::kClosed2}, {.speedBackKmh = 0}};
  int32_t x = 0;
  uint32_t junction = 1;
  for (RoadChart::Road road : roads) {
    road.from = junction;
    road.to = ++junction;
    chart.Add({{x, 0}, {x + 1000, 0}}, road);
    x += 1000;
  }
  return chart;
}

std::vector<int32_t> Closed(MapRouter& router) {
  std::vector<int32_t> closed;
  const jNdxGraph& graph = *router.Graph();
  for (int32_t element = 1; element <= kPlain; ++element) {
    if (graph.IsClosed(graph.StateOf(element))) closed.push_back(element);
  }
  return closed;
}

// An update file: its six arrays, and how many words of turns allow them.
struct Update {
  uint32_t version = 4;
  uint32_t number = 9;
  uint16_t map = 0;
  Words speeds = {}, turns = {}, open = {}, kinds = {}, categories = {}, avoided = {};
  uint32_t allowed = 0;

  Bytes Build() const {
    MemoryByteStream file;
    if (version >= 4) {
      file.Write("CUPD", 4);
      file.WriteValue(version);
      file.WriteValue(number);
      file.WriteValue(40000.5);
    } else {
      file.WriteValue(version);
    }
    if (version >= 3) file.WriteValue(map);
    for (const Words* words : {&speeds, &turns, &open, &kinds, &categories, &avoided}) {
      file.WriteValue(static_cast<uint32_t>(words->size()));
      if (words == &turns && !turns.empty() && version >= 2) file.WriteValue(allowed);
      file.Write(words->data(), words->size() * sizeof(uint32_t));
      if (words == &open) file.WriteValue(0u);
    }
    return file.Bytes();
  }
};

void WriteUpdate(std::u16string_view kind, const Bytes& file) {
  ASSERT_TRUE(WriteWholeFile(jRouUpdate::PathFor(u"\\Maps\\land.trmap", kind), file.data(), file.size()));
}

}  // namespace

TEST(MapRouter, SettingsCloseRoadsAndOpenThemAgain) {
  RoadDevice device(RowOfRoads().Build());
  MapRouter& router = *device.router;
  ASSERT_TRUE(router.Graph());
  EXPECT_EQ(Closed(router), (std::vector{kSideWay, kAvoided, kNeverDriven}));
  EXPECT_TRUE(router.IsUsable(kSideWay));  // to begin there
  EXPECT_FALSE(router.IsUsable(-kPlain));
  EXPECT_FALSE(router.IsUsable(kPlain + 1));

  device.settings.usePaidRoads = false;
  device.settings.useGroundRoads = false;
  device.settings.useSideWays = true;
  EXPECT_TRUE(router.Reload());
  EXPECT_EQ(Closed(router), (std::vector{kToll, kGround, kAvoided, kNeverDriven}));

  device.settings.routeType = kWalkingRoute;
  EXPECT_TRUE(router.Reload());
  EXPECT_TRUE(Closed(router).empty());
}

// Closed roads open around a start as far as they hang together.
TEST(OpenedRoads, CloseAgain) {
  RoadDevice device(RowOfRoads().Build());
  device.settings.usePaidRoads = false;
  const jNdxGraph& graph = *device.router->Graph();
  const auto isClosed = [&graph](int32_t way) { return graph.IsClosed(graph.StateOf(way)); };
  const jRoadPoint ends[] = {{.element = -kSideWay}, {.element = 1000}};
  {
    OpenedRoads opened = device.router->OpenRoads();
    opened.OpenAround(ends);
    EXPECT_FALSE(isClosed(kToll));
    EXPECT_FALSE(isClosed(-kSideWay));
    EXPECT_TRUE(isClosed(kAvoided));  // an open road lies between
    EXPECT_EQ(graph.States()[graph.StateOf(kToll)].driveTime, 1000u * 64 / 50);
  }
  EXPECT_TRUE(isClosed(kToll) && isClosed(-kToll) && isClosed(kSideWay));
  EXPECT_EQ(graph.States()[graph.StateOf(kToll)].driveTime, 1000u * 64 / 2);
}

TEST(MapRouter, AccountsForWhatItKeeps) {
  RoadDevice device(RowOfRoads().Build());
  ASSERT_TRUE(device.router->Graph());
  const size_t size = device.accounted;
  EXPECT_GT(size, 0u);
  device.router->Reload();
  EXPECT_EQ(device.accounted, size);
  device.router = nullptr;
  EXPECT_EQ(device.accounted, 0u);
}

// Neither a graph nor a cache alone is of use, and damaged ones aren't tried again and again.
TEST(MapRouter, ChartsWithoutWholeRoadsHaveNone) {
  RoadChart chart = RowOfRoads();
  const Bytes graph = chart.Graph().BuildGraph({.mapId = 7, .version = 3});
  const Bytes foreign = chart.Graph().BuildCache({.mapId = 7, .version = 2}, 0.1);
  RoadDevice device(chart.Build(graph, foreign));
  ASSERT_TRUE(device.router);
  for (int i = 0; i < 3; ++i) {
    EXPECT_FALSE(device.router->Graph());
    EXPECT_FALSE(device.router->Cache());
  }
  EXPECT_FALSE(device.router->IsUsable(1));
  const std::string log = device.Folder().Log();
  EXPECT_EQ(log.find("no same"), log.rfind("no same"));
}

TEST(MapRouter, UpdateFilesChangeRoads) {
  RoadDevice device(RowOfRoads().Build());
  device.settings.useSideWays = true;
  WriteUpdate(u"user", Update{.speeds = {30 | kPlain << 8}}.Build());
  WriteUpdate(u"limits", Update{.open = {0 | kToll << 8}}.Build());
  WriteUpdate(u"prod", Update{.map = 4, .speeds = {0 | kGround << 8}}.Build());  // for another version of the chart
  MapRouter& router = *device.router;
  ASSERT_TRUE(router.Cache());
  EXPECT_EQ(router.Cache()->SpeedKmh(kPlain), 30u);
  EXPECT_TRUE(router.IsUsable(kToll));
  EXPECT_TRUE(router.IsUsable(kGround));
  EXPECT_NE(device.Folder().Log().find("land.prod.upd"), std::string::npos);

  device.settings.useLimits = true;
  ASSERT_TRUE(router.Reload());
  EXPECT_FALSE(router.IsUsable(kToll));  // closed by an update: no road at all

  // From the maker, while driving.
  const Bytes update = Update{.number = 5, .map = 3, .speeds = {0 | kGround << 8}}.Build();
  EXPECT_FALSE(router.ApplyUpdate(std::span(update).first(update.size() - 30)));
  EXPECT_TRUE(router.IsUsable(kGround));
  EXPECT_TRUE(router.ApplyUpdate(update));
  EXPECT_FALSE(router.IsUsable(kGround));
  EXPECT_FALSE(router.IsUsable(kToll));
  // The same number again changes nothing.
  EXPECT_TRUE(router.ApplyUpdate(Update{.number = 5, .speeds = {0 | kPlain << 8}}.Build()));
  EXPECT_TRUE(router.IsUsable(kPlain));
}

// Each array in turn, in files of every version.
TEST(RoadUpdate, ChangesWhatItSays) {
  RoadDevice device(RowOfRoads().Build());
  jNdxCache cache = *device.router->Cache();
  jNdxGraph graph = *device.router->Graph();
  const auto apply = [&](const Update& update) {
    jRouUpdate file;
    ASSERT_TRUE(file.Read(update.Build(), {}));
    file.Apply(cache, graph);
  };
  const auto isBlocked = [&graph](int32_t way, int32_t next) {
    for (const RoadLink link : graph.LinksOf(graph.StateOf(way))) {
      if (graph.WayOf(link.Target()) == next) return link.IsBlocked();
    }
    ADD_FAILURE() << "no link";
    return false;
  };

  apply({.speeds = {70 | kToll << 8 | jRouUpdate::kAlong, 20 | kToll << 8 | jRouUpdate::kAgainst,
                    40 | kGround << 8 | jRouUpdate::kAlong | jRouUpdate::kAgainst, 40 | 0xFFFFFu << 8}});
  EXPECT_EQ(cache.SpeedKmh(kToll), 70u);
  EXPECT_EQ(cache.SpeedKmh(-kToll), 20u);
  EXPECT_EQ(cache.SpeedKmh(kGround), 50u);
  EXPECT_EQ(cache.SpeedKmh(-kGround), 40u);

  apply({.open = {2 | kToll << 8},
         .kinds = {6 | kToll << 8},
         .categories = {9 | kToll << 8},
         .avoided = {1 | kToll << 8}});
  EXPECT_FALSE(cache.IsOpen(kToll));
  EXPECT_TRUE(cache.IsOpen(-kToll));
  EXPECT_EQ(cache.Kind(kToll), 6u);
  EXPECT_EQ(cache.Category(kToll), 9u);
  EXPECT_EQ(cache.Flags(kToll), RoadSpeeds::kToll | RoadSpeeds::kAvoided);

  apply({.turns = {1, 2, 3 | jRouUpdate::kFromAgainst, 2, 4, 6, 7, 1}});
  EXPECT_TRUE(isBlocked(1, 2));
  EXPECT_TRUE(isBlocked(-3, -2));
  EXPECT_FALSE(isBlocked(2, 3));
  apply({.version = 3, .turns = {1, 2, 2, 3}, .allowed = 1});
  EXPECT_FALSE(isBlocked(1, 2));
  EXPECT_TRUE(isBlocked(2, 3));
  for (const bool blocked : {false, true}) {
    apply({.version = 1, .turns = {2, 3}});
    EXPECT_EQ(isBlocked(2, 3), blocked);
  }
}

TEST(RoadUpdate, IsReadWholeOrNotAtAll) {
  const Update update = {.map = 3, .speeds = {1, 2}, .turns = {1, 2}, .open = {5}, .kinds = {6}};
  const Bytes file = update.Build();
  const jMapIdentity chart = {.version = 3};
  jRouUpdate read;
  ASSERT_TRUE(read.Read(file, chart));
  EXPECT_EQ(read.GetHeader().number, 9u);
  EXPECT_NEAR(read.GetHeader().time, 40000.5 - TimeZoneBiasMin() / 1440.0, 1e-9);
  EXPECT_FALSE(read.Read(file, {.version = 4}));
  // The last three arrays may be missing.
  constexpr size_t kUpToOpen = 22 + 12 + 16 + 8 + 4;
  for (size_t size = 0; size < file.size(); ++size) {
    const bool isWhole = size == kUpToOpen || size == kUpToOpen + 8 || size == kUpToOpen + 12;
    EXPECT_EQ(read.Read(std::span(file).first(size), chart), isWhole) << size;
  }
  EXPECT_FALSE(read.Read(Bytes{0, 0, 0, 0, 0, 0, 0, 0}, chart));
}

TEST(JamLayer, KnowsSpeedsOfStatesAndOfTurns) {
  RoadChart chart;
  chart.Add({{0, 0}, {1000, 0}}, {.from = 1, .to = 2});
  chart.Add({{1000, 0}, {2000, 0}}, {.from = 2, .to = 3});
  chart.Add({{1000, 0}, {1000, 1000}}, {.from = 2, .to = 4});
  RoadDevice device(chart.Build());
  MapRouter& router = *device.router;
  const jNdxGraph& graph = *router.Graph();
  const auto state = [&graph](int32_t way) { return graph.StateOf(way); };
  const auto told = [](const jJamLayer& layer, uint32_t of) {
    std::vector<std::pair<uint32_t, uint32_t>> list;
    std::vector<JamSpeed> speeds;
    layer.AddSpeeds(of, speeds);
    for (const JamSpeed& speed : speeds) list.emplace_back(speed.speedKmh, speed.target);
    return list;
  };
  using List = std::vector<std::pair<uint32_t, uint32_t>>;

  auto usual = std::make_unique<jJamDense>(graph, *router.Cache());
  usual->SetSpeed(state(2), {40});
  auto traffic = std::make_unique<jJamDense>(graph, *usual);
  EXPECT_EQ(traffic->SpeedKmh(state(2)), 40u);
  EXPECT_TRUE(told(*traffic, state(2)).empty());  // that is not traffic
  traffic->SetSpeed(state(1), {10, state(3)});
  EXPECT_EQ(told(*traffic, state(1)), (List{{10, state(3)}}));
  traffic->SetSpeed(state(1), {30});
  EXPECT_EQ(told(*traffic, state(1)), (List{{30, 0}}));  // for all turns anew
  traffic->SetSpeed(state(1), {20, state(2)});
  traffic->SetSpeed(state(1), {10, state(3)});
  EXPECT_EQ(told(*traffic, state(1)), (List{{20, state(2)}, {10, state(3)}, {30, 0}}));
  traffic->SetSpeed(state(-3), {0});
  traffic->SetSpeed(graph.StateCount(), {5});

  auto table = std::make_unique<jJamTable>(graph, jJamTable::kTraffic);
  // As in the dense layer, the later speed holds.
  table->SetSpeed(state(3), {70});
  table->SetSpeed(state(3), {60, state(2)});
  table->SetSpeed(state(3), {30});
  table->SetSpeed(state(3), {50, state(1)});
  table->SetSpeed(state(3), {10, state(1)});
  EXPECT_FALSE(table->IsAvailable());
  table->Finish();
  EXPECT_EQ(table->SpeedKmh(state(3)), 30u);
  EXPECT_EQ(told(*table, state(3)), (List{{30, 0}, {10, state(1)}}));
  EXPECT_EQ(table->SpeedKmh(state(2)), std::nullopt);

  const size_t without = device.accounted;
  router.SetUsualSpeeds(std::move(usual));
  router.SetTraffic(std::move(table));
  EXPECT_GT(device.accounted, without);
  EXPECT_TRUE(router.IsUsable(-3));
  router.SetTraffic(std::move(traffic));
  EXPECT_FALSE(router.IsUsable(-3));
  router.SetUsualSpeeds(nullptr);
  router.SetTraffic(nullptr);
  EXPECT_EQ(device.accounted, without);
}
