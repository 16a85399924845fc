// The rules for junctions with two or more branches. "Above" means farther to the side of the turn than the chosen
// road, and "below" means the opposite.
#include <algorithm>
#include <optional>

#include "guidance/maneuvers/EdgeGeometry.h"
#include "guidance/maneuvers/JunctionRules.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

// True when nothing hints that the road goes on elsewhere.
bool StaysOnRoad(const ManeuverNode& node) {
  const ManeuverEdge &arriving = node.edge, &chosen = node.next->edge;
  const auto misleads = [&](const ManeuverEdge& branch) {
    return branch.roadId == arriving.roadId || branch.kind == kSlipRoad;
  };
  return (arriving.category == chosen.category || IsSameStreet(arriving, chosen)) &&
         std::ranges::none_of(Choices(node), misleads);
}

bool GoesStraightOn(const ManeuverNode& node) {
  const double x = node.next->edge.relAngleMirrored;
  const auto isApart = [&](const ManeuverEdge& branch) {
    return std::fabs(branch.relAngleMirrored - x) > x + kStraightMargin && branch.rank <= node.edge.rank;
  };
  return x < kSlightBend && StaysOnRoad(node) && std::ranges::all_of(Choices(node), isApart);
}

// The driver goes on without a word unless another road leads ahead too. Then the two are a fork, whatever else is there.
// Returns nothing when only a turn can tell the road.
std::optional<ManeuverType> ClassifyWayAhead(const ManeuverContext& context, const ManeuverNode& node) {
  const ManeuverEdge& chosen = node.next->edge;
  const double x = chosen.relAngleMirrored;
  const ManeuverEdge *below = nullptr, *above = nullptr;
  const ManeuverEdge* otherSide = nullptr;  // the nearest road away from the turn
  bool hasOwnSide = false;
  for (const ManeuverEdge& branch : Choices(node)) {
    if (IsMinorBranch(context, node, branch)) continue;
    const double y = branch.relAngleMirrored;
    hasOwnSide |= y >= 0;
    if (y < 0 && y > kHalfTurn - 180 && (!otherSide || y > otherSide->relAngleMirrored)) otherSide = &branch;
    if (std::fabs(y) >= kBendIsTurn && std::fabs(y - x) >= kForkSpread) continue;
    if (y < x && (!below || y > below->relAngleMirrored)) below = &branch;
    if (y >= x && (!above || y < above->relAngleMirrored)) above = &branch;
  }
  if (!below != !above) {
    const ManeuverType type = ClassifyFork(context, node, chosen, below ? *below : *above);
    // Where no road goes straight on, "keep left" would mean one to the left.
    return type == kKeepOtherSide && otherSide && x >= kKeepLimit ? kTurn : type;
  }
  if (below && (x >= kKeepLimit || std::fabs(below->relAngleMirrored) < x + kSlightBend)) {
    // The middle one of three isn't clearly the straightest. "Keep right" would mean the outer one if that lies near.
    if (above->relAngleMirrored - x >= kKeepLimit) return ClassifyFork(context, node, chosen, *below);
    return x < kSlightBend ? kKeepCentre : kTurn;
  }
  // Where no road goes straight on, one to the other side may seem to.
  if (!below && otherSide && !hasOwnSide && x >= kKeepLimit) return ClassifyFork(context, node, chosen, *otherSide);
  const bool findsIt = below || !otherSide || !hasOwnSide || IsSameStreet(node.edge, chosen);
  if (findsIt && StaysOnRoad(node)) return kNone;
  return x < kKeepLimit ? std::optional(kKeepCentre) : std::nullopt;
}

}  // namespace

ManeuverType ClassifyJunction(const ManeuverContext& context, const ManeuverNode& node) {
  const ManeuverEdge& chosen = node.next->edge;
  const auto isMinor = [&](const ManeuverEdge& branch) { return IsMinorBranch(context, node, branch); };
  if (std::ranges::all_of(Choices(node), isMinor)) return ClassifyBend(node.edge, chosen);
  if (GoesStraightOn(node)) return kNone;
  if (chosen.relAngleMirrored < kHalfTurn) {
    if (const std::optional<ManeuverType> type = ClassifyWayAhead(context, node)) return *type;
  }
  return ClassifyByAngle(chosen.relAngleMirrored);
}

}  // namespace maneuvers
