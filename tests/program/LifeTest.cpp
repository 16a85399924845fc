// How the program starts, ends, and stands what other programs send it.
#include "program/Program.h"
#include "support/DemoDevice.h"

using namespace platform;

namespace {

struct LifeTest : testing::Test {
  Size Shown() const { return ScreenPicture(device).size; }

  DemoDevice device{"320x240"};
};

}  // namespace

TEST_F(LifeTest, EveryWayToEndItIsOrderly) {
  const std::function<void(Program&)> ends[] = {
      [](Program& program) { program.Signal(SIGTERM); },
      [](Program& program) { program.Signal(SIGINT); },
      [](Program&) { Program::Send(WM_CLOSE); },
      [](Program&) { Program::Send(WM_KEYDOWN, 'E'); },
  };
  int starts = 0;
  for (const auto& end : ends) {
    Program program(device);
    ASSERT_TRUE(program.HasStarted(++starts));
    end(program);
    EXPECT_EQ(program.Wait(), 0);
  }
}

TEST_F(LifeTest, ASecondStartBringsTheFirstToTheFront) {
  // A controlling program hears whenever the window comes to the front.
  Window launcher;
  ASSERT_TRUE(launcher.Create("Launcher application", [](uint32_t, intptr_t, intptr_t) {}));
  constexpr char kInFront[] = "message Launcher application 3033 40 0";

  Program first(device);
  ASSERT_TRUE(first.HasStarted());
  ASSERT_TRUE(first.HasLogged(kInFront, 2)) << "once as news of the start";
  Program second(device);
  EXPECT_EQ(second.Wait(), 0);
  EXPECT_TRUE(first.HasLogged(kInFront, 3));
  EXPECT_EQ(first.CountLogged("command InitFinished"), 1);
  first.Signal(SIGTERM);
  EXPECT_EQ(first.Wait(), 0);
}

TEST_F(LifeTest, AKilledProgramIsNotInTheWayOfTheNext) {
  Program killed(device);
  ASSERT_TRUE(killed.HasStarted());
  killed.Signal(SIGKILL);
  EXPECT_EQ(killed.Wait(), -SIGKILL);
  Program next(device);
  EXPECT_TRUE(next.HasStarted(2));
  next.Signal(SIGTERM);
  EXPECT_EQ(next.Wait(), 0);
}

TEST_F(LifeTest, StrayMessagesChangeNothing) {
  Program program(device);
  ASSERT_TRUE(program.HasStarted());
  ASSERT_TRUE(Program::WaitUntil([&] { return Shown() == Size{320, 240}; }));
  uint32_t random = 1;
  for (int i = 0; i < 3000; ++i) {
    random = random * 1664525 + 1013904223;
    const uint32_t number = random >> 16 & (i % 2 ? 0xFFFF : 0x3FF);
    if (number == WM_CLOSE || number == WM_SIZE || number == WM_KEYDOWN) continue;
    Program::Send(number, static_cast<int32_t>(random * 7), static_cast<int32_t>(random * 13));
  }
  Program::Send(WM_SIZE, 0, PackPoint(-3, 200));
  Program::Send(WM_SIZE, 0, PackPoint(32000, 32000));
  Program::Send(WM_SIZE, 0, PackPoint(401, 301));
  EXPECT_TRUE(Program::WaitUntil([&] { return Shown() == Size{402, 302}; }));
  Program::Send(WM_CLOSE);
  EXPECT_EQ(program.Wait(), 0);
}

// With the end at every moment of the start. Most telling in a build with the thread sanitizer.
TEST_F(LifeTest, StartsAndEndsTwentyTimes) {
  for (int i = 0; i < 20; ++i) {
    Program program(device, {"-mute", "-Language=409"});
    ASSERT_TRUE(Program::WaitUntil([] { return FindWindow("NAVI"); }));
    std::this_thread::sleep_for(std::chrono::milliseconds(i * 3));
    Program::Send(WM_CLOSE);
    EXPECT_EQ(program.Wait(), 0);
  }
}

TEST_F(LifeTest, AFileGivesTheWindowAnotherSize) {
  std::ofstream(device.Root() + "/Navi/windowsize.ini") << "WindowSizeX=500\r\nWindowSizeY=300\r\n";
  Program program(device);
  EXPECT_TRUE(Program::WaitUntil([&] { return Shown() == Size{500, 300}; }));
  program.Signal(SIGTERM);
  EXPECT_EQ(program.Wait(), 0);
}
