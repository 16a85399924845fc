#include "TrUtils/TimeUtils.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "platform/Clock.h"

namespace {

std::string Text(const TimeParts& time) {
  char text[64];
  std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", time.year, time.month, time.day, time.hour,
                time.minute, time.second);
  return text;
}

}  // namespace

TEST(TimeUtilsTest, ConvertsUtc) {
  const TimeParts time = UnixToUtc(1230768000 - 1);
  EXPECT_EQ(Text(time), "2008-12-31 23:59:59");
  EXPECT_EQ(time.yearDay, 365);
  EXPECT_EQ(time.weekday, 3);
  EXPECT_EQ(UtcToUnix(time), 1230768000 - 1);
  const struct {
    TimeParts parts;
    const char* normalised;
  } cases[] = {
      {{.year = 2009, .month = 2, .day = 31}, "2009-03-03 00:00:00"},
      {{.year = 2009, .month = 13, .day = 1, .second = -1}, "2009-12-31 23:59:59"},
      {{.year = 2008, .month = 0, .day = 1, .hour = 25}, "2007-12-02 01:00:00"},
      {{.year = 2040, .month = 1, .day = 1}, "2040-01-01 00:00:00"},
  };
  for (const auto& test : cases) EXPECT_EQ(Text(UnixToUtc(UtcToUnix(test.parts))), test.normalised);
  EXPECT_EQ(UtcToUnix({.year = 1969, .month = 12, .day = 31}), -1);
  EXPECT_EQ(UtcToUnix({.year = INT32_MIN, .month = INT32_MIN, .day = INT32_MIN}), -1);
  EXPECT_EQ(UtcToUnix({.year = INT32_MAX, .month = INT32_MAX, .day = INT32_MAX}), -1);
  EXPECT_EQ(UnixToUtc(INT64_MAX).year, 0);
}

TEST(TimeUtilsTest, LocalTimeFollowsTheRulesOfItsDate) {
  platform::SetZone("CET-1CEST,M3.5.0,M10.5.0/3");
  EXPECT_EQ(Text(UnixToLocal(1234567890)), "2009-02-14 00:31:30");
  const TimeParts summer = UnixToLocal(1244000000);
  EXPECT_EQ(Text(summer), "2009-06-03 05:33:20");
  EXPECT_TRUE(summer.daylight);
  EXPECT_EQ(LocalToUnix(summer), 1244000000);
  EXPECT_EQ(LocalToUnix({.year = 1969, .month = 12, .day = 31}), -1);
  {
    platform::TestClock clock(0, int64_t{1244000000} * 1000000);
    EXPECT_EQ(TimeZoneBiasMin(), 120);
    EXPECT_EQ(Text(NowLocal()), Text(summer));
    EXPECT_EQ(OleToUnix(OleNow()), 1244000000);
  }
  platform::SetZone("");
}

TEST(TimeUtilsTest, SplitsDayCounts) {
  EXPECT_EQ(Text(OleDateToParts(25569.5)), "1970-01-01 12:00:00");
  EXPECT_EQ(Text(OleDateToParts(36951.0)), "2001-03-01 00:00:00");
  for (const double date : {25568.9, -1e300, 1e300, std::nan("")}) {
    EXPECT_EQ(Text(OleDateToParts(date)), "0000-00-00 00:00:00");
  }
  for (int64_t second = 1244000000; second < 1244000100; ++second) {
    EXPECT_EQ(UtcToUnix(OleDateToParts(UnixToOle(second))), second);
  }
  EXPECT_EQ(FileOleTime(u"\\none"), 0);
}
