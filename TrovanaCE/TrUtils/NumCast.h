// From doubles to integers, without the undefined corners of a plain cast. A value that is not a number becomes 0.
#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

// Truncates toward zero and stops at the type's ends.
template <class Int>
Int SaturateCast(double value) {
  constexpr double low = static_cast<double>(std::numeric_limits<Int>::min());
  constexpr double high = static_cast<double>(std::numeric_limits<Int>::max());
  if (value != value) return 0;
  if (value <= low) return std::numeric_limits<Int>::min();
  if (value >= high) return std::numeric_limits<Int>::max();
  return static_cast<Int>(value);
}

// Rounds to the nearest, halves away from zero, and stops at the type's ends.
template <class Int>
Int RoundCast(double value) {
  return SaturateCast<Int>(std::round(value));
}

// Truncates toward zero and keeps the low 32 bits, as longitudes do that run past the date line.
inline int32_t WrapCast(double value) {
  if (!(std::fabs(value) < 9.0e18)) return 0;
  return static_cast<int32_t>(static_cast<uint32_t>(static_cast<int64_t>(value)));
}
