// Tests what lies in front of a car or of a sign, on a flat earth. Any thread may call these.
#pragma once

#include <cmath>

#include "TrUtils/Geo.h"

// An offset on the ground, in metres.
struct GroundOffset {
  double east = 0;
  double north = 0;
};

// Takes the shorter way, also across the date line.
inline GroundOffset OffsetBetween(MapPoint from, MapPoint to, double cosLat) {
  const auto dx = static_cast<int32_t>(static_cast<uint32_t>(to.x) - static_cast<uint32_t>(from.x));
  return {dx * cosLat * kMetersPerMapUnit, (static_cast<double>(to.y) - from.y) * kMetersPerMapUnit};
}

// A point as it is seen by somebody who looks in a direction.
class Sight {
public:
  Sight(MapPoint from, double headingDeg, MapPoint to, double cosLat) {
    const GroundOffset offset = OffsetBetween(from, to, cosLat);
    const double sine = std::sin(headingDeg * kRadPerDeg), cosine = std::cos(headingDeg * kRadPerDeg);
    aheadM_ = offset.north * cosine + offset.east * sine;
    asideM_ = std::abs(offset.east * cosine - offset.north * sine);
  }

  // The cone's tip lies `tipM` metres ahead.
  bool IsInCone(double halfAngleDeg, double tipM = 0) const {
    return asideM_ < (aheadM_ - tipM) * std::tan(halfAngleDeg * kRadPerDeg);
  }
  bool IsInCorridor(double lengthM, double widthM) const {
    return aheadM_ >= 0 && aheadM_ <= lengthM && asideM_ < widthM / 2;
  }

private:
  double aheadM_;
  double asideM_;
};
