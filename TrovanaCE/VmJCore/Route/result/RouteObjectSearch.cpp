#include "VmJCore/Route/result/RouteObjectSearch.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "TrUtils/Geo.h"
#include "mapdata/ChartTable.h"
#include "mapdata/objects/ObjectLayers.h"

namespace {

// Two passes are equally near within this. So a place on a road that is driven twice counts at its first pass, or at the
// one that has it on the wanted side.
constexpr double kSameOffsetM = 1;

// The shorter way round the earth.
double Difference(int32_t to, int32_t from) {
  return static_cast<int32_t>(static_cast<uint32_t>(to) - static_cast<uint32_t>(from));
}

}  // namespace

// An object, and the nearest pass of the route so far.
struct RouteObjectSearch::Place {
  ObjectHandle object;
  MapPoint at;
  double offsetM = kCorridorM;
  double alongM = 0;
  bool isWanted = false;
};

RouteObjectSearch::RouteObjectSearch(std::span<const MapPoint> line, RouteSides sides) : sides_(sides) {
  double startM = 0;
  for (size_t i = 1; i < line.size() && startM <= kDistanceLimitKm * 1000; ++i) {
    const MapPoint from = line[i - 1], to = line[i];
    const double cosLat = std::cos(from.y * kRadPerMapUnit), metresPerUnitX = kMetersPerMapUnit * cosLat;
    const double x = Difference(to.x, from.x) * metresPerUnitX, y = Difference(to.y, from.y) * kMetersPerMapUnit;
    const double lengthM = std::hypot(x, y);
    if (lengthM == 0) continue;
    MapRect corridor = MapBoxAround(from, kCorridorM, cosLat);
    const MapRect end = MapBoxAround(to, kCorridorM, cosLat);
    corridor.Extend(end.left, end.top);
    corridor.Extend(end.right, end.bottom);
    segments_.push_back({from, metresPerUnitX, x / lengthM, y / lengthM, lengthM, startM, corridor});
    startM += lengthM;
  }
}

void RouteObjectSearch::Approach(const Segment& segment, Place& place) const {
  const double x = Difference(place.at.x, segment.from.x) * segment.metresPerUnitX;
  const double y = Difference(place.at.y, segment.from.y) * kMetersPerMapUnit;
  const double ahead = x * segment.directionX + y * segment.directionY;
  const double left = y * segment.directionX - x * segment.directionY;
  const double along = std::clamp(ahead, 0.0, segment.lengthM);
  const double offsetSq = left * left + (ahead - along) * (ahead - along);
  const double reach = place.offsetM + kSameOffsetM;
  if (offsetSq > reach * reach) return;

  const double offsetM = std::sqrt(offsetSq);
  const bool isPastAnEnd =
      (&segment == &segments_.front() && ahead < 0) || (&segment == &segments_.back() && ahead > segment.lengthM);
  const RouteSides side = left > 0 ? RouteSides::kLeft : RouteSides::kRight;
  const bool isWanted = !isPastAnEnd && (sides_ == RouteSides::kBoth || sides_ == side);
  const bool isNearer = offsetM < place.offsetM - kSameOffsetM;
  if (!isNearer && (place.isWanted || !isWanted)) return;
  place.offsetM = offsetM;
  place.alongM = segment.startM + along;
  place.isWanted = isWanted;
}

std::vector<ObjectDistance> RouteObjectSearch::FindObjects(const MapObjectSet& set) const {
  std::map<uint32_t, std::vector<Place>> cells;
  for (const Segment& segment : segments_) {
    set.Grid().ForEachCell(segment.corridor, [&](uint32_t cell) {
      const auto [entry, isNew] = cells.try_emplace(cell);
      std::vector<Place>& places = entry->second;
      if (isNew) {
        set.ForEachInCell(cell, [&places](ObjectHandle object, const ObjectRecord& record) {
          places.push_back({object, record.at});
        });
      }
      for (Place& place : places) Approach(segment, place);
    });
  }
  std::vector<ObjectDistance> found;
  for (const auto& [cell, places] : cells) {
    for (const Place& place : places) {
      if (place.isWanted) found.push_back({place.object, (place.alongM + place.offsetM) / 1000});
    }
  }
  return found;
}

std::vector<RouteObjects> RouteObjectSearch::FindInCharts(ObjectLayers& layers, const ChartTable& charts) const {
  std::vector<RouteObjects> found;
  for (int chart = 0; chart < charts.GetChartCount(); ++chart) {
    const MapRect rect = charts.GetChart(chart)->rect;
    const auto touches = [&rect](const Segment& segment) { return segment.corridor.Overlaps(rect); };
    if (std::ranges::none_of(segments_, touches)) continue;
    const std::shared_ptr<const MapObjectSet> set = layers.OpenSet(chart, ChartText::kPoi);
    if (std::vector<ObjectDistance> objects; set && !(objects = FindObjects(*set)).empty()) {
      found.push_back({chart, set, std::move(objects)});
    }
  }
  return found;
}
