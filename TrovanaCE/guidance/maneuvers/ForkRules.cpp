// The rules for junctions with no branch or with one.
#include <algorithm>

#include "VmJCore/Route/graph/RoadTables.h"
#include "guidance/maneuvers/EdgeGeometry.h"
#include "guidance/maneuvers/JunctionRules.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

// True when the first speed is clearly the higher one. The factor grows with the gap.
bool SpeedGapFactor(int fast, int slow, double& factor) {
  if (slow + 9 >= fast) return false;
  if (fast < 130) factor *= (121.0 - slow) / (130 - fast);
  return fast <= 40 || fast > slow + 10;
}

struct Fork {
  const ManeuverContext& context;
  const ManeuverEdge& arriving;
  const ManeuverEdge& chosen;
  const ManeuverEdge& branch;
  double x = chosen.relAngleMirrored;
  double y = branch.relAngleMirrored;
  double separation = Separation(x, y);
  bool leavesMainRoad = arriving.rank > chosen.rank&& arriving.rank == branch.rank;
  bool leavesStreet = arriving.roadId != 0 && arriving.roadId == branch.roadId && arriving.roadId != chosen.roadId;
  bool leavesRoad = leavesMainRoad || (leavesStreet && std::fabs(y) < kHalfTurn);
  bool sameStreet = IsSameStreet(arriving, chosen);
  bool chosenDominates = Dominates(arriving, chosen, branch);

  // True when a two-way road goes on, and the branch leaves it across the oncoming traffic.
  bool PassesBranchAcross() const {
    if (context.ToOwnSide(branch.relAngle) >= context.ToOwnSide(chosen.relAngle)) return false;
    if (!arriving.twoWay || !chosen.twoWay || leavesRoad) return false;
    if (!chosenDominates && Dominates(arriving, branch, chosen)) return false;
    // Of two equal roads, the one that lies clearly straighter goes on.
    const bool goesOn = chosenDominates || sameStreet || (std::fabs(y) >= 2 * x && separation > kStraightMargin);
    return goesOn && (x <= kSlightBend || x / kSlightBend * x < std::fabs(y));
  }

  bool StaysOnFasterRoad() const {
    double factor = 1;
    return separation > kSlightBend && std::fabs(y) > kSlightBend && branch.kind != kSlipRoad && sameStreet &&
           chosenDominates && SpeedGapFactor(arriving.speed, branch.speed, factor) &&
           SpeedGapFactor(chosen.speed, branch.speed, factor) &&
           x < kStraightTolerance * factor * std::min(separation / kSlightBend, 5.0);
  }

  bool GoesStraightOn() const {
    const double margin = kKeepLimit - (kStraightTolerance - x);
    const bool branchContinues = (arriving.kind == branch.kind && branch.kind != 0) || arriving.roadId == branch.roadId;
    return x < kStraightTolerance && separation > margin && std::fabs(y) > margin &&
           (arriving.kind == chosen.kind || sameStreet) && !branchContinues && branch.kind != kSlipRoad &&
           arriving.category == chosen.category && arriving.rank >= branch.rank;
  }

  ManeuverType ClassifyNarrow() const {
    // A ramp only leaves the road, but to a driver on a ramp the next one seems to go on.
    const bool branchLeaves = (branch.kind == kRamp || branch.kind == kSideRoad) && chosen.kind != branch.kind;
    if (branchLeaves && arriving.kind != branch.kind) return kNone;
    if (x >= y) return kKeepSide;
    return x < kBendIsTurn ? kKeepOtherSide : ClassifyByAngle(x);
  }

  ManeuverType ClassifyWide() const {
    // A main road may go on in a hairpin, and the driver with it.
    const bool isHairpin = leavesMainRoad && branch.twoWay && arriving.twoWay;
    const bool pointsBack = std::fabs(y) > 180 - kHalfTurn && !isHairpin;
    if (pointsBack && x < kHalfTurn) return kMerge;
    if (pointsBack) return x < kBendIsTurn ? kNone : ClassifyByAngle(x);
    if (!leavesRoad) {
      if (x < kSlightBend) return kNone;
      if (x < kKeepLimit && Separation(std::fabs(y), x) > kKeepLimit && branch.kind != kSlipRoad) return kNone;
    }
    if (x > y) return ClassifyByAngle(x, !leavesRoad, sameStreet);
    // Both bend to one side, and the gentler one is the way on unless the driver's own road is the other.
    if (x >= kBendIsTurn) return kTurn;
    return leavesMainRoad || leavesStreet ? kKeepOtherSide : kNone;
  }
};

}  // namespace

ManeuverType ClassifyBend(const ManeuverEdge& arriving, const ManeuverEdge& chosen) {
  // A smooth curve may end as far round as a corner, and yet nobody takes it for a turn.
  const double corner = Separation(arriving.endCornerAngle, chosen.startCornerAngle);
  return std::min(corner, Separation(arriving.endAngle, chosen.startAngle)) < kBendIsTurn ? kNone : kTurn;
}

ManeuverType ClassifyByAngle(double angle, bool requireBend, bool wideKeep) {
  if (requireBend && angle < kSlightBend) return kNone;
  if (angle < (wideKeep ? kHalfTurn : kKeepLimit)) return kKeepSide;
  if (angle < kTurnLimit) return kTurn;
  return angle < kSharpLimit ? kSharpTurn : kUturn;
}

bool IsSameStreet(const ManeuverEdge& arriving, const ManeuverEdge& other) {
  return arriving.yard != kNoIndex &&
         (arriving.yard == other.yard || (IsQuayKind(arriving.kind) && IsQuayKind(other.kind)));
}

bool Dominates(const ManeuverEdge& arriving, const ManeuverEdge& candidate, const ManeuverEdge& other) {
  if (arriving.category != candidate.category) return false;
  return candidate.rank > other.rank || (IsSameStreet(arriving, candidate) && candidate.speed > other.speed) ||
         other.speed <= candidate.speed / 2 ||
         ((candidate.category == 9 || candidate.category == 10) && other.category == 3);
}

ManeuverType ClassifyFork(const ManeuverContext& context, const ManeuverNode& node, const ManeuverEdge& chosen,
                          const ManeuverEdge& branch) {
  if (IsMinorBranch(context, node, branch)) return ClassifyBend(node.edge, chosen);
  if (node.edge.category == 1 && chosen.category == 1 && branch.kind == kRamp) return kNone;
  const Fork fork = {context, node.edge, chosen, branch};
  if (fork.PassesBranchAcross() || fork.StaysOnFasterRoad() || fork.GoesStraightOn()) return kNone;
  return fork.separation < kForkSpread ? fork.ClassifyNarrow() : fork.ClassifyWide();
}

}  // namespace maneuvers
