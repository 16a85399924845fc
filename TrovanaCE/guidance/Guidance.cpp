#include "guidance/Guidance.h"

#include <algorithm>

#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "geo/Directions.h"
#include "guidance/maneuvers/CloseManeuvers.h"
#include "guidance/maneuvers/ManeuverBuilder.h"

namespace {

constexpr double kMovingKmh = 4;
constexpr uint32_t kParkedMs = 600'000;
constexpr size_t kMaxRoadName = 63;

void NoteMovement(RouteGuidance& guidance, const GuidanceFix& fix) {
  if (guidance.lastTick == 0 || TicksBetween(guidance.lastTick, fix.tick) > kParkedMs) guidance.moving = false;
  guidance.lastTick = fix.tick;
  if (fix.fix.speedKmh > kMovingKmh) guidance.moving = true;
}

// Returns the same place, counted in the direction in which the way is driven.
PlaceOnElement AsDriven(PlaceOnElement place, const GuidanceFix& fix) {
  const uint32_t last = fix.projection.segmentCount - 1;
  place = {std::min(place.segment, last), std::clamp(place.t, 0.0, 1.0)};
  return fix.way > 0 ? place : PlaceOnElement{last - place.segment, 1 - place.t};
}

// Returns the car's place on the record's line. The line begins at the route's start and ends at its finish, which may both
// cut a segment short.
PlaceOnElement PlaceOnRoute(const jRouteRecord& route, uint32_t node, const GuidanceFix& fix) {
  PlaceOnElement place = AsDriven({fix.projection.segment, fix.projection.t}, fix);
  double from = 0, to = 1;
  if (node + 1 == route.ways.size()) {
    const PlaceOnElement finish = AsDriven(route.finish.place, fix);
    if (place.segment == finish.segment) to = finish.t;
  }
  if (node == 0) {
    const PlaceOnElement start = AsDriven(route.start.place, fix);
    if (place.segment < start.segment) return {};
    if (place.segment == start.segment) from = start.t;
    place.segment -= start.segment;
  }
  place.t = place.t <= from ? 0 : place.t >= to ? 1 : (place.t - from) / (to - from);
  place.segment += route.firstPoints[node];
  return place;
}

PanelKind PanelKindOf(const ManeuverNode& maneuver) {
  using enum ManeuverType;
  // The way out of a roundabout is named before the car enters it, so the voice is silent there. The panel isn't.
  if (!maneuver.announce && maneuver.edge.kind != maneuvers::kRoundaboutRoad) return PanelKind::kNone;
  switch (maneuver.type) {
    case kTurn:
    case kSharpTurn:
    case kMerge:
      return maneuver.left ? PanelKind::kLeft : PanelKind::kRight;
    case kKeepSide:
    case kKeepOtherSide:
      return maneuvers::GoesLeft(maneuver) ? PanelKind::kKeepLeft : PanelKind::kKeepRight;
    case kUturn:
    case kTurnBack:
      return PanelKind::kUturn;
    case kRoundabout:
      return PanelKind::kRoundabout;
    case kEnd:
      if (maneuver.endOf->finishKind == RouteEndKind::kVia) return PanelKind::kStopover;
      return maneuver.endOf->finishKind == RouteEndKind::kRouteEnd ? PanelKind::kFinish : PanelKind::kNone;
    default:
      return PanelKind::kNone;
  }
}

// Fills what changes only from one element to the next.
void DescribeRoadAhead(const ManeuverList& list, uint32_t node, GuidanceState& state) {
  const ManeuverNode& here = list.nodes[node];
  const ManeuverNode& next = *here.nextManeuver;
  state.currentRoad = list.route.NameOf(node).substr(0, kMaxRoadName);
  state.nextKind = PanelKindOf(next);
  state.nextNode = ToU16Index(next.index);
  if (!next.next) return;

  const ManeuverNode& after = *next.next->nextManeuver;
  state.afterKind = PanelKindOf(after);
  state.distNextToAfter = next.next->distToManeuver;
  state.afterNode = ToU16Index(after.index);
}

// Returns the name of the road behind a maneuver, or of that where the route ends. A ramp or a roundabout has no name, so
// the next named road stands for it.
std::u16string_view NextRoadName(const ManeuverNode& maneuver) {
  const ManeuverNode* road = maneuver.next ? maneuver.next : &maneuver;
  if (road->roadName.empty()) road = road->nextManeuver;
  while (road->roadName.empty() && road->next) road = road->next;
  return road->roadName.substr(0, kMaxRoadName);
}

void EnterElement(RouteGuidance& guidance, const GuidanceFix& fix, uint32_t node) {
  GuidanceState& state = guidance.state;
  // An element that the car wasn't matched to stays new until it is.
  guidance.lastElement = fix.matched ? fix.way : 0;
  guidance.currentNode = node;
  state.currentNode = ToU16Index(node);
  state.currentRoad.clear();
  // The name may lie far ahead, so it is looked for only once for each maneuver.
  const ManeuverNode* maneuver =
      fix.matched && node != kNoIndex ? guidance.maneuvers->nodes[node].nextManeuver : nullptr;
  if (!maneuver) {
    state.nextRoad.clear();
  } else if (maneuver->index != state.nextNode) {
    state.nextRoad = NextRoadName(*maneuver);
  }
  state.nextKind = state.afterKind = PanelKind::kNone;
  state.distToManeuver = state.distNextToAfter = kUnset;
  state.nextNode = state.afterNode = kNoIndex16;
  if (!fix.matched) return;
  if (node != kNoIndex) return DescribeRoadAhead(*guidance.maneuvers, node, state);
  if (!fix.router || !fix.router->Cache()) return;
  const uint32_t street = fix.router->Cache()->Street(static_cast<uint32_t>(std::abs(fix.way)));
  state.currentRoad = fix.router->Source().GetObjectName(street).substr(0, kMaxRoadName);
}

// On the last element it is the way to the finish, which grows again once the car has passed it. Beyond the border of a
// chart the car is on its way still, and the result is negative.
double MetresToNodeEnd(const jRouteRecord& route, const ManeuverNode& node, const GuidanceFix& fix) {
  if (node.next) return RemainingOnEdge(fix.projection, fix.way < 0) * route.MetresPerUnit();
  const double ahead = (route.finish.along - fix.projection.along) * (fix.way < 0 ? -1 : 1);
  return (route.finishKind == RouteEndKind::kBorder ? ahead : std::abs(ahead)) * route.MetresPerUnit();
}

void MeasureRest(RouteGuidance& guidance, const GuidanceFix& fix) {
  const jRouteRecord& route = guidance.maneuvers->route;
  RouteTotals& totals = guidance.totals;
  if (guidance.currentNode == kNoIndex) {
    totals.distToEndM = route.lengthM;
    totals.timeToEndSec = route.timeSec;
    totals.offRouteM = GeoDistanceMeters(fix.fix.position, route.start.matched);
    return;
  }
  const ManeuverNode& node = guidance.maneuvers->nodes[guidance.currentNode];
  const double aheadM = MetresToNodeEnd(route, node, fix);
  // An element that the car was never matched to leads to no maneuver.
  if (guidance.lastElement != 0) {
    guidance.state.distToManeuver = std::max(node.distToManeuver - node.length + aheadM, 0.0);
  }
  const double restM = std::max(aheadM, 0.0);
  totals.distToEndM = restM + (node.next ? node.next->distToEnd : 0);
  totals.timeToEndSec =
      CalcTimeSec(restM, route.items[node.index].speed * 3.6) + (node.next ? node.next->timeToEnd : 0);
  totals.offRouteM = GeoDistanceMeters(fix.fix.position, fix.position);
}

void PlaceCar(GuidanceState& state, const GuidanceFix& fix) {
  state.fix = fix.fix;
  RouteEndpoint& car = state.routePosition;
  car.position = fix.matched ? fix.position : fix.fix.position;
  car.speedKmh = fix.fix.speedKmh;
  car.courseDeg = fix.fix.courseDeg;
  car.height = fix.matched ? fix.projection.height : int16_t{0};
  if (fix.matched && fix.projection.bearingDeg) {
    car.courseDeg = NormalizeDeg180(*fix.projection.bearingDeg + (fix.way < 0 ? 180 : 0));
  }
}

}  // namespace

