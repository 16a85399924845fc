#include <gtest/gtest.h>

#include "mapdata/MapFolder.h"
#include "mapdata/SheetCache.h"
#include "mapdata/SizeBoundedCache.h"
#include "mapdata/chart/ChartDescriptor.h"

namespace {

constexpr size_t kSheetSize = 100'000;

// Ten sheets side by side.
class TestSheets {
public:
  TestSheets() {
    ChartSketch sketch = {.box = {30, 59, 40, 60}, .sheets = {}};
    for (int i = 0; i < 10; ++i) {
      sketch.sheets.push_back(
          {.name = "s" + std::to_string(i), .box = Box{30.0 + i, 59, 31.0 + i, 60}, .size = kSheetSize});
    }
    folder_.Write("chart.trmap", sketch);
    EXPECT_TRUE(chart.Open(u"\\Maps\\chart.trmap"));
  }
  MapPoint CentreOf(uint32_t sheet) const { return GeoToMap({59.5, 30.5 + sheet}); }

  ChartDescriptor chart;

private:
  MapFolder folder_;
};

struct TestRouter final : MapRouterBase {
  TestRouter(SizeBudget& budget, int chart, size_t size) : budget(budget), size(size) { budget.Add(chart, size); }
  ~TestRouter() { budget.Release(size); }
  SizeBudget& budget;
  size_t size;
};

struct TestFactory final : MapRouterFactory {
  std::shared_ptr<MapRouterBase> CreateMapRouter(SizeBudget& budget, int chart, RouterKind kind) override {
    if (kind == RouterKind::kYards) return nullptr;
    return std::make_shared<TestRouter>(budget, chart, 4'000'000);
  }
  void OnRouterMade(int chart) override { made.push_back(chart); }
  std::vector<int> made;
};

}  // namespace

TEST(SheetCache, DropsFarSheetsFirstAndNoneThatIsHeld) {
  TestSheets sheets;
  SheetCache cache(5 * kSheetSize, [] { ADD_FAILURE(); });
  cache.BeginView(sheets.CentreOf(4));
  std::vector<std::weak_ptr<const SheetDecoder>> seen;
  const auto held = cache.Get(sheets.chart, 0, 0);
  ASSERT_NE(held, nullptr);
  for (uint32_t i = 0; i < 5; ++i) seen.push_back(cache.Get(sheets.chart, 0, i));
  EXPECT_EQ(cache.Get(sheets.chart, 0, 0), held);
  EXPECT_GE(cache.GetTotalSize(), 5 * kSheetSize);

  // The next view needs only sheets 1 and 5.
  cache.BeginView(sheets.CentreOf(4));
  cache.Get(sheets.chart, 0, 1);
  cache.Get(sheets.chart, 0, 5);
  EXPECT_LE(cache.GetTotalSize(), 3 * kSheetSize + 1000);
  std::string left;
  for (const auto& sheet : seen) left += sheet.expired() ? '-' : '+';
  EXPECT_EQ(left, "++---");

  cache.Flush(0);
  EXPECT_EQ(cache.GetTotalSize(), 0u);
  EXPECT_EQ(held->Info().objectCount, 1u);
  EXPECT_EQ(cache.Get(sheets.chart, 0, 1000), nullptr);
}

TEST(SheetCache, DropsEverythingOnceInAWhile) {
  TestSheets sheets;
  int dropped = 0;
  SheetCache cache(3 * kSheetSize, [&dropped] { ++dropped; });
  const auto held = cache.Get(sheets.chart, 0, 9);
  for (int round = 0; round < 5; ++round) {
    cache.BeginView(sheets.CentreOf(0));
    for (uint32_t i = 0; i < 9; ++i) {
      ASSERT_NE(cache.Get(sheets.chart, 0, i), nullptr);
      EXPECT_LE(cache.GetTotalSize(), 4 * kSheetSize);
    }
  }
  EXPECT_GT(dropped, 2);
  EXPECT_EQ(held->Info().objectCount, 1u);
}

TEST(MapsDocument, LeavesSheetsWholeForWhoeverHoldsThem) {
  MapFolder folder;
  folder.Write("town.trmap", ChartSketch{.box = {30, 59, 31, 60}});
  std::shared_ptr<const SheetDecoder> held;
  {
    Start start;
    ASSERT_EQ(start.maps.SelectChartsForView(ViewOf({30.4, 59.4, 30.6, 59.6}), 10'000).size(), 1u);
    std::vector<VisibleSheet> sheets;
    start.maps.CollectVisibleSheets(ViewOf({30.4, 59.4, 30.6, 59.6}), 10'000, sheets);
    ASSERT_EQ(sheets.size(), 1u);
    held = start.maps.AcquireSheetDecoder(sheets[0]);
    start.maps.CloseAllCharts();
    EXPECT_EQ(start.maps.AcquireSheetDecoder(sheets[0]), nullptr);
    ASSERT_TRUE(start.maps.EnsureChartOpen(0));
    EXPECT_NE(start.maps.AcquireSheetDecoder(sheets[0]), held);
    start.maps.Rescan();
  }
  SheetObject object;
  EXPECT_TRUE(held->GetObject(0, object));
}

TEST(SizeBoundedCache, DropsTheRoutersNotUsedForLongest) {
  TestFactory factory;
  SizeBoundedCache cache(80'000'000);
  EXPECT_EQ(cache.GetRouter(1, RouterKind::kRoads, true), nullptr);
  cache.SetFactory(&factory);
  EXPECT_EQ(cache.GetRouter(1, RouterKind::kRoads, false), nullptr);
  EXPECT_EQ(cache.GetRouter(1, RouterKind::kYards, true), nullptr);
  cache.GetRouter(1, RouterKind::kRoads, true);
  cache.GetRouter(2, RouterKind::kRoads, true);
  EXPECT_EQ(factory.made, (std::vector{1, 2}));
  EXPECT_EQ(cache.GetTotalSize(), 8'000'000u);

  const auto held = cache.GetRouter(1, RouterKind::kRoads, true);
  cache.GetRouter(2, RouterKind::kRoads, true);
  cache.GetRouter(3, RouterKind::kRoads, true);  // 2 has to go: 1 is older, but in use
  EXPECT_EQ(cache.GetRouter(2, RouterKind::kRoads, false), nullptr);
  EXPECT_EQ(cache.GetRouter(1, RouterKind::kRoads, false), held);
  EXPECT_EQ(cache.GetTotalSize(), 8'000'000u);
  cache.Add(1, 50'000'000);  // more than there is: only the chart that needs it stays
  EXPECT_EQ(cache.GetRouter(3, RouterKind::kRoads, false), nullptr);
  EXPECT_NE(cache.GetRouter(1, RouterKind::kRoads, false), nullptr);
  cache.Release(50'000'000);

  cache.SetFactory(nullptr);
  EXPECT_EQ(cache.GetRouter(1, RouterKind::kRoads, false), nullptr);
  EXPECT_EQ(cache.GetTotalSize(), 4'000'000u);
}

TEST(SizeBoundedCache, IsAsLargeAsTheDeviceAllows) {
  EXPECT_EQ(SizeBoundedCache(0).GetLimit(), 100'000'000u);
  EXPECT_EQ(SizeBoundedCache(89'999'999).GetLimit(), 10'000'000u);
  EXPECT_EQ(SizeBoundedCache(90'000'000).GetLimit(), 40'000'000u);
  EXPECT_EQ(SizeBoundedCache(150'000'000).GetLimit(), 100'000'000u);
}
