#include "TrUtils/Timers.h"

#include <gtest/gtest.h>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "support/TempDevice.h"

namespace {

// The log's lines without the header of the run.
std::string Logged() {
  std::vector<uint8_t> bytes;
  ReadWholeFile(LogPath(u"errors.txt"), bytes);
  const std::string text(bytes.begin(), bytes.end());
  const size_t header = text.find("start log\r\n");
  return header == text.npos ? text : text.substr(header + 11);
}

}  // namespace

TEST(TimersTest, ATimerSurvivesTheWrap) {
  platform::TestClock clock(UINT32_MAX - 400, 0);
  TickTimer timer;
  timer.Start(1000);
  EXPECT_FALSE(timer.Elapsed());
  clock.Advance(1000);
  uint32_t elapsed = 0;
  EXPECT_FALSE(timer.Elapsed(&elapsed));
  EXPECT_EQ(elapsed, 1000u);
  clock.Advance(1);
  EXPECT_TRUE(timer.Elapsed());
  timer.Restart(5);
  EXPECT_FALSE(timer.Elapsed());
  timer.Start(1000, false, true);
  EXPECT_TRUE(timer.Elapsed());
  timer.Start(0, true);
  EXPECT_TRUE(timer.Elapsed());
}

TEST(TimersTest, AThrottleLetsOneThroughEachPeriod) {
  TickThrottle atOnce(1000, 0, true);
  EXPECT_TRUE(atOnce.Due(5000));
  atOnce.Mark();
  EXPECT_FALSE(atOnce.Due(5999));
  EXPECT_TRUE(atOnce.Due(6000));
  atOnce.Mark(UINT32_MAX - 10);
  EXPECT_FALSE(atOnce.Due(900));
  EXPECT_TRUE(atOnce.Due(1000));
  atOnce.Mark();
  EXPECT_FALSE(atOnce.Due(990));  // from a thread that looked at the clock earlier

  TickThrottle later(1000);
  EXPECT_FALSE(later.Due(5000));
  EXPECT_TRUE(later.Due(6000));
}

TEST(TimersTest, SlowWorkIsLogged) {
  TempDevice device;
  platform::TestClock clock(1000, 0);
  {
    ProfileScope quick("quick", 50, true);
    ProfileScope slow("slow", 10);
    clock.Advance(20);
    slow.Lap();
    clock.Advance(5);
    slow.Lap();
  }
  EXPECT_EQ(Logged(), "slow FN 25 tick(s) (at 1025)\r\ndeltas: 20 5 \r\n");

  platform::DeleteFile(LogPath(u"errors.txt"));
  GapProbe probe("Window", 10);
  clock.Advance(5);
  probe.Step(1);
  clock.Advance(20);
  probe.Step(15);
  EXPECT_EQ(Logged(), "Window (1(0x1) -> 15(0xf)): Time gap 20 (1050 - 1030) ticks\r\n");
}
