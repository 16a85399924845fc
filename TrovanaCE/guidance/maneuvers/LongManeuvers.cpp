#include "guidance/maneuvers/LongManeuvers.h"

#include <algorithm>

#include "VmJCore/Route/roads/MapRouter.h"
#include "guidance/maneuvers/EdgeGeometry.h"
#include "guidance/maneuvers/JunctionWords.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

// After a shorter stretch of roundabout the driver still remembers which exit to take.
constexpr double kRemindOfExitM = 100;

// An exit may lead sharply back, so its side is told by the way round from the ring behind the car. Farther on a small
// roundabout bends across the exit, so only the first metres count.
bool LeavesToTheLeft(const ManeuverNode& node, const ManeuverEdge& exit, const ManeuverEdge& ring) {
  const double behind = node.edge.endCornerAngle + 180;
  return NormalizeDeg360(exit.startCornerAngle - behind) < NormalizeDeg360(ring.startCornerAngle - behind);
}

// True when the link is no mere connection for a car that comes to it from the other road, or leaves it there.
bool Outranks(const ManeuverEdge& link, const ManeuverEdge& other) {
  return link.rank > other.rank || other.speed <= link.speed / 2;
}

bool IsTwoStepUTurn(const ManeuverContext& context, const ManeuverNode& node) {
  // At a fork the driver doesn't see yet that one of the roads turns back, so he hears which to take.
  if (!node.next->next || !(node.type == kTurn || node.type == kSharpTurn)) return false;
  // A silent first step would hide the second, and the second may be a maneuver of another sort.
  if (!node.announce || node.next->type == kRoundabout || node.next->type == kUturn) return false;
  const uint64_t unit = context.minUseEdge;
  const ManeuverNode* back = node.next->next;
  if (back->edge.graphLength < 2 * unit / 3 && back->next) back = back->next;
  if (Separation(node.edge.endAngle, back->edge.startAngle) < kTurnLimit) return false;

  const ManeuverEdge& link = node.next->edge;
  if (link.graphLength > (link.kind == kCrossover ? 2 * unit : 3 * unit / 2)) return false;
  // A link that outranks both its neighbours is a road of its own.
  return link.graphLength <= unit || !Outranks(link, node.edge) || !Outranks(link, node.next->next->edge);
}

// Two different streets are reached by two turns, however short the link between them is. Where a name is missing, two
// carriageways pass for one street.
bool MayBeOneStreet(const ManeuverEdge& a, const ManeuverEdge& link, const ManeuverEdge& b) {
  if (a.kind == kYard || link.kind == kYard || link.kind == kParking || b.kind == kParking) return false;
  return std::max(a.yard, b.yard) == kNoIndex ? !a.twoWay && !b.twoWay : a.yard == b.yard;
}

}  // namespace

bool RoundaboutTracker::TrackRoundabout(ManeuverNode& node) {
  const ManeuverEdge& chosen = node.next->edge;
  if (chosen.kind != kRoundaboutRoad) {
    if (!entry_) return false;
    Leave(node);
    return true;
  }
  if (!entry_) {
    entry_ = &node;
    node.type = kRoundabout;
    node.count = node.count2 = 1;
  }
  // A route that begins on the roundabout passes exits from its first junction on.
  if (node.edge.kind != kRoundaboutRoad) return true;
  for (const ManeuverEdge& exit : node.branches) {
    if (!exit.allowed || exit.kind == kRoundaboutRoad) continue;
    ++(LeavesToTheLeft(node, exit, chosen) ? entry_->count2 : entry_->count);
  }
  return true;
}

// There is no way out to tell the side, but the exits lie on the outside, which is the driver's own side.
void RoundaboutTracker::End(bool leftTraffic, ManeuverNode* beyond) {
  if (!entry_) return;
  const bool goesOn = beyond && beyond->type == kRoundabout;
  entry_->left = goesOn ? beyond->left : leftTraffic;
  if (entry_->left) entry_->count = entry_->count2;
  if (!goesOn) return;
  entry_->count += beyond->count - 1;
  beyond->announce = false;  // Before the border its own count would be too low.
}

