// The map in the program, moved through its window and kept from one start to the next.
#include <fstream>

#include "program/Program.h"
#include "support/Story.h"

using namespace platform;

namespace {

// A story that begins on the map, with nothing that moves it.
struct MapStory : testing::Test {
  MapStory() {
    device.SetSetting("subset_startmenu", "0");
    device.SetSetting("subset_autostartgps", "0");
  }
  ScreenPicture Settled() {
    story.Wait(2000);
    return story.Picture();
  }

  Story story{{.started = false}};
  DemoDevice& device = story.Device();
};

#ifdef __SANITIZE_ADDRESS__
constexpr size_t kGrowthKb = SIZE_MAX / 2;  // it keeps freed memory for a while, and finds leaks by itself
#else
constexpr size_t kGrowthKb = 4000;
#endif

size_t MemoryKb() {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("RssAnon:")) return std::stoul(line.substr(8));
  }
  return 0;
}

}  // namespace

TEST_F(MapStory, FollowsTheFingerAndIsLeftWhereItWas) {
  ASSERT_TRUE(story.Start());
  const ScreenPicture first = Settled();
  story.Drag({350, 250}, {440, 210});
  const ScreenPicture dragged = Settled();
  EXPECT_NE(first, dragged);
  EXPECT_GT(first.SharedWith(dragged, 90, -40), 0.8);

  story.Press(kKeyPageDown);
  const ScreenPicture zoomed = Settled();
  EXPECT_LT(dragged.SharedWith(zoomed), 0.8);
  story.Press('V');
  const ScreenPicture tilted = Settled();
  EXPECT_NE(tilted, zoomed);
  story.Press('W');
  const ScreenPicture left = Settled();
  EXPECT_NE(left, tilted);

  story.Restart();
  EXPECT_GT(left.SharedWith(Settled()), 0.9);
}

TEST_F(MapStory, NightStaysNight) {
  ASSERT_TRUE(story.Start());
  const double day = Settled().Brightness();
  story.Stop();
  device.SetSetting("palette", "2");
  device.SetSetting("subset_autodaynight", "0");
  for (int start = 2; start <= 3; ++start) {
    ASSERT_TRUE(story.Start());
    EXPECT_LT(Settled().Brightness(), day / 2);
  }
}

TEST_F(MapStory, SurvivesAnySizeOfItsWindow) {
  ASSERT_TRUE(story.Start());
  const ScreenPicture first = Settled();
  size_t before = 0;
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i < 25; ++i) story.Resize({200 + 16 * i, 700 - 20 * i});
    story.Resize({480, 800});
    EXPECT_GT(story.Picture().Brightness(), 0.3);
    story.Resize({800, 480});
    EXPECT_GT(first.SharedWith(Settled()), 0.9);
    if (round == 0) before = MemoryKb();
  }
  EXPECT_LT(MemoryKb(), before + kGrowthKb);
}

TEST_F(MapStory, WakesUpWithAPictureOfTheWindowsSize) {
  ASSERT_TRUE(story.Start());
  story.Post(SystemMessageId::kSetSleepState, 1);
  story.Resize({300, 400});
  EXPECT_EQ(std::ranges::count(story.HostCommands(), "ScreenHasChanged 300 400"), 1);
  story.Post(SystemMessageId::kSetSleepState, 0);
  const ScreenPicture woken = story.Picture();
  story.Post(SystemMessageId::kRedraw);
  EXPECT_EQ(woken.SharedWith(story.Picture()), 1);
}

TEST_F(MapStory, StartsWithWhateverMapsThereAre) {
  const std::function<void()> damages[] = {
      [] {},
      [this] { device.Cut("TrMaps/TrMaps.atlas", 100); },
      [this] { device.Cut("TrMaps/West.trmap", 5000); },
      [this] { std::filesystem::remove_all(device.Path("TrMaps")); },
  };
  for (const auto& damage : damages) {
    damage();
    ASSERT_TRUE(story.Start());
    EXPECT_GT(Settled().Brightness(), 0.3);
    story.Stop();
  }
}

// What only a process can show: its window, and its exit code.

TEST(MapProgram, AHotKeyMinimizesTheWindowAndAnotherProgramBringsItBack) {
  const DemoDevice device;
  device.SetSetting("subset_startmenu", "0");
  device.Write("HotKeys.dat", "70 \"F1\" \"key\" \"minimize\"\n");
  Program program(device);
  ASSERT_TRUE(program.HasStarted());
  Program::Send(WM_KEYDOWN, kKeyF1);
  ASSERT_TRUE(program.HasLogged("command Minimize"));
  Program::Send(WM_SIZE, 0, PackPoint(300, 400));
  ASSERT_TRUE(program.HasLogged("command ScreenHasChanged 300 400"));
  EXPECT_TRUE(ActivateWindow("NAVI"));
  EXPECT_TRUE(Program::WaitUntil([&] {
    const ScreenPicture picture(device);
    return picture.size == Size{300, 400} && picture.Brightness() > 0.1;
  }));
  Program::Send(WM_CLOSE);
  EXPECT_EQ(program.Wait(), 0);
}

TEST(MapProgram, ADamagedPackageEndsTheStartAndChangesNoSettings) {
  const DemoDevice device;
  device.SetSetting("subset_startmenu", "0");
  {
    Program program(device);
    ASSERT_TRUE(program.HasStarted());
    Program::Send(WM_CLOSE);
    EXPECT_EQ(program.Wait(), 0);
  }
  const std::string settings = device.Read("settings.ini");
  const struct {
    const char* file;
    const char* trace;
  } packages[] = {
      {"Resources.rsr", "Resources.rsr is missing or damaged"},
      {"LangPack.rsr", "Lang pack is not initialized"},
      {"system.trf", "System.trf fonts are not initialized"},
  };
  for (const auto& package : packages) {
    const std::string whole = device.Read(package.file);
    for (const bool missing : {true, false}) {
      std::filesystem::remove(device.Path("Log/TrTrace.txt"));
      missing ? (void)std::filesystem::remove(device.Path(package.file)) : device.Cut(package.file, whole.size() / 2);
      Program program(device);
      EXPECT_GT(program.Wait(), 0) << package.file;
      EXPECT_NE(device.Read("Log/TrTrace.txt").find(package.trace), std::string::npos) << package.file;
      EXPECT_EQ(device.Read("settings.ini"), settings);
      std::ofstream(device.Path(package.file), std::ios::binary) << whole;
    }
  }
}
