#include "overlays/online/OnlinePoints.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Strings.h"

namespace {

constexpr double kSamePlaceDeg = 0.00026949466974160257;  // 30 metres of latitude

int32_t ToMapUnits(double degrees) {
  constexpr double kUnitsPerDegree = 0x1p32 / 360;
  return SaturateCast<int32_t>(degrees * kUnitsPerDegree);
}

bool Confirms(const OnlinePoint& a, const OnlinePoint& b) {
  return a.kind == b.kind && std::fabs(a.position.lat - b.position.lat) < kSamePlaceDeg &&
         std::fabs(a.position.lon - b.position.lon) < kSamePlaceDeg;
}

DinPoiHit ToHit(const OnlinePoint& point, double distanceSqM) {
  return {point.position, distanceSqM, point.kind, point.time, point.text};
}

void SortByDistance(std::vector<DinPoiHit>& hits) { std::ranges::sort(hits, {}, &DinPoiHit::distanceSqM); }

}  // namespace

void OnlinePoints::Assign(std::vector<OnlinePoint> points) {
  points_ = std::move(points);
  Arrange();
}

void OnlinePoints::AddUngrouped(uint32_t kind, std::vector<OnlinePoint> points, bool replace) {
  for (const OnlinePoint& old : points_) {
    if (old.kind != kind || old.label.empty()) continue;
    const auto heir = std::ranges::find(points, old.position, &OnlinePoint::position);
    if (heir != points.end()) std::tie(heir->label, heir->isLabelShown) = std::tie(old.label, old.isLabelShown);
  }
  if (replace) {
    std::erase_if(points_, [&](const OnlinePoint& old) { return old.kind == kind && old.group == old.kNoGroup; });
  }
  std::ranges::move(points, std::back_inserter(points_));
  Arrange();
}

void OnlinePoints::RemoveConfirmed(std::span<const OnlinePoint> others) {
  constexpr double kLongestWaitDays = 1.0 / 24;
  std::erase_if(points_, [&, now = OleNow()](const OnlinePoint& point) {
    if (std::fabs(now - point.time) > kLongestWaitDays) return true;
    return std::ranges::any_of(others, [&](const OnlinePoint& other) { return Confirms(other, point); });
  });
  Arrange();
}

bool OnlinePoints::SetLabel(uint32_t kind, GeoPoint position, std::u16string_view label, bool isShown) {
  OnlinePoint* point = Find(kind, position);
  if (!point || WcsICmp(point->label, label) == 0) return false;
  point->label = label;
  point->isLabelShown = isShown;
  return true;
}

bool OnlinePoints::ToggleLabel(uint32_t kind, GeoPoint position) {
  OnlinePoint* point = Find(kind, position);
  if (point) point->isLabelShown = !point->isLabelShown;
  return point != nullptr;
}

void OnlinePoints::FindNear(GeoPoint centre, double radiusKm, std::vector<DinPoiHit>& hits) const {
  const double cosLat = std::cos(centre.lat * kRadPerDeg), radiusM = radiusKm * 1000;
  for (const OnlinePoint& point : points_) {
    const double distanceSqM = GeoDistanceSqM(centre, point.position, cosLat);
    if (distanceSqM < radiusM * radiusM) hits.push_back(ToHit(point, distanceSqM));
  }
  SortByDistance(hits);
}

void OnlinePoints::FindInRect(const GeoRect& rect, uint32_t kindMask, std::vector<DinPoiHit>& hits) const {
  const GeoPoint centre = {(rect.north + rect.south) / 2, (rect.west + rect.east) / 2};
  const double cosLat = std::cos(centre.lat * kRadPerDeg);
  // The band of the box's latitudes sorts out nearly all points. The box may span the date line, so it decides the rest.
  const MapRect band = {INT32_MIN, ToMapUnits(rect.south - kSamePlaceDeg), INT32_MAX,
                        ToMapUnits(rect.north + kSamePlaceDeg)};
  ForEachInside(band, [&](const OnlinePoint& point, MapPoint) {
    const bool isWanted = point.kind >= 1 && point.kind <= 32 && (kindMask >> (point.kind - 1) & 1);
    if (isWanted && rect.Contains(point.position)) {
      hits.push_back(ToHit(point, GeoDistanceSqM(centre, point.position, cosLat)));
    }
  });
  SortByDistance(hits);
}

OnlinePoint* OnlinePoints::Find(uint32_t kind, GeoPoint position) {
  const auto found = std::ranges::find_if(
      points_, [&](const OnlinePoint& point) { return point.kind == kind && point.position == position; });
  return found == points_.end() ? nullptr : &*found;
}

void OnlinePoints::Arrange() {
  // Lists bring their positions as doubles. One that is no number, or no place on earth, would upset every search.
  std::erase_if(points_, [](const OnlinePoint& point) {
    return !(std::fabs(point.position.lat) <= 90 && std::fabs(point.position.lon) <= 180);
  });
  const auto key = [](const OnlinePoint& point) { return std::pair(point.kind, point.group); };
  if (!std::ranges::is_sorted(points_, {}, key)) std::ranges::stable_sort(points_, {}, key);
  places_.clear();
  for (const OnlinePoint& point : points_) {
    places_.push_back({ToMapUnits(point.position.lon), ToMapUnits(point.position.lat)});
  }
}
