// The rules for junctions with two or more branches. "Above" means farther to the side of the turn than the chosen
// road, and "below" means the opposite.
#include <algorithm>
#include <optional>

#include "guidance/maneuvers/EdgeGeometry.h"
#include "guidance/maneuvers/JunctionRules.h"

namespace maneuvers {

using enum ManeuverType;

namespace {

constexpr double kNoneBelow = -179.9;
constexpr double kNoneAbove = 180;
constexpr double kBackwards = 170;

// It is empty when the rule doesn't decide.
using Verdict = std::optional<ManeuverType>;

// True when nothing hints that the road goes on elsewhere.
bool StaysOnRoad(const ManeuverNode& node) {
  const ManeuverEdge& arriving = node.edge;
  const auto misleads = [&](const ManeuverEdge& branch) {
    return branch.roadId == arriving.roadId || branch.kind == kSlipRoad;
  };
  return (arriving.category == node.next->edge.category || IsSameStreet(arriving, node.next->edge)) &&
         std::ranges::none_of(node.branches, misleads);
}

class Crossroads {
public:
  Crossroads(const ManeuverContext& context, const ManeuverNode& node);
  Verdict Classify() const;

private:
  bool GoesStraightOn() const;
  Verdict ClassifyWayAhead() const;
  Verdict ClassifyTwoBranches() const;
  Verdict ClassifyNarrow() const;
  bool IsClearDirection(double direction) const;

  const ManeuverContext& context_;
  const ManeuverNode& node_;
  const ManeuverEdge& chosen_;
  const double x_;
  const ManeuverEdge* best_;  // This is the most important branch.
  const bool staysOnRoad_;

  // These describe the branches that count. Forbidden branches that point back don't count.
  int counted_ = 0;
  double minY_ = kNoneAbove, maxY_ = kNoneBelow;
  double below_ = kNoneBelow, above_ = kNoneAbove;  // These are the angles of the chosen road's neighbours.
  bool hasBelow_ = false, hasAbove_ = false;
  double gapBelow_ = 180, gapAbove_ = 180;
};

Crossroads::Crossroads(const ManeuverContext& context, const ManeuverNode& node)
    : context_(context),
      node_(node),
      chosen_(node.next->edge),
      x_(chosen_.relAngleMirrored),
      best_(&node.branches.front()),
      staysOnRoad_(StaysOnRoad(node)) {
  for (const ManeuverEdge& branch : node.branches) {
    if (branch.rank > best_->rank || branch.speed > best_->speed) best_ = &branch;
    const double y = branch.relAngleMirrored;
    if (!branch.allowed && std::fabs(y) > kTurnLimit) continue;
    ++counted_;
    minY_ = std::min(minY_, y);
    maxY_ = std::max(maxY_, y);
    if (y < x_) below_ = std::max(below_, y);
    if (y > x_) above_ = std::min(above_, y);
  }
  hasBelow_ = x_ > minY_;
  hasAbove_ = x_ < maxY_;
  if (hasBelow_) gapBelow_ = x_ - below_;
  if (hasAbove_) gapAbove_ = above_ - x_;
}

Verdict Crossroads::Classify() const {
  if (IsMinorBranch(context_, node_, *best_)) return ClassifyBend(node_.edge, chosen_);
  if (GoesStraightOn()) return kNone;
  if (x_ < kHalfTurn) return ClassifyWayAhead();
  const Verdict verdict = ClassifyTwoBranches();
  return verdict ? verdict : ClassifyNarrow();
}

bool Crossroads::GoesStraightOn() const {
  return x_ < kSlightBend && std::min(gapBelow_, gapAbove_) - x_ > kStraightMargin && staysOnRoad_ &&
         node_.edge.rank >= best_->rank;
}

// The driver goes on without a word unless another road leads ahead too. Then the two are a fork, whatever else is there.
Verdict Crossroads::ClassifyWayAhead() const {
  const ManeuverEdge *below = nullptr, *above = nullptr;
  bool hasLeft = false, hasRight = false;
  for (const ManeuverEdge& branch : node_.branches) {
    if (!branch.allowed || IsMinorBranch(context_, node_, branch)) continue;
    const double y = branch.relAngleMirrored;
    (y < 0 ? hasLeft : hasRight) = true;
    if (std::fabs(y) >= kBendIsTurn && std::fabs(y - x_) >= kForkSpread) continue;
    if (y < x_ && (!below || y > below->relAngleMirrored)) below = &branch;
    if (y >= x_ && (!above || y < above->relAngleMirrored)) above = &branch;
  }
  if (!below != !above) return ClassifyFork(context_, node_, chosen_, below ? *below : *above);
  if (below && std::fabs(below->relAngleMirrored) < x_) return {};  // The middle one of three isn't the straightest.
  const bool findsIt = below || !hasLeft || !hasRight || IsSameStreet(node_.edge, chosen_);
  if (staysOnRoad_ && findsIt) return kNone;
  return x_ < kKeepLimit ? Verdict(kKeepCentre) : Verdict();
}

Verdict Crossroads::ClassifyTwoBranches() const {
  if (counted_ != 2) return {};
  // Squeezed between two branches of which one is forbidden, only the other one is a choice.
  for (size_t i = 0; i < 2 && hasBelow_ && hasAbove_ && gapBelow_ + gapAbove_ < kForkSpread; ++i) {
    if (!node_.branches[i].allowedAgain) return ClassifyFork(context_, node_, chosen_, node_.branches[1 - i]);
  }
  if (hasAbove_ || std::fabs(below_) >= kSlightBend) return {};
  return x_ < kBackwards ? ClassifyByAngle(x_, false) : kUturn;
}

Verdict Crossroads::ClassifyNarrow() const {
  if (std::min(gapBelow_, gapAbove_) >= kForkSpread) return {};
  if (hasAbove_ && above_ <= kTurnLimit) return {};
  if (IsClearDirection(90) || IsClearDirection(kHalfTurn)) return kTurn;
  const bool isSharp = Separation(x_, kTurnLimit) < Separation(x_, kBackwards);
  if (IsClearDirection(isSharp ? kTurnLimit : kBackwards)) return isSharp ? kSharpTurn : kUturn;
  return {};
}

// True when the chosen road is the only one that a driver would take for that direction.
bool Crossroads::IsClearDirection(double direction) const {
  const double miss = Separation(x_, direction);
  const auto isAway = [&](double y) { return Separation(direction, y) >= kForkSpread + miss; };
  return miss <= kForkSpread && (!hasBelow_ || isAway(below_)) && (!hasAbove_ || isAway(above_));
}

}  // namespace

ManeuverType ClassifyJunction(const ManeuverContext& context, ManeuverNode& node) {
  if (const Verdict verdict = Crossroads(context, node).Classify()) return *verdict;
  const ManeuverType type = ClassifyByAngle(node.next->edge.relAngleMirrored);
  if (type == kTurn) node.count = CountRoads(context, node);
  return type;
}

uint32_t CountRoads(const ManeuverContext& context, const ManeuverNode& node) {
  const double x = node.next->edge.relAngleMirrored;
  const auto before = std::ranges::count_if(node.branches, [&](const ManeuverEdge& branch) {
    const double y = branch.relAngleMirrored;
    return branch.allowed && y >= x && y < 180 - kHalfTurn && !IsMinorBranch(context, node, branch);
  });
  return before > 0 ? static_cast<uint32_t>(before) + 1 : 0;
}

}  // namespace maneuvers
