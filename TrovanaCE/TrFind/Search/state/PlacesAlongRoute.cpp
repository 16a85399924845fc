#include "TrFind/Search/state/PlacesAlongRoute.h"

#include <utility>

#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/result/RouteRecord.h"
#include "core/CoreContext.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "navi/TrNaviView.h"

std::optional<std::vector<RouteObjects>> FindPlacesAlongRoute(bool onlyOwnSide) {
  const CoreContext& context = GetCoreContext();
  jRouteManager* manager = context.view ? context.view->GetRouteManager() : nullptr;
  if (!manager || !context.objects || manager->GetRouteAccess().GetRecordCount() == 0) return {};
  const jRouteResult& driven = manager->GetRouteView();
  std::span<const jRouteRecord> records = manager->GetRouteAccess().Records();

  std::vector<MapPoint> line;
  size_t firstPoint = 0;
  RouteEndpoint car;
  const bool isOnTheWay = driven.GetRecordIndex() < records.size() && driven.GetPolylinePosition() != kNoIndex;
  if (isOnTheWay && driven.GetRoutePosition(car)) {
    records = records.subspan(driven.GetRecordIndex());
    firstPoint = driven.GetPolylinePosition() + 1;
    line.push_back(GeoToMap(car.position));
  }
  for (const jRouteRecord& record : records) {
    for (size_t i = std::exchange(firstPoint, 0); i < record.points.size(); ++i) {
      line.push_back(GeoToMap(record.ToGeo(record.points[i])));
    }
  }
  const RouteSides ownSide = records[0].leftTraffic ? RouteSides::kLeft : RouteSides::kRight;
  return RouteObjectSearch(line, onlyOwnSide ? ownSide : RouteSides::kBoth)
      .FindInCharts(*context.objects, *context.maps);
}
