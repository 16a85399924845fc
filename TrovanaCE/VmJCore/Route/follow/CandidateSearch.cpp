#include "VmJCore/Route/follow/CandidateSearch.h"

#include <algorithm>
#include <cmath>

#include "VmJCore/Route/result/GuidanceTypes.h"
#include "VmJCore/Route/roads/MapRouter.h"

namespace {

// The elements are read for a wider circle than is asked for, so that one reading serves several fixes.
constexpr double kReadAhead = 3;

double Boost(const TrackScale& scale, const TrackFix& fix, const EdgeState& current, RouteProgress route,
             const EdgeState& candidate) {
  const jNdxGraph& graph = *scale.router.Graph();
  const bool isAtJunction =
      current.way != 0 &&
      std::min(std::fabs(current.along), std::fabs(current.Length() - current.along)) <= scale.tolerance;
  const bool isLinked = isAtJunction && graph.HasLink(current.way, candidate.way);
  double boost = isLinked ? 4 : isAtJunction && graph.HasLink(current.way, -candidate.way) ? 0.25 : 1;
  if (route.IsAhead(candidate.routeIndex)) boost *= isLinked ? 2.5 : 10;
  const bool isOther = current.way != 0 && candidate.way != current.way && !isLinked;
  if (isOther && candidate.IsCoreFresh(fix.tick, kStrictSpeedKmh) && IsConsistent(scale, current, candidate))
    boost *= 4;
  return boost;
}

// Many run beside a street, so walkers are on one only where their route leads over it.
bool IsFootpath(MapRouter& router, uint32_t element) {
  const int32_t way = static_cast<int32_t>(element);
  return !router.Cache()->HasRoad(way) && !router.Cache()->HasRoad(-way);
}

}  // namespace

uint32_t RouteProgress::IndexOf(int32_t way) const {
  if (!list) return kNoIndex;
  const auto places = std::ranges::equal_range(list->elementIndex, way, {}, &ManeuverList::IndexEntry::element);
  for (const ManeuverList::IndexEntry& place : places) {
    if (IsAhead(place.node)) return place.node;
  }
  return places.empty() ? kNoIndex : places.back().node;
}

std::span<const TrackCandidate> CandidateSearch::Find(const TrackScale& scale, const TrackFix& fix,
                                                      const EdgeState& current, RouteProgress route) {
  jRouteMapSource& source = scale.router.Source();
  best_.clear();
  best_.reserve(kMaxCandidates + 1);
  for (const double tolerances : {1, 3, 9, 27}) {
    const double radius = tolerances * scale.tolerance;
    if (cache_.Reach(fix.position) < radius || cache_.Reach(fix.position) > kReadAhead * radius) {
      cache_.Read(source, fix.position, radius + (kReadAhead - 1) * scale.tolerance);
    }
    for (const uint32_t element : cache_.Elements()) {
      EdgeProjection nearest;
      if (!ProjectOnLine(fix.position, source.ReadPoints(element), radius, nearest)) continue;
      for (const int32_t way : {static_cast<int32_t>(element), -static_cast<int32_t>(element)}) {
        EdgeState state = {.way = way, .routeIndex = route.IndexOf(way)};
        if (!scale.router.IsUsable(way)) continue;
        if (state.routeIndex == kNoIndex && IsFootpath(scale.router, element)) continue;
        if (!state.Update(scale, fix)) continue;
        const double score = state.Score(scale, fix, way == current.way);
        if (score < 0) continue;
        Keep({state, score * Boost(scale, fix, current, route, state), score});
      }
    }
    if (!best_.empty()) break;
  }
  return best_;
}

void CandidateSearch::Keep(const TrackCandidate& candidate) {
  best_.insert(std::ranges::upper_bound(best_, candidate.score, std::greater(), &TrackCandidate::score), candidate);
  if (best_.size() > kMaxCandidates) best_.pop_back();
}
