// The parameters that tune how the camera follows the car, read from the catalogue and from autoscale.xml.
//
// Speeds are km/h, distances metres and times milliseconds; a scale is the N of 1:N.
#pragma once

#include <cstdint>

class TrResCatalog;

struct AutoScaleParams {
  explicit AutoScaleParams(const TrResCatalog* catalog);

  // After the user has moved the map, it stays there for one of these delays.
  uint32_t shortDelayMs, normalDelayMs, longDelayMs;
  uint32_t stepIntervalMs;
  uint32_t minShiftPixels;  // A smaller move of the car on the screen draws no frame.

  // The scale is changed when the present one, divided by the wanted one, lies outside these two.
  double zoomInRatio, zoomOutRatio;
  uint32_t minScale, maxScale;
  // Without a maneuver ahead the scale grows from its minimum to its maximum between these speeds.
  uint32_t minSpeed, maxSpeed;

  // With a maneuver ahead the way to it fills this share of the screen above the car.
  double maneuverShare;
  uint32_t maxManeuverM;
  uint32_t closeManeuversM;  // A second maneuver that follows within this distance is kept in view too.
  uint32_t zoomInBelowSpeed, zoomOutAboveSpeed;
  uint32_t holdAfterManeuverMs;

  uint32_t minTurnDeg;
  uint32_t noTurnWithinM;  // The map doesn't turn this close to a maneuver.

  uint32_t tiltedPitchDeg;
  uint32_t tiltAboveSpeed, untiltAtSpeed;           // AutoScale::k2DTo3D
  uint32_t flattenAboveSpeed, unflattenBelowSpeed;  // AutoScale::k3DTo2D

  uint32_t zoomMs, tiltMs, turnMs, turnMsPerDeg;

  // These are for the view's drawing parameters.
  uint32_t scaleDrawRouteManeuver, minScaleDraw3dBuildings, maxScaleDraw3dBuildings;
};
