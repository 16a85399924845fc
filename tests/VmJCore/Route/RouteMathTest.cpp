#include "VmJCore/Route/RouteMath.h"

#include <gtest/gtest.h>

#include "VmJCore/Route/result/OptionalValues.h"

TEST(RouteMath, HoldsAtTheEdges) {
  EXPECT_NEAR(GeoDistanceMeters({0, 179.9}, {0, -179.9}), 22264, 1);
  EXPECT_NEAR(GeoDistanceMeters({60, 30}, {60, 31}), 55660, 1);
  EXPECT_EQ(WrapAnglePi(-std::numbers::pi), std::numbers::pi);
  EXPECT_EQ(CalcSpeedKmh(100, 0), kUnset);
  EXPECT_EQ(CalcTimeSec(100, kUnset), kUnset);
  EXPECT_EQ(RoundToUint(-3), 0u);
  EXPECT_EQ(RoundToInt16(-2.5), -3);
  EXPECT_EQ(RoundToInt16(40000), 32767);
  EXPECT_EQ(ToU16Index(70000), kNoIndex16);
}
