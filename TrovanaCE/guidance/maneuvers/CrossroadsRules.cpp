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

class Crossroads {
public:
  Crossroads(const ManeuverContext& context, const ManeuverNode& node);
  Verdict Classify() const;

private:
  bool FollowsSameRoad() const;
  Verdict ClassifyTwoBranches() const;
  Verdict ClassifyNarrow() const;
  Verdict ClassifyLaneChoice() const;
  Verdict ClassifyNearlyStraight() const;
  bool IsClearDirection(double direction) const;

  const ManeuverContext& context_;
  const ManeuverNode& node_;
  const ManeuverEdge& chosen_;
  const double x_;
  const ManeuverEdge* best_;  // This is the most important branch.

  // These describe the branches that count. Forbidden branches that point back don't count.
  int counted_ = 0;
  double minY_ = kNoneAbove, maxY_ = kNoneBelow;
  double below_ = kNoneBelow, above_ = kNoneAbove;  // These are the angles of the chosen road's neighbours.
  bool hasBelow_ = false, hasAbove_ = false;
  double gapBelow_ = 180, gapAbove_ = 180;
  bool isNarrow_ = false;
};

Crossroads::Crossroads(const ManeuverContext& context, const ManeuverNode& node)
    : context_(context),
      node_(node),
      chosen_(node.next->edge),
      x_(chosen_.relAngleMirrored),
      best_(&node.branches.front()) {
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
  isNarrow_ = std::min(gapBelow_, gapAbove_) < kForkSpread;
}

Verdict Crossroads::Classify() const {
  if (IsMinorBranch(context_, node_, *best_)) return ClassifyBend(node_.edge, chosen_);
  if (minY_ > 0 && x_ < minY_ && isNarrow_ && x_ < kKeepLimit) return kNone;
  if (FollowsSameRoad()) return kNone;
  Verdict verdict = ClassifyTwoBranches();
  if (!verdict) verdict = ClassifyNarrow();
  if (!verdict) verdict = ClassifyLaneChoice();
  return verdict ? verdict : ClassifyNearlyStraight();
}

bool Crossroads::FollowsSameRoad() const {
  const ManeuverEdge& arriving = node_.edge;
  const auto misleads = [&](const ManeuverEdge& branch) {
    return branch.roadId == arriving.roadId || branch.kind == kSlipRoad;
  };
  return x_ < kSlightBend && std::min(gapBelow_, gapAbove_) - x_ > kStraightMargin &&
         (arriving.category == chosen_.category || IsSameStreet(arriving, chosen_)) &&
         std::ranges::none_of(node_.branches, misleads) && arriving.rank >= best_->rank;
}

Verdict Crossroads::ClassifyTwoBranches() const {
  if (counted_ != 2) return {};
  if (hasBelow_ && hasAbove_) {
    // Squeezed between two branches of which one is forbidden, only the other one is a choice.
    for (size_t i = 0; i < 2 && gapBelow_ + gapAbove_ < kForkSpread; ++i) {
      bool announce = false;
      if (!node_.branches[i].allowedAgain)
        return ClassifyFork(context_, node_, chosen_, node_.branches[1 - i], announce);
    }
    if (x_ < kKeepLimit) return isNarrow_ ? kNone : kKeepCentre;
  }
  if (hasAbove_) return {};
  if (gapBelow_ < kForkSpread && x_ < kKeepLimit) return kKeepSide;
  if (std::fabs(below_) < kSlightBend) return x_ < kBackwards ? ClassifyByAngle(x_, false) : kUturn;
  return {};
}

Verdict Crossroads::ClassifyNarrow() const {
  if (!isNarrow_) return {};
  if (x_ < kKeepLimit && std::fabs(minY_) > kTurnLimit && std::fabs(maxY_) > kTurnLimit) return kNone;
  if (x_ < kSlightBend || IsClearDirection(0)) return kNone;
  if (hasBelow_ && hasAbove_ && std::fabs(above_) > kWideGap && std::fabs(below_) > kWideGap && x_ < kBendIsTurn) {
    return x_ < kHalfTurn ? kNone : kKeepCentre;
  }
  if (!hasAbove_ || above_ > kTurnLimit) {
    if (IsClearDirection(90) || IsClearDirection(kHalfTurn)) return kTurn;
    const bool isSharp = Separation(x_, kTurnLimit) < Separation(x_, kBackwards);
    if (IsClearDirection(isSharp ? kTurnLimit : kBackwards)) return isSharp ? kSharpTurn : kUturn;
  }
  if (below_ < -kSlightBend && x_ < kHalfTurn) return kKeepSide;
  return {};
}

// True when the chosen road is the only one that a driver would take for that direction.
bool Crossroads::IsClearDirection(double direction) const {
  const double miss = Separation(x_, direction);
  const auto isAway = [&](double y) { return Separation(direction, y) >= kForkSpread + miss; };
  return miss <= kForkSpread && (!hasBelow_ || isAway(below_)) && (!hasAbove_ || isAway(above_));
}

// Handles a chosen road that is one of two or three that run side by side, well apart from all others.
Verdict Crossroads::ClassifyLaneChoice() const {
  if (x_ >= kKeepLimit || std::fabs(minY_) <= kWideGap || std::fabs(maxY_) <= kWideGap) return {};
  if (std::fabs(below_) >= kKeepLimit && std::fabs(above_) >= kKeepLimit && gapAbove_ >= kForkSpread) return {};
  int nearCount = 0;
  double nearLow = x_, nearHigh = x_, farBelow = kNoneBelow, farAbove = kNoneAbove;
  for (const ManeuverEdge& branch : node_.branches) {
    const double y = branch.relAngleMirrored;
    if (Separation(x_, y) < kKeepLimit) {
      ++nearCount;
      nearLow = std::min(nearLow, y);
      nearHigh = std::max(nearHigh, y);
    } else if (y < x_) {
      farBelow = std::max(farBelow, y);
    } else {
      farAbove = std::min(farAbove, y);
    }
  }
  if (nearCount < 1 || nearCount > 2 || nearLow - farBelow < kKeepLimit || farAbove - nearHigh < kKeepLimit) return {};
  return x_ == nearLow ? kKeepOtherSide : x_ == nearHigh ? kKeepSide : kKeepCentre;
}

Verdict Crossroads::ClassifyNearlyStraight() const {
  if (x_ < kSlightBend && std::fabs(above_) > kKeepLimit) return kKeepSide;
  if (x_ < kSlightBend && std::fabs(below_) > kKeepLimit) return kKeepOtherSide;
  if (x_ < kKeepLimit && below_ < 0 && hasAbove_ && gapAbove_ > kForkSpread) return kKeepSide;
  return {};
}

}  // namespace

ManeuverType ClassifyJunction(const ManeuverContext& context, ManeuverNode& node) {
  if (const Verdict verdict = Crossroads(context, node).Classify()) return *verdict;
  const double x = node.next->edge.relAngleMirrored;
  if (x < kKeepLimit) return kKeepSide;
  // The roads that the car may enter are counted from the side of the turn: "second, turn right".
  const auto isBefore = [x](const ManeuverEdge& branch) { return branch.allowed && branch.relAngleMirrored >= x; };
  const auto before = std::ranges::count_if(node.branches, isBefore);
  node.count = before > 0 ? static_cast<uint32_t>(before) + 1 : 0;
  return kTurn;
}

}  // namespace maneuvers
