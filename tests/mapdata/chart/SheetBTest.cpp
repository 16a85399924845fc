#include <gtest/gtest.h>

#include <random>

#include "mapdata/SheetSketchB.h"
#include "mapdata/chart/ChartSheet.h"

namespace {

using Numbers = std::vector<uint32_t>;

// The geometry and the flags of each element, of all parts.
Numbers ElementsOf(ChartSheet& sheet, uint32_t index) {
  Numbers all;
  ChartCursor object;
  for (uint32_t part = 0; sheet.CursorAt(index, object) && object.SelectPart(part); ++part) {
    for (SheetElement element; object.NextElement(element);) all.insert(all.end(), {element.geometry, element.flags});
  }
  return all;
}

}  // namespace

TEST(SheetB, PointsComeBackFromEveryStore) {
  const struct {
    int32_t side;
    std::vector<size_t> counts;
    int shift;
    bool isShort;
  } cases[] = {
      {40000, {1, 2, 3, 15, 16, 255, 256}, 1, true},
      {131066, {300}, 1, true},
      {131068, {300}, 1, false},
      {100'000'000, {2, 1000}, 3, false},
      {3'000'000, {2, 65534, 3}, 1, false},  // so many are held as steps
      {100'000'000, {30000, 30000}, 3, false},
  };
  constexpr int32_t kSteps[] = {0, 1, -1, 62, 63, -62, -63, 8190, 8191, -8190, -8191, 60000, -60000};
  std::minstd_rand random(7);
  for (const auto& [side, counts, shift, isShort] : cases) {
    SCOPED_TRACE(side);
    SheetSketchB sketch = {.extent = {-side / 2, -side / 2, side / 2, side / 2}, .longPoints = shift == 3};
    PlanePoint point;
    for (const size_t count : counts) {
      for (auto& line = sketch.geometries.emplace_back(); line.size() < count; line.push_back(point)) {
        for (int32_t* v : {&point.x, &point.y}) {
          *v = std::clamp(*v + (kSteps[random() % std::size(kSteps)] << shift), -side / 2, side / 2);
        }
      }
    }
    ChartSheet sheet;
    ASSERT_TRUE(sheet.Open(DecodeSheetB(sketch.Build())));
    EXPECT_EQ(sheet.Info().unitsPerMetre, isShort ? 50000u : 100000u);
    for (uint32_t i = 0; i < counts.size(); ++i) {
      SheetSketchB::Points expected = sketch.geometries[i];
      MapRect bounds = kNoBounds;
      for (PlanePoint& p : expected) {
        p = {p.x >> shift << (isShort ? 0 : shift), p.y >> shift << (isShort ? 0 : shift)};
        bounds.Extend(p.x, p.y);
      }
      SheetElement element;
      ASSERT_TRUE(sheet.ReadGeometry(i + 1, element));
      EXPECT_TRUE(std::ranges::equal(element.points, expected)) << i;
      EXPECT_EQ(element.rect, bounds);
    }
  }
}