// Only the exits on the side where the route leaves count.
void RoundaboutTracker::Leave(ManeuverNode& node) {
  const ManeuverEdge& exit = node.next->edge;
  const auto ring = std::ranges::find_if(node.branches, [](auto& b) { return b.allowed && b.kind == kRoundaboutRoad; });
  const bool left = ring != node.branches.end() && LeavesToTheLeft(node, exit, *ring);
  entry_->left = node.left = left;
  if (left) entry_->count = entry_->count2;
  node.type = kTurn;
  node.announce = node.length > kRemindOfExitM && exit.relAngleMirrored > kForkSpread;
  entry_ = nullptr;
}

void DetectTwoStepUTurns(const ManeuverContext& context, std::span<ManeuverNode> nodes) {
  for (ManeuverNode& node : nodes.first(nodes.size() - 1)) {
    ManeuverNode& link = *node.next;
    const bool leadsBack = node.type == kSharpTurn && std::fabs(node.turnAngle) >= kTurnLimit;
    if (leadsBack && !node.edge.twoWay && !link.edge.twoWay && node.edge.yard == link.edge.yard) {
      node.type = kUturn;  // The route crosses from one carriageway to the other.
    } else if (IsTwoStepUTurn(context, node) && MayBeOneStreet(node.edge, link.edge, link.next->edge)) {
      node.type = kUturn;
      node.count = 0;
      link.type = kNone;
    }
  }
}

// The driver may turn anywhere on the stretch that is driven twice, so the announcement comes where it begins.
void DetectTurnBack(std::span<ManeuverNode> nodes) {
  for (ManeuverNode& node : nodes.first(nodes.size() - 1)) {
    if (node.type != kUturn || node.next->edge.element != -node.edge.element) continue;
    node.type = kTurnBack;
    ManeuverNode* begin = node.prev;
    if (!begin) continue;
    const ManeuverNode* back = node.next->next;
    for (; begin->prev && back && back->next; back = back->next, begin = begin->prev) {
      if (begin->type != kNone || begin->edge.element != -back->edge.element) break;
    }
    // The turn that leads into the stretch still has to be announced.
    if (begin->type != kNone && begin->type != kMerge) continue;
    begin->type = kTurnBackStretch;
    begin->announce = false;
  }
}

bool IsHighwayMerge(const ManeuverNode& node) {
  return node.objectTo == kHighway &&
         std::ranges::any_of(node.branches, [](const ManeuverEdge& b) { return IsHighwayCategory(b.category); });
}

// The record ends in the middle of a road, so the road's continuation is the fork's one branch.
void ClassifyYardGate(const ManeuverContext& context, ManeuverNode& last, const jRouteRecord& route,
                      const jRouteRecord& next, MapRouter& nextRouter) {
  const auto before = std::find_if(route.points.rbegin(), route.points.rend(),
                                   [&](PlanePoint point) { return point != route.points.back(); });
  if (before == route.points.rend()) return;
  last.edge.endAngle = DirectionAngle(*before, route.points.back());
  ManeuverEdge straightOn = last.edge;
  straightOn.startAngle = last.edge.endAngle;
  straightOn.relAngle = straightOn.relAngleMirrored = 0;

  const ManeuverContext nextContext(nextRouter.Source().MetresPerUnit());
  ManeuverEdge chosen = MakeManeuverEdge(nextContext, nextRouter, next.ways.front(), &next.items.front());
  last.turnAngle = chosen.relAngle = AngleDiffDeg(chosen.startAngle, last.edge.endAngle);
  chosen.relAngleMirrored = std::fabs(chosen.relAngle);
  last.left = chosen.relAngle < 0;
  last.branches = {straightOn};
  ChooseWords(context, last, chosen);
  (route.layer == RouterKind::kRoads ? last.objectTo : last.objectAt) = kYard;
}

}  // namespace maneuvers
