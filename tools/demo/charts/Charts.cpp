#include "charts/Charts.h"

#include <set>
#include <tuple>

#include "TrUtils/text/CodePage.h"
#include "charts/MapObjects.h"
#include "charts/RoadGraph.h"
#include "charts/YardGraph.h"
#include "geo/earth/PlaneTransform.h"

namespace demo {

namespace {

constexpr uint16_t kVersion = 1;

std::u16string NumberShield(const Road& road) {
  const char16_t* const colour = road.grade == LineKind::kMotorway ? u"~r1F5AA0~A" : u"~r7A5210~";
  return colour + MbToWcs(std::to_string(road.route));
}

}  // namespace

void SetIdentity(ChartWriter& chart, const ChartIdentity& identity) {
  chart.Set(ChartNumber::kSheetFormat, identity.sheetFormat);
  chart.Set(ChartNumber::kMapId, identity.mapId);
  chart.Set(ChartNumber::kScale, identity.displayScale);
  chart.Set(ChartNumber::kMaxScale, identity.maxScale);
  chart.Set(ChartNumber::kDisplayScale, identity.displayScale);
  chart.Set(ChartNumber::kCodePage, kCpUtf8);
  chart.Set(ChartNumber::kVersion, kVersion);
  chart.Set(ChartNumber::kSubversion, 0);
  chart.Set(ChartNumber::kLeftTraffic, 0);
  chart.Set(ChartNumber::kRoadsClassified, 1);
  chart.Set(ChartText::kLocalTitle, WcsToMb(identity.title));
  chart.Set(ChartText::kCopyright, "Trovana");
  chart.Set(ChartText::kIssueDate, "2026");
}

void AddRoads(ChartWriter& chart, const Country& country, const Region& region, uint32_t mapId) {
  using enum MapSheet::RoadUse;
  const Vec centre = Mix(region.box.low, region.box.high, 0.5);
  const jMapIdentity identity = {.mapId = mapId, .version = kVersion};
  AddYards(chart, country, region, identity);
  // In format B a scale limit would hide a road from the router, too. So the small scales get a road sheet of their
  // own.
  const uint32_t near = chart.HasSheetsB() ? RoadScale(LineKind::kLane) : kNoValue;
  MapSheet sheet(chart, country, centre);
  sheet.AddPlaceholder();
  for (const Road& road : region.roads) sheet.AddRoad(road, chart.HasSheetsB() ? kDriven : kBoth);
  AddRoadGraph(chart, region, sheet.Builder(), identity);
  chart.Set(ChartNumber::kRoadElements, sheet.ObjectCount());
  chart.Set(ChartText::kRoads, "roads");
  chart.Set(ChartNumber::kRoadSheet, chart.SheetCount());
  chart.BeginGroup({.scaleUpTo = near, .drawOrder = kRoadOrder});
  chart.AddSheet("roads", sheet.Bounds(), sheet.Finish());
  if (!chart.HasSheetsB()) return;

  MapSheet far(chart, country, centre);
  for (const Road& road : region.roads) {
    if (RoadScale(road.drawnAs.value_or(road.grade)) > near) far.AddRoad(road, kDrawn);
  }
  chart.BeginGroup({.scaleAbove = near, .drawOrder = kRoadOrder});
  chart.AddSheet("far_roads", far.Bounds(), far.Finish());
}

void AddRoadNumbers(ChartWriter& chart, const Country& country, const Region& region, const NumberLook& look) {
  MapSheet sheet(chart, country, Mix(region.box.low, region.box.high, 0.5));
  std::set<std::tuple<uint16_t, int, int>> done;
  for (const Road& road : region.roads) {
    const double length = Length(road.points);
    if (road.route == 0 || length < look.each / 12 || road.grade > look.least) continue;
    const int count = std::max(static_cast<int>(length / look.each), 1);
    for (int i = 0; i < count; ++i) {
      const Vec at = PointAt(road.points, length * (i + 0.5) / count), cell = at * (1 / look.each);
      if (!done.insert({road.route, static_cast<int>(cell.x), static_cast<int>(cell.y)}).second) continue;
      // The renderer draws all texts smaller at small scales.
      const uint32_t size = look.scaleUpTo > 150000 ? 5 : 4;
      sheet.AddLabel(at, NumberShield(road), {size, 0xFFF7E6, look.scaleAbove, look.scaleUpTo});
    }
  }
  if (sheet.IsEmpty()) return;
  chart.BeginGroup({.scaleAbove = look.scaleAbove, .scaleUpTo = look.scaleUpTo, .drawOrder = kLabelOrder + 1});
  chart.AddSheet("numbers" + std::to_string(look.scaleUpTo), sheet.Bounds(), sheet.Finish());
}

MapRect BoundsOf(const Country& country, const Box& box) {
  const MapPoint low = GeoToMap(country.ToGeo(box.low)), high = GeoToMap(country.ToGeo(box.high));
  return {low.x, low.y, high.x, high.y};
}

void AddCoverage(ChartWriter& chart, const Country& country, const Box& box, uint32_t coarseness) {
  MapSheet sheet(chart, country, Mix(box.low, box.high, 0.5), coarseness);
  const Line outline = OutlineOf(box);
  sheet.AddArea({&outline, 1}, 0);
  chart.AddMember(ChartText::kCoverage, "coverage", sheet.Finish());
}

}  // namespace demo