TEST(SheetB, ObjectsCarryWhatWasWritten) {
  ChartSheet sheet;
  ASSERT_TRUE(sheet.Open(DecodeSheetB(SheetSketchB::OfEverything().Build())));
  EXPECT_NEAR(sheet.Info().lat, 57.29578, 1e-5);
  EXPECT_NEAR(sheet.Info().lon, 28.64789, 1e-5);
  EXPECT_EQ(sheet.Info().highest, 40);

  ChartCursor object;
  ASSERT_TRUE(sheet.CursorAt(1, object) && object.ReadAttributes());
  EXPECT_EQ(object->Centre(), (PlanePoint{-8, 8}));
  Numbers numbers;
  for (const SheetAttribute& attribute : object.Attributes().first(5)) numbers.push_back(attribute.Number());
  EXPECT_EQ(numbers, (Numbers{200, -3u, 65535, -2u, 4000000000}));
  EXPECT_EQ(object.FindAttribute(6)->Float(), 2.5f);
  EXPECT_EQ(object.FindAttribute(7)->Double(), -0.125);
  EXPECT_EQ(object.FindAttribute(8)->Double(), 0);
  EXPECT_EQ(object.FindAttribute(9)->Text(), u"Мост");
  EXPECT_EQ(object.FindAttribute(10)->Text(), u"Abé");
  EXPECT_EQ(object.FindAttribute(11)->Text(), u"Abé");

  const struct {
    SheetObjectKind kind;
    bool hasHeights;
    Numbers elements;
  } shapes[] = {{SheetObjectKind::kLine, true, {2, 9}},
                {SheetObjectKind::kLine, false, {1, 1, 2, 8}},
                {SheetObjectKind::kArea, true, {1, 1, 2, 8, 3, 11}},
                {SheetObjectKind::kArea, false, {3, 1}},
                {SheetObjectKind::kArea, true, {1, 1, 2, 8}}};
  for (uint32_t i = 0; i < std::size(shapes); ++i) {
    ASSERT_TRUE(sheet.CursorAt(i + 2, object));
    EXPECT_EQ(object->kind, shapes[i].kind) << i;
    EXPECT_EQ(object->hasHeights, shapes[i].hasHeights) << i;
    EXPECT_EQ(ElementsOf(sheet, i + 2), shapes[i].elements) << i;
  }
  for (const uint32_t none : {0, 7, 8, 9, 10, 11}) EXPECT_FALSE(sheet.CursorAt(none, object)) << none;
  SheetElement element;
  ASSERT_TRUE(sheet.ReadGeometry(2, element));
  EXPECT_TRUE(std::ranges::equal(element.heights, std::vector<int16_t>{0, 37}));
}

TEST(SheetB, ViewsAndLevelsHideObjects) {
  const struct {
    MapRect view;
    uint32_t level;
    Numbers shown;
  } cases[] = {{{-50, -50, 200, 200}, 6, {1, 2, 3, 4, 5, 6}},
               {{0, 0, 10, 10}, 10, {2, 3, 4, 6}},
               {{0, 0, 10, 10}, 5, {2, 3, 6}},
               {{0, 0, 10, 10}, SheetScan::kAllLevels, {2, 3, 6}}};
  ChartSheet sheet;
  ASSERT_TRUE(sheet.Open(DecodeSheetB(SheetSketchB::OfEverything().Build())));
  for (const auto& [view, level, shown] : cases) {
    Numbers found;
    sheet.SetView(view, level);
    for (ChartCursor object; sheet.NextVisible(object);) found.push_back(object->index);
    EXPECT_EQ(found, shown) << level;
  }
}

TEST(SheetB, RefusesWhatIsDamagedOrLocked) {
  const SheetSketchB good = SheetSketchB::OfEverything();
  const Bytes block = good.Build();
  for (size_t size = 0; size < block.size(); ++size) {
    EXPECT_FALSE(DecodeSheetB(Bytes(block.begin(), block.begin() + size))) << "cut to " << size;
  }
  const auto changed = [&good](auto change) {
    SheetSketchB sketch = good;
    change(sketch);
    return sketch.Build();
  };
  EXPECT_FALSE(DecodeSheetB(changed([](auto& s) { s.version = 0x152; })));
  EXPECT_FALSE(DecodeSheetB(changed([](auto& s) { s.extent.right = s.extent.left - 1; })));
  EXPECT_FALSE(DecodeSheetB(changed([](auto& s) { s.heights[0].second.push_back(1); })));
  EXPECT_FALSE(DecodeSheetB(changed([](auto& s) { s.geometries[0].resize(65535); })));
  EXPECT_FALSE(DecodeSheetB(changed([](auto& s) { s.records[0].attributes.resize(256); })));
  const Bytes locked = changed([](auto& s) { s.version = 0x153, s.versionMask = 0x345678; });
  EXPECT_FALSE(DecodeSheetB(locked));
  EXPECT_TRUE(DecodeSheetB(locked, 0x12345678));
}

TEST(SheetB, ObjectsShareSomePartsButNotEachAllParts) {
  using enum sheetb::Object::Code;
  for (const auto code : {kLineCollection, kAreaCollection, kMultipartArea}) {
    EXPECT_TRUE(DecodeSheetB(SheetSketchB::OfSharedParts(10, code).Build()));
    EXPECT_FALSE(DecodeSheetB(SheetSketchB::OfSharedParts(2000, code).Build()));
  }
}
