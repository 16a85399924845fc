// Tells when the car has arrived at a point: once it has come within a distance, either as soon as it is ten times as
// close, or when it hasn't come any closer for three seconds.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>

class jApproachDetector {
public:
  // A driver who may stray far from the route has still not arrived at a red light far from its end.
  explicit jApproachDetector(double offRouteM) : farM_(std::min(offRouteM, 50.0)) {}

  // It acts only while it is enabled, which it isn't at first.
  void Enable() {
    armed_ = true;
    closestTick_.reset();
  }
  void Disable() { armed_ = false; }
  bool IsEnabled() const { return armed_; }
  // True when the car has come within the distance.
  bool IsClose() const { return armed_ && closestTick_; }

  bool Step(double distanceM, uint32_t tick) {
    constexpr uint32_t kHoldMs = 3100;
    if (!armed_) return false;
    const bool hasArrived =
        closestTick_ && (distanceM < farM_ / 10 || (distanceM >= closestM_ && tick - *closestTick_ > kHoldMs));
    if (hasArrived) {
      closestTick_.reset();
    } else if (closestTick_ ? distanceM < closestM_ : distanceM <= farM_) {
      closestM_ = distanceM;
      closestTick_ = tick;
    }
    return hasArrived;
  }

private:
  double farM_;
  double closestM_ = 0;
  std::optional<uint32_t> closestTick_;
  bool armed_ = false;
};
