#include "charts/Charts.h"

#include "TrUtils/CodePage.h"
#include "charts/MapObjects.h"
#include "mapview/geo/PlaneTransform.h"

namespace demo {

void SetIdentity(ChartWriter& chart, const ChartIdentity& identity) {
  chart.Set(ChartNumber::kSheetFormat, kSheetFormatA);
  chart.Set(ChartNumber::kMapId, identity.mapId);
  chart.Set(ChartNumber::kScale, identity.displayScale);
  chart.Set(ChartNumber::kMaxScale, identity.maxScale);
  chart.Set(ChartNumber::kDisplayScale, identity.displayScale);
  chart.Set(ChartNumber::kCodePage, kCpUtf8);
  chart.Set(ChartNumber::kVersion, 1);
  chart.Set(ChartNumber::kSubversion, 0);
  chart.Set(ChartNumber::kLeftTraffic, 0);
  chart.Set(ChartNumber::kRoadsClassified, 1);
  chart.Set(ChartText::kLocalTitle, WcsToMb(identity.title));
  chart.Set(ChartText::kIssueDate, "1");
}

MapRect BoundsOf(const Country& country, const Box& box) {
  const MapPoint low = GeoToMap(country.ToGeo(box.low)), high = GeoToMap(country.ToGeo(box.high));
  return {low.x, low.y, high.x, high.y};
}

void AddCoverage(ChartWriter& chart, const Country& country, const Box& box, uint32_t coarseness) {
  MapSheet sheet(country, Mix(box.low, box.high, 0.5), coarseness);
  const Line outline = {box.low, {box.high.x, box.low.y}, box.high, {box.low.x, box.high.y}};
  sheet.AddArea({&outline, 1}, 0);
  chart.AddMember(ChartText::kCoverage, "coverage", sheet.Finish());
}

}  // namespace demo
