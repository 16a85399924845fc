#include "platform/Sound.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstring>
#include <fstream>
#include <iterator>
#include <thread>

#include "support/TempDevice.h"

using namespace platform;

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

// Silence: one channel, 8 bits, 8000 samples a second.
void WriteWave(const std::string& path, int ms) {
  struct {
    char riff[4] = {'R', 'I', 'F', 'F'};
    uint32_t size = 0;
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    uint32_t formatSize = 16;
    uint16_t format = 1, channels = 1;
    uint32_t rate = 8000, bytesPerSecond = 8000;
    uint16_t block = 1, bits = 8;
    char data[4] = {'d', 'a', 't', 'a'};
    uint32_t dataSize = 0;
  } header;
  static_assert(sizeof header == 44);
  const std::string samples(static_cast<size_t>(ms) * 8, '\x80');
  header.dataSize = static_cast<uint32_t>(samples.size());
  header.size = header.dataSize + 36;
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header) << samples;
}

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
