#include <gtest/gtest.h>

#include <random>

#include "TrUtils/text/CodePage.h"
#include "mapdata/ChartWriter.h"
#include "mapdata/chart/ChartSheet.h"

namespace {

constexpr MapRect kEverywhere = {-INT32_MAX, -INT32_MAX, INT32_MAX, INT32_MAX};

std::vector<uint32_t> Visible(ChartSheet& sheet, const MapRect& view, uint32_t level = SheetScan::kAllLevels) {
  std::vector<uint32_t> objects;
  ChartCursor object;
  EXPECT_TRUE(sheet.SetView(view, level));
  while (sheet.NextVisible(object)) objects.push_back(object->index);
  return objects;
}

}  // namespace

// Steps of every length, at both ends of each.
TEST(Sheet, EveryPointComesBack) {
  std::minstd_rand random(7);
  constexpr int32_t kSteps[] = {0, 1, -1, 63, 64, -64, -65, 255, 4096, 8191, 8192, -8192, -8193, 60000, -60000};
  for (const uint32_t shift : {0, 3}) {
    for (const bool isShort : {false, true}) {
      for (const bool rects : {false, true}) {
        SheetWriter::Options options = {.shift = shift, .shortPoints = isShort, .geometryRects = rects};
        options.shortRects = isShort;
        options.originX = options.originY = isShort ? -30000 : -(1 << 23);
        const int32_t edge = (isShort ? 30000 : 1 << 23) - 1;
        SheetWriter writer(options);
        std::vector<SheetWriter::Points> lines;
        for (const size_t count : {2, 3, 129, 130, 1000, 32769}) {
          SheetWriter::Points line;
          PlanePoint point;
          for (size_t i = 0; i < count; ++i) {
            line.push_back({point.x << shift, point.y << shift});
            point.x = std::clamp<int32_t>(point.x + kSteps[random() % std::size(kSteps)], -edge, edge);
            point.y = std::clamp<int32_t>(point.y + kSteps[random() % std::size(kSteps)], -edge, edge);
          }
          writer.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{writer.AddGeometry(line), 0}});
          lines.push_back(line);
        }
        ChartSheet sheet;
        ASSERT_TRUE(sheet.Open(DecodeSheet(writer.Build())));
        for (uint32_t i = 0; i < lines.size(); ++i) {
          SheetElement element;
          ASSERT_TRUE(sheet.ReadGeometry(i, element));
          EXPECT_TRUE(std::ranges::equal(element.points, lines[i])) << lines[i].size() << " points, shift " << shift;
          MapRect bounds = kNoBounds;
          for (const PlanePoint& point : lines[i]) bounds.Extend(point.x, point.y);
          EXPECT_EQ(element.rect, bounds);
          ChartCursor line;
          ASSERT_TRUE(sheet.CursorAt(i, line));
          EXPECT_EQ(line->part.rect, bounds);
        }
      }
    }
  }
}

