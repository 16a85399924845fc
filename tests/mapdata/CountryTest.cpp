// The demo country and its charts: what was put into them comes out of them, wherever on earth the country lies.
#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "charts/Charts.h"
#include "charts/MapObjects.h"
#include "charts/writers/SheetWriterA.h"
#include "charts/writers/SheetWriterB.h"
#include "country/Random.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "mapdata/chart/ChartSheet.h"
#include "support/TempDevice.h"

namespace {

using namespace demo;

constexpr GeoPoint kHome = {46.5, -14};
// Cutting off what lies behind a unit of the sheet, and twice what lies behind a map unit, which is a tenth of it.
constexpr double kOneUnit = 1.25;

struct PlacedCountry : testing::TestWithParam<GeoPoint> {};

// In units of the sheet, a tenth of a metre, across and up.
double Apart(GeoPoint a, GeoPoint b) {
  constexpr double kUnitsPerDegree = 1113195;
  const double lon = std::remainder(a.lon - b.lon, 360) * std::cos(a.lat * 3.14159265 / 180);
  return std::max(std::fabs(lon), std::fabs(a.lat - b.lat)) * kUnitsPerDegree;
}

std::vector<uint8_t> ChartBytes(uint32_t roads) {
  const Country country = MakeCountry({.roads = roads});
  std::vector<uint8_t> bytes;
  EXPECT_TRUE(WriteRegionChart(country, country.regions[0], 1, MapsPath(u"a.trmap")));
  EXPECT_TRUE(ReadWholeFile(MapsPath(u"a.trmap"), bytes));
  return bytes;
}

// How many junctions one can drive to from the first one, or come from.
size_t Reached(const Region& region, bool isBackwards) {
  std::vector<std::vector<uint32_t>> ways(region.junctions.size());
  for (const Road& road : region.roads) {
    if (!road.isOneWay || !isBackwards) ways[road.from].push_back(road.to);
    if (!road.isOneWay || isBackwards) ways[road.to].push_back(road.from);
  }
  std::set<uint32_t> reached = {region.roads.back().from};
  std::vector<uint32_t> open(reached.begin(), reached.end());
  while (!open.empty()) {
    const uint32_t at = open.back();
    open.pop_back();
    for (const uint32_t to : ways[at]) {
      if (reached.insert(to).second) open.push_back(to);
    }
  }
  return reached.size();
}

}  // namespace

TEST_P(PlacedCountry, RoadsComeBack) {
  const TempDevice device;
  const Country country = MakeCountry({.capital = GetParam(), .roads = 400});
  const Region& region = country.regions[0];
  ASSERT_GT(region.roads.size(), 200u);
  ASSERT_TRUE(WriteRegionChart(country, region, 1, MapsPath(u"a.trmap")));

  ChartDescriptor chart;
  ChartSheet sheet;
  ASSERT_TRUE(chart.Open(MapsPath(u"a.trmap")));
  ASSERT_TRUE(sheet.Open(chart, ChartText::kRoads));
  ASSERT_EQ(sheet.Info().objectCount, region.roads.size() + 1);
  EXPECT_EQ(sheet.Info().geometryCount, sheet.Info().objectCount);
  EXPECT_EQ(chart.Header().GetValue(ChartNumber::kRoadElements), sheet.Info().objectCount);
  ChartCursor object;
  EXPECT_FALSE(sheet.CursorAt(0, object));
  double worst = 0;
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const Road& road = region.roads[i];
    ASSERT_TRUE(sheet.CursorAt(i + 1, object) && object.ReadAttributes());
    const SheetAttribute* grade = object.FindAttribute(kRoadClass);
    const bool hasClass = road.kind != Road::kFerry && road.kind != Road::kTunnel;
    EXPECT_EQ(grade ? grade->Number() : 99, hasClass ? static_cast<uint32_t>(road.drawnAs.value_or(road.grade)) : 99);
    SheetElement element;
    ASSERT_TRUE(sheet.ReadGeometry(i + 1, element));
    ASSERT_EQ(element.points.size(), road.points.size());
    for (size_t k = 0; k < road.points.size(); ++k) {
      worst = std::max(worst, Apart(country.ToGeo(road.points[k]), sheet.Camera().ScreenToGeo(element.points[k])));
    }
  }
  EXPECT_LT(worst, kOneUnit);
}

