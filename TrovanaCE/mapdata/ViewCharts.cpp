// Which charts and sheets a picture is made of. Called for every frame: the table is walked once, and rectangles are
// tested before outlines.
#include <algorithm>
#include <numeric>
#include <tuple>

#include "geo/earth/PlaneTransform.h"
#include "geo/lines/PackedPoints.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/ViewBoxes.h"
#include "mapdata/chart/ChartDescriptor.h"

namespace {

constexpr size_t kMaxCharts = 10;
constexpr uint32_t kAnyScale = 100'000'000;  // charts that belong to no country are shown up to it

// The last places are kept for the charts of whole countries, and the very last for a general map.
bool HasPlace(const ChartRecord& chart, size_t chosen) {
  if (chosen < 6 || chart.Has(ChartRecord::kGeneralMap)) return true;
  return chosen < 9 && chart.parent == ChartRecord::kTopLevel;
}

// Whether the chart covers some of the view. When it covers everything, no other chart is needed.
bool Covers(const ChartRecord& chart, const ViewBoxes& view, bool& everything) {
  for (const MapRect& box : view) {
    if (CoverageTouchesRect(chart.coverage, box)) return true;
    if (chart.rect.Contains(box) && chart.IsCovered({box.left, box.top})) {
      everything = view.size() == 1;
      return true;
    }
  }
  return false;
}

// Calls visit(sheet, group) for all that are drawn.
template <class Visit>
void ForEachVisible(const ChartHeader& header, const ViewBoxes& view, uint32_t scale, Visit visit) {
  for (const ChartLayer& layer : header.Layers()) {
    if (!layer.visible || layer.poi || !view.Touch(layer.rect)) continue;
    for (const ChartGroup& group : header.GroupsOf(layer)) {
      if (scale <= group.scaleAbove || scale > group.scaleUpTo || !view.Touch(group.rect)) continue;
      for (const ChartSheetRecord& sheet : header.SheetsOf(group)) {
        const bool isShown = sheet.largestScale == 0 || scale <= sheet.largestScale;
        if (isShown && view.Touch(sheet.rect) && !header.NameOf(sheet).starts_with('@')) visit(sheet, group);
      }
    }
  }
}

}  // namespace

std::span<const int> MapsDocument::SelectChartsForView(const MapRegion& region, uint32_t scale) {
  const ViewBoxes view(region);
  const bool ranked = GetChartCount() > 1 && HasCountries();
  bool complete = false;
  selected_.clear();
  for (int i = 0; i < GetChartCount(); ++i) {
    const ChartRecord& chart = charts_[i];
    const bool full = complete || selected_.size() == kMaxCharts;
    if (!full && ranked && !HasPlace(chart, selected_.size())) continue;
    if (full || (ranked ? chart.maxScale : kAnyScale) < scale || !chart.IsUsable() || !view.Touch(chart.rect)) {
      OnNotShown(i);
      continue;
    }
    bool everything = false;
    if (!Covers(chart, view, everything) || !EnsureChartOpen(i)) continue;
    selected_.push_back(i);
    complete = everything;
  }
  return selected_;
}

void MapsDocument::OnNotShown(int chart) {
  ChartRecord& record = charts_[chart];
  record.waitsToClose = true;
  if (record.descriptor && --record.viewsLeft < 1) CloseChart(chart);
}

void MapsDocument::CollectVisibleSheets(const MapRegion& region, uint32_t scale, std::vector<VisibleSheet>& sheets) {
  const ViewBoxes view(region);
  sheets_.BeginView({static_cast<int32_t>(std::midpoint(region.left, region.right)),
                     static_cast<int32_t>(std::midpoint(region.top, region.bottom))});
  sheets.clear();
  for (const int i : selected_) {
    const std::shared_ptr<ChartDescriptor> descriptor = GetDescriptor(i);
    if (!descriptor || !view.Touch(charts_[i].rect)) continue;
    const ChartHeader& header = descriptor->Header();
    const uint32_t chartScale = header.GetValue(ChartNumber::kScale).value_or(kNoValue);
    ForEachVisible(header, view, scale, [&](const ChartSheetRecord& sheet, const ChartGroup& group) {
      const uint32_t index = header.IndexOf(sheet);
      sheets.push_back({i, index, group.drawOrder, sheet.areaHeight, sheet.rect,
                        descriptor->IsRoadSheet(index) ? chartScale : kNoValue});
    });
  }
  // Large scales first, so that the detailed charts lie on top.
  std::sort(sheets.begin(), sheets.end(), [](const VisibleSheet& a, const VisibleSheet& b) {
    return std::tie(b.chart, a.drawOrder, a.sheet) < std::tie(a.chart, b.drawOrder, b.sheet);
  });
}

void MapsDocument::OpenChartsAtPoint(GeoPoint point) {
  const MapPoint place = GeoToMap(point);
  bool found = false;
  for (int i = 0; i < GetChartCount(); ++i) {
    const ChartRecord& chart = charts_[i];
    if (!chart.IsUsable() || !chart.HasInRect(place) || (found && !chart.IsTopChart())) continue;
    EnsureChartOpen(i);
    if (found) return;
    found = true;
  }
}
