#include "navi/follow/DrivingScale.h"

#include <gtest/gtest.h>

#include "navi/follow/AutoScaleParams.h"

TEST(DrivingScale, FollowsTheSpeedAndTheNextManeuver) {
  const AutoScaleParams defaults(nullptr);
  const struct {
    const char* what;
    DrivingSituation situation;
    uint32_t scale;
  } cases[] = {
      {"slow", {0, 30}, 20'000},
      {"in between", {0, 75}, 160'000},
      {"fast", {0, 130}, 300'000},
      {"nearly the minimum", {0, 30.9}, 20'000},
      {"tilted and slow", {0, 10, 60}, 10'000},
      {"tilted and fast", {0, 130, 60}, 150'000},
      {"the way to the maneuver fills the screen", {400, 40, 0, true, 100}, 40'000},
      {"a far maneuver counts as 700 m", {5000, 40, 0, true, 100}, 70'000},
      {"north up needs room all around", {400, 40, 0, false, 100}, 80'000},
      {"creeping towards it", {400, 15, 0, true, 100}, 30'000},
      {"racing towards it", {400, 85, 0, true, 100}, 170'000},
  };
  for (const auto& test : cases) {
    const DrivingScale found = ComputeDrivingScale(defaults, test.situation);
    EXPECT_EQ(found.scale, test.scale) << test.what;
    EXPECT_EQ(found.atMinimum, test.scale <= 20'000) << test.what;
  }
}
