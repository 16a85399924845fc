// Computes the map scale for a drive: zoomed in before a maneuver and at low speed, and out on a fast road.
#pragma once

#include <cstdint>

struct AutoScaleParams;

struct DrivingSituation {
  double toManeuverM = 0;  // It is 0 when no maneuver lies ahead.
  double speedKmh = 0;
  double pitchDeg = 0;
  bool courseUp = true;
  double scalePerMetre = 0;  // At N times this scale, N metres fill the screen's room ahead of the car.
};

struct DrivingScale {
  uint32_t scale = 0;
  bool atMinimum = false;
  bool atMaximum = false;
};

DrivingScale ComputeDrivingScale(const AutoScaleParams& params, const DrivingSituation& situation);
