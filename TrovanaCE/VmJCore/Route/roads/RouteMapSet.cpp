#include "VmJCore/Route/roads/RouteMapSet.h"

#include "VmJCore/Route/roads/MapRouter.h"
#include "mapdata/MapsDocument.h"

int RouteMapSet::GetMapCount() const { return maps_.GetChartCount(); }

const ChartRecord* RouteMapSet::GetMap(int chart) const {
  const ChartRecord* record = maps_.GetChart(chart);
  return record && record->IsUsable() ? record : nullptr;
}

bool RouteMapSet::Contains(int chart, GeoPoint point) const {
  return GetMap(chart) && maps_.IsPointInChart(chart, point);
}

std::vector<jMapIdentity> RouteMapSet::GetMapIdentities() const {
  std::vector<jMapIdentity> identities;
  for (const ChartRecord& chart : maps_.Charts()) {
    if (!chart.IsUsable()) continue;
    identities.push_back({chart.mapId, static_cast<uint16_t>(chart.version), static_cast<uint16_t>(chart.subversion),
                          chart.roadElements});
  }
  return identities;
}

int RouteMapSet::FindMapAt(GeoPoint point) const { return maps_.FindChartAt(point); }

int RouteMapSet::FindMapForTwo(GeoPoint a, GeoPoint b) const {
  const GeoPoint both[] = {a, b};
  return maps_.FindChartContainingAll(both);
}

int RouteMapSet::FindCoveringMap(std::span<const GeoPoint> points) const { return maps_.FindChartForPoints(points); }

std::shared_ptr<MapRouter> RouteMapSet::GetRouter(int chart, RouterKind layer) const {
  if (!maps_.EnsureChartOpen(chart)) return nullptr;
  auto router = std::static_pointer_cast<MapRouter>(maps_.GetMapRouter(chart, layer, true));
  return router && router->Graph() && router->Source().MetresPerUnit() > 0 ? router : nullptr;
}

std::shared_ptr<MapRouter> RouteMapSet::FindRouter(int chart, RouterKind layer) const {
  return GetMap(chart) ? std::static_pointer_cast<MapRouter>(maps_.GetMapRouter(chart, layer, false)) : nullptr;
}
