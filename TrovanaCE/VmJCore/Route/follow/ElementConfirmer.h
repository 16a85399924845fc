// Keeps one stray fix from moving the car to another road: a candidate must be offered for a while, and the longer, the
// worse it scores and the slower the car goes. Core thread only.
//
// A car has left its route when it has driven on other roads for that while, whichever they are: where corners are close, a
// slow car is never on one road for long. A standing car leaves nothing, and a stray fix jumps there, not drives.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>

#include "TrUtils/Timers.h"
#include "VmJCore/Route/follow/CandidateSearch.h"

class ElementConfirmer {
public:
  // Whether there is a route to leave, and whether the current way is still close then.
  enum Route { kNoRoute, kFar, kNear };

  // True when the candidate may be taken.
  bool Confirm(const TrackScale& scale, const TrackCandidate& candidate, const TrackFix& fix, Route route) {
    const bool isOnRoute = candidate.state.routeIndex != kNoIndex;
    const int32_t road = route != kNoRoute && !isOnRoute ? kOffRoute : candidate.state.way;
    if (road == kOffRoute && fix.speedKmh < kStandingKmh) return false;
    const TrackFix last = std::exchange(lastFix_, fix);
    if (std::exchange(pending_, road) != road || !HasDriven(scale, last, fix)) {
      firstTick_ = fix.tick;
      return false;
    }
    if (isOnRoute) return TicksBetween(firstTick_, fix.tick) >= kOneFixMs;
    const uint32_t waitMs = 1000 * WaitSec(candidate.score, fix.speedKmh, route == kNear);
    return TicksBetween(firstTick_, fix.tick) >= std::max(waitMs, route != kNoRoute ? 2 * kOneFixMs : 0);
  }
  void Clear() { pending_ = 0; }

private:
  static constexpr int32_t kOffRoute = 0x7FFFFFFF;
  // A stray fix shows in every frame until the next one comes, and then the car seems to rush back for as long.
  static constexpr uint32_t kOneFixMs = 1200;

  static bool HasDriven(const TrackScale& scale, const TrackFix& from, const TrackFix& to) {
    constexpr uint32_t kMaxGapMs = 3000;
    constexpr double kSlackM = 20, kSpeedUp = 1.5;
    const uint32_t ms = TicksBetween(from.tick, to.tick);
    const double drivenM = to.speedKmh / 3600 * ms * kSpeedUp;
    const double movedUnits = std::hypot(to.position.x - from.position.x, to.position.y - from.position.y);
    return ms <= kMaxGapMs && movedUnits <= scale.ToUnits(drivenM + kSlackM);
  }
  static uint32_t WaitSec(double score, double kmh, bool isRouteNear) {
    uint32_t wait = score < 1 ? 4 : score < 2 ? 2 : score < 4 ? 1 : 0;
    if (!isRouteNear) return wait;
    wait += kmh > 80 ? 0 : kmh > 50 ? 1 : kmh > 30 ? 2 : kmh > 18 ? 3 : kmh > 6 ? 4 : 7;
    return wait + (wait < 2 ? 2 : wait < 4 ? 1 : 0);
  }

  int32_t pending_ = 0;
  uint32_t firstTick_ = 0;
  TrackFix lastFix_;
};
