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

// The last node leads on to the first one beyond the border, unless that is null.
void SumDistances(std::span<ManeuverNode> nodes, const ManeuverNode* beyond) {
  for (ManeuverNode& node : nodes | std::views::reverse) {
    const ManeuverNode* next = node.next;
    const ManeuverNode* ahead = !next ? beyond : node.type == kNone ? next : nullptr;
    node.distToManeuver = node.length + (ahead ? ahead->distToManeuver : 0);
    node.nextManeuver = ahead ? ahead->nextManeuver : &node;
    node.distToEnd = node.length + (next ? next->distToEnd : 0);
    node.timeToEnd = node.travelTime + (next ? next->timeToEnd : 0);
  }
}

// The next record comes into force at the border, which is too late for a maneuver close behind it. Returns the next
// record's list when it has one, or else null.
std::shared_ptr<ManeuverList> LookBeyondBorder(const jRouteRecord& route, const jRouteRecord& next,
                                               MapRouter& nextRouter) {
  constexpr double kGapM = 50;     // Where a longer piece of the route is missing, the next record begins elsewhere.
  constexpr double kCloseM = 600;  // From farther away a driver on a motorway still hears of it in time.
  if (route.finishKind != RouteEndKind::kBorder) return nullptr;
  if (GeoDistanceMeters(route.finish.point, next.start.point) > kGapM) return nullptr;
  const std::shared_ptr<ManeuverList> list = BuildManeuverList(nextRouter, next);
  // What lies behind another border, or in a yard, isn't known yet.
  list->nodes.back().announce = next.finishKind < RouteEndKind::kBorder;
  const ManeuverNode &first = list->nodes.front(), &maneuver = *first.nextManeuver;
  // Who has to turn back hears it as soon as that is possible, and this record can't tell where.
  if (first.distToManeuver > kCloseM || !maneuver.announce || maneuver.type == kTurnBack) return nullptr;
  for (ManeuverNode& node : list->nodes) node.index += static_cast<uint32_t>(route.ways.size());
  return list;
}

}  // namespace

std::shared_ptr<ManeuverList> BuildManeuverList(MapRouter& router, const jRouteRecord& route, const jRouteRecord* next,
                                                MapRouter* nextRouter) {
  if (!FitsRoads(router, route)) return nullptr;
  if (next && !(nextRouter && FitsRoads(*nextRouter, *next))) next = nullptr;
  jRouteMapSource& source = router.Source();
  const ManeuverContext context(source.MetresPerUnit(), source.IsLeftTraffic(), IsSpecialMap(source.Identity().mapId));
  auto list = std::make_shared<ManeuverList>();
  list->route = route;
  list->beyond = next ? LookBeyondBorder(route, *next, *nextRouter) : nullptr;
  list->nodes.resize(route.ways.size());
  const std::span<ManeuverNode> nodes = list->nodes;
  ManeuverNode* const beyond = list->beyond ? &list->beyond->nodes.front() : nullptr;
  if (beyond) beyond->prev = &nodes.back();
  for (uint32_t i = 0; i < nodes.size(); ++i) {
    FillManeuverNode(context, router, list->route, i, nodes[i]);
    if (i > 0) nodes[i].prev = &nodes[i - 1];
    if (i + 1 < nodes.size()) nodes[i].next = &nodes[i + 1];
  }

  const std::span<ManeuverNode> junctions = nodes.first(nodes.size() - 1);
  RoundaboutTracker roundabouts;
  for (ManeuverNode& node : junctions) {
    MeasureJunction(context, node);
    if (!roundabouts.TrackRoundabout(node)) ClassifyNode(context, node);
  }
  roundabouts.End(context.leftTraffic, beyond);
  nodes.back().type = beyond ? kNone : kEnd;
  nodes.back().endOf = &list->route;
  if (route.finishKind == RouteEndKind::kYardExit && next) {
    ClassifyYardGate(context, nodes.back(), route, *next, *nextRouter);
  }

  DetectTwoStepUTurns(context, nodes);
  DetectTurnBack(nodes);
  AddRoadObjects(context, nodes);
  for (ManeuverNode& node : junctions) {
    if (node.type == kMerge && !IsHighwayMerge(node)) node.type = kNone;
  }
  nodes.back().next = beyond;  // so that turns on both sides of the border are told together
  LinkCloseManeuvers(context, nodes);
  nodes.back().next = nullptr;

  // The first turn beyond may have become part of one before the border.
  if (beyond) SumDistances(list->beyond->nodes, nullptr);
  SumDistances(nodes, beyond);
  list->BuildIndex();
  return list;
}
