#include <gtest/gtest.h>

#include <cmath>

#include "mapdata/CoverageTrace.h"
#include "mapdata/MapFolder.h"
#include "mapdata/chart/ChartDescriptor.h"

namespace {

using Charts = std::vector<int>;

Charts Select(MapsDocument& maps, const Box& view, uint32_t scale) {
  const auto selected = maps.SelectChartsForView(ViewOf(view), scale);
  return {selected.begin(), selected.end()};
}

// The names of the sheets, in the order in which they are drawn.
std::vector<std::string> SheetsOf(MapsDocument& maps, const Box& view, uint32_t scale) {
  maps.SelectChartsForView(ViewOf(view), scale);
  std::vector<VisibleSheet> sheets;
  maps.CollectVisibleSheets(ViewOf(view), scale, sheets);
  std::vector<std::string> names;
  for (const VisibleSheet& sheet : sheets) {
    const ChartHeader& header = maps.GetDescriptor(sheet.chart)->Header();
    names.emplace_back(header.NameOf(header.Sheets()[sheet.sheet]));
    EXPECT_NE(maps.AcquireSheetDecoder(sheet), nullptr);
  }
  return names;
}

}  // namespace

TEST(ViewCharts, AreThoseThatCoverTheView) {
  MapFolder folder;
  folder.Write("west.trmap", {.box = {30, 59, 31, 60}, .mapId = 1});
  folder.Write("east.trmap", {.box = {31, 59, 32, 60}, .mapId = 2});
  folder.Write("land.trmap", {.box = {29, 58, 33, 61},
                              .mapId = 3,
                              .maxScale = 1'000'000,
                              .regionMap = 1,
                              .subMaps = {"west.trmap", "east.trmap"}});
  folder.Write("world.trmap", {.box = {-170, -80, 170, 80}, .mapId = 4, .maxScale = 50'000'000, .generalMap = true});
  Start start;
  const struct {
    Box view;
    uint32_t scale;
    Charts charts;
  } cases[] = {
      {{30.4, 59.4, 30.6, 59.6}, 10'000, {0}},        // inside one
      {{30.9, 59.4, 31.1, 59.6}, 10'000, {0, 1, 2}},  // over the border: what lies around fills the gaps
      {{30.9, 59.4, 31.1, 59.6}, 200'000, {2}},       // too small for the details
      {{32.5, 60.5, 34, 62}, 10'000, {2, 3}},         // over the country's border
      {{50, 10, 51, 11}, 10'000, {3}},                // far away
      {{50, 10, 51, 11}, 60'000'000, {}},             // too far out
      {{171, 10, 172, 11}, 10'000, {}},               // nowhere
  };
  for (const auto& test : cases) {
    EXPECT_EQ(Select(start.maps, test.view, test.scale), test.charts) << test.view.west << " " << test.scale;
  }
}

TEST(ViewCharts, MeetAtTheDateLine) {
  MapFolder folder;
  folder.Write("west.trmap", {.box = {178, 50, 179.9999, 52}, .mapId = 1});
  folder.Write("east.trmap", {.box = {-179.9999, 50, -178, 52}, .mapId = 2});
  Start start;
  EXPECT_EQ(Select(start.maps, {179.5, 51, 180.5, 51.2}, 10'000), (Charts{0, 1}));
  EXPECT_EQ(SheetsOf(start.maps, {179.5, 51, 180.5, 51.2}, 10'000).size(), 2u);
  EXPECT_EQ(Select(start.maps, {179.2, 51, 179.4, 51.2}, 10'000), (Charts{0}));
}

TEST(ViewCharts, KeepTheLastPlacesForCountriesAndTheWorld) {
  MapFolder folder;
  std::vector<std::string> districts;
  for (uint32_t i = 0; i < 9; ++i) {
    districts.push_back("d" + std::to_string(i) + ".trmap");
    folder.Write(districts.back(), {.box = {30, 59, 31, 60}, .mapId = i + 1});
  }
  folder.Write("land.trmap",
               {.box = {29, 58, 32, 59.5}, .mapId = 20, .maxScale = 1'000'000, .regionMap = 1, .subMaps = districts});
  folder.Write("world.trmap", {.box = {0, 0, 90, 80}, .mapId = 21, .maxScale = 50'000'000, .generalMap = true});
  Start start;
  EXPECT_EQ(Select(start.maps, {29.5, 59.4, 30.5, 59.6}, 10'000), (Charts{0, 1, 2, 3, 4, 5, 9, 10}));
}

TEST(ViewCharts, CloseWhenNoViewNeedsThem) {
  MapFolder folder;
  folder.Write("west.trmap", {.box = {30, 59, 31, 60}, .mapId = 1});
  folder.Write("east.trmap", {.box = {41, 59, 42, 60}, .mapId = 2});
  Start start;
  struct Listener final : MapsDocumentListener {
    void OnChartOpened(int chart) override { events += "+" + std::to_string(chart); }
    void OnChartClosed(int chart) override { events += "-" + std::to_string(chart); }
    std::string events;
  } listener;
  start.maps.AddListener(&listener);
  const Box west = {30.4, 59.4, 30.6, 59.6}, east = {41.4, 59.4, 41.6, 59.6};
  Select(start.maps, west, 10'000);
  for (int i = 0; i < 99; ++i) Select(start.maps, east, 10'000);
  EXPECT_EQ(listener.events, "+0+1");
  Select(start.maps, west, 10'000);
  for (int i = 0; i < 99; ++i) Select(start.maps, east, 10'000);
  EXPECT_EQ(listener.events, "+0+1");
  const std::shared_ptr<ChartDescriptor> held = start.maps.GetDescriptor(0);
  Select(start.maps, east, 10'000);
  EXPECT_EQ(listener.events, "+0+1-0");
  EXPECT_EQ(start.maps.GetDescriptor(0), nullptr);
  EXPECT_EQ(held->Header().GetValue(ChartNumber::kMapId), 1u);
  start.maps.RemoveListener(&listener);
}

TEST(ViewCharts, WaitForTheEndOfTheFrameToBeRescanned) {
  MapFolder folder;
  ChartSketch town = {.box = {30, 59, 31, 60}, .mapId = 5, .title = "Town"};
  folder.Write("town.trmap", town);
  folder.Write("around.trmap", {.box = {29, 58, 33, 61}, .mapId = 9, .maxScale = 60000, .title = "Around"});
  Start start;
  town.version = 2;
  town.maxScale = 70000;  // takes another place
  folder.Write("town.trmap", town);
  // The frame goes on without the chart, and the places stay.
  EXPECT_EQ(Select(start.maps, {30.4, 59.4, 30.6, 59.6}, 10'000), (Charts{1}));
  EXPECT_EQ(TitlesOf(start.maps), (std::vector<std::u16string>{u"Town", u"Around"}));
  start.maps.RescanIfAsked();
  EXPECT_EQ(TitlesOf(start.maps), (std::vector<std::u16string>{u"Around", u"Town"}));
  EXPECT_TRUE(start.maps.EnsureChartOpen(1));
  start.maps.RescanIfAsked();  // nobody asked
  EXPECT_NE(start.maps.GetDescriptor(1), nullptr);
}

TEST(VisibleSheets, ComeFromTheLargestScaleDownInDrawingOrder) {
  MapFolder folder;
  folder.Write("town.trmap", {.box = {30, 59, 31, 60},
                              .mapId = 1,
                              .sheets = {{.name = "roads", .drawOrder = 30},
                                         {.name = "houses", .drawOrder = 20, .scaleUpTo = 10'000},
                                         {.name = "parks", .drawOrder = 10},
                                         {.name = "overview", .scaleAbove = 10'000},
                                         {.name = "@graph"},
                                         {.name = "north", .box = Box{30, 59.8, 31, 60}}},
                              .roadSheet = 0});
  folder.Write("land.trmap", {.box = {29, 58, 33, 61},
                              .mapId = 2,
                              .maxScale = 1'000'000,
                              .sheets = {{.name = "motorways"}, {.name = "seas"}},
                              .roadSheet = 0});
  Start start;
  const Box border = {30.9, 59.4, 31.1, 59.6};
  using Names = std::vector<std::string>;
  EXPECT_EQ(SheetsOf(start.maps, border, 10'000), (Names{"motorways", "seas", "parks", "houses", "roads"}));
  EXPECT_EQ(SheetsOf(start.maps, border, 10'001), (Names{"motorways", "seas", "overview", "parks", "roads"}));
  EXPECT_EQ(SheetsOf(start.maps, border, 100'000), (Names{"motorways", "seas"}));
}

TEST(ChartTable, FindsTheChartOfAPlace) {
  MapFolder folder;
  folder.Write("west.trmap", {.box = {30, 59, 31, 60}, .mapId = 1});
  folder.Write("east.trmap", {.box = {31, 59, 32, 60}, .mapId = 2});
  folder.Write("both.trmap", {.box = {30, 59, 32, 60}, .mapId = 3, .maxScale = 60000});
  Start start;
  MapsDocument& maps = start.maps;
  const GeoPoint west = {59.5, 30.5}, east = {59.5, 31.5}, east2 = {59.6, 31.6}, none = {50, 10};
  EXPECT_EQ(maps.FindChartAt(east), 1);
  EXPECT_EQ(maps.FindChartAt({59.5, 31}), 2);  // on an edge
  EXPECT_EQ(maps.FindChartAt(none), -1);
  EXPECT_EQ(maps.FindChartContainingAll(std::array{west, east}), 2);
  EXPECT_EQ(maps.FindChartContainingAll(std::array{west, none}), -1);
  EXPECT_EQ(maps.FindChartContainingAll({}), -1);
  EXPECT_EQ(maps.FindChartForPoints(std::array{east, east2}), 1);
  EXPECT_EQ(maps.FindChartForPoints(std::array{west, none}), 0);
  EXPECT_EQ(maps.FindChartForPoints(std::array{west, east, east2}), 2);
  EXPECT_EQ(maps.FindChartForPoints(std::array{east, east2}, west), 2);
  EXPECT_EQ(maps.FindChartForPoints(std::array{none}), -1);
  maps.SetChartEnabled(1, false);
  EXPECT_EQ(maps.FindChartAt(east), 2);
  EXPECT_TRUE(maps.IsPointInChart(1, east));
}

TEST(CoverageTrace, TellsWhereAPathEntersAndLeaves) {
  MapFolder folder;
  folder.Write("town.trmap", {.box = {30, 59, 31, 60}, .mapId = 1});
  Start start;
  CoverageTrace trace;
  EXPECT_FALSE(trace.Begin(start.maps, 1, {59.5, 29}));
  ASSERT_TRUE(trace.Begin(start.maps, 0, {59.5, 32}));
  const auto longitudes = [&trace](GeoPoint to) {
    std::vector<int> millis;
    for (const GeoPoint at : trace.GoTo(to)) millis.push_back(static_cast<int>(std::lround(at.lon * 1000)));
    return millis;
  };
  EXPECT_EQ(longitudes({59.5, 29}), (std::vector{31000, 30000}));
  EXPECT_EQ(longitudes({59.4, 30.5}), (std::vector{30000}));
  EXPECT_EQ(longitudes({59.6, 30.6}), std::vector<int>());
}
