// Keeps one stray fix from moving the car to another road: a candidate must be offered for a while, and the longer, the
// worse it scores and the slower the car goes. Core thread only.
#pragma once

#include <algorithm>

#include "TrUtils/Timers.h"
#include "VmJCore/Route/follow/CandidateSearch.h"

class ElementConfirmer {
public:
  // Whether there is a route to leave, and whether the current way is still close then.
  enum Route { kNoRoute, kFar, kNear };

  // True when the candidate may be taken.
  bool Confirm(const TrackCandidate& candidate, const TrackFix& fix, Route route) {
    constexpr uint32_t kMaxGapMs = 3000;
    const bool isNew = candidate.state.way != pending_ || TicksBetween(lastTick_, fix.tick) > kMaxGapMs;
    lastTick_ = fix.tick;
    if (isNew) {
      pending_ = candidate.state.way;
      firstTick_ = fix.tick;
      return false;
    }
    // A stray fix shows in every frame until the next one comes.
    constexpr uint32_t kOneFixMs = 1200;
    const bool isOnRoute = candidate.state.routeIndex != kNoIndex;
    const uint32_t waitMs = isOnRoute ? 0 : 1000 * WaitSec(candidate.score, fix.speedKmh, route == kNear);
    return TicksBetween(firstTick_, fix.tick) >= std::max(waitMs, route != kNoRoute ? kOneFixMs : 0);
  }
  void Clear() { pending_ = 0; }

private:
  static uint32_t WaitSec(double score, double kmh, bool isRouteNear) {
    uint32_t wait = score < 1 ? 4 : score < 2 ? 2 : score < 4 ? 1 : 0;
    if (!isRouteNear) return wait;
    wait += kmh > 80 ? 0 : kmh > 50 ? 1 : kmh > 30 ? 2 : kmh > 18 ? 3 : kmh > 6 ? 4 : 7;
    return wait + (wait < 2 ? 2 : wait < 4 ? 1 : 0);
  }

  int32_t pending_ = 0;
  uint32_t firstTick_ = 0;
  uint32_t lastTick_ = 0;
};