TEST(Sheet, ObjectsCarryWhatWasWritten) {
  SheetWriter writer;
  writer.AddNothing();

  writer.AddAttribute(1, SheetValueType::kUint32, 4000000000u);
  writer.AddAttribute(2, SheetValueType::kFloat, 2.5f);
  writer.AddAttribute(3, SheetValueType::kDouble, -0.125);
  writer.AddText(4, u"Невский пр., Café");
  writer.AddAttribute(10, SheetValueType::kUint32Too, 5);
  writer.AddAttribute(11, SheetValueType::kUint16, uint16_t{65535});
  writer.AddAttribute(12, SheetValueType::kInt16, int16_t{-2});
  writer.AddAttribute(13, SheetValueType::kUint8, uint8_t{200});
  writer.AddAttribute(14, SheetValueType::kInt8, int8_t{-3});
  writer.AddText(15, u"");
  writer.AddText(16, std::u16string_view(u"cut\0off", 7));
  writer.AddPointObject(1654, {-7, 9});

  const SheetWriter::Points outer = {{0, 0}, {100, 0}, {100, 100}, {0, 0}};
  const SheetWriter::Points inner = {{20, 10}, {30, 20}, {30, 10}, {20, 10}};
  const uint32_t ring = writer.AddGeometry(outer, {10, 20, -30, 10});
  const uint32_t hole = writer.AddGeometry(inner);
  writer.AddLineOrArea(SheetObjectRecord::kArea | SheetObjectRecord::kHasHeights, 1653,
                       {{ring, SheetPart::kBeginsRing}, {hole, SheetPart::kBeginsRing | SheetPart::kReversed}});
  // Two triangles: corners 300, 299, 301 and 4, 3, 7.
  writer.AddTriangles({0xFF, 2, 0, 300 & 0xFF, 300 >> 8, 0xFF, 5, 8, 0, 0xFF, 9});

  ChartSheet sheet;
  ASSERT_TRUE(sheet.Open(DecodeSheet(writer.Build())));
  EXPECT_EQ(sheet.Info().objectCount, 3u);
  ChartCursor object;
  EXPECT_FALSE(sheet.CursorAt(0, object)) << "it has no kind";
  EXPECT_FALSE(sheet.CursorAt(3, object));

  ASSERT_TRUE(sheet.CursorAt(1, object));
  EXPECT_EQ(object->kind, SheetObjectKind::kPoint);
  EXPECT_EQ(object->Centre(), (PlanePoint{-7, 9}));
  ASSERT_TRUE(object.ReadAttributes());
  EXPECT_EQ(object.Class(), 1654);
  ASSERT_EQ(object.Attributes().size(), 11u);
  EXPECT_EQ(object.FindAttribute(1)->Number(), 4000000000u);
  EXPECT_EQ(object.FindAttribute(2)->Float(), 2.5f);
  EXPECT_EQ(object.FindAttribute(3)->Double(), -0.125);
  EXPECT_EQ(object.FindAttribute(4)->Text(), u"Невский пр., Café");
  const struct {
    uint16_t code;
    int32_t value;
  } numbers[] = {{10, 5}, {11, 65535}, {12, -2}, {13, 200}, {14, -3}};
  for (const auto& [code, value] : numbers) {
    EXPECT_EQ(static_cast<int32_t>(object.FindAttribute(code)->Number()), value) << code;
  }
  EXPECT_EQ(object.FindAttribute(15)->Text(), u"");
  EXPECT_EQ(object.FindAttribute(16)->Text(), u"cut");
  EXPECT_EQ(object.FindAttribute(17), nullptr);

  ASSERT_TRUE(sheet.CursorAt(2, object));
  EXPECT_EQ(object->kind, SheetObjectKind::kArea);
  EXPECT_TRUE(object->hasHeights);
  EXPECT_EQ(object->part.rect, (MapRect{0, 0, 100, 100}));
  SheetElement element;
  ASSERT_TRUE(object.NextElement(element));
  EXPECT_EQ(element.geometry, ring);
  EXPECT_EQ(element.flags, SheetPart::kBeginsRing);
  EXPECT_TRUE(std::ranges::equal(element.points, outer));
  EXPECT_TRUE(std::ranges::equal(element.heights, std::vector<int16_t>{10, 20, -30, 10}));
  ASSERT_TRUE(object.NextElementRect(element));
  EXPECT_EQ(element.geometry, hole);
  EXPECT_EQ(element.flags, SheetPart::kBeginsRing | SheetPart::kReversed);
  EXPECT_EQ(element.rect, (MapRect{20, 10, 30, 20}));
  EXPECT_FALSE(object.NextElement(element));
  EXPECT_FALSE(object.SelectPart(1));

  std::vector<uint16_t> corners;
  ASSERT_TRUE(DecodeSheet(writer.Build())->ReadTriangles(2, corners));
  EXPECT_EQ(corners, (std::vector<uint16_t>{300, 299, 301, 4, 3, 7}));
}

