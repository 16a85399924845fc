#include "platform/Sound.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <iterator>
#include <thread>

#include "support/TempDevice.h"
#include "support/TestWave.h"

using namespace platform;

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

class SoundTest : public testing::TestWithParam<const char*> {
protected:
  void SetUp() override { setenv("SDL_AUDIODRIVER", GetParam(), 1); }
  void TearDown() override { unsetenv("SDL_AUDIODRIVER"); }
  TempDevice device_;
};

}  // namespace

// With a device and without any.
INSTANTIATE_TEST_SUITE_P(Drivers, SoundTest, testing::Values("dummy", "none"));

TEST_P(SoundTest, TakesItsTimeInOrderAndPassesOverWhatIsMissing) {
  std::ofstream(device_.Root() + "/device.ini") << "journal=journal.txt\n";
  WriteWave(device_.Root() + "/Navi/a.wav", 150);
  WriteWave(device_.Root() + "/Navi/b.wav", 100);
  std::ofstream(device_.Root() + "/Navi/damaged.wav") << "RIFF and nothing more";
  const auto start = Clock::now();
  SoundPlayer player;
  EXPECT_TRUE(player.Play(u"\\Navi\\A.wav"));
  EXPECT_FALSE(player.Play(u"\\Navi\\missing.wav"));
  EXPECT_FALSE(player.Play(u"\\Navi\\damaged.wav"));
  EXPECT_TRUE(player.Play(u"\\Navi\\b.wav"));
  player.Rest();
  EXPECT_GE(Clock::now() - start, milliseconds(240));
  std::ifstream file(device_.Root() + "/journal.txt");
  const std::string journal{std::istreambuf_iterator<char>(file), {}};
  EXPECT_EQ(journal, "sound \\Navi\\A.wav\nsound \\Navi\\b.wav\n");
}

TEST_P(SoundTest, StopEndsItAtOnceAndForGood) {
  WriteWave(device_.Root() + "/Navi/long.wav", 60000);
  SoundPlayer player;
  const auto start = Clock::now();
  std::thread playing([&] {
    player.Play(u"\\Navi\\long.wav");
    player.Play(u"\\Navi\\long.wav");
    player.Rest();
  });
  std::this_thread::sleep_for(milliseconds(30));
  player.Stop();
  playing.join();
  EXPECT_LT(Clock::now() - start, milliseconds(30000));
}
