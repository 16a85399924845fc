#include "VmJCore/Route/follow/EdgeTracker.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VmJCore/Route/result/GuidanceTypes.h"
#include "VmJCore/Route/roads/MapRouter.h"

namespace {

constexpr uint32_t kLostMs = 25'000;
constexpr uint32_t kParkedMs = 600'000;
constexpr uint32_t kReplayMs = 10'000;
// An older position has been extrapolated too far to search from; the last measured one is taken instead.
constexpr uint32_t kMaxExtrapolationMs = 1600;

// The look-ahead covers so many ways, and more where they are too short to last from one fix to the next.
constexpr uint32_t kLookAheadWays = 3;
constexpr double kLookAheadM = 100;
constexpr double kLookAheadWeight = 0.9;
constexpr double kSearchFromM = 20;

TrackFix ToTrackFix(MapRouter& router, const RouteEndpoint& fix, uint32_t tick) {
  const bool hasHeading = std::fabs(fix.courseDeg) <= 1080;
  return {router.Source().GeoToSheet(fix.position), hasHeading ? std::optional(fix.courseDeg) : std::nullopt,
          std::max(0.0, fix.speedKmh), tick};
}

bool IsOnlySuccessor(const jNdxGraph& graph, int32_t way, int32_t next) {
  const auto links = graph.LinksOf(jNdxGraph::StateOf(way));
  const auto isDrivable = [&](RoadLink link) { return graph.IsDrivable(link.Target()); };
  return graph.HasLink(way, next) && std::ranges::count_if(links, isDrivable) == 1;
}

// A car that turns onto its route, or into a yard, heads across its way for a moment. It must not be put on a later way of
// the route that fits its heading but lies much farther off: it would miss the turns between, or arrive too early.
bool IsLeap(const TrackScale& scale, const EdgeState& current, const EdgeState& next) {
  constexpr double kMuchFartherM = 10;
  return current.routeIndex != kNoIndex && next.routeIndex != kNoIndex && next.routeIndex > current.routeIndex &&
         next.Distance() > current.Distance() + scale.ToUnits(kMuchFartherM);
}

}  // namespace

void jEdgeTracker::History::Add(const TrackFix& fix) {
  fixes_[(first_ + size_) % fixes_.size()] = fix;
  if (size_ < fixes_.size()) {
    ++size_;
  } else {
    ++first_;
  }
}

void jEdgeTracker::History::DropUpTo(uint32_t tick) {
  for (; size_ > 0 && static_cast<int32_t>((*this)[0].tick - tick) <= 0; --size_) ++first_;
}

void jEdgeTracker::SetRoute(std::shared_ptr<const ManeuverList> route) {
  // A route that stays, with new times, may come twice through the same road. The car hasn't gone back to the first time.
  const auto wayOf = [](const ManeuverNode& node) { return node.edge.element; };
  const bool stays = route && route_ && route->route.start.along == route_->route.start.along &&
                     std::ranges::equal(route->nodes, route_->nodes, {}, wayOf, wayOf);
  route_ = std::move(route);
  if (!stays || current_.routeIndex == kNoIndex) {
    routeIndex_ = kNoIndex;
    routeIndex_ = current_.routeIndex = Progress().IndexOf(current_.way);
  }
  if (route_ && routeIndex_ == kNoIndex) current_ = {};
  confirmer_.Clear();
}

void jEdgeTracker::PutOnRouteStart() {
  if (!route_ || route_->nodes.empty() || current_.way != 0) return;
  routeIndex_ = 0;
  current_ = {.way = route_->nodes[0].edge.element, .routeIndex = 0};
  passages_.Begin(route_->route.items[0].timeUnits);
}

void jEdgeTracker::EndSimulation() {
  if (!std::exchange(isSimulated_, false)) return;
  if (routeIndex_ != kNoIndex) routeIndex_ = 0;
  ForgetPlace();
}

void jEdgeTracker::ForgetPlace() {
  history_.DropUpTo(lastFix_.tick);
  current_ = {};
}

void jEdgeTracker::OnFix(MapRouter& router, MapRouter* otherGraph, const RouteEndpoint& given, uint32_t tick,
                         double toleranceM) {
  const uint32_t gapMs = hasFix_ ? TicksBetween(lastFix_.tick, tick) : 0;
  if (!given.isSimulated) EndSimulation();
  isSimulated_ = given.isSimulated;
  if (gapMs > kLostMs) ForgetPlace();
  if (gapMs > kParkedMs) passages_.ForgetMovement();

  const TrackScale scale(router, toleranceM, given.hdop);
  lastFix_ = ToTrackFix(router, given, tick);
  isOffGraph_ = false;
  if (given.noPosition) {
    Leave(scale);
  } else {
    Process(scale, lastFix_, given, otherGraph, toleranceM);
    history_.Add(lastFix_);
  }
  if (current_.way != 0) passages_.Check(scale, current_, tick);
  hasFix_ = true;
}

