#include "geo/earth/MercatorOrdinate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr double kRadPerUnit = 1.4629180792671596e-9;
constexpr double kUnitsPerRad = 683565275.5764316;
constexpr double kEccentricity = 0.0818191908426215;
constexpr int32_t kPole = 1 << 30;
constexpr int32_t kPoleCap = 1073167557;  // from here to the pole, 0.05 degrees, a sine is too close to 1

uint32_t Magnitude(int32_t v) { return v < 0 ? 0u - static_cast<uint32_t>(v) : static_cast<uint32_t>(v); }

// ln((1 - s) / (1 + s)). Near 0 the logarithm would lose digits.
double LogRatio(double s, double seriesBelow) {
  if (s > seriesBelow) return std::log((1 - s) / (1 + s));
  return -2 * s * (1 + s * s / 3 * (1 + 0.6 * s * s));
}

constexpr int kStepBits = 18;
constexpr int32_t kStep = 1 << kStepBits;
constexpr int kSteps = kMaxTableLat >> kStepBits;

// The ordinates of every 2^18 units of latitude, and the mirrored one before the equator.
struct OrdinateTable {
  OrdinateTable() {
    for (int i = -1; i <= kSteps; ++i) {
      values[i + 1] = static_cast<int32_t>(std::lround(MercatorOrdinate(i * kStep) * kUnitsPerRad));
    }
  }
  int32_t operator[](int i) const { return values[i + 1]; }

  std::array<int32_t, kSteps + 2> values;
};

const OrdinateTable kTable;

// Between two entries runs a parabola through them and the one before.
int32_t Interpolate(int32_t lat) {
  const int i = lat >> kStepBits;
  const int64_t part = lat & (kStep - 1);
  const int32_t at = kTable[i];
  if (part == 0) return at;
  const int64_t next = int64_t{kTable[i + 1]} - at;
  const int64_t previous = int64_t{kTable[i - 1]} - at;
  const int64_t slope = part * (next + previous) + (next - previous) * kStep;
  return at + static_cast<int32_t>((((slope * part) >> 32) + 16) >> 5);
}

int32_t LatitudeOf(int32_t ordinate) {
  const int32_t last = kTable[kSteps];
  if (ordinate >= last) return ordinate == last ? kMaxTableLat : kPole - 1;
  const auto begin = kTable.values.begin() + 1;
  const auto above = std::upper_bound(begin, kTable.values.end(), ordinate);
  int32_t high = static_cast<int32_t>(above - begin) * kStep;
  int32_t low = high - kStep;
  while (low < high) {
    const int32_t mid = low + (high - low) / 2;
    const int32_t value = Interpolate(mid);
    if (value == ordinate) return mid;
    if (value < ordinate) {
      low = mid + 1;
    } else {
      high = mid;
    }
  }
  return low;
}

}  // namespace

double MercatorOrdinate(int32_t lat) {
  const uint32_t distance = Magnitude(lat);
  if (distance >= kPole) return std::copysign(std::numeric_limits<double>::infinity(), lat);
  double sine, sphere;
  if (distance < kPoleCap) {
    sine = std::sin(distance * kRadPerUnit);
    sphere = LogRatio(sine, 0.0005023338630961664);
  } else {
    const double c = (kPole - distance) * (kRadPerUnit / 2);  // half the distance from the pole
    const double c2 = c * c;
    sine = 1 - 2 * c2 * (1 - c2 / 3);
    sphere = std::log(c2 * (1 + c2 * (2.0 / 3) * (1 + c2 * (17.0 / 30))));
  }
  const double flattening = LogRatio(kEccentricity * sine, 0.0005023338630961664);
  return std::copysign((kEccentricity * flattening - sphere) / 2, lat);
}

int32_t InverseMercatorOrdinate(double ordinate) {
  int32_t low = -kPole, high = kPole, mid;
  do {
    mid = (low + high) / 2;
    if (MercatorOrdinate(mid) < ordinate) {
      low = mid + 1;
    } else {
      high = mid;
    }
  } while (high - low > 1);
  return mid;
}

int32_t TabulatedOrdinate(int32_t lat) {
  const uint32_t distance = Magnitude(lat);
  const int32_t ordinate = distance < kMaxTableLat ? Interpolate(static_cast<int32_t>(distance)) : INT32_MAX;
  return lat < 0 ? -ordinate : ordinate;
}

int32_t InverseTabulatedOrdinate(int32_t ordinate) {
  const uint32_t distance = std::min<uint32_t>(Magnitude(ordinate), INT32_MAX);
  const int32_t lat = LatitudeOf(static_cast<int32_t>(distance));
  return ordinate < 0 ? -lat : lat;
}
