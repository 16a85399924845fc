// Directions of vectors without trigonometric calls: one table, filled before main, answers angle, sine and cosine.
//
// The direction of (a, b) is measured from the b axis towards the a axis: with a = east and b = north it is a compass
// bearing. It is good to 1/1024 of a tangent. The vector (0, 0) has no direction: its unit vector is (0, 1), its angle
// kNoAngle16 or kNoAngle. Any thread may call.
#pragma once

#include <cfloat>
#include <cstdint>

#include "TrUtils/MapTypes.h"

constexpr uint32_t kNoAngle16 = 0xFFFFFFFF;
constexpr double kNoAngle = DBL_MAX;

// For integer work: fractions have 16 bits below the point, angles are degrees with 16 bits below the point.
struct Direction {
  Direction() = default;
  Direction(int32_t a, int32_t b);

  bool IsSet() const { return angle16 != kNoAngle16; }
  int32_t Length() const;  // of (a, b)
  // True when the shortest turn from this direction to the angle is counter-clockwise. Exactly -180 degrees counts as
  // such.
  bool TurnsLeft(uint32_t toAngle16) const;

  // Unrotate takes a point from the direction's own frame, where (0, d) lies d ahead, to the axes of (a, b): (0, d)
  // becomes d along the vector. Rotate is the way back.
  ScreenPoint Rotate(ScreenPoint point) const;
  ScreenPoint Unrotate(ScreenPoint point) const;

  int32_t a = 0;
  int32_t b = 0;
  uint32_t octant = 0;
  uint32_t index = 0;  // in the table
  int32_t ua16 = 0;    // the unit vector and its squares
  int32_t ub16 = 0x10000;
  int32_t uaSquared16 = 0;
  int32_t ubSquared16 = 0x10000;
  uint32_t angle16 = kNoAngle16;
};

// A direction in floating point.
struct DirectionD {
  DirectionD() = default;
  DirectionD(int32_t a, int32_t b);

  bool IsSet() const { return angleDeg != kNoAngle; }
  int32_t Length() const;
  ScreenPoint Rotate(ScreenPoint point) const;
  ScreenPoint Unrotate(ScreenPoint point) const;

  int32_t a = 0;
  int32_t b = 0;
  uint32_t octant = 0;
  uint32_t index = 0;
  double ua = 0;
  double ub = 1;
  double angleDeg = kNoAngle;
};

// Brings an angle into the range (-180, 180].
double NormalizeDeg180(double degrees);
