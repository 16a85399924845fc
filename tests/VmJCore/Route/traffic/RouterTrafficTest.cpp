#include <gtest/gtest.h>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/jStream.h"
#include "TrUtils/wire/Crc.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/search/RouteSearch.h"
#include "navserv/JamPacketWriter.h"
#include "platform/Clock.h"

namespace {

using Jams = std::vector<navserv::Jam>;
using Records = std::vector<JamRecord>;

constexpr int32_t kHome = 1, kStraight = 2, kRound = 3, kTown = 4;
constexpr int64_t kMonday = 1'262'563'200;  // 2010-01-04 00:00
constexpr int64_t kHour = 3600;

// One block, whose fields are given as they are coded.
Bytes Packet(uint32_t count, const std::vector<Bytes>& fields) {
  MemoryByteStream packet;
  packet.Write("JAM05................", 21);
  for (int twice = 0; twice < 2; ++twice) packet.WriteValue(count);
  for (const Bytes& field : fields) {
    packet.WriteValue(static_cast<uint32_t>(field.size()));
    packet.Write(field.data(), field.size());
  }
  packet.WriteValue(0u);
  return packet.Bytes();
}

// One period, whose weekdays have the given slots and whose weekends have an empty one.
Bytes Forecast(const std::vector<Jams>& slots, int32_t zoneMinutes = 0) {
  MemoryByteStream file;
  file.Write("JVS02........", 13);
  file.WriteValue(7u);
  file.WriteValue(uint16_t{3});
  file.WriteValue(zoneMinutes);
  file.WriteValue(0u);
  file.WriteValue(std::array<uint8_t, 9>{1, 2, 1, 0, 0, 0, 0, 0, 1});
  for (const std::vector<Jams>& profile : {slots, std::vector<Jams>(1)}) {
    file.WriteValue(static_cast<uint16_t>(profile.size()));
    for (const Jams& slot : profile) {
      MemoryByteStream data;
      if (!slot.empty()) data.WriteValue(static_cast<uint32_t>(slot.size()));
      for (const navserv::Jam& jam : slot) {
        data.WriteValue(std::array{jam.way, jam.nextWay});
        data.WriteValue(static_cast<uint8_t>(jam.speedKmh));
      }
      file.WriteValue(std::array{data.Size(), Crc32(data.Bytes().data(), data.Size())});
      if (!slot.empty()) file.Write(data.Bytes().data(), data.Size());
    }
  }
  return file.Bytes();
}

// From home to town, straight or by a way round.
struct Land {
  static Bytes Chart(const Bytes& forecast) {
    RoadChart chart;
    chart.Add({{0, 0}, {1000, 0}}, {.from = 1, .to = 2});
    chart.Add({{1000, 0}, {9000, 0}}, {.from = 2, .to = 3});
    chart.Add({{1000, 0}, {1000, 2000}, {9000, 2000}, {9000, 0}}, {.from = 2, .to = 3});
    chart.Add({{9000, 0}, {10000, 0}}, {.from = 3, .to = 4});
    chart.forecast = forecast;
    return chart.Build();
  }
  explicit Land(const Bytes& forecast = {}) : device(Chart(forecast)) {}

  RouterTraffic& Traffic() { return device.router->Jams(); }
  bool Take(const Bytes& bytes, uint32_t variant, bool isStale = false, double ageMinutes = 0) {
    return Traffic().RefreshJams({bytes, variant, 0, OleNow() - ageMinutes / 1440, isStale}, OleNow());
  }
  bool Take(const Jams& jams, double ageMinutes = 0) {
    return Take(navserv::WriteJamPacket(jams), RouterTraffic::kRecords, false, ageMinutes);
  }
  int32_t WayTaken() {
    const jRoadPoint home = {.element = kHome, .position = 9}, town = {.element = kTown, .position = 99};
    const auto items = RouteSearch().FindRoute(*device.router, device.settings, {&home, 1}, {&town, 1}).items;
    return items.size() == 3 ? items[1].way : 0;
  }