void jEdgeTracker::Process(const TrackScale& scale, const TrackFix& fix, const RouteEndpoint& given,
                           MapRouter* otherGraph, double toleranceM) {
  // The roads may have been read anew, with other elements.
  if (!scale.router.IsUsable(current_.way) || !current_.Update(scale, fix)) current_ = {};
  if (current_.way != 0) passages_.Observe(scale, current_, fix);

  // A car that waits at a junction hasn't passed it, however its position drifts.
  const bool isWaiting = fix.speedKmh < kStandingKmh && current_.near.IsFresh(fix.tick, 0);
  if (current_.routeIndex != kNoIndex && !isWaiting && !FitsThisFix(scale, fix)) {
    if (const std::optional<EdgeState> ahead = LookAhead(scale, fix)) return Enter(scale, fix, *ahead);
  }
  if (!NeedsSearch(scale, fix)) return;

  TrackFix searched = fix;
  if (route_ && given.ageMs > kMaxExtrapolationMs && given.secondPosition.IsSet()) {
    searched.position = scale.router.Source().GeoToSheet(given.secondPosition);
  }
  const TrackCandidate* best = Choose(scale, search_.Find(scale, searched, current_, Progress()));
  if (otherGraph && !current_.near.IsFresh(fix.tick, fix.speedKmh)) {
    const double toBeat = std::max(best ? best->score : 0, BoostedScore(scale, fix));
    isOffGraph_ =
        IsOnOtherGraph({*otherGraph, toleranceM, given.hdop}, ToTrackFix(*otherGraph, given, fix.tick), toBeat);
    if (isOffGraph_) return Leave(scale);
  }
  if (!best || best->state.way == current_.way) return;
  if (current_.way == 0 || (Beats(scale, fix, *best) && IsConfirmed(scale, fix, *best))) Enter(scale, fix, best->state);
}

// True when this fix alone gives no reason to doubt the current way.
bool jEdgeTracker::FitsThisFix(const TrackScale& scale, const TrackFix& fix) const {
  const auto isNow = [&](const EdgeObservation& seen) { return seen.isMade && seen.tick == fix.tick; };
  return isNow(current_.headingAgrees) && current_.Distance() <= scale.tolerance &&
         current_.along >= -scale.tolerance && current_.along <= current_.Length();
}

// The best of the route's next ways, when it fits the fix as well as the current one does.
std::optional<EdgeState> jEdgeTracker::LookAhead(const TrackScale& scale, const TrackFix& fix) const {
  const std::vector<ManeuverNode>& nodes = route_->nodes;
  const uint32_t here = current_.routeIndex;
  const double endM = nodes[here].distToEnd - nodes[here].length - kLookAheadM;
  std::optional<EdgeState> best;
  double bestScore = std::max(current_.Score(scale, fix, true), 0.0);
  // A car that is before its way's start may have been put there too early.
  for (uint32_t i = current_.along < 0 ? here - std::min(here, 2u) : here + 1; i < nodes.size(); ++i) {
    if (i > here + kLookAheadWays && nodes[i].distToEnd < endM) break;
    EdgeState state = {.way = nodes[i].edge.element, .routeIndex = i};
    if (state.way == current_.way || !state.Update(scale, fix)) continue;
    if (!state.insideOrJustBefore.isMade || !state.near.isMade || IsLeap(scale, current_, state)) continue;
    const double score = kLookAheadWeight * state.Score(scale, fix, false);
    if (score < bestScore) continue;
    bestScore = score;
    best = state;
  }
  return best;
}

bool jEdgeTracker::NeedsSearch(const TrackScale& scale, const TrackFix& fix) const {
  if (current_.way == 0 || !current_.IsCoreFresh(fix.tick, fix.speedKmh)) return true;
  // A parked car is put on either direction of its road. It must not be shown driving backwards.
  if (current_.routeIndex == kNoIndex && current_.isReversed) return true;
  double limit = scale.ToUnits(kSearchFromM);
  if (current_.routeIndex != kNoIndex) {
    const bool isSideWay = route_->nodes[current_.routeIndex].edge.kind == static_cast<uint32_t>(RoadKind::kSideWay);
    limit = isSideWay ? std::max(scale.tolerance / 3, limit) : scale.tolerance / 2;
  }
  return current_.Distance() > limit;
}

