#include "VmJCore/Route/graph/jNdxYard.h"

#include <gtest/gtest.h>

#include "TrUtils/files/jStream.h"
#include "VmJCore/Route/search/RouteSearch.h"

namespace {

constexpr jMapIdentity kChart = {.mapId = 7, .version = 3};

// Two yards. Way -1 leads out of the first to the road, its elements 2 and 3 lie behind each other, and 3 is driven in one
// direction only. Way 4 leads out of the second.
std::vector<uint8_t> TwoYards() {
  constexpr uint32_t kCount = 5;
  struct State {
    int32_t way;
    uint32_t flags;
    std::vector<uint32_t> links;
  };
  const auto to = [](int32_t way) { return kCount + static_cast<uint32_t>(way); };
  const auto toRoad = [](uint32_t element, uint32_t position) { return element | position / 2 << 25; };
  const std::vector<State> states = {
      {-4, 0, {}},
      {-3, YardState::kClosed, {to(-2)}},
      {-2, 0, {to(-1)}},
      {-1, YardState::kExit, {toRoad(77, 100)}},
      {0, 0, {}},
      {1, 0, {to(2)}},
      {2, 0, {to(3)}},
      {3, 0, {to(-1)}},  // back to the gate
      {4, YardState::kExit, {toRoad(78, 0) | YardLink::kNoEntry}},
  };
  YardHeader header;
  header.identity = kChart;
  header.elementCount = kCount;
  header.unit = 10;
  std::vector<uint32_t> words(1), links;
  for (const State& state : states) {
    words.push_back(state.flags | static_cast<uint32_t>(links.size()) << 2 |
                    static_cast<uint32_t>(state.links.size()) << 24);
    links.insert(links.end(), state.links.begin(), state.links.end());
  }
  header.linkCount = static_cast<uint32_t>(links.size());
  std::vector<uint8_t> bytes;
  const auto write = [&bytes](const void* data, size_t size) {
    bytes.insert(bytes.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
  };
  constexpr uint16_t kLengths[kCount] = {0, 9, 19, 29, 9};  // 99, 199, 299 and 99 units
  write(&header, sizeof header);
  write(kLengths, sizeof kLengths);
  write(words.data(), words.size() * 4);
  write(links.data(), links.size() * 4);
  return bytes;
}

using Ways = std::vector<int32_t>;
Ways WaysOf(const jSearchResult& result) {
  Ways ways;
  for (const jPathItem& item : result.items) ways.push_back(item.way);
  return ways;
}

}  // namespace

TEST(Yard, LeadsToItsExits) {
  jMemStream stream(TwoYards());
  jNdxYard yard;
  ASSERT_TRUE(yard.Load(stream, kChart));
  ASSERT_EQ(yard.Exits().size(), 2u);
  EXPECT_EQ(yard.Exits()[0].roadElement, 77);
  EXPECT_EQ(yard.Exits()[0].position, 100);
  EXPECT_TRUE(yard.Exits()[0].canEnter);
  EXPECT_FALSE(yard.Exits()[1].canEnter);

  RouteSearch search;
  const jRoadPoint place = {.element = 3, .position = 51};
  const auto out = search.FindExitRoutes(yard, place, RouteSearch::YardDrive::kOut);
  ASSERT_EQ(out.size(), 1u);
  EXPECT_EQ(out[0].exit.way, -1);
  EXPECT_EQ(WaysOf(out[0].route), (Ways{-1, 3}));
  EXPECT_EQ(out[0].route.items[0].coveredLength, 99u);
  EXPECT_EQ(out[0].route.items[0].timeUnits, 99u * 64 / 10);
  EXPECT_EQ(out[0].route.items[1].coveredLength, 299u * 204 / 255);
  const auto in = search.FindExitRoutes(yard, place, RouteSearch::YardDrive::kIn);
  ASSERT_EQ(in.size(), 1u);
  EXPECT_EQ(WaysOf(in[0].route), (Ways{3, 2, 1}));

  EXPECT_EQ(WaysOf(search.FindYardRoute(yard, {.element = 2}, place)), (Ways{3, 2}));
  EXPECT_TRUE(search.FindYardRoute(yard, place, {.element = 4}).items.empty());
}

TEST(Yard, APlaceOnTheExitKeepsItsHeadingAndLeavesByTheExit) {
  jMemStream stream(TwoYards());
  jNdxYard yard;
  ASSERT_TRUE(yard.Load(stream, kChart));
  RouteSearch search;
  const auto wayOut = [&](jRoadPoint place) {
    const auto routes = search.FindExitRoutes(yard, place, RouteSearch::YardDrive::kOut);
    return routes.size() == 1 ? WaysOf(routes[0].route) : Ways();
  };
  EXPECT_EQ(wayOut({.element = 1, .position = 100, .oneDirection = 1, .direction = 1}), (Ways{-1, 3, 2, 1}));
  EXPECT_EQ(wayOut({.element = 1, .position = 100}), Ways{-1});
  EXPECT_EQ(wayOut({.element = 1, .position = 0}), Ways{-1});
}

TEST(Yard, RefusesWhatIsDamagedOrForeign) {
  const std::vector<uint8_t> file = TwoYards();
  jNdxYard yard;
  for (size_t size = 0; size < file.size(); ++size) {
    jMemStream cut{std::span(file).first(size)};
    EXPECT_FALSE(yard.Load(cut, kChart)) << size;
  }
  jMemStream foreign(file);
  EXPECT_FALSE(yard.Load(foreign, {.mapId = 7, .version = 4}));
  std::vector<uint8_t> damaged = file;
  damaged[damaged.size() - 8] = 200;  // the last link but one leads past the last state
  jMemStream broken(damaged);
  EXPECT_FALSE(yard.Load(broken, kChart));
  EXPECT_TRUE(yard.Graph().IsEmpty());
}
