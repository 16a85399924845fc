#include "VmJCore/Route/RouteMath.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/ValueChecks.h"
#include "VmJCore/Route/result/OptionalValues.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "geo/Directions.h"

namespace {

constexpr double kNextToNothing = 1e-10;
constexpr double kPi = std::numbers::pi;

}  // namespace

double CalcSpeedKmh(double metres, double seconds) {
  return seconds < kNextToNothing ? kUnset : metres / seconds * 3.6;
}

double CalcTimeSec(double metres, double speedKmh) {
  return speedKmh < kNextToNothing ? kUnset : metres / (speedKmh / 3.6);
}

double GeoDistanceMeters(GeoPoint a, GeoPoint b) {
  constexpr double kMetresPerRadian = 3443.9173866090714 * 1852;  // by way of nautical miles
  const double north = WrapAnglePi(b.lat * kRadPerDeg - a.lat * kRadPerDeg);
  const double east = WrapAnglePi(b.lon * kRadPerDeg - a.lon * kRadPerDeg) * std::cos((b.lat + a.lat) * kRadPerDeg / 2);
  return std::sqrt(east * east + north * north) * kMetresPerRadian;
}

double RemainingOnEdge(const EdgeProjection& position, bool backward) {
  const double remaining = backward ? position.along : position.elementLength - position.along;
  return std::max(0.0, std::min(remaining, position.elementLength));
}

double WrapAnglePi(double radians) {
  const double wrapped = std::remainder(radians, 2 * kPi);
  return wrapped <= -kPi ? kPi : wrapped;
}

double AngleDiffDeg(double a, double b) { return NormalizeDeg180(a - b); }

uint32_t RoundToUint(double value) { return RoundCast<uint32_t>(ClampDouble(value, 0, UINT32_MAX)); }

int16_t RoundToInt16(double value) { return RoundCast<int16_t>(ClampDouble(value, INT16_MIN, INT16_MAX)); }

uint16_t ToU16Index(uint32_t index) {
  if (index <= kNoIndex16) return static_cast<uint16_t>(index);
  if (index != kNoIndex) LogText("MBe");
  return kNoIndex16;
}
