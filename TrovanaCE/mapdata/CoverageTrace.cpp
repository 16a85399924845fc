#include "mapdata/CoverageTrace.h"

#include <algorithm>

#include "geo/earth/PlaneTransform.h"
#include "geo/lines/PackedPoints.h"
#include "geo/lines/SegmentIntersection.h"

bool CoverageTrace::Begin(const ChartTable& charts, int chart, GeoPoint start) {
  outline_.clear();
  last_ = GeoToMap(start);
  const ChartRecord* record = charts.GetChart(chart);
  if (!record || !record->IsUsable() || PackedPoints::Count(record->coverage) < 4) return false;
  return PackedPoints::Decode(record->coverage, outline_);
}

std::span<const GeoPoint> CoverageTrace::GoTo(GeoPoint point) {
  constexpr MapPoint kNowhere = {INT32_MIN, INT32_MIN};  // beyond the south pole
  const MapPoint to = GeoToMap(point);
  crossings_.clear();
  for (size_t i = 1; i < outline_.size(); ++i) {
    // A path along an edge meets its neighbours at the corners.
    MapPoint at = kNowhere;
    const SegmentMeeting how = IntersectSegments(last_, to, outline_[i - 1], outline_[i], at);
    if (how != SegmentMeeting::kNone && at != kNowhere) crossings_.push_back(MapToGeo(at));
  }
  last_ = to;
  std::sort(crossings_.begin(), crossings_.end(), [point](GeoPoint a, GeoPoint b) {
    const auto distanceSq = [point](GeoPoint p) {
      return (p.lat - point.lat) * (p.lat - point.lat) + (p.lon - point.lon) * (p.lon - point.lon);
    };
    return distanceSq(a) > distanceSq(b);
  });
  crossings_.erase(std::unique(crossings_.begin(), crossings_.end()), crossings_.end());
  return crossings_;
}
