#include "TrUtils/NumCast.h"
#include "geo/earth/PlaneTransform.h"
#include "guidance/maneuvers/ManeuverBuilder.h"

namespace {

uint32_t WholeOrZero(double value) { return IsValidCost(value) ? RoundCast<uint32_t>(value) : 0; }

RouteItem MakeItem(const ManeuverList& list, const ManeuverNode& node) {
  const auto onMap = [&](PlanePoint point) { return GeoToMap(list.route.ToGeo(point)); };
  const EdgeEnd& approach = node.edge.end;
  const EdgeEnd& departure = node.next->edge.start;
  RouteItem item = {
      .roadKind = static_cast<uint8_t>(node.edge.kind),
      .itemsAfter = static_cast<uint16_t>(std::min<uint32_t>(list.nodes.back().index - node.index, UINT16_MAX)),
      .distToEnd = WholeOrZero(node.distToEnd),
      .length = WholeOrZero(node.length),
      .timeToEnd = WholeOrZero(node.timeToEnd),
      .approachPoint = onMap(approach.reference),
      .junctionPoint = onMap(approach.junction),
      .departurePoint = onMap(departure.reference),
      .approachTag = approach.referenceTag,
      .junctionTag = approach.junctionTag,
      .departureTag = departure.referenceTag,
  };
  for (const ManeuverEdge& branch : node.branches) {
    auto& angles = branch.allowedAgain ? item.enterableAngles : item.otherAngles;
    uint8_t& count = branch.allowedAgain ? item.enterableCount : item.otherCount;
    if (count < RouteItem::kMaxBranches) angles[count++] = RoundToInt16(branch.relAngle);
  }
  return item;
}

}  // namespace

std::vector<RouteItem> MakeRouteItems(const ManeuverList& list) {
  std::vector<RouteItem> items;
  items.reserve(list.nodes.size());
  for (const ManeuverNode& node : list.nodes) {
    items.push_back(node.next ? MakeItem(list, node) : RouteItem());
    if (node.turnAngle != kUnset) items.back().turnAngle = RoundToInt16(node.turnAngle);
  }
  if (list.beyond) {
    items.back().roadKind = static_cast<uint8_t>(list.nodes.back().edge.kind);  // A roundabout may go on there.
    std::ranges::copy(MakeRouteItems(*list.beyond), std::back_inserter(items));
  }
  return items;
}