TEST(Sheet, ViewsHoldWhatTouchesThem) {
  struct Written {
    MapRect rect;
    uint32_t shownUpTo;
    bool isPoint;

    bool IsIn(const MapRect& view, uint32_t level) const {
      if (level != SheetScan::kAllLevels && level > shownUpTo) return false;
      if (!isPoint) {
        return rect.left <= view.right && rect.right >= view.left && rect.top <= view.bottom && rect.bottom >= view.top;
      }
      return rect.left > view.left && rect.left < view.right && rect.top > view.top && rect.top < view.bottom;
    }
  };
  std::minstd_rand random(3);
  const auto upTo = [&random](int32_t limit) { return static_cast<int32_t>(random() % limit); };
  for (const bool objectRects : {true, false}) {
    SheetWriter writer({.objectRects = objectRects});
    std::vector<Written> objects;
    for (int i = 0; i < 3000; ++i) {
      const uint32_t shownUpTo = static_cast<uint32_t>(i / 100 + upTo(10));
      writer.AddAttribute(kShownUpTo, SheetValueType::kUint32, shownUpTo);
      const PlanePoint a = {upTo(5000) + i, upTo(5000)};
      const PlanePoint b = {a.x + upTo(200), a.y + upTo(200)};
      if (i % 3 == 0) {
        writer.AddPointObject(1654, a);
        objects.push_back({{a.x, a.y, a.x, a.y}, shownUpTo, true});
      } else {
        writer.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{writer.AddGeometry({a, b}), 0}});
        objects.push_back({{a.x, a.y, b.x, b.y}, shownUpTo, false});
      }
    }
    std::vector<Uint24> order;
    for (uint32_t i = 0; i < objects.size(); ++i) order.emplace_back(static_cast<uint32_t>(objects.size()) - 1 - i);

    for (const bool ordered : {false, true}) {
      if (ordered) writer.SetOrder(order);
      ChartSheet sheet;
      ASSERT_TRUE(sheet.Open(DecodeSheet(writer.Build())));
      for (int i = 0; i < 100; ++i) {
        // Exactly along the edge of an object.
        const MapRect& at = objects[random() % objects.size()].rect;
        const MapRect view = {at.right, at.bottom, at.right + upTo(1000), at.bottom + 500};
        const uint32_t level = i % 2 ? SheetScan::kAllLevels : static_cast<uint32_t>(upTo(40));
        std::vector<uint32_t> expected;
        for (uint32_t k = 0; k < objects.size(); ++k) {
          if (objects[k].IsIn(view, level)) expected.push_back(k);
        }
        if (ordered) std::ranges::reverse(expected);
        ASSERT_EQ(Visible(sheet, view, level), expected);
      }
    }
  }
}

TEST(Sheet, LevelsHideObjects) {
  struct Limit {
    uint16_t code;
    SheetValueType type;
    uint32_t value;
  };
  using enum SheetValueType;
  const struct {
    std::vector<Limit> limits;
    uint32_t level;
    bool isShown;
  } cases[] = {
      {{}, 5, true},
      {{{kShownUpTo, kUint32, 5}}, 5, true},
      {{{kShownUpTo, kUint32, 5}}, 6, false},
      {{{kShownAbove, kUint32, 5}}, 5, false},
      {{{kShownAbove, kUint32, 5}}, 6, true},
      {{{kShownAbove, kUint32, 5}, {kShownUpTo, kUint32, 8}}, 8, true},
      {{{kShownAbove, kUint32, 5}, {kShownUpTo, kUint32, 8}}, 9, false},
      {{{kShownAbove, kUint32, 5}, {kShownUpTo, kUint32, 8}}, SheetScan::kAllLevels, true},
      {{{17508, kUint32, 1}, {kShownUpTo, kUint32, 5}}, 6, true},  // only the first ones count
      {{{kShownUpTo, kInt16, 5}}, 6, false},
      {{{kShownUpTo, kUint16, 5}}, 6, true},  // not a type for limits
  };
  for (const auto& [limits, level, isShown] : cases) {
    SheetWriter writer;
    for (const Limit& limit : limits) {
      if (limit.type == kUint32) {
        writer.AddAttribute(limit.code, limit.type, limit.value);
      } else {
        writer.AddAttribute(limit.code, limit.type, static_cast<uint16_t>(limit.value));
      }
    }
    writer.AddPointObject(1654, {0, 0});
    ChartSheet sheet;
    ASSERT_TRUE(sheet.Open(DecodeSheet(writer.Build())));
    EXPECT_EQ(Visible(sheet, kEverywhere, level).size(), isShown) << "case " << (&limits - &cases[0].limits);
  }

  SheetWriter writer;
  for (int i = 0; i < 4; ++i) writer.AddPointObject(1654, {i, i});
  writer.info.lowestLevel = 10;
  writer.info.highestLevel = 50;
  writer.SetCoarse(20, {Uint24(3), Uint24(1), Uint24(77)});
  ChartSheet sheet;
  ASSERT_TRUE(sheet.Open(DecodeSheet(writer.Build())));
  EXPECT_EQ(Visible(sheet, kEverywhere, 9), std::vector<uint32_t>());
  EXPECT_EQ(Visible(sheet, kEverywhere, 20), (std::vector<uint32_t>{0, 1, 2, 3}));
  EXPECT_EQ(Visible(sheet, kEverywhere, 21), (std::vector<uint32_t>{3, 1}));
  EXPECT_EQ(Visible(sheet, kEverywhere, 51), std::vector<uint32_t>());
  EXPECT_EQ(Visible(sheet, kEverywhere), (std::vector<uint32_t>{0, 1, 2, 3}));
}