INSTANTIATE_TEST_SUITE_P(Everywhere, PlacedCountry,
                         testing::Values(kHome, GeoPoint{79.5, 20}, GeoPoint{-79.5, 100}, GeoPoint{0.01, 179.99},
                                         GeoPoint{65, -179.98}));

// Beside its region a chart would hide what the country's chart shows there.
TEST(RegionChart, DrawsNothingBesideItsRegion) {
  const TempDevice device;
  const Country country = MakeCountry({});
  const Region& region = country.regions[0];
  ASSERT_TRUE(WriteRegionChart(country, region, 1, MapsPath(u"a.trmap")));
  ChartDescriptor chart;
  ASSERT_TRUE(chart.Open(MapsPath(u"a.trmap")));
  const MapRect box = BoundsOf(country, region.box.Grown(200));
  for (const ChartSheetRecord& sheet : chart.Header().Sheets()) {
    if (sheet.drawOrder >= kLineOrder) continue;
    MapRect both = box;
    both.Extend(sheet.rect.left, sheet.rect.top);
    both.Extend(sheet.rect.right, sheet.rect.bottom);
    EXPECT_EQ(both, box) << sheet.drawOrder;
  }
}

struct SheetFormats : testing::TestWithParam<uint32_t> {};
INSTANTIATE_TEST_SUITE_P(Both, SheetFormats, testing::Values(kSheetFormatA, kSheetFormatB));

TEST_P(SheetFormats, ObjectsComeBack) {
  const bool isB = GetParam() == kSheetFormatB;
  const double tolerance = kOneUnit + isB;  // format B drops a bit
  struct Thing {
    uint16_t objectClass;
    std::vector<GeoPoint> line;
    std::u16string text;
    uint32_t number;
    double real;
    std::vector<int16_t> heights;
  };
  constexpr std::u16string_view kLetters = u"ABČĆŽabcščćžđ (1.)АБВЁабвёж№«»";
  Random random(5);
  std::vector<Thing> things;
  SheetWriterA writerA(kHome);
  SheetWriterB writerB(kHome);
  SheetBuilder& writer = isB ? static_cast<SheetBuilder&>(writerB) : writerA;
  for (int i = 0; i < 300; ++i) {
    Thing& thing = things.emplace_back();
    thing.objectClass = static_cast<uint16_t>(random.Below(30000));
    thing.number = static_cast<uint32_t>(random.Next());
    thing.real = random.Below(1000) / 8.0;
    for (uint32_t k = random.Below(30); k > 0; --k) thing.text += kLetters[random.Below(kLetters.size())];
    // Steps from centimetres to kilometres.
    const double step = std::pow(10.0, -6 + 0.5 * (i % 9));
    GeoPoint point = {kHome.lat + random.Between(-0.3, 0.3), kHome.lon + random.Between(-0.3, 0.3)};
    for (uint32_t k = i % 3 == 0 ? 1 : 3 + random.Below(300); k > 0; --k) {
      thing.line.push_back(point);
      if (i % 6 == 1) thing.heights.push_back(static_cast<int16_t>(random.Below(300)));
      point = {point.lat + (step + 4e-6) * (random.OneIn(2) ? 1 : -1), point.lon + random.Between(-step, step)};
    }
    const ObjectValue values[] = {{1, thing.number}, {2, std::u16string_view(thing.text)}, {3, thing.real}};
    if (i % 3 == 0) writer.AddPoint(thing.objectClass, values, point = thing.line[0]);
    if (i % 3 == 1) writer.AddLine(thing.objectClass, values, thing.line, thing.heights);
    if (i % 3 == 2) writer.AddArea(thing.objectClass, values, std::vector{thing.line, thing.line});
  }

  const TempDevice device;
  ChartWriter file(MapsPath(u"a.trmap"), {0, 0, 1, 1}, {});
  file.Set(ChartNumber::kSheetFormat, GetParam());
  file.AddMember(ChartText::kRoads, "things", writer.Finish());
  ASSERT_TRUE(file.Finish());
  ChartDescriptor chart;
  ChartSheet sheet;
  ASSERT_TRUE(chart.Open(MapsPath(u"a.trmap")) && sheet.Open(chart, ChartText::kRoads));
  for (uint32_t i = 0; i < things.size(); ++i) {
    SCOPED_TRACE(i);
    const Thing& thing = things[i];
    ChartCursor object;
    ASSERT_TRUE(sheet.CursorAt(i + isB, object) && object.ReadAttributes());
    EXPECT_EQ(object->hasHeights, !thing.heights.empty());
    EXPECT_EQ(object.Class(), thing.objectClass);
    EXPECT_EQ(object.FindAttribute(1)->Number(), thing.number);
    EXPECT_EQ(object.FindAttribute(2)->Text(), thing.text);
    EXPECT_EQ(object.FindAttribute(3)->Float(), thing.real);
    if (i % 3 == 0) {
      EXPECT_LT(Apart(sheet.Camera().ScreenToGeo(object->Centre()), thing.line[0]), tolerance);
      continue;
    }
    uint32_t lines = 0;
    for (uint32_t part = 0; part < object->partCount && object.SelectPart(part); ++part) {
      for (SheetElement element; object.NextElement(element); ++lines) {
        const bool isRing = i % 3 == 2;
        ASSERT_EQ(element.points.size(), thing.line.size() + isRing);
        EXPECT_TRUE(std::ranges::equal(element.heights, thing.heights));
        EXPECT_TRUE(!isRing || element.points.front() == element.points.back());
        for (size_t k = 0; k < thing.line.size(); ++k) {
          ASSERT_LT(Apart(sheet.Camera().ScreenToGeo(element.points[k]), thing.line[k]), tolerance);
        }
      }
    }
    EXPECT_EQ(lines, i % 3);
  }
}

