#include "guidance/lanes/LaneAggregator.h"

#include <bit>
#include <cmath>
#include <functional>

#include "VmJCore/Route/result/RouteResult.h"
#include "guidance/lanes/RouteLaneSource.h"

using namespace lane;

namespace {

constexpr double kSameJunctionM = 30;
constexpr double kChainedM = 1000;

// When no lane leads where the route does, a lane with a neighbouring direction is recommended, unless the junction has
// the rival direction too. The first row that fits a lane applies.
constexpr struct {
  uint32_t wanted, instead, rival;
} kStandIns[] = {{kUturnLeft, kLeft, kSharpLeft},
                 {kUturnLeft, kSharpLeft, 0},
                 {kSharpLeft, kLeft, 0},
                 {kSharpLeft, kSlightLeft, kLeft},
                 {kLeft, kSlightLeft, kSharpLeft},
                 {kLeft, kSharpLeft, kSlightLeft},
                 {kSlightLeft, kLeft, 0},
                 {kSlightLeft, kStraight, kLeft},
                 {kUturnRight, kRight, kSharpRight},
                 {kUturnRight, kSharpRight, 0},
                 {kSharpRight, kRight, 0},
                 {kSharpRight, kSlightRight, kRight},
                 {kRight, kSlightRight, kSharpRight},
                 {kRight, kSharpRight, kSlightRight},
                 {kSlightRight, kRight, 0},
                 {kSlightRight, kStraight, kRight},
                 {kStraight, kSlightLeft, kSlightRight},
                 {kStraight, kSlightRight, kSlightLeft}};

double Gap(double a, double b) { return std::trunc(std::abs(a - b)); }
bool IsRecommended(const LaneEntry& entry) { return entry.recommended != 0; }
bool IsSign(const LaneRecord& record) { return record.kind == LaneRecord::kFromSign; }

// Returns the route's direction at the junction that lies this far ahead, or 0 when it has no junction there.
uint32_t DirectionAt(const jRouteResult& route, double distanceM) {
  const std::span<const ManeuverNode> nodes = NodesOf(&route);
  if (nodes.empty()) return 0;
  const auto gapAt = [&](size_t node) { return Gap(JunctionDistance(route, nodes[node]), distanceM); };
  const auto directionAt = [&](size_t node) { return LaneDirectionOfManeuver(nodes[node], route.IsDriveOnLeft()); };

  size_t nearest = std::max(route.GetCurrentNode(), 1u) - 1;
  while (nearest + 1 < nodes.size() && gapAt(nearest + 1) <= gapAt(nearest)) ++nearest;
  if (nearest + 1 == nodes.size() || gapAt(nearest) >= kSameJunctionM) return 0;
  if (directionAt(nearest) != kStraight) return directionAt(nearest);
  // A large junction consists of several nodes, of which one has the turn.
  for (const size_t node : {nearest + 1, nearest - 1, nearest + 2, nearest - 2}) {
    if (node > 0 && node < nodes.size() - 1 && gapAt(node) < kSameJunctionM && directionAt(node) != kStraight)
      return directionAt(node);
  }
  return kStraight;
}

uint32_t Recommendation(uint32_t allowed, uint32_t all, uint32_t wanted) {
  if (all & wanted) return allowed & wanted;
  if (wanted == kStraight && std::has_single_bit(all)) return all;
  for (const auto& row : kStandIns) {
    if (row.wanted == wanted && (allowed & row.instead) && !(all & row.rival)) return row.instead;
  }
  return 0;
}

void Recommend(LaneRecord& record, const jRouteResult& route) {
  if (std::ranges::any_of(record.Lanes(), IsRecommended)) return;
  const uint32_t wanted = DirectionAt(route, record.distanceM);
  uint32_t all = 0;
  for (const LaneEntry& entry : record.Lanes()) all |= entry.allowed;
  for (LaneEntry& entry : record.Lanes()) entry.recommended = Recommendation(entry.allowed, all, wanted);
}

// A guessed road is taken to be as wide as the one before it.
void Widen(LaneRecord& record, size_t count) {
  if (IsSign(record) || record.count == 0 || record.count >= count) return;
  const auto middle = record.lanes.begin() + record.count / 2;
  std::copy_backward(middle, record.lanes.begin() + record.count, record.lanes.begin() + count);
  std::fill_n(middle, count - record.count, LaneEntry(*middle));
  record.count = count;
}

// Removes the recommendation from lanes that lie further than the margin beside the recommended lanes of the next
// junction. The lane that lies nearest to those always keeps it.
void TrimRecommendations(LaneRecord& record, const LaneRecord& next, ptrdiff_t margin) {
  const std::span<const LaneEntry> goal = next.Lanes();
  if (next.distanceM - record.distanceM >= kChainedM || std::ranges::none_of(goal, IsRecommended)) return;
  const ptrdiff_t first = std::ranges::find_if(goal, IsRecommended) - goal.begin() - margin;
  const ptrdiff_t last = goal.rend() - std::find_if(goal.rbegin(), goal.rend(), IsRecommended) - 1 + margin;

  const std::span<LaneEntry> lanes = record.Lanes();
  bool wasMet = false;
  const auto visit = [&](LaneEntry& entry, bool isOutside) {
    if (wasMet && isOutside) entry.recommended = 0;
    wasMet |= IsRecommended(entry);
  };
  for (ptrdiff_t i = std::ssize(lanes); i-- > 0;) visit(lanes[i], i < first);
  wasMet = false;
  for (ptrdiff_t i = 0; i < std::ssize(lanes); ++i) visit(lanes[i], i > last);
}

}  // namespace

