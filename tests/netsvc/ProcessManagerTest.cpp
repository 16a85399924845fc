#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "TrUtils/logs/HistoryLog.h"
#include "netsvc/SrvProtProcessManager.h"
#include "platform/Clock.h"
#include "support/TempDevice.h"

namespace {

// Runs until it is told to end, as a session does.
struct Session : LoggedJob {
  void Start() override { ++starts; }
  void Abort() override {
    ++aborts;
    Owner()->OnJobFinished(this);
  }
  uint32_t IdleMs() override { return idleMs; }
  std::string GetName() override { return "JAMS"; }

  int starts = 0;
  int aborts = 0;
  uint32_t idleMs = 0;
};

struct ProcessManagerTest : testing::Test {
  void RunMs(uint32_t ms) {
    for (uint32_t passed = 0; passed < ms; passed += 100) {
      clock.Advance(100);
      root.Tick(platform::TickCount());
    }
  }

  TempDevice device;
  platform::TestClock clock{0xFFFFFF00, 0};
  HistoryLogger logger{true};
  TaskScheduler root;
  SrvProtProcessManager manager{root, logger};
};

}  // namespace

TEST_F(ProcessManagerTest, SessionsStartTogetherAtTheSecondTickWithALog) {
  RunMs(5000);
  Session first, second;
  manager.AddJob(&first);
  manager.AddJob(&second);
  RunMs(1000);
  EXPECT_EQ(first.starts + second.starts, 0);
  RunMs(1500);
  EXPECT_EQ(first.starts, 1);
  EXPECT_EQ(second.starts, 1);
  EXPECT_EQ(first.logger, &logger);
}

TEST_F(ProcessManagerTest, WhatHangsIsEndedAndTold) {
  Session busy, hanging;
  busy.idleMs = 180'000;
  hanging.idleMs = 180'001;
  manager.AddJob(&busy);
  manager.AddJob(&hanging);
  RunMs(10'000);
  EXPECT_EQ(hanging.starts, 1);
  RunMs(130'000);
  EXPECT_EQ(hanging.aborts, 1);
  EXPECT_EQ(busy.aborts, 0);
  std::ifstream history(device.Root() + "/Navi/History.txt");
  const std::string text(std::istreambuf_iterator<char>(history), {});
  EXPECT_NE(text.find("HANGUP aborting 'JAMS' 180001 ok"), std::string::npos) << text;
}