TEST(Country, IsAlwaysTheSame) {
  const TempDevice device;
  const std::vector<uint8_t> once = ChartBytes(300);
  EXPECT_GT(once.size(), 10000u);
  EXPECT_TRUE(once == ChartBytes(300));
}

TEST(Country, PeopleCanLiveThere) {
  const Country country = MakeCountry({});
  const Region& region = country.regions[0];
  EXPECT_NEAR(static_cast<double>(region.roads.size()), 2000, 800);

  std::set<Road::Kind> kinds;
  size_t oneWay = 0, tolls = 0, latin = 0, cyrillic = 0;
  for (const Road& road : region.roads) {
    kinds.insert(road.kind);
    oneWay += road.isOneWay && road.kind == Road::kPlain && road.grade == LineKind::kLane;
    tolls += road.hasToll;
    EXPECT_EQ(road.points.front(), region.junctions[road.from]);
    EXPECT_EQ(road.points.back(), region.junctions[road.to]);
    for (size_t i = 1; i < road.points.size(); ++i) EXPECT_GT(Distance(road.points[i - 1], road.points[i]), 0.2);
  }
  EXPECT_EQ(kinds.size(), 7u);
  EXPECT_GT(oneWay, 10u);
  EXPECT_GT(tolls, 0u);
  EXPECT_GT(region.bans.size(), 5u);
  // Only at the edge the motorway leads out of the region, or in.
  EXPECT_GE(Reached(region, false) + 4, region.junctions.size());
  EXPECT_GE(Reached(region, true) + 4, region.junctions.size());
  for (const Street& street : region.streets) (street.name[0] < 0x400 ? latin : cyrillic)++;
  EXPECT_GT(latin, 100u);
  EXPECT_GT(cyrillic, 20u);

  // No road leads through a house, and no house stands in water.
  struct Part {
    Vec a, b;
  };
  std::vector<Part> parts;
  for (const Road& road : region.roads) {
    for (size_t i = 1; i < road.points.size(); ++i) parts.push_back({road.points[i - 1], road.points[i]});
  }
  size_t blocked = 0, drowned = 0;
  for (size_t i = 0; i < region.buildings.size(); i += 7) {
    const std::span<const Vec> house = region.buildings[i].corners;
    const Vec middle = Mix(house[0], house[2], 0.5);
    const double reach = Distance(house[0], house[2]) / 2;
    for (const Part& part : parts) {
      if (std::fabs(part.a.x - middle.x) > 500 || std::fabs(part.a.y - middle.y) > 500) continue;
      double onRoad, onDiagonal;
      blocked += DistanceToSegment(part.a, part.b, middle) < reach &&
                 (Crossing(part.a, part.b, house[0], house[2], onRoad, onDiagonal) ||
                  Crossing(part.a, part.b, house[1], house[3], onRoad, onDiagonal));
    }
    drowned += !country.land.IsLand(middle) || country.land.IsWater(middle);
  }
  EXPECT_EQ(blocked, 0u);
  EXPECT_EQ(drowned, 0u);
}
