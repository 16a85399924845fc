#include "platform/Clock.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

using namespace platform;

TEST(ClockTest, ATestDrivesIt) {
  const uint32_t before = TickCount();
  {
    TestClock clock(0xFFFFFF00, 1'000'000);
    const uint32_t start = TickCount();
    clock.Advance(0x80);
    Sleep(0x90);  // returns at once
    EXPECT_EQ(TickCount(), 0x10u);
    EXPECT_EQ(TickCount() - start, 0x110u);
    EXPECT_EQ(UtcMicros(), 1'000'000 + 0x110 * 1000);
  }
  EXPECT_LT(TickCount() - before, 60000u);
}

TEST(ClockTest, SettingItMovesOnlyTheDevice) {
  const int64_t machine = std::time(nullptr);
  SetUtcMicros(1'000'000'000'000'000);
  EXPECT_NEAR(UtcMicros() / 1e6, 1e9, 60);
  EXPECT_NEAR(std::time(nullptr), machine, 60);
  SetUtcMicros(INT64_MIN);  // whatever a receiver says
  UtcMicros();
  SetUtcMicros(std::time(nullptr) * int64_t{1'000'000});
}

TEST(ClockTest, FollowsTheZone) {
  SetZone("CET-1CEST,M3.5.0,M10.5.0/3");
  const int64_t winter = 1234567890, summer = 1244000000;  // 2009-02-13 23:31:30, 2009-06-03 03:33:20
  bool daylight = true;
  EXPECT_EQ(ZoneOffsetSec(winter, &daylight), 3600);
  EXPECT_FALSE(daylight);
  EXPECT_EQ(ZoneOffsetSec(summer, &daylight), 7200);
  EXPECT_TRUE(daylight);
  EXPECT_EQ(LocalToUnix(2009, 2, 14, 0, 31, 30), winter);
  EXPECT_EQ(LocalToUnix(2009, 6, 3, 5, 33, 20), summer);
  EXPECT_EQ(LocalToUnix(2008, 14, 14, 0, 30, 90), winter);
  EXPECT_EQ(LocalToUnix(INT32_MIN, INT32_MIN, 1, 0, 0, 0), -1);
  setenv("TZ", "XST-5", 1);  // Others may change it while the program runs. That counts a second later.
  for (const time_t now = std::time(nullptr); std::time(nullptr) == now;) Sleep(10);
  EXPECT_EQ(ZoneOffsetSec(winter), 5 * 3600);
  SetZone("");
}
