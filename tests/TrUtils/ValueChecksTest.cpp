#include "TrUtils/ValueChecks.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(ValueChecks, TellUnsetAndWildValues) {
  EXPECT_TRUE(IsValidNonNegative(0) && IsValidNonNegative(1e300));
  EXPECT_FALSE(IsValidNonNegative(-0.5) || IsValidNonNegative(DBL_MAX) || IsValidNonNegative(NAN));
  EXPECT_TRUE(IsValidCoordinate(-1080) && IsValidCoordinate(1080));
  EXPECT_FALSE(IsValidCoordinate(1080.5) || IsValidCoordinate(DBL_MAX) || IsValidCoordinate(NAN));
  const struct { double value, clamped; } cases[] = {{0, 0}, {1, 1}, {0.5, 0.5}, {5, 1}, {-5, 0}, {NAN, 0}};
  for (const auto& c : cases) EXPECT_EQ(ClampDouble(c.value, 0, 1), c.clamped);
}

}  // namespace