// The route's bonus must not hide that the car is plainly on another road.
const TrackCandidate* jEdgeTracker::Choose(const TrackScale& scale, std::span<const TrackCandidate> candidates) const {
  if (candidates.empty()) return nullptr;
  const TrackCandidate& best = candidates.front();
  if (best.state.routeIndex == kNoIndex) return &best;
  const auto other = std::ranges::find_if(candidates, [&](const TrackCandidate& candidate) {
    return candidate.state.routeIndex == kNoIndex && candidate.rawScore > best.rawScore;
  });
  if (other == candidates.end()) return &best;
  const bool isFarOff = current_.way != 0 && current_.Distance() > scale.tolerance / 2 &&
                        2 * other->state.Distance() < current_.Distance();
  return isFarOff || IsConsistent(scale, best.state, other->state) ? &*other : &best;
}

double jEdgeTracker::BoostedScore(const TrackScale& scale, const TrackFix& fix) const {
  if (current_.way == 0) return EdgeState::kUnusable;
  const double boost = std::clamp(8 * scale.tolerance / current_.Distance(), 1.0, 4.0);
  return current_.Score(scale, fix, true) * boost * (route_ ? 2 : 1);
}

// The farther the car is from its way, the less a candidate off the route has to offer.
bool jEdgeTracker::Beats(const TrackScale& scale, const TrackFix& fix, const TrackCandidate& candidate) const {
  if (candidate.score > BoostedScore(scale, fix)) return true;
  if (candidate.state.routeIndex != kNoIndex) return false;
  const double score = current_.Score(scale, fix, true), tolerances = current_.Distance() / scale.tolerance;
  const bool isBetter = (tolerances > 2 && candidate.score > score) || (tolerances > 1 && candidate.rawScore > score) ||
                        (tolerances > 0.5 && 0.75 * candidate.rawScore > score);
  return isBetter && 0.75 * DistanceBetween(scale, current_, candidate.state) < current_.Distance();
}

bool jEdgeTracker::IsConfirmed(const TrackScale& scale, const TrackFix& fix, const TrackCandidate& candidate) {
  // The position and heading of a standing car wander, but the car neither leaves its route, nor the road on which it came,
  // nor skips a part of its route. A jam may crawl as slowly round a corner, and then the road is soon far behind.
  const bool isStanding = fix.speedKmh < (candidate.state.routeIndex == kNoIndex ? kStandingKmh : kCreepingKmh);
  const bool isOnItsRoad = current_.isDrivenAlong && current_.Distance() < scale.ToUnits(kSearchFromM);
  const bool mayStay = current_.routeIndex != kNoIndex || isOnItsRoad;
  if (isStanding && mayStay && current_.near.IsFresh(fix.tick, 0)) return false;
  if (IsLeap(scale, current_, candidate.state)) return false;
  const bool isNear = current_.Distance() <= 2 * scale.tolerance;
  const auto route = !route_ ? ElementConfirmer::kNoRoute : isNear ? ElementConfirmer::kNear : ElementConfirmer::kFar;
  return IsOnlySuccessor(*scale.router.Graph(), current_.way, candidate.state.way) ||
         confirmer_.Confirm(scale, candidate, fix, route);
}

bool jEdgeTracker::IsOnOtherGraph(const TrackScale& other, const TrackFix& fix, double scoreToBeat) {
  const std::span<const TrackCandidate> candidates = otherSearch_.Find(other, fix);
  if (candidates.empty() || candidates.front().score <= scoreToBeat) return false;
  return !hasFix_ || otherConfirmer_.Confirm(other, candidates.front(), fix, ElementConfirmer::kNoRoute);
}

void jEdgeTracker::Leave(const TrackScale& scale) {
  if (current_.way == 0) return;
  if (const std::optional<uint32_t> exitTick = passages_.Close(scale, current_)) history_.DropUpTo(*exitTick);
  current_ = {};
}

// The car came onto the way a little before that was noticed, so the last fixes count for it too.
void jEdgeTracker::Enter(const TrackScale& scale, const TrackFix& fix, const EdgeState& found) {
  Leave(scale);
  confirmer_.Clear();
  current_ = {.way = found.way, .routeIndex = found.routeIndex};
  const bool isOnRoute = found.routeIndex != kNoIndex;
  if (isOnRoute) routeIndex_ = found.routeIndex;
  passages_.Begin(isOnRoute ? route_->route.items[routeIndex_].timeUnits : 0);
  history_.DropUpTo(fix.tick - kReplayMs - 1);
  for (size_t i = 0; i <= history_.Size(); ++i) {
    const TrackFix& replayed = i < history_.Size() ? history_[i] : fix;
    if (current_.Update(scale, replayed)) passages_.Observe(scale, current_, replayed);
  }
}
