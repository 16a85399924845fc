#include "guidance/maneuvers/JunctionWords.h"

#include <algorithm>
#include <vector>

#include "guidance/maneuvers/EdgeGeometry.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

constexpr double kPointsBack = 180 - kHalfTurn;  // Nobody looks so far back for "turn right".
constexpr double kLeadsBack = 100;               // Beside a gentler turn, one of more degrees is the sharp one.
// Nobody is sure which of two roads is meant when they differ by less.
constexpr double kDoubt = 8;
// Told nothing, the driver decides at a glance, and needs a greater difference.
constexpr double kDoubtInSilence = 20;

struct SeenRoad {
  double angle = 0;  // positive on the side to which the route turns
  double bend = 0;   // how far the road seems to turn off when nothing is said

  bool LeadsAhead() const { return std::fabs(angle) < kBendIsTurn; }
  bool IsTurn() const { return angle >= kKeepLimit && angle < kPointsBack; }
  double FromRightAngle() const { return std::fabs(angle - 90); }
};

struct SeenJunction {
  SeenRoad chosen;
  std::vector<SeenRoad> others;
  double maxSilentBend = kHalfTurn;

  bool OthersAre(auto rule) const { return std::ranges::all_of(others, rule); }

  bool IsFoundInSilence() const {
    const double least = chosen.bend + std::max(chosen.bend, kDoubtInSilence);
    return chosen.angle < maxSilentBend && OthersAre([&](const SeenRoad& road) { return road.bend >= least; });
  }
  // From a half turn on, only roads close together are a fork.
  bool IsFork() const {
    const double spread = chosen.angle < kHalfTurn ? 2 * kBendIsTurn : kForkSpread;
    return chosen.LeadsAhead() && std::ranges::any_of(others, [&](const SeenRoad& road) {
             return road.LeadsAhead() && std::fabs(road.angle - chosen.angle) < spread;
           });
  }
  bool IsOutermostAhead(double side) const {
    return OthersAre(
        [&](const SeenRoad& road) { return !road.LeadsAhead() || side * (chosen.angle - road.angle) > 0; });
  }
  bool IsStraightest() const {
    const double least = chosen.angle + std::max(chosen.angle, kDoubt);
    return chosen.LeadsAhead() && OthersAre([&](const SeenRoad& road) { return std::fabs(road.angle) >= least; });
  }
  // True for the sharper of two turns when a driver who hears "turn right" would rather take the other.
  bool IsSharperTurn() const {
    const double leastFit = chosen.FromRightAngle() + kDoubt;
    return chosen.angle > kLeadsBack && OthersAre([&](auto& road) { return road.angle < chosen.angle - kDoubt; }) &&
           !OthersAre([&](auto& road) { return !road.IsTurn() || road.FromRightAngle() >= leastFit; });
  }
  // The roads on one side are counted from the sharpest turn on. Returns 0 for the first.
  uint32_t CountRoads() const {
    const auto isBefore = [&](const SeenRoad& road) { return road.angle >= chosen.angle && road.angle < kPointsBack; };
    const auto before = std::ranges::count_if(others, isBefore);
    return before > 0 ? static_cast<uint32_t>(before) + 1 : 0;
  }

  ManeuverType PlainestWords() const {
    if (chosen.angle >= kSharpLimit) return kUturn;
    if (IsFoundInSilence()) return kNone;
    if (IsFork() && IsOutermostAhead(1)) return kKeepSide;
    if (IsFork() && IsOutermostAhead(-1)) return kKeepOtherSide;
    if (chosen.angle < kSlightBend || (chosen.angle < kKeepLimit && IsStraightest())) return kKeepCentre;
    return chosen.angle >= kPointsBack || IsSharperTurn() ? kSharpTurn : kTurn;
  }
};

SeenJunction LookAt(const ManeuverContext& context, const ManeuverNode& node, const ManeuverEdge& chosen) {
  const ManeuverEdge& arriving = node.edge;
  const bool hasName = arriving.yard != kNoIndex;  // Drivers know their street by its name.
  const auto see = [&](const ManeuverEdge& road, bool isMinor) {
    double bend = std::fabs(road.relAngleMirrored);
    if (hasName && road.roadId == arriving.roadId) bend -= kKeepLimit;
    if (isMinor || (IsRampKind(road.kind) && !IsRampKind(arriving.kind))) {
      bend += kHalfTurn;
    } else if (road.rank < arriving.rank) {
      bend += kStraightMargin;
    }
    return SeenRoad{road.relAngleMirrored, bend};
  };
  SeenJunction junction;
  junction.chosen = see(chosen, false);
  bool staysOnMainRoad = chosen.rank >= arriving.rank, leavesMainRoad = false;
  for (const ManeuverEdge& branch : Choices(node)) {
    if (IsMuchSlower(node, branch)) continue;
    junction.others.push_back(see(branch, IsMinorBranch(context, node, branch)));
    staysOnMainRoad &= branch.rank < arriving.rank || std::fabs(branch.relAngle) >= kPointsBack;
    leavesMainRoad |= branch.rank == arriving.rank && chosen.rank < arriving.rank;
  }
  // A main road may bend far, and yet the driver stays on it. He also stays when the route leaves it.
  if (staysOnMainRoad) junction.maxSilentBend = kBendIsTurn;
  if (leavesMainRoad) junction.maxSilentBend = 0;
  return junction;
}

// A smooth curve may end as far round as a corner, and yet nobody takes it for a turn.
bool IsCorner(const ManeuverEdge& arriving, const ManeuverEdge& chosen) {
  const double corner = Separation(arriving.endCornerAngle, chosen.startCornerAngle);
  return std::min(corner, Separation(arriving.endAngle, chosen.startAngle)) >= kBendIsTurn;
}

}  // namespace

void ChooseWords(const ManeuverContext& context, ManeuverNode& node, const ManeuverEdge& chosen) {
  const SeenJunction junction = LookAt(context, node, chosen);
  const double x = junction.chosen.angle;
  if (junction.others.empty()) {
    node.type = IsCorner(node.edge, chosen) ? kTurn : kNone;
  } else {
    node.type = junction.PlainestWords();
  }
  // Who leaves a side road hears of each bend.
  const bool leavesSideRoad = node.edge.kind == kSideRoad && chosen.kind != kSideRoad;
  if (node.type == kNone && leavesSideRoad && x >= kSlightBend) node.type = x < kKeepLimit ? kKeepSide : kTurn;
  if (node.type == kTurn) node.count = junction.CountRoads();
}

bool LeadsStraightAhead(const ManeuverContext& context, const ManeuverNode& node) {
  return LookAt(context, node, node.next->edge).IsStraightest();
}

}  // namespace maneuvers
