#include "guidance/maneuvers/ManeuverBuilder.h"

#include <algorithm>
#include <ranges>

#include "VmJCore/Route/roads/MapRouter.h"
#include "guidance/maneuvers/CloseManeuvers.h"
#include "guidance/maneuvers/EdgeGeometry.h"
#include "guidance/maneuvers/JunctionWords.h"
#include "guidance/maneuvers/LongManeuvers.h"
#include "guidance/maneuvers/RoadObjects.h"

using namespace maneuvers;
using enum ManeuverType;

namespace {

bool IsSpecialMap(uint32_t mapId) { return mapId == 119202 || mapId == 114500; }

bool FitsRoads(MapRouter& router, const jRouteRecord& route) {
  const jNdxGraph* graph = router.Graph();
  const auto exists = [graph](int32_t way) { return std::abs(int64_t{way}) < graph->ElementCount(); };
  return graph && !route.IsEmpty() && router.Source().MetresPerUnit() > 0 && std::ranges::all_of(route.ways, exists);
}

void ClassifyNode(const ManeuverContext& context, ManeuverNode& node) {
  const ManeuverEdge& chosen = node.next->edge;
  if (chosen.element == -node.edge.element) {
    node.type = kUturn;
  } else {
    ChooseWords(context, node, chosen);
  }
  if (node.type == kNone && Choices(node).empty() && !node.branches.empty()) node.type = kMerge;
  node.objectAt = RoadObjectAt(node.edge);
}

void SumDistances(std::span<ManeuverNode> nodes) {
  for (ManeuverNode& node : nodes | std::views::reverse) {
    const ManeuverNode* next = node.next;
    const bool runsOn = next && node.type == kNone;
    node.distToManeuver = node.length + (runsOn ? next->distToManeuver : 0);
    node.nextManeuver = runsOn ? next->nextManeuver : node.index;
    node.distToEnd = node.length + (next ? next->distToEnd : 0);
    node.timeToEnd = node.travelTime + (next ? next->timeToEnd : 0);
  }
}

}  // namespace

std::shared_ptr<const ManeuverList> BuildManeuverList(MapRouter& router, const jRouteRecord& route,
                                                      const jRouteRecord* next, MapRouter* nextRouter) {
  if (!FitsRoads(router, route)) return nullptr;
  jRouteMapSource& source = router.Source();
  const ManeuverContext context(source.MetresPerUnit(), source.IsLeftTraffic(), IsSpecialMap(source.Identity().mapId));
  auto list = std::make_shared<ManeuverList>();
  list->route = route;
  list->nodes.resize(route.ways.size());
  const std::span<ManeuverNode> nodes = list->nodes;
  for (uint32_t i = 0; i < nodes.size(); ++i) {
    FillManeuverNode(context, router, route, i, nodes[i]);
    if (i > 0) nodes[i].prev = &nodes[i - 1];
    if (i + 1 < nodes.size()) nodes[i].next = &nodes[i + 1];
  }

  const std::span<ManeuverNode> junctions = nodes.first(nodes.size() - 1);
  RoundaboutTracker roundabouts;
  for (ManeuverNode& node : junctions) {
    MeasureJunction(context, node);
    if (!roundabouts.TrackRoundabout(node)) ClassifyNode(context, node);
  }
  roundabouts.End(context.leftTraffic);
  nodes.back().type = kEnd;
  if (route.finishKind == RouteEndKind::kYardExit && next && nextRouter && FitsRoads(*nextRouter, *next)) {
    ClassifyYardGate(context, nodes.back(), route, *next, *nextRouter);
  }

  DetectTwoStepUTurns(context, nodes);
  DetectTurnBack(nodes);
  AddRoadObjects(context, nodes);
  for (ManeuverNode& node : junctions) {
    if (node.type == kMerge && !IsHighwayMerge(node)) node.type = kNone;
  }
  LinkCloseManeuvers(context, nodes);

  SumDistances(nodes);
  list->BuildIndex();
  return list;
}
