#include "guidance/maneuvers/ClearWords.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "guidance/maneuvers/EdgeGeometry.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

constexpr double kPointsBack = 180 - kHalfTurn;
// Nobody is sure which of two roads fits better when they differ by less.
constexpr double kDoubt = 8;
constexpr double kLeadsBack = 100;  // Beside a gentler turn, one of more degrees is the sharp one.
constexpr double kNoFit = std::numeric_limits<double>::infinity();

struct SeenRoad {
  double angle = 0;  // positive on the side to which the route turns
  double bend = 0;   // how far the road seems to turn off when nothing is said
};

bool LeadsAhead(const SeenRoad& road) { return std::fabs(road.angle) < kBendIsTurn; }

// Tells how badly a road fits the words.
double Misfit(ManeuverType words, const SeenRoad& road) {
  switch (words) {
    case kNone:
      return road.bend;
    case kKeepCentre:
      return LeadsAhead(road) ? std::fabs(road.angle) : kNoFit;
    case kKeepSide:
      return LeadsAhead(road) ? -road.angle : kNoFit;
    case kKeepOtherSide:
      return LeadsAhead(road) ? road.angle : kNoFit;
    case kTurn:
      return road.angle >= kKeepLimit && road.angle < kTurnLimit ? std::fabs(road.angle - 90) : kNoFit;
    case kSharpTurn:
      return road.angle > kLeadsBack ? -road.angle : kNoFit;
    default:
      return 0;
  }
}

struct SeenJunction {
  SeenRoad chosen;
  std::vector<SeenRoad> others;
  bool leavesMainRoad = false;
  bool onlyLesserRoadsLeave = false;  // from the driver's own street, on which the route stays

  bool Mean(ManeuverType words) const {
    const double misfit = Misfit(words, chosen);
    const auto fitsWorse = [&](const SeenRoad& road) { return Misfit(words, road) >= misfit + kDoubt; };
    if (misfit == kNoFit || !std::ranges::all_of(others, fitsWorse)) return false;
    if (words == kNone) return !leavesMainRoad && chosen.angle < kBendIsTurn;
    return !(words == kKeepSide || words == kKeepOtherSide) || std::ranges::any_of(others, LeadsAhead);
  }
  // The roads on one side are counted from the sharpest turn on. Returns 0 for the first.
  uint32_t CountRoads() const {
    const auto isBefore = [&](const SeenRoad& road) { return road.angle >= chosen.angle && road.angle < kPointsBack; };
    const auto before = std::ranges::count_if(others, isBefore);
    return before > 0 ? static_cast<uint32_t>(before) + 1 : 0;
  }
};

SeenJunction LookAt(const ManeuverNode& node) {
  const ManeuverEdge &arriving = node.edge, &chosen = node.next->edge;
  const bool hasName = arriving.yard != kNoIndex;  // Drivers know their street by its name.
  const auto isOwnStreet = [&](const ManeuverEdge& road) { return hasName && road.roadId == arriving.roadId; };
  const auto see = [&](const ManeuverEdge& road) {
    double bend = std::fabs(road.relAngleMirrored);
    if (isOwnStreet(road)) bend -= kKeepLimit;
    if (road.rank < arriving.rank) bend += kStraightMargin;
    if (IsRampKind(road.kind) && !IsRampKind(arriving.kind)) bend += kKeepLimit;
    return SeenRoad{road.relAngleMirrored, bend};
  };
  SeenJunction junction;
  junction.chosen = see(chosen);
  junction.onlyLesserRoadsLeave = isOwnStreet(chosen) && chosen.rank == arriving.rank;
  for (const ManeuverEdge& branch : Choices(node)) {
    if (IsMuchSlower(node, branch)) continue;
    junction.others.push_back(see(branch));
    junction.leavesMainRoad |= branch.rank == arriving.rank && chosen.rank < arriving.rank;
    junction.onlyLesserRoadsLeave &= branch.rank < arriving.rank;
  }
  return junction;
}

}  // namespace

void ChooseClearWords(ManeuverNode& node) {
  if (node.type == kUturn || node.type == kMerge) return;
  const SeenJunction junction = LookAt(node);
  if (junction.others.empty()) return;
  const bool isTurn = node.type == kTurn || node.type == kSharpTurn;
  const uint32_t count = junction.CountRoads();
  if (node.type == kTurn && count != 0) {
    node.count = count;
    return;
  }
  if (junction.onlyLesserRoadsLeave && !isTurn && junction.Mean(kNone)) node.type = kNone;
  if (junction.Mean(node.type)) return;
  for (const ManeuverType words : {kNone, kKeepSide, kKeepOtherSide, kTurn, kKeepCentre, kSharpTurn}) {
    if (!junction.Mean(words)) continue;
    node.type = words;
    if (words == kTurn) node.count = count;
    return;
  }
  const auto isApart = [&](const SeenRoad& road) { return std::fabs(road.angle - junction.chosen.angle) >= kDoubt; };
  if (count == 0 || junction.chosen.angle < kSlightBend || !std::ranges::all_of(junction.others, isApart)) return;
  node.type = kTurn;
  node.count = count;
}

bool MeanChosenRoad(ManeuverType words, const ManeuverNode& node) { return LookAt(node).Mean(words); }

bool PointsBack(const ManeuverNode& node) {
  return !Choices(node).empty() && node.next->edge.relAngleMirrored >= kPointsBack;
}

}  // namespace maneuvers
