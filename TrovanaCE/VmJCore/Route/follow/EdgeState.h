// What the fixes so far say about the car being on one way: when each sign of it was last seen, and a score. Distances are
// units of the road sheet. Core thread only.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>

#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/roads/EdgeProjection.h"

class MapRouter;

constexpr double kStandingKmh = 1;
// Below the first speed a fix's heading says nothing, and from the second on it is trusted.
constexpr double kCreepingKmh = 4;
constexpr double kFastKmh = 12;

// A fix on the plane of one road sheet.
struct TrackFix {
  PointD position;
  std::optional<double> headingDeg;
  double speedKmh = 0;  // 0 also when it isn't known
  uint32_t tick = 0;
};

// The roads that a fix is judged against, and how generously.
struct TrackScale {
  // A bad HDOP widens the tolerance, and raises the speeds from which a heading is trusted.
  TrackScale(MapRouter& roads, double offRouteM, int32_t hdop);

  double ToUnits(double metres) const { return metres / metresPerUnit; }

  MapRouter& router;
  double metresPerUnit;
  double speedFactor;  // 1 to 4
  double tolerance;
};

// The last time that a condition held.
struct EdgeObservation {
  bool isMade = false;
  uint32_t tick = 0;
  double along = 0;  // where the car was on the way

  // The faster the car, the sooner an observation is stale.
  bool IsFresh(uint32_t now, double speedKmh) const;
};

struct EdgeState {
  static constexpr double kUnusable = -1;

  // Takes a fix in. False, and nothing changes, when the way has no points.
  bool Update(const TrackScale& scale, const TrackFix& fix);

  // True when everything speaks for the way, as judged for a car at this speed.
  bool IsCoreFresh(uint32_t now, double speedKmh) const;
  // Higher is better. The way that the car is taken to be on may miss the heading by much more than others.
  double Score(const TrackScale& scale, const TrackFix& fix, bool isCurrent, double maxDistance = kAnyDistance) const;

  uint32_t Element() const { return static_cast<uint32_t>(way < 0 ? -way : way); }
  double Length() const { return projection.elementLength; }
  double Distance() const { return projection.distance; }

  int32_t way = 0;  // 0: none
  uint32_t routeIndex = kNoIndex;
  EdgeProjection projection = {};  // of the last fix, with both lengths
  double along = 0;                // in the direction of travel; it may lie before the start or past the end
  double farthest = -std::numeric_limits<double>::infinity();
  double headingMissDeg = 0;
  double nearDistance = 0;
  bool isDrivenAlong = false;     // The last heading of a moving car agreed.
  bool isDirectionKnown = false;  // A heading that can be trusted has agreed.
  bool isReversed = false;        // None has, and the last one was the opposite.

  EdgeObservation inside = {};
  EdgeObservation insideOrJustBefore = {};
  EdgeObservation near = {};
  EdgeObservation nearWide = {};
  EdgeObservation headingKnown = {};
  EdgeObservation headingAgrees = {};
  EdgeObservation headingRoughly = {};
  EdgeObservation progress = {};  // the car hasn't gone back by more than the tolerance
};

// A fast car's observations are fresh for just one fix.
constexpr double kStrictSpeedKmh = 150;

// How far the candidate's nearest point lies from the element of the reference.
double DistanceBetween(const TrackScale& scale, const EdgeState& reference, const EdgeState& candidate);
// True when the two ways run side by side, and the fix lies on the candidate's side of the reference.
bool IsConsistent(const TrackScale& scale, const EdgeState& reference, const EdgeState& candidate);