  platform::TestClock clock{0xFFFFFF00, kMonday * 1'000'000};
  RoadDevice device;
};

// Every case runs with few speeds, which go into a table, and with enough for a dense layer.
struct RouterTrafficTest : testing::TestWithParam<size_t> {
  Jams Padded(Jams jams) {
    jams.resize(jams.size() + GetParam(), {-kTown, 0, 999, 50});
    return jams;
  }
};
INSTANTIATE_TEST_SUITE_P(TableAndDense, RouterTrafficTest, testing::Values(0, 2100));

}  // namespace

TEST(JamPacket, EachCodingWrittenOutByHand) {
  // Ways as steps: base 0, step 1, first 10, two bits each, 3 and 1. Ends as offsets: base -3, step 2, two bits each, 2, 3
  // and 2. Speeds with base 1 and no bits at all.
  const Bytes ways = {2, 0x21, 0x4D, 0x01, 0x88, 0x03};
  const Bytes next = {0, 0, 0, 0, 0, 5, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF};
  const Bytes ends = {1, 0x38, 0x0A, 0x17};
  const Bytes speeds = {1, 0x29, 0x01};
  Records records;
  ASSERT_TRUE(DecodeJamPacket(Packet(3, {ways, next, ends, speeds}), records));
  EXPECT_EQ(records, (Records{{10, 0, 1, 1}, {11, 5, 3, 1}, {14, -1, 1, 1}}));

  EXPECT_FALSE(DecodeJamPacket(Packet(3, {ways, Bytes(next.begin(), next.end() - 1), ends, speeds}), records));
  EXPECT_FALSE(DecodeJamPacket(Packet(3, {ways, next, {1, 0x38, 0x0A}, speeds}), records));
  EXPECT_FALSE(DecodeJamPacket(Packet(3, {ways, next, ends, {3, 0x29, 0x01}}), records));
  for (const size_t place : {2, 4, 21}) {  // kind, version and count
    Bytes packet = Packet(3, {ways, next, ends, speeds});
    ++packet[place];
    EXPECT_FALSE(DecodeJamPacket(packet, records)) << place;
  }
}

TEST(JamPacket, WhatTheServerScramblesComesOutSorted) {
  const Bytes packet =
      navserv::WriteJamPacket({{5, 2, 9, 1}, {5, 0, 8, 2}, {3, 9, 7, 3}, {5, -1, 6, 4}, {-900000, 0, 5, 127}});
  Records records;
  ASSERT_TRUE(DecodeJamPacket(packet, records));
  EXPECT_EQ(records, (Records{{-900000, 0, 5, 127}, {3, 9, 7, 3}, {5, 0, 8, 2}, {5, -1, 6, 4}, {5, 2, 9, 1}}));
  for (size_t size = 0; size < packet.size(); ++size) EXPECT_FALSE(DecodeJamPacket({packet.data(), size}, records));
}

TEST_P(RouterTrafficTest, AJamMovesTheWayWhileItLasts) {
  Land land;
  const Jams jam = Padded({{kStraight, 0, 30, 5}, {5, 0, 30, 1}, {INT32_MIN, 0, 30, 1}, {kRound, 5, 30, 1}});
  ASSERT_TRUE(land.Take(jam, 29));
  EXPECT_EQ(land.WayTaken(), kRound);
  EXPECT_EQ(dynamic_cast<const jJamDense*>(land.device.router->Traffic()) != nullptr, GetParam() != 0);
  EXPECT_EQ(land.Traffic().MeanSpeedKmh(jNdxGraph::StateOf(kStraight)), 5u);
  EXPECT_EQ(land.Traffic().MeanSpeedKmh(jNdxGraph::StateOf(-kStraight)), 50u);

  EXPECT_FALSE(land.Take(Bytes(40, 'J'), RouterTraffic::kRecords));
  EXPECT_FALSE(land.Take(Bytes(3), RouterTraffic::kSnapshot));
  EXPECT_EQ(land.WayTaken(), kRound);
  ASSERT_TRUE(land.Take(jam, 31));
  EXPECT_EQ(land.WayTaken(), kStraight);
}

