#include "core/CoreUtils.h"

#include <gtest/gtest.h>

#include "core/CoreContext.h"
#include "platform/Clock.h"

TEST(CoreUtils, LengthsFollowTheScreen) {
  CoreContext& core = GetCoreContext();
  core.screenWidth = 480;
  core.screenHeight = 272;
  EXPECT_EQ(ScaleToScreen(10), 13);
  core.screenWidth = 240;
  core.screenHeight = 320;
  EXPECT_EQ(ScaleToScreen(10), 9);
}

TEST(CoreUtils, MomentsAreTextsInLocalTime) {
  platform::SetZone("Asia/Kolkata");
  EXPECT_EQ(FormatDateTime(46000.5, false), u"09.12.2025 17:30:00");
  EXPECT_EQ(FormatDateTime(46000.5, true), u"17:30");
  EXPECT_EQ(FormatDateTime(25568, false), u"00.00.00 00:00:00") << "before there were any";
  platform::SetZone("");
}
