#include "VmJCore/Route/result/RouteResult.h"

#include <algorithm>
#include <initializer_list>
#include <numeric>

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/manager/RouteKeeper.h"
#include "VmJCore/Route/roads/MapRouter.h"

namespace {

double SumIfKnown(std::initializer_list<double> parts) {
  return std::ranges::all_of(parts, IsValidCost) ? std::accumulate(parts.begin(), parts.end(), 0.0) : -1;
}

template <class T>
const T* AtOrLog(const std::vector<T>& list, uint32_t index) {
  if (index < list.size()) return &list[index];
  if (index != kNoIndex16) LogText("VIn");
  return nullptr;
}

}  // namespace

bool jRouteResult::GetPosition(RouteEndpoint& fix) const {
  fix = state_.fix;
  return fix.position.IsSet();
}

bool jRouteResult::GetRoutePosition(RouteEndpoint& position) const {
  position = state_.routePosition;
  return position.position.IsSet();
}

double jRouteResult::GetDistanceToEnd() const {
  return SumIfKnown({state_.totals.distToEndM, state_.totals.restOfLegM, state_.totals.laterLegsM});
}

double jRouteResult::GetTimeToEnd() const {
  return SumIfKnown({state_.totals.timeToEndSec, state_.totals.restOfLegSec, state_.totals.laterLegsSec});
}

double jRouteResult::GetDistanceToManeuver() const { return SumIfKnown({state_.distToManeuver}); }

double jRouteResult::GetDistanceNextToAfter() const { return SumIfKnown({state_.distNextToAfter}); }

const RouteItem* jRouteResult::GetRouteItem(uint32_t node) const { return AtOrLog(guidance_.items, node); }

const ManeuverNode* jRouteResult::GetManeuverNode(uint32_t node) const {
  return guidance_.maneuvers ? AtOrLog(guidance_.maneuvers->nodes, node) : nullptr;
}

GeoRect jRouteAccess::GetBounds() const { return keeper_.Maker().GetBounds(); }

std::span<const jRouteRecord> jRouteAccess::Records() const { return keeper_.Maker().Records(); }

std::shared_ptr<ChartSheet> jRouteAccess::GetRecordSheet(uint32_t index) const {
  const jRouteRecord* record = GetRecord(index);
  const std::shared_ptr<MapRouter> router = record ? keeper_.Maps().GetRouter(record->chart, record->layer) : nullptr;
  ChartSheet* sheet = router ? router->Source().Sheet() : nullptr;
  return sheet ? std::shared_ptr<ChartSheet>(router, sheet) : nullptr;
}
