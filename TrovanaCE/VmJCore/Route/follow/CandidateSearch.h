// Finds the ways around a fix that the car may be on. Core thread only.
#pragma once

#include <span>
#include <vector>

#include "VmJCore/Route/follow/EdgeState.h"
#include "VmJCore/Route/roads/NearestEdge.h"

struct ManeuverList;

struct TrackCandidate {
  EdgeState state;
  double score = 0;     // with what speaks for it beyond the fix: a link from the current way, the route
  double rawScore = 0;  // from the fix alone
};

// The route, and how far the car has come on it.
struct RouteProgress {
  // The first place at which the route drives the way, from the car's on if there is one; kNoIndex when it never does.
  uint32_t IndexOf(int32_t way) const;
  bool IsAhead(uint32_t place) const { return place != kNoIndex && (index == kNoIndex || place >= index); }

  const ManeuverList* list = nullptr;
  uint32_t index = kNoIndex;
};

class CandidateSearch {
public:
  static constexpr size_t kMaxCandidates = 8;

  // The best ones first; they hold until the next search. The radius grows until there is one, up to 27 tolerances.
  std::span<const TrackCandidate> Find(const TrackScale& scale, const TrackFix& fix, const EdgeState& current = {},
                                       RouteProgress route = {});

private:
  void Keep(const TrackCandidate& candidate);

  NearEdgeCache cache_;
  std::vector<TrackCandidate> best_;
};