TEST_P(RouterTrafficTest, AFastRoadIsNeitherJammedNorClosed) {
  Land land;
  for (const uint32_t speedKmh : {126, 127, 128, 130, 255}) {
    ASSERT_TRUE(land.Take(Padded({{kStraight, 0, 30, speedKmh}, {kRound, 0, 30, 100}})));
    EXPECT_EQ(land.WayTaken(), kStraight) << speedKmh;
    EXPECT_EQ(land.Traffic().MeanSpeedKmh(jNdxGraph::StateOf(kStraight)), 126u) << speedKmh;
  }
}

TEST_P(RouterTrafficTest, AClosedTurnLeavesItsRoadOpenAndAClosedRoadEndsWithItsNews) {
  Land land;
  ASSERT_TRUE(land.Take(Padded({{kHome, kStraight, 30, 0}})));
  EXPECT_EQ(land.WayTaken(), kRound);
  ASSERT_TRUE(land.Take(Padded({{kStraight, 0, 30, 0}}), 99));
  EXPECT_EQ(land.WayTaken(), kRound);
  EXPECT_FALSE(land.device.router->IsUsable(kStraight));
  EXPECT_TRUE(land.device.router->IsUsable(-kStraight));

  EXPECT_FALSE(land.Take(Bytes(3), RouterTraffic::kSnapshot));
  EXPECT_EQ(land.WayTaken(), kRound);
  ASSERT_TRUE(land.Take(Padded({{kTown, 0, 30, 40}})));
  EXPECT_EQ(land.WayTaken(), kStraight);
  ASSERT_TRUE(land.Take(Padded({{kStraight, 0, 30, 0}})));
  EXPECT_EQ(land.WayTaken(), kRound);
  land.Traffic().ClearJams();
  EXPECT_EQ(land.WayTaken(), kStraight);
}

