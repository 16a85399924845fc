#include "geo/Directions.h"

#include <array>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/GeoRect.h"
#include "TrUtils/NumCast.h"

namespace {

constexpr int kSteps = 1024;  // of the tangent in 0..45 degrees
constexpr double kDeg16PerRad = 3754936.2061574142;

struct TableEntry {
  float angle;  // radians
  float sin;
  float cos;
  int32_t sin16;
  int32_t cos16;
};

// Entry i has the tangent i / 1024 up to 45 degrees and the cotangent (2048 - i) / 1024 beyond.
class DirectionTable {
public:
  DirectionTable() {
    for (int i = 0; i <= 2 * kSteps; ++i) {
      const double along = i < kSteps ? kSteps : 2 * kSteps - i;
      const double across = i < kSteps ? i : kSteps;
      const double length = std::sqrt(along * along + across * across);
      TableEntry& entry = entries_[i];
      entry.angle = static_cast<float>(std::atan2(across, along));
      entry.sin = static_cast<float>(across / length);
      entry.cos = static_cast<float>(along / length);
      entry.sin16 = static_cast<int32_t>(entry.sin * 65536.0f);
      entry.cos16 = static_cast<int32_t>(entry.cos * 65536.0f);
    }
  }
  const TableEntry& operator[](uint32_t i) const { return entries_[i]; }

private:
  std::array<TableEntry, 2 * kSteps + 1> entries_;
};

const DirectionTable kTable;

// The tangent in steps, 0 <= part <= whole. The reciprocal is what sets the last step; it is too coarse for long vectors.
uint32_t TangentSteps16(int64_t part, int64_t whole) {
  if (whole < (1 << 18)) return static_cast<uint32_t>((part * ((1 << 28) / whole)) >> 18);
  return static_cast<uint32_t>(part * kSteps / whole);
}
uint32_t TangentStepsD(int64_t part, int64_t whole) {
  return static_cast<uint32_t>(1024.0 / static_cast<double>(whole) * static_cast<double>(part));
}

struct Place {
  uint32_t octant;
  uint32_t index;
};

// Octants count from the b axis towards the a axis. Within each pair the table runs from one axis to the other.
Place Locate(int64_t a, int64_t b, uint32_t (*steps)(int64_t, int64_t)) {
  const auto rising = [&](uint32_t octant, int64_t part, int64_t whole) {
    return part <= whole ? Place{octant, steps(part, whole)} : Place{octant + 1, 2 * kSteps - steps(whole, part)};
  };
  if (a >= 0 && b >= 0) return b > 0 ? rising(0, a, b) : Place{1, 2 * kSteps};
  if (a >= 0) return a > -b ? Place{2, steps(-b, a)} : Place{3, 2 * kSteps - steps(a, -b)};
  if (b < 0) return rising(4, -a, -b);
  return b < -a ? Place{6, steps(b, -a)} : Place{7, 2 * kSteps - steps(-a, b)};
}

double AngleOf(Place place) {
  const float angle = kTable[place.index].angle;
  switch (place.octant / 2) {
    case 0:
      return angle;
    case 1:
      return angle + 1.570796326795;
    case 2:
      return angle + 3.14159265359;
    default:
      return angle + 4.712385f;
  }
}

// The unit vector (a, b) out of the table's sine and cosine.
template <class T>
void Turn(uint32_t octant, T sin, T cos, T& a, T& b) {
  switch (octant / 2) {
    case 0:
      a = sin, b = cos;
      break;
    case 1:
      a = cos, b = -sin;
      break;
    case 2:
      a = -sin, b = -cos;
      break;
    default:
      a = -cos, b = sin;
      break;
  }
}

}  // namespace

Direction::Direction(int32_t a, int32_t b) : a(a), b(b) {
  if (a == 0 && b == 0) return;
  const Place place = Locate(a, b, TangentSteps16);
  octant = place.octant;
  index = place.index;
  const TableEntry& entry = kTable[index];
  Turn(octant, entry.sin16, entry.cos16, ua16, ub16);
  uaSquared16 = static_cast<int32_t>((int64_t{ua16} * ua16) >> 16);
  ubSquared16 = static_cast<int32_t>((int64_t{ub16} * ub16) >> 16);
  angle16 = SaturateCast<uint32_t>(AngleOf(place) * kDeg16PerRad);
}

int32_t Direction::Length() const { return static_cast<int32_t>((int64_t{ub16} * b + int64_t{ua16} * a) >> 16); }

bool Direction::TurnsLeft(uint32_t toAngle16) const {
  constexpr int64_t kHalfTurn = 180 << 16;
  const int64_t turn = int64_t{toAngle16} - angle16;
  return turn >= -kHalfTurn && turn <= kHalfTurn ? turn < 0 : turn > 0;
}

ScreenPoint Direction::Rotate(ScreenPoint point) const {
  return {static_cast<int32_t>((int64_t{ub16} * point.x - int64_t{ua16} * point.y) >> 16),
          static_cast<int32_t>((int64_t{ub16} * point.y + int64_t{ua16} * point.x) >> 16)};
}

ScreenPoint Direction::Unrotate(ScreenPoint point) const {
  return {static_cast<int32_t>((int64_t{ua16} * point.y + int64_t{ub16} * point.x) >> 16),
          static_cast<int32_t>((int64_t{ub16} * point.y - int64_t{ua16} * point.x) >> 16)};
}

DirectionD::DirectionD(int32_t a, int32_t b) : a(a), b(b) {
  if (a == 0 && b == 0) return;
  const Place place = Locate(a, b, TangentStepsD);
  octant = place.octant;
  index = place.index;
  Turn<double>(octant, kTable[index].sin, kTable[index].cos, ua, ub);
  angleDeg = AngleOf(place) * kDegPerRad;
}

int32_t DirectionD::Length() const { return SaturateCast<int32_t>(ub * b + ua * a); }

ScreenPoint DirectionD::Rotate(ScreenPoint point) const {
  return {SaturateCast<int32_t>(ub * point.x - ua * point.y), SaturateCast<int32_t>(ub * point.y + ua * point.x)};
}

ScreenPoint DirectionD::Unrotate(ScreenPoint point) const {
  return {SaturateCast<int32_t>(ua * point.y + ub * point.x), SaturateCast<int32_t>(ub * point.y - ua * point.x)};
}

double NormalizeDeg180(double degrees) {
  const double turn = NormalizeDeg360(degrees);
  return turn > 180.0 ? turn - 360.0 : turn;
}
