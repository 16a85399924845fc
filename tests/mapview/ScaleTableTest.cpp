#include <gtest/gtest.h>

#include "mapview/TrScaleTable.h"
#include "style/ParamXml.h"

namespace {

constexpr uint32_t kNone = 0;

struct ScaleCase {
  uint32_t scale, smaller, larger;
};

void ExpectSteps(const TrScaleTable& table, uint32_t largestChart, std::initializer_list<ScaleCase> cases) {
  for (const auto& [scale, smaller, larger] : cases) {
    EXPECT_EQ(table.NextSmaller(scale).value_or(kNone), smaller) << scale;
    EXPECT_EQ(table.NextLarger(scale, largestChart).value_or(kNone), larger) << scale;
  }
}

}  // namespace

TEST(ScaleTable, HasScalesWithoutACatalogue) {
  const TrScaleTable table{ParamXml()};
  ExpectSteps(table, 5'000'000,
              {{500, 800, 800},
               {800, kNone, 1500},
               {900, 800, 1500},
               {1500, 800, 3000},
               {9'999'999, 5'000'000, 10'000'000},
               {10'000'000, 5'000'000, kNone},  // nothing further out has a map
               {40'000'000, 30'000'000, kNone}});
  EXPECT_EQ(table.NextLarger(10'000'000, 25'000'000), 20'000'000u);
  EXPECT_EQ(table.MaxZoomOut(5'000'000), 10'000'000u);
  EXPECT_EQ(table.MaxZoomOut(25'000'000), 25'000'000u);
  EXPECT_EQ(table.MaxZoomOut(UINT32_MAX), 30'000'000u);
  EXPECT_EQ(table.NextPitchUp(0), std::nullopt);
}

TEST(ScaleTable, TakesRowsFromTheCatalogueUpToTheFirstGap) {
  ParamXml catalog;
  ASSERT_TRUE(
      catalog.Parse(u"<c><view_scales Scale1=\"1000\" Scale2=\"5000\" Scale4=\"9000\" ScaleZeroPitch=\"90000\"/>"
                    u"<view_pitches Pitch1=\"20\" Pitch2=\"45\"/><view_named_scales Build=\"5\"/></c>",
                    u"catalogue"));
  const TrScaleTable table(catalog);
  ExpectSteps(table, 0, {{1000, kNone, 5000}, {5000, 1000, kNone}, {7000, 5000, kNone}});
  EXPECT_EQ(table.zeroPitch, 90'000u);
  EXPECT_EQ(table.build, 10'000u);  // the smallest that it may be

  const struct {
    double pitch;
    uint32_t down, up;
  } cases[] = {{0, 99, 20}, {10, 0, 20}, {20.9, 0, 45}, {21, 20, 45}, {45, 20, 99}, {46, 99, 99}};
  for (const auto& test : cases) {
    EXPECT_EQ(table.NextPitchDown(test.pitch).value_or(99), test.down) << test.pitch;
    EXPECT_EQ(table.NextPitchUp(test.pitch).value_or(99), test.up) << test.pitch;
  }
}
