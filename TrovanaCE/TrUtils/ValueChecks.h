// Checks of coordinates and amounts where they enter a calculation. The largest double marks a value that was never set.
#pragma once

#include <cfloat>

#include "TrUtils/logs/ErrorLog.h"

inline bool IsValidNonNegative(double value) { return value >= 0 && value < DBL_MAX; }
// Accepts degrees of up to three turns, since sums may run past the date line.
inline bool IsValidCoordinate(double value) { return value >= -1080 && value <= 1080; }

// Clamps a value that should already be in range, and logs one that isn't. NaN becomes the lower bound.
inline double ClampDouble(double value, double low, double high) {
  if (value >= low && value <= high) return value;
  LogText("MBe");
  return value > high ? high : low;
}