std::optional<LaneRecord> LaneAggregator::Analyse(const jRouteResult* route, Accept accept) {
  found_.clear();
  junctions_.clear();
  for (LaneSource* source : sources_) source->AddLanes(found_);
  for (const LaneRecord& record : found_) Merge(record);
  DropGuessesBetweenSigns();
  if (junctions_.empty() || (accept == Accept::kSignsOnly && !IsSign(junctions_.front()))) return {};
  if (route) {
    for (LaneRecord& record : junctions_) Recommend(record, *route);
  }
  Chain();
  return junctions_.front();
}

void LaneAggregator::Merge(const LaneRecord& record) {
  const auto gap = [&](const LaneRecord& known) { return Gap(known.distanceM, record.distanceM); };
  const auto nearest = std::ranges::min_element(junctions_, {}, gap);
  if (nearest == junctions_.end() || gap(*nearest) >= kSameJunctionM) {
    junctions_.insert(std::ranges::upper_bound(junctions_, record.distanceM, {}, &LaneRecord::distanceM), record);
  } else if (nearest->kind < record.kind || (nearest->kind == record.kind && record.turnedDeg < nearest->turnedDeg)) {
    // Of two signs at one junction the other may be that of a road that joins the route there.
    *nearest = record;
  }
}

void LaneAggregator::DropGuessesBetweenSigns() {
  const auto first = std::ranges::find_if(junctions_, IsSign);
  if (first == junctions_.end()) return;
  const auto end = std::find_if(junctions_.rbegin(), junctions_.rend(), IsSign).base();
  junctions_.erase(std::remove_if(first, end, std::not_fn(IsSign)), end);
}

// Narrows the recommendations from the far end: the third junction narrows the second, and the second the first.
void LaneAggregator::Chain() {
  if (junctions_.size() < 2) return;
  LaneRecord &first = junctions_[0], &second = junctions_[1];
  Widen(second, first.count);
  if (junctions_.size() > 2) {
    Widen(junctions_[2], IsSign(second) ? second.count : first.count);
    TrimRecommendations(second, junctions_[2], 1);
  }
  TrimRecommendations(first, second, 0);
}
