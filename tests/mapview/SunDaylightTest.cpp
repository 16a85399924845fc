#include "mapview/SunDaylight.h"

#include <gtest/gtest.h>

TEST(SunDaylightTest, RiseAndSetAgreeWithTheAlmanac) {
  const struct {
    TimeParts date;
    double zone;
    GeoPoint place;
    double rise, set;
  } days[] = {
      {{2024, 6, 21}, 1, {51.507, -0.128}, 4 + 43 / 60.0, 21 + 21 / 60.0},     // London
      {{2024, 12, 21}, -5, {40.713, -74.006}, 7 + 17 / 60.0, 16 + 32 / 60.0},  // New York
      {{2024, 12, 21}, 11, {-33.868, 151.209}, 5 + 41 / 60.0, 20 + 6 / 60.0},  // Sydney
      {{2024, 6, 21}, 0, {64.146, -21.942}, 2 + 55 / 60.0, 24 + 4 / 60.0},     // Reykjavik, past midnight
  };
  for (const auto& day : days) {
    const SunTimes sun = SunRiseSet(day.date, day.zone, day.place);
    EXPECT_NEAR(sun.riseHour, day.rise, 2 / 60.0) << day.place.lat;
    EXPECT_NEAR(sun.setHour, day.set, 2 / 60.0) << day.place.lat;
  }
}

TEST(SunDaylightTest, FollowsTheSunAlsoBeyondThePolarCircle) {
  EXPECT_TRUE(IsDaylight({2024, 6, 21, 0, 30}, 1, {80, 15}));
  EXPECT_FALSE(IsDaylight({2024, 12, 21, 12, 0}, 1, {80, 15}));
  EXPECT_TRUE(IsDaylight({2024, 12, 21, 0, 0}, 12, {-78, 166}));
  const GeoPoint north = {64.5, 40.5};  // here the sun sets at 0:05 and rises at 2:33
  for (const auto& [hour, isDay] : {std::pair(0, true), {1, false}, {2, false}, {3, true}, {12, true}, {23, true}}) {
    EXPECT_EQ(IsDaylight({2024, 6, 21, hour, 0}, 4, north), isDay) << hour;
  }
}