TEST_P(RouterTrafficTest, ABypassLastsTwentyMinutesWhateverTheTrafficSays) {
  Land land;
  land.Traffic().AddBypass(std::array{kStraight});
  EXPECT_EQ(land.WayTaken(), kRound);
  const Jams flowing = Padded({{kStraight, kTown, 99, 90}});
  land.clock.Advance(20 * 60'000 - 1);
  land.Take(flowing);
  EXPECT_EQ(land.WayTaken(), kRound);
  land.Traffic().ClearJams();
  EXPECT_EQ(land.WayTaken(), kRound);
  land.clock.Advance(1);
  land.Take(flowing);
  EXPECT_EQ(land.WayTaken(), kStraight);

  // It ends as well when nothing is ever heard of the traffic.
  land.Traffic().ClearJams();
  land.Traffic().AddBypass(std::array{kStraight});
  land.clock.Advance(20 * 60'000);
  EXPECT_EQ(land.WayTaken(), kStraight);
}

// The last road to town can't be avoided.
TEST_P(RouterTrafficTest, AWayRoundABypassTakesAsLongAsWithoutIt) {
  for (const bool hasTraffic : {false, true}) {
    for (const RouteType type : {kFastestRoute, kShortestRoute}) {
      Land land;
      land.device.settings.routeType = type;
      if (hasTraffic) land.Take(Padded({{kRound, 0, 99, 40}, {kTown, 0, 99, 20}}));
      const jRoadPoint home = {.element = kHome, .position = 9}, town = {.element = kTown, .position = 99};
      const auto find = [&] {
        return RouteSearch().FindRoute(*land.device.router, land.device.settings, {&home, 1}, {&town, 1}).items;
      };
      const auto timesOf = [](const std::vector<jPathItem>& items) {
        std::vector<uint32_t> times;
        for (const jPathItem& item : items) times.push_back(item.timeUnits);
        return times;
      };
      land.Traffic().AddBypass(std::array{kStraight, kTown});
      std::vector<jPathItem> round = find();
      std::ranges::reverse(round);
      ASSERT_EQ(round.size(), 3u);
      EXPECT_EQ(round[1].way, kRound);
      const std::vector<uint32_t> told = timesOf(round);

      land.clock.Advance(20 * 60'000);
      EXPECT_EQ(find()[1].way, kStraight);
      RouteSearch::UpdateTimes(*land.device.router, land.device.settings, round);
      EXPECT_EQ(timesOf(round), told) << hasTraffic << ", type " << int{type};
      EXPECT_EQ(told[2], round[2].length * 64 / (hasTraffic ? 20 : 50));
    }
  }
}

TEST_P(RouterTrafficTest, TheForecastFollowsTheClockAndGivesWayToTraffic) {
  // Slots of six hours, in a zone one hour behind.
  Land land(Forecast({{}, Padded({{kStraight, 0, 0, 5}, {77, 0, 0, 5}}), {}, {}}, -60));
  const auto wayAt = [&](int64_t seconds) {
    platform::SetUtcMicros((kMonday + seconds) * 1'000'000);
    land.Traffic().ClearJams();
    return land.WayTaken();
  };
  EXPECT_EQ(wayAt(7 * kHour - 1), kStraight);
  EXPECT_EQ(wayAt(7 * kHour), kRound);
  EXPECT_EQ(wayAt(13 * kHour), kStraight);
  EXPECT_EQ(wayAt((5 * 24 + 8) * kHour), kStraight);  // Saturday
  EXPECT_EQ(wayAt(8 * kHour), kRound);
  for (const size_t padding : {0, 2100}) {
    Jams elsewhere(padding + 1, {-kHome, 0, 60, 20});
    land.Take(elsewhere);
    EXPECT_EQ(land.WayTaken(), kRound);
    elsewhere.push_back({kStraight, 0, 60, 50});
    land.Take(elsewhere);
    EXPECT_EQ(land.WayTaken(), kStraight);
  }
}

TEST(RouterTraffic, OfAStaleSnapshotOnlyClosuresCount) {
  Land land;
  const jNdxGraph& graph = *land.device.router->Graph();
  Bytes snapshot(graph.StateCount() + graph.LinkCount(), 127);
  uint8_t& straight = snapshot[graph.ElementCount() + kStraight];
  straight = 5;
  ASSERT_TRUE(land.Take(snapshot, RouterTraffic::kSnapshot));
  EXPECT_EQ(land.WayTaken(), kRound);
  land.Take(snapshot, RouterTraffic::kSnapshot, true);
  EXPECT_EQ(land.WayTaken(), kStraight);

  straight = 127;
  snapshot[graph.StateCount() + graph.States()[graph.StateOf(kStraight)].FirstLink()] = 0x85;
  snapshot[graph.StateCount() + graph.States()[graph.StateOf(kStraight)].FirstLink() + 1] = 0x85;
  land.Take(snapshot, RouterTraffic::kSnapshot);
  EXPECT_EQ(land.WayTaken(), kRound);
  straight = 0;
  land.Take(snapshot, RouterTraffic::kSnapshot, true);
  EXPECT_FALSE(land.device.router->IsUsable(kStraight));
}

TEST(ForecastTable, DamagedOrForeignFilesAreRefused) {
  const Bytes good = Forecast(std::vector<Jams>(7, {{kStraight, 0, 0, 5}}));
  const auto load = [](const Bytes& bytes, jMapIdentity chart = {.mapId = 7, .version = 3}) {
    jMemStream file(bytes);
    return ForecastTable::Load(file, chart);
  };
  ASSERT_TRUE(load(good));
  EXPECT_TRUE(load(good)->FindSlot(kMonday + 86393));
  EXPECT_FALSE(load(good)->FindSlot(kMonday + 86394));  // seven slots leave six seconds over
  EXPECT_FALSE(load(good, {.mapId = 7, .version = 4}));
  for (size_t size = 0; size < good.size(); ++size) EXPECT_FALSE(load({good.begin(), good.begin() + size})) << size;

  const uint32_t slot = *load(good)->FindSlot(kMonday);
  Bytes changed = good;
  ++changed[slot + 12];
  jMemStream file(changed);
  Records records;
  EXPECT_FALSE(ForecastTable::ReadSlot(file, slot, records));
}
