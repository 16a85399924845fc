#include "guidance/maneuvers/RoadObjects.h"

#include <algorithm>
#include <initializer_list>

#include "VmJCore/Route/graph/RoadTables.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

bool IsOneOf(uint32_t value, std::initializer_list<uint32_t> set) { return std::ranges::count(set, value) != 0; }

// Returns the road object to name for a road that comes soon after the maneuver, or 0.
uint32_t RoadObjectAfter(const ManeuverEdge& edge) {
  if (edge.kind == kBridge) return kBridge;
  if (edge.category == 9 || edge.category == 16) return kHighway;
  if (IsOneOf(edge.kind, {kSideRoad, kTunnel, kViaduct, kFuel, kParking})) return edge.kind;
  return IsQuayKind(edge.kind) ? uint32_t{kQuay} : 0;
}

// True when the junction behind `earlier` has a road that the driver could take for the maneuver.
bool HasConfusableRoad(const ManeuverNode& earlier, const ManeuverNode& maneuver) {
  return std::ranges::any_of(earlier.branches, [&](const ManeuverEdge& branch) {
    const bool isOnLeft = AngleDiffDeg(branch.startAngle, earlier.next->edge.startAngle) < 0;
    constexpr uint32_t kBigRoadKmh = 40, kBigRoadRank = 10;
    constexpr int kNearlyAsFastKmh = 10;
    const bool isFast = branch.speed >= kBigRoadKmh || branch.speed + kNearlyAsFastKmh > earlier.edge.speed;
    const bool isBig = isFast && branch.rank >= kBigRoadRank;
    return branch.allowed && isOnLeft == (maneuver.turnAngle < 0) && (IsRampKind(branch.kind) || isBig);
  });
}

bool IsSameStretch(const ManeuverNode& a, const ManeuverNode& b) {
  return a.objectAt == b.objectAt && a.edge.category == b.edge.category &&
         (a.objectAt == kHighway || a.edge.yard == b.edge.yard);
}

// True when a driver who hears the word for a maneuver before an earlier junction could take this road there.
bool MayBeMeant(const ManeuverNode& maneuver, const ManeuverNode& earlier, const ManeuverEdge& branch) {
  const auto isBetween = [](double angle, double least, double most) { return angle > least && angle < most; };
  const double side = GoesLeft(maneuver) ? -1 : 1, besideRoute = branch.relAngle - earlier.turnAngle;
  if (!branch.allowed) return false;
  if (maneuver.type == kKeepCentre) return isBetween(std::fabs(besideRoute), kKeepLimit, kTurnLimit);
  // A road that leaves at nearly a right angle begins as a fork does.
  if (IsKeep(maneuver.type)) return isBetween(side * besideRoute, kSlightBend, 90);
  const bool isTurn = maneuver.type == kTurn || maneuver.type == kSharpTurn;
  return isTurn && isBetween(side * branch.relAngle, kKeepLimit, kTurnLimit);
}

// True when a driver who was told of a turn would take the route's bend at an earlier junction for it, since another road
// leads to the other side there.
bool SeemsToBeTurn(const ManeuverNode& turn, const ManeuverNode& earlier) {
  constexpr double kWideForkDeg = 80;
  if (turn.type != kTurn && turn.type != kSharpTurn) return false;
  const double side = turn.left ? -1 : 1, bend = side * earlier.turnAngle;
  return std::ranges::any_of(earlier.branches, [&](const ManeuverEdge& branch) {
    const double apart = bend - side * branch.relAngle;
    return branch.allowed && apart > 0 && bend > (apart < kWideForkDeg ? kSlightBend : kKeepLimit);
  });
}

// Sets markDistance, and on a bridge which of its junctions is meant.
void CountSideRoads(const ManeuverContext& context, ManeuverNode& node) {
  constexpr double kCountFromM = 500, kDoubtM = 100, kMinMarkM = 300;
  const bool isOnBridge = node.objectAt == kBridge || node.objectAt == kViaduct;
  if (!node.announce || !(node.type == kTurn || node.type == kSharpTurn || node.type == kKeepSide)) return;
  if (!isOnBridge && !IsOneOf(node.edge.category, {1, 2, 3})) return;

  uint64_t units = 0;
  uint32_t sideRoads = 0;
  double lastSideRoadM = 0;
  bool hasCounted = false;
  for (const ManeuverNode* earlier = node.prev; earlier; earlier = earlier->prev) {
    units += earlier->next->edge.length;
    const double backM = static_cast<double>(units) * context.metresPerUnit;
    bool ends = !IsSameStretch(*earlier, node);
    if (!ends && backM > kCountFromM && !hasCounted) {
      if (lastSideRoadM != 0 && kCountFromM - lastSideRoadM < kDoubtM) return;
      if (isOnBridge) node.count = sideRoads != 0 ? sideRoads + 1 : 0;
      hasCounted = true;
    }
    if (!ends && HasConfusableRoad(*earlier, node)) {
      ++sideRoads;
      lastSideRoadM = backM;
      ends = !isOnBridge;
    }
    if (!ends) continue;
    if (backM > kMinMarkM) node.markDistance = RoundToUint(backM);
    return;
  }
}

