// Tells when the car has arrived at the point to which it is led.
//
//   It has arrived when it is near the point, has no turn left to make, and comes no closer.
//
// That is plain at once when it is there, has passed the point or leaves the route; otherwise it takes three seconds.
// With a turn left the car may be waiting at a light, or missing that turn, so there it has arrived only after two
// minutes. Where the route only goes on from a yard to the road, or from chart to chart, waiting before that place means
// nothing.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "TrUtils/Timers.h"

class jApproachDetector {
public:
  // The car is on its way as long as it has a turn left, or isn't on the route's road for sure.
  enum class Place { kOnItsWay, kBeforePoint, kBeforeGate, kBehindPoint, kOffRoute };

  static constexpr double kThereM = 5;

  // A driver who may stray far from the route has still not arrived far from its end.
  explicit jApproachDetector(double offRouteM) : nearM_(std::min(offRouteM, 50.0)) {}

  // It acts only while it is enabled, which it isn't at first.
  void Enable() {
    armed_ = true;
    near_.reset();
  }
  void Disable() { armed_ = false; }

  // The distance is the way that is left, or behind the point the way back to it.
  bool Step(double distanceM, uint32_t tick, Place place = Place::kBeforePoint) {
    if (!armed_) return false;
    const bool wasOnItsWay = std::exchange(place_, place) == Place::kOnItsWay;
    if (wasOnItsWay != (place == Place::kOnItsWay)) near_.reset();
    // Behind a tunnel the car may be far past the point.
    const bool isNear = place == Place::kBehindPoint || distanceM <= nearM_;
    // A wild fix shows in every frame until the next one comes, but it never takes the car off its route.
    const bool isSure = near_ && (place == Place::kOffRoute || TicksBetween(near_->firstTick, tick) > kOneFixMs);
    if (!isNear && !isSure) near_.reset();
    if (isNear && !near_) near_ = {tick, tick, distanceM};
    const double noiseM = place == Place::kOnItsWay ? kThereM : 0;
    if (near_ && distanceM < near_->closestM - noiseM) near_ = {near_->firstTick, tick, distanceM};
    return isSure && TicksBetween(near_->closestTick, tick) >= HoldMs(distanceM);
  }

private:
  static constexpr uint32_t kOneFixMs = 1200;

  struct Near {
    uint32_t firstTick;
    uint32_t closestTick;
    double closestM;
  };

  uint32_t HoldMs(double distanceM) const {
    if (place_ == Place::kOnItsWay) return 120'000;
    if (distanceM < kThereM) return 0;
    return place_ == Place::kBeforePoint ? 3100 : place_ == Place::kBeforeGate ? UINT32_MAX : 0;
  }

  double nearM_;
  bool armed_ = false;
  Place place_ = Place::kBeforePoint;
  std::optional<Near> near_;
};