std::shared_ptr<const ManeuverList> Guidance::BuildManeuvers(MapRouter& router, const jRouteRecord& record,
                                                             const jRouteRecord* next, MapRouter* nextRouter) {
  return BuildManeuverList(router, record, next, nextRouter);
}

std::vector<RouteItem> Guidance::BuildRouteItems(const ManeuverList& maneuvers) { return MakeRouteItems(maneuvers); }

void Guidance::OnRouteSet(const RouteGuidance& guidance) {
  announcer_.SetRoute(guidance.maneuvers ? &guidance.maneuvers->route : nullptr);
}

void Guidance::SetWarnings(const jRouteSettings& settings) {
  announcer_.SetWarnings(
      {settings.warnSec, settings.warnShortDist, settings.warnLongDist, settings.warnLongDistPeriodic});
}

void Guidance::GenerateInstructions(RouteGuidance& guidance, const GuidanceFix& fix) {
  NoteMovement(guidance, fix);
  const uint32_t node = guidance.maneuvers && fix.node < guidance.maneuvers->nodes.size() ? fix.node : kNoIndex;
  guidance.maneuverNode = fix.matched ? node : kNoIndex;
  guidance.matchDetail = fix.projection;
  const PlaceOnElement place =
      node != kNoIndex ? PlaceOnRoute(guidance.maneuvers->route, node, fix) : PlaceOnElement{kNoIndex, 0};
  guidance.polylinePoint = place.segment;
  guidance.segmentFraction = place.t;

  const bool wasReset = !guidance.state.fix.position.IsSet();
  const bool isNewElement = fix.way != guidance.lastElement || node != guidance.currentNode || wasReset;
  if (isNewElement) EnterElement(guidance, fix, node);
  if (guidance.maneuvers) MeasureRest(guidance, fix);
  PlaceCar(guidance.state, fix);
  guidance.state.totals = guidance.totals;
  if (guidance.state.distToManeuver >= 0) Announce(guidance, fix, isNewElement);
}

void Guidance::Announce(const RouteGuidance& guidance, const GuidanceFix& fix, bool isNewElement) {
  const ManeuverNode& next = *guidance.maneuvers->nodes[guidance.currentNode].nextManeuver;
  const double distanceM = guidance.state.distToManeuver;
  if (isNewElement) {
    const bool isFollowed = next.next && next.next->distToManeuver <= maneuvers::kThenM;
    announcer_.SetManeuvers(next, isFollowed ? next.next->nextManeuver : nullptr, distanceM, fix.tick);
  }
  if (guidance.moving && announcer_.IsAbout(next)) announcer_.Update(distanceM, fix.fix.speedKmh, fix.tick);
}