// A bridge that was named with the maneuver onto it isn't named again.
void DropBridgeRepeat(const ManeuverContext&, ManeuverNode& node) {
  if (node.objectAt != kBridge) return;
  const ManeuverNode* before = node.prev;
  while (before && before->edge.kind == kBridge) before = before->prev;
  if (!before || before->type != kNone) node.objectAt = 0;
}

void FindObjectSoonAfter(const ManeuverContext& context, ManeuverNode& node) {
  uint64_t units = node.next->edge.graphLength;
  for (ManeuverNode* ahead = node.next->next; ahead && units <= context.maxMarker; ahead = ahead->next) {
    units += ahead->edge.graphLength;
    if (RoadObjectAt(ahead->edge) == 0) continue;
    if (ahead->type != kNone) return;
    node.objectAhead = RoadObjectAfter(ahead->edge);
    if (IsQuayKind(node.objectAt) && node.objectAt == node.objectAhead) {
      node.objectAt = node.objectAhead = ahead->edge.kind = 0;  // The car is on that quay already.
    }
    return;
  }
}

// A ramp is named after what it leads to.
void FindObjectBehindRamp(ManeuverNode& node) {
  const bool isOnRamp = IsRampKind(node.edge.kind);
  const ManeuverNode* ahead = node.next->next;
  while (ahead && ahead->edge.kind == kRamp) ahead = isOnRamp ? nullptr : ahead->next;
  if (ahead) node.objectAhead = RoadObjectAfter(ahead->edge);
  if (isOnRamp && node.objectAhead == 0) node.objectTo = 0;
  if (node.objectAt == kRamp) node.objectAt = 0;
}

void FindObjectsAhead(const ManeuverContext& context, ManeuverNode& node) {
  if (node.type == kNone) return;
  node.objectTo = RoadObjectAt(node.next->edge);
  if (node.objectTo == 0) {
    FindObjectSoonAfter(context, node);
  } else if (node.objectTo == kRamp) {
    FindObjectBehindRamp(node);
  } else if (node.objectTo == node.edge.kind || node.objectTo == node.objectAt) {
    node.objectAt = node.objectTo = 0;
  }
}

void FindCrossingLandmark(const ManeuverContext&, ManeuverNode& node) {
  if (!node.announce || node.type != kTurn) return;
  for (const ManeuverEdge& branch : node.branches) {
    if (!branch.allowed || !IsOneOf(branch.kind, {kBridge, kUnderBridge, kBridgeQuay, kUnderViaduct, kCrossing}))
      continue;
    const uint32_t code = NormaliseRoadKind(branch.kind);
    const double angle = Separation(node.next->edge.startAngle, branch.startAngle);
    constexpr double kSquareToleranceDeg = 40;  // Only a road that crosses at about a right angle is a landmark.
    if (angle < 90 - kSquareToleranceDeg || angle > 90 + kSquareToleranceDeg) continue;
    if (code == NormaliseRoadKind(node.objectTo) || code == NormaliseRoadKind(node.objectAt)) continue;
    node.landmark = code;
    return;
  }
}

}  // namespace

uint32_t RoadObjectAt(const ManeuverEdge& edge) {
  if (IsHighwayCategory(edge.category)) return kHighway;
  if (IsRampKind(edge.kind)) return kRamp;
  const bool isNamed = IsOneOf(edge.kind, {kSideRoad, kBridge, kTunnel, kUnderBridge, kViaduct, kUnderViaduct,
                                           kCrossing, kFuel, kParking, kQuay, kBridgeQuay});
  return isNamed ? edge.kind : 0;
}

SimilarJunction FindSimilarJunction(const ManeuverNode& maneuver) {
  constexpr double kFarM = 1000;
  double metres = 0;
  for (const ManeuverNode* node = &maneuver; metres < kFarM; node = node->prev) {
    ManeuverNode* earlier = node->prev;
    if (!earlier || earlier->type != kNone) break;
    metres += node->length;
    const auto isSimilar = [&](const ManeuverEdge& branch) { return MayBeMeant(maneuver, *earlier, branch); };
    if (std::ranges::any_of(earlier->branches, isSimilar) || SeemsToBeTurn(maneuver, *earlier))
      return {earlier, metres};
  }
  return {};
}

void AddRoadObjects(const ManeuverContext& context, std::span<ManeuverNode> nodes) {
  for (const auto pass : {CountSideRoads, DropBridgeRepeat, FindObjectsAhead, FindCrossingLandmark}) {
    for (ManeuverNode& node : nodes.first(nodes.size() - 1)) pass(context, node);
  }
}

}  // namespace maneuvers
