#include "navi/follow/DrivingScale.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "navi/follow/AutoScaleParams.h"

namespace {

constexpr uint32_t kClosestTilted = 10000;
constexpr uint32_t kSnapToMinimum = 3000;

struct Limits {
  uint32_t minimum, maximum;
  uint32_t Clamp(uint32_t scale) const { return std::min(std::max(scale, minimum), maximum); }
};

uint32_t Whole(double value) { return SaturateCast<uint32_t>(value); }
double Foreshortening(double pitchDeg) { return std::cos(pitchDeg * kRadPerDeg); }

Limits LimitsAt(const AutoScaleParams& params, double pitchDeg) {
  if (pitchDeg <= 0) return {params.minScale, params.maxScale};
  const double factor = Foreshortening(pitchDeg);
  return {std::max(Whole(params.minScale * factor), kClosestTilted), Whole(params.maxScale * factor)};
}

uint32_t ScaleBySpeed(const AutoScaleParams& params, Limits limits, double speedKmh) {
  if (speedKmh >= params.maxSpeed) return limits.maximum;
  if (speedKmh < params.minSpeed) return limits.Clamp(limits.minimum);
  const double span = 1.0 * limits.maximum - limits.minimum;
  return limits.Clamp(limits.minimum +
                      Whole(span * (speedKmh - params.minSpeed) / (params.maxSpeed - params.minSpeed)));
}

uint32_t ScaleByManeuver(const AutoScaleParams& params, Limits limits, double distanceM, const DrivingSituation& car) {
  uint32_t scale = limits.Clamp(Whole(distanceM * car.scalePerMetre));
  if (car.speedKmh < params.zoomInBelowSpeed && scale > limits.minimum) {
    const double part = std::min(1.0, (params.zoomInBelowSpeed - car.speedKmh) / params.zoomInBelowSpeed);
    scale -= Whole(part * (scale - limits.minimum));
  }
  if (params.zoomOutAboveSpeed != 0 && car.speedKmh > params.zoomOutAboveSpeed && scale < limits.maximum) {
    const double range = 1.0 * params.maxSpeed - params.zoomOutAboveSpeed;
    const double part = range > 0 ? std::min(1.0, (car.speedKmh - params.zoomOutAboveSpeed) / range) : 1;
    scale += Whole((limits.maximum - scale) * part);
  }
  if (car.pitchDeg != 0) scale = Whole(scale * Foreshortening(car.pitchDeg));
  if (!car.courseUp) scale *= 2;  // The way ahead may then point to any edge.
  return limits.Clamp(scale);
}

}  // namespace

DrivingScale ComputeDrivingScale(const AutoScaleParams& params, const DrivingSituation& situation) {
  const Limits limits = LimitsAt(params, situation.pitchDeg);
  const double distanceM = std::min<double>(situation.toManeuverM, params.maxManeuverM);
  uint32_t scale = distanceM > 0 ? ScaleByManeuver(params, limits, distanceM, situation)
                                 : ScaleBySpeed(params, limits, situation.speedKmh);
  if (std::abs(1.0 * scale - limits.minimum) < kSnapToMinimum) scale = limits.minimum;
  return {scale, scale == limits.minimum, scale == limits.maximum};
}
