#include "geo/FastMath.h"

#include <array>
#include <cassert>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"

namespace {

constexpr double kPi = 3.141592653589793;

struct SineTable {
  SineTable() {
    for (int i = 0; i <= 90; ++i) {
      sin[i] = static_cast<float>(std::sin(i * kRadPerDeg));
      cos[i] = static_cast<float>(std::cos(i * kRadPerDeg));
    }
  }
  std::array<float, 91> sin;
  std::array<float, 91> cos;
};

const SineTable kTable;

int WholeDegrees(double radians) {
  const int degrees = RoundCast<int32_t>(radians * kDegPerRad) % 360;
  return degrees < 0 ? degrees + 360 : degrees;
}

}  // namespace

double SinDeg(int d) {
  assert(d >= 0 && d <= 360);
  if (d <= 90) return kTable.sin[d];
  if (d <= 180) return kTable.sin[180 - d];
  return d <= 270 ? -kTable.sin[d - 180] : -kTable.sin[360 - d];
}

double CosDeg(int d) {
  assert(d >= 0 && d <= 360);
  if (d <= 90) return kTable.cos[d];
  if (d <= 180) return -kTable.cos[180 - d];
  return d <= 270 ? -kTable.cos[d - 180] : kTable.cos[360 - d];
}

double FastSin(double radians) { return SinDeg(WholeDegrees(radians)); }
double FastCos(double radians) { return CosDeg(WholeDegrees(radians)); }

void RotateDeg(double& x, double& y, int degrees) {
  const double c = CosDeg(degrees), s = SinDeg(degrees);
  const double turnedX = x * c - y * s;
  y = y * c + x * s;
  x = turnedX;
}

double FastAtan2(double y, double x) {
  if (x == 0) return y < 0 ? -kPi / 2 : kPi / 2;
  float t = static_cast<float>(std::fabs(y) / std::fabs(x));
  const bool inverted = t > 1;
  if (inverted) t = 1 / t;
  int steps = 0;  // of 30 degrees, until the series is good enough
  for (; t > 0.2617994f; ++steps) t = (t * 1.7320508f - 1) / (t + 1.7320508f);
  const float z = t * t;
  float angle = (0.5591371f / (z + 1.4087812f) + 0.6031058f - z * 0.05160454f) * t;
  for (; steps > 0; --steps) angle += 0.5235988f;
  if (inverted) angle = 1.5707964f - angle;
  const double turned = x < 0 ? kPi - angle : angle;
  return y < 0 ? -turned : turned;
}

uint32_t IntSqrt(uint32_t n) { return static_cast<uint32_t>(std::sqrt(static_cast<double>(n)) + 0.5); }

double FastSqrt(double x) {
  if (x >= 42949672.0) return std::sqrt(x);
  return IntSqrt(SaturateCast<uint32_t>(x * 100 + 0.5)) * 0.1;
}
