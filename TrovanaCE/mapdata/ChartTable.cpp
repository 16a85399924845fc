#include "mapdata/ChartTable.h"

#include <algorithm>
#include <cmath>

#include "geo/earth/PlaneTransform.h"
#include "geo/lines/PackedPoints.h"
#include "mapdata/ViewBoxes.h"
#include "platform/Text.h"

bool ChartRecord::HasInRect(MapPoint point) const { return rect.HasInside(point); }

bool ChartRecord::IsCovered(MapPoint point) const { return CoveragePolygonContains(coverage, point) != 0; }

const ChartRecord* ChartTable::GetChart(int chart) const {
  return chart >= 0 && chart < GetChartCount() ? &charts_[chart] : nullptr;
}

void ChartTable::SetCharts(std::vector<ChartRecord>&& charts) {
  charts_ = std::move(charts);
  byPath_.clear();
  for (int i = 0; i < GetChartCount(); ++i) byPath_.emplace(platform::FoldCase(charts_[i].path), i);
  hasCountries_ = std::ranges::any_of(charts_, [](const ChartRecord& chart) {
    return chart.Has(ChartRecord::kGeneralMap) || (chart.IsTopChart() && chart.IsUsable());
  });
}

int ChartTable::FindChartByName(std::u16string_view path) const {
  const auto found = byPath_.find(platform::FoldCase(path));
  return found != byPath_.end() ? found->second : -1;
}

template <class Condition>
int ChartTable::FindNext(int after, Condition condition) const {
  const auto found =
      std::find_if(charts_.begin() + std::clamp(after + 1, 0, GetChartCount()), charts_.end(), condition);
  return found != charts_.end() ? static_cast<int>(found - charts_.begin()) : -1;
}

int ChartTable::FindChartAt(GeoPoint point) const { return FindChartContainingAll({&point, 1}); }

int ChartTable::FindChartContainingAll(std::span<const GeoPoint> points) const {
  if (points.empty()) return -1;
  return FindNext(-1, [points](const ChartRecord& chart) {
    const auto contains = [&chart](GeoPoint point) { return chart.Contains(GeoToMap(point)); };
    return chart.IsUsable() && std::all_of(points.begin(), points.end(), contains);
  });
}

int ChartTable::FindChartForPoints(std::span<const GeoPoint> points, std::optional<GeoPoint> anchor) const {
  int best = -1;
  ptrdiff_t most = 0;
  for (const ChartRecord& chart : charts_) {
    if (!chart.IsUsable() || (anchor && !chart.Contains(GeoToMap(*anchor)))) continue;
    // Rectangles are quick and can only hold more.
    const auto inRect = [&chart](GeoPoint point) { return chart.HasInRect(GeoToMap(point)); };
    if (std::count_if(points.begin(), points.end(), inRect) <= most) continue;
    const auto covered = [&chart](GeoPoint point) { return chart.Contains(GeoToMap(point)); };
    const ptrdiff_t count = std::count_if(points.begin(), points.end(), covered);
    if (count <= most) continue;
    most = count;
    best = static_cast<int>(&chart - charts_.data());
  }
  return best;
}

bool ChartTable::IsPointInChart(int chart, GeoPoint point) const {
  const ChartRecord* record = GetChart(chart);
  return record && record->Contains(GeoToMap(point));
}

bool ChartTable::IsMapped(GeoPoint point) const {
  const auto isMap = [this](int chart) {
    return !charts_[chart].Has(ChartRecord::kGeneralMap) || charts_[chart].roadElements != 0;
  };
  const int here = FindChartAt(point);
  if (here != -1 && isMap(here)) return true;
  // The receiver errs, and roads may run a little beyond their chart's border. Where there isn't even a general map, a
  // route begins at the next road, which may be that of a neighbouring town.
  for (const double distanceM : {200, 1000, 5000}) {
    if (std::ranges::any_of(FindNeighbours(point, distanceM), isMap)) return true;
    if (here != -1) break;
  }
  return false;
}

std::vector<int> ChartTable::FindNeighbours(GeoPoint place, double distanceM) const {
  std::vector<int> charts;
  const auto add = [&](GeoPoint point) {
    const int chart = FindChartAt(point);
    if (chart != -1 && std::ranges::count(charts, chart) == 0) charts.push_back(chart);
  };
  add(place);
  for (int courseDeg = 0; courseDeg < 360; courseDeg += 45) add(OffsetPoint(place, distanceM, courseDeg));
  return charts;
}

std::vector<int> ChartTable::FindChartsAround(GeoPoint centre, double radiusM) const {
  const ViewBoxes boxes(RegionAround(GeoToMap(centre), radiusM, std::cos(centre.lat * kRadPerDeg)));
  std::vector<int> found;
  for (int chart = 0; chart < GetChartCount(); ++chart) {
    if (charts_[chart].IsUsable() && boxes.Touch(charts_[chart].rect)) found.push_back(chart);
  }
  return found;
}

int ChartTable::FindNextTopChart(int after) const {
  return FindNext(after, [](const ChartRecord& chart) { return chart.IsTopChart(); });
}

int ChartTable::FindNextChild(int parent, int after) const {
  return FindNext(after, [parent](const ChartRecord& chart) {
    return chart.parent == parent && !chart.Has(ChartRecord::kGeneralMap);
  });
}

int ChartTable::FindNextDetached(int after) const { return FindNextChild(ChartRecord::kDetached, after); }

int ChartTable::FindNextGeneralMap(int after) const {
  return FindNext(after, [](const ChartRecord& chart) { return chart.Has(ChartRecord::kGeneralMap); });
}

uint32_t ChartTable::GetMaxChartScale() const { return charts_.empty() ? 0xFFFFFFFF : charts_.back().maxScale; }

MapRect ChartTable::GetAtlasBounds() const {
  MapRect bounds = kNoBounds;
  for (const ChartRecord& chart : charts_) {
    bounds.Extend(chart.rect.left, chart.rect.top);
    bounds.Extend(chart.rect.right, chart.rect.bottom);
  }
  return bounds;
}
