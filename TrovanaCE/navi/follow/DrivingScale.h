// The scale that suits the drive: close before a maneuver and at low speed, far on a fast road. A pure calculation.
#pragma once

#include <cstdint>

struct AutoScaleParams;

struct DrivingSituation {
  double toManeuverM = 0;  // 0 when there is none
  double speedKmh = 0;
  double pitchDeg = 0;
  bool courseUp = true;
  double scalePerMetre = 0;  // At N times this scale, N metres fill the room that the screen has for the way ahead.
};

struct DrivingScale {
  uint32_t scale = 0;
  bool atMinimum = false;
  bool atMaximum = false;
};

DrivingScale ComputeDrivingScale(const AutoScaleParams& params, const DrivingSituation& situation);
