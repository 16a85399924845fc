#include "VmJCore/Route/follow/EdgeState.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/Timers.h"
#include "VmJCore/Route/roads/MapRouter.h"

namespace {

constexpr double kRoughHeadingDeg = 135;

double HeadingTolerance(const TrackScale& scale, double speedKmh) {
  if (speedKmh >= kFastKmh * scale.speedFactor) return 30;
  return speedKmh >= kCreepingKmh * scale.speedFactor ? 40 : 180;
}

double DrivenBearing(const EdgeState& state) { return *state.projection.bearingDeg + (state.way < 0 ? 180 : 0); }

}  // namespace

TrackScale::TrackScale(MapRouter& roads, double offRouteM, int32_t hdop)
    : router(roads),
      metresPerUnit(roads.Source().MetresPerUnit()),
      speedFactor(std::clamp(hdop * 0.1, 1.0, 4.0)),
      tolerance(std::max(offRouteM, 1.0) / metresPerUnit * speedFactor) {}

bool EdgeObservation::IsFresh(uint32_t now, double speedKmh) const {
  const uint32_t windowMs = speedKmh > 70 ? 1100 : speedKmh > 30 ? 2500 : speedKmh > kFastKmh ? 3600 : 4800;
  return isMade && TicksBetween(tick, now) <= windowMs;
}

bool EdgeState::Update(const TrackScale& scale, const TrackFix& fix) {
  jRouteMapSource& source = scale.router.Source();
  EdgeProjection found;
  if (!ProjectOnEdge(fix.position, source, Element(), kAnyDistance, found)) return false;
  const std::span<const PlanePoint> points = source.ReadPoints(Element());
  found.elementLength = LineLength(points);
  found.along = LineLengthTo(points, found.segment, found.t);
  projection = found;
  along = way > 0 ? found.along : Length() - found.along;

  const EdgeObservation now = {true, fix.tick, along};
  if (along >= 0 && along <= Length()) inside = now;
  if (along >= -scale.tolerance && along <= Length()) insideOrJustBefore = now;
  if (Distance() <= 2 * scale.tolerance) nearWide = now;
  if (Distance() <= scale.tolerance) {
    near = now;
    nearDistance = Distance();
  }
  farthest = std::max(farthest, along);
  if (farthest - along < scale.tolerance) progress = now;

  if (!fix.headingDeg || !found.bearingDeg) return true;
  const double tolerance = HeadingTolerance(scale, fix.speedKmh);
  headingMissDeg = std::fabs(AngleDiffDeg(DrivenBearing(*this), *fix.headingDeg));
  headingKnown = now;
  if (headingMissDeg <= tolerance) headingAgrees = now;
  if (headingMissDeg <= std::max(tolerance, kRoughHeadingDeg)) headingRoughly = now;
  if (fix.speedKmh >= kCreepingKmh * scale.speedFactor) isDrivenAlong = headingMissDeg <= tolerance;
  if (fix.speedKmh >= kFastKmh * scale.speedFactor) {
    isDirectionKnown |= headingMissDeg <= tolerance;
    isReversed = !isDirectionKnown && headingMissDeg > kRoughHeadingDeg;
  }
  return true;
}

bool EdgeState::IsCoreFresh(uint32_t now, double speedKmh) const {
  return insideOrJustBefore.IsFresh(now, speedKmh) && near.IsFresh(now, speedKmh) && nearWide.IsFresh(now, 0) &&
         headingAgrees.IsFresh(now, speedKmh) && progress.IsFresh(now, speedKmh);
}

double EdgeState::Score(const TrackScale& scale, const TrackFix& fix, bool isCurrent, double maxDistance) const {
  const auto isFresh = [&](const EdgeObservation& seen) { return seen.IsFresh(fix.tick, fix.speedKmh); };
  if (Distance() > maxDistance || !isFresh(isCurrent ? headingRoughly : headingAgrees)) return kUnusable;

  const double offEnd = std::max({-along, along - Length(), 0.0});
  double heading = isFresh(headingKnown) ? 2 * std::sin(headingMissDeg * kRadPerDeg / 2) : 0;
  double distance = scale.ToUnits(2) + (isFresh(near) ? nearDistance : Distance());
  // A creeping car's heading says little, and neither do a few metres more or less.
  const double pace = fix.speedKmh / (kCreepingKmh * scale.speedFactor);
  if (pace < 1) {
    heading *= pace;
    distance = Distance() + scale.tolerance;
  }
  return 2 / (2 * heading + (distance + offEnd) / scale.tolerance + 0.05);
}

double DistanceBetween(const TrackScale& scale, const EdgeState& reference, const EdgeState& candidate) {
  EdgeProjection back;
  ProjectOnLine(candidate.projection.point, scale.router.Source().ReadPoints(reference.Element()), kAnyDistance, back);
  return back.distance;
}

bool IsConsistent(const TrackScale& scale, const EdgeState& reference, const EdgeState& candidate) {
  constexpr double kParallelDeg = 10;
  if (!reference.projection.bearingDeg || !candidate.projection.bearingDeg) return false;
  if (std::fabs(AngleDiffDeg(DrivenBearing(reference), DrivenBearing(candidate))) > kParallelDeg) return false;
  const bool isMuchNearer = std::max(candidate.Distance(), 0.02 * scale.tolerance) < 0.2 * reference.Distance() &&
                            candidate.Distance() < 0.25 * scale.tolerance;
  return isMuchNearer || 0.95 * DistanceBetween(scale, reference, candidate) < reference.Distance();
}
