#include "guidance/maneuvers/CloseManeuvers.h"

#include <algorithm>
#include <ranges>

#include "VmJCore/Route/graph/RoadTables.h"
#include "guidance/maneuvers/JunctionWords.h"
#include "guidance/maneuvers/RoadObjects.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

bool IsKeepOrTurn(const ManeuverNode& node) { return IsKeep(node.type) || node.type == kTurn; }

// True when a driver who has been told of one turn could follow another road there. One that points back to the other side
// doesn't mislead him.
bool OffersOtherRoad(const ManeuverNode& node) {
  return std::ranges::any_of(node.branches, [](const ManeuverEdge& branch) {
    return branch.allowed && branch.relAngleMirrored > kBendIsTurn - 180;
  });
}

// True when the word for a turn to this side would mean a road that the driver only has to pass.
bool OffersTurn(const ManeuverNode& node, bool left) {
  return std::ranges::any_of(node.branches, [left](const ManeuverEdge& branch) {
    const double toSide = left ? -branch.relAngle : branch.relAngle;
    return branch.allowed && toSide > kKeepLimit && toSide < kTurnLimit;
  });
}

// True when a long stretch of minor one-way streets begins right behind the maneuver, before the next one.
bool LeadsToOneWayStretch(const ManeuverContext& context, const ManeuverNode& first, const ManeuverNode& second) {
  if (!context.specialMap || (first.type == kUturn && !first.edge.twoWay) || first.edge.kind == kBridge) return false;
  const double unitM = context.minUseEdge * context.metresPerUnit;
  double drivenM = 0, oneWayM = 0;
  for (const ManeuverNode* node = first.next; node != second.next; node = node->next) {
    const ManeuverEdge& edge = node->edge;
    drivenM += node->length;
    if (!edge.twoWay && edge.yard != kNoIndex && IsUnlistedRoad(edge.kind, edge.category)) {
      oneWayM += node->length;
    } else if (drivenM > 0.75 * unitM) {
      break;
    }
  }
  const ManeuverNode* behind = first.next->next;
  const bool leadsToBridge = behind && (behind->objectAt != 0 ? behind->objectAt : behind->objectTo) == kBridge;
  return oneWayM > (leadsToBridge ? 3.5 : 2) * unitM;
}

// Two bends to one side that add up to an ordinary turn become that turn, at the first junction. The way out of a
// roundabout stays a maneuver of its own.
bool MergeIntoOneTurn(ManeuverNode& first, ManeuverNode& second) {
  const bool left = GoesLeft(first);
  if (!IsKeepOrTurn(first) || !IsKeepOrTurn(second) || left != GoesLeft(second) || !second.next) return false;
  if (first.edge.kind == kRoundaboutRoad || OffersOtherRoad(second)) return false;
  if (IsKeep(first.type) && OffersTurn(first, left)) return false;
  const double bend = AngleDiffDeg(second.next->edge.startAngle, first.edge.endAngle);
  if (std::fabs(bend) < kKeepLimit || std::fabs(bend) >= kTurnLimit || (bend < 0) != left) return false;
  first.type = kTurn;
  first.left = left;
  first.announce = second.announce;
  first.count2 = second.count2;
  first.markDistance = second.markDistance;
  first.then = first.near = first.combined = first.oneway = false;
  first.turnAngle = second.turnAngle;
  first.objectAt = second.objectAt;
  first.objectTo = second.objectTo;
  first.objectAhead = second.objectAhead;
  first.landmark = second.landmark;
  second.type = kNone;
  return true;
}

// Returns the node to go on with.
ManeuverNode* LinkNearPair(ManeuverNode& first, ManeuverNode& second) {
  first.near = true;
  if (IsKeep(first.type) && second.type == kTurn && second.objectTo == kBridge && GoesLeft(first) == second.left) {
    first.type = kNone;
    first.then = first.near = false;
    return &second;
  }
  if (MergeIntoOneTurn(first, second)) return &first;
  if (first.objectAt != 0 || first.objectTo != 0 || first.landmark != 0) {
    if (IsQuayKind(first.objectAt) && (IsQuayKind(second.objectAt) || IsQuayKind(second.objectTo))) {
      second.objectAt = second.objectTo = 0;
    }
    return &second;
  }
  if (IsQuayKind(first.objectAhead) && IsQuayKind(second.objectTo)) first.objectAhead = 0;
  // The words for a pair have no room for "second, turn right".
  const bool isPlainPair = first.type == kTurn && second.type == kTurn && first.count == 0 && second.count == 0;
  first.combined = first.objectAhead == 0 && isPlainPair;
  return &second;
}

// The word for a turn can't wait until the car has passed a junction right before it that the driver would take for the
// place. So he hears of that one, too: "Go straight ahead, then turn right".
void GuidePastSimilarRoad(const ManeuverContext& context, const ManeuverNode& maneuver) {
  constexpr double kTooCloseM = 25;
  if (!maneuver.announce || maneuver.type == kNone || maneuver.type == kKeepCentre) return;
  if (maneuver.edge.kind == kRoundaboutRoad) return;
  const SimilarJunction similar = FindSimilarJunction(maneuver);
  if (similar.metres >= kTooCloseM) return;
  ManeuverNode& earlier = *similar.node;
  if (std::fabs(earlier.turnAngle) < kKeepLimit || LeadsStraightAhead(context, earlier)) {
    earlier.type = kKeepCentre;
  } else if (earlier.left == maneuver.left) {
    earlier.type = kTurn;
  }
}

// Returns the node to go on with, or null.
ManeuverNode* LinkToNextManeuver(const ManeuverContext& context, ManeuverNode& first) {
  double distanceM = 0;
  ManeuverNode* second = first.next;
  for (; second; second = second->next) {
    distanceM += second->length;
    if (second->type != kNone) break;
  }
  if (!second) return nullptr;
  if (LeadsToOneWayStretch(context, first, *second)) first.oneway = true;
  if (distanceM > kThenM || !first.announce || !second->announce) return second;
  // The driver turns round where he can, so the way from there isn't known.
  if (first.type == kTurnBack) return second;
  // A near pair is told without a distance, so a driver would take another such road in between for the second.
  if (distanceM <= kNearM && FindSimilarJunction(*second).node) return second;

  if (first.objectTo == second->objectTo) first.objectTo = 0;
  if (first.objectAhead == second->objectTo) first.objectAhead = 0;
  if (IsKeep(first.type) && IsKeep(second->type) && GoesLeft(first) == GoesLeft(*second)) return second;
  first.then = true;
  return distanceM > kNearM ? second : LinkNearPair(first, *second);
}

}  // namespace

void LinkCloseManeuvers(const ManeuverContext& context, std::span<ManeuverNode> nodes) {
  for (const ManeuverNode& node : nodes | std::views::reverse) GuidePastSimilarRoad(context, node);
  for (ManeuverNode* node = &nodes.front(); node && node->next && node->index < nodes.size();) {
    node = LinkToNextManeuver(context, *node);
  }
}

}  // namespace maneuvers