TEST(Sheet, KeepsPlacesThroughItsCamera) {
  SheetWriter writer;
  writer.info.lon = 179.99;
  writer.info.lat = -62;
  writer.info.refLat = -60;
  writer.AddPointObject(1654, {0, 0});
  ChartSheet sheet;
  ASSERT_TRUE(sheet.Open(DecodeSheet(writer.Build())));
  const GeoPoint place = {-62.01, -179.98};
  const PlanePoint point = sheet.Camera().GeoToPlane(place);
  const GeoPoint back = sheet.Camera().ScreenToGeo(point);
  EXPECT_NEAR(back.lat, place.lat, 2e-6);
  EXPECT_NEAR(back.lon, place.lon, 4e-6);

  TrCamera view;
  view.SetState({.scale = 5000, .centre = place});
  sheet.FollowView(view);
  EXPECT_EQ(sheet.Camera().GetState().scale, 5000u);
  EXPECT_EQ(sheet.Camera().GeoToPlane(place), point);
}

// One object each with a part, a geometry, a point or attributes that don't exist, among good ones.
TEST(Sheet, DamageLosesOnlyItsObject) {
  SheetWriter writer;
  const uint32_t good = writer.AddGeometry({{0, 0}, {5, 5}, {10, 10}});
  writer.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{good, 0}});
  writer.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{good, 0}});
  writer.AddPointObject(1654, {3, 3});
  const Bytes block = writer.Build();
  SheetTables tables;
  std::memcpy(&tables, block.data() + sizeof(SheetBlockHeader), sizeof tables);

  const struct {
    const char* what;
    size_t place;
    std::vector<uint32_t> left;
  } cases[] = {
      {"part of the first line", tables.parts.offset + 4 * 3, {0, 1, 2}},
      {"place in the parts table", tables.objects.offset + 3, {1, 2}},
      {"point", tables.objects.offset + 2 * sizeof(SheetObjectRecord) + 3, {0, 1}},
      {"attributes", tables.objects.offset + 6, {0, 1, 2}},
  };
  for (const auto& [what, place, left] : cases) {
    Bytes damaged = block;
    std::fill_n(damaged.begin() + place, 3, 0xFF);
    ChartSheet sheet;
    ASSERT_TRUE(sheet.Open(DecodeSheet(damaged)));
    EXPECT_EQ(Visible(sheet, kEverywhere), left) << what;
    int whole = 0;
    for (uint32_t i = 0; i < 3; ++i) {
      ChartCursor object;
      SheetElement element;
      whole += sheet.CursorAt(i, object) && object.ReadAttributes() &&
               (object->kind == SheetObjectKind::kPoint || object.NextElement(element));
    }
    EXPECT_EQ(whole, 2) << what;
  }

  for (size_t size = 0; size < block.size(); size += 7) {
    EXPECT_FALSE(DecodeSheet(Bytes(block.begin(), block.begin() + size))) << "cut to " << size;
  }
}

TEST(Sheet, ObjectsShareSomePartsButNotEachAllParts) {
  EXPECT_TRUE(DecodeSheet(SheetOfSharedParts(10)));
  EXPECT_FALSE(DecodeSheet(SheetOfSharedParts(2000)));
}
