// The map in the program, moved through its window and kept from one start to the next.
#include <algorithm>

#include "program/DemoDevice.h"
#include "program/Program.h"

using namespace platform;

namespace {

void Pause(int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

struct MapProgram : testing::Test {
  // The picture once nothing moves any more, and it is another one than before.
  ScreenPicture Settled(const ScreenPicture* before = nullptr) const {
    ScreenPicture last(device);
    EXPECT_TRUE(Program::WaitUntil([&] {
      Pause(600);
      const ScreenPicture now(device);
      const bool settled = now == last && now.size.width > 0 && !(before && now == *before);
      last = now;
      return settled;
    }));
    return last;
  }
  // Without swing at the end.
  static void Drag(int x, int y, int right, int down) {
    Program::Send(WM_LBUTTONDOWN, 1, PackPoint(x, y));
    for (int step = 1; step <= 5; ++step) {
      Pause(20);
      Program::Send(WM_MOUSEMOVE, 1, PackPoint(x + right * step / 5, y + down * step / 5));
    }
    Pause(500);
    Program::Send(WM_LBUTTONUP, 0, PackPoint(x + right, y + down));
  }
  static void Close(Program& program) {
    Program::Send(WM_CLOSE);
    EXPECT_EQ(program.Wait(), 0);
  }
  // Changes a line of settings.ini, as an editor would.
  void Set(const std::string& key, char value) const {
    std::string bytes = device.Read("settings.ini"), line;
    for (const char c : key + "=") line += {c, '\0'};
    const size_t at = bytes.find(line);
    ASSERT_NE(at, bytes.npos) << key;
    bytes[at + line.size()] = value;
    std::ofstream(device.Path("settings.ini"), std::ios::binary) << bytes;
  }

  DemoDevice device;
};

#ifdef __SANITIZE_ADDRESS__
constexpr size_t kGrowthKb = SIZE_MAX / 2;  // it keeps freed memory for a while, and finds leaks by itself
#else
constexpr size_t kGrowthKb = 4000;
#endif

size_t MemoryKb(int process) {
  std::ifstream status("/proc/" + std::to_string(process) + "/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("RssAnon:")) return std::stoul(line.substr(8));
  }
  return 0;
}

}  // namespace

TEST_F(MapProgram, FollowsTheFingerAndIsLeftWhereItWas) {
  ScreenPicture left(device);
  {
    Program program(device);
    ASSERT_TRUE(program.HasStarted());
    const ScreenPicture first = Settled();
    Drag(150, 150, 90, -40);
    const ScreenPicture dragged = Settled(&first);
    EXPECT_GT(first.SharedWith(dragged, 90, -40), 0.8);

    Program::Send(WM_MOUSEWHEEL, PackPoint(0, -120));
    const ScreenPicture zoomed = Settled(&dragged);
    EXPECT_LT(dragged.SharedWith(zoomed), 0.8);
    Program::Send(WM_KEYDOWN, 'V');
    left = Settled(&zoomed);
    Program::Send(WM_KEYDOWN, 'W');
    left = Settled(&left);
    Close(program);
  }
  Program again(device);
  ASSERT_TRUE(again.HasStarted(2));
  EXPECT_GT(left.SharedWith(Settled()), 0.9);
}

TEST_F(MapProgram, NightStaysNight) {
  double day = 0;
  {
    Program program(device);
    ASSERT_TRUE(program.HasStarted());
    day = Settled().Brightness();
    Close(program);
  }
  Set("palette", '2');
  Set("subset_autodaynight", '0');
  for (int start = 2; start <= 3; ++start) {
    Program program(device);
    ASSERT_TRUE(program.HasStarted(start));
    EXPECT_LT(Settled().Brightness(), day / 2);
    Close(program);
  }
}

TEST_F(MapProgram, SurvivesAnySizeOfItsWindow) {
  Program program(device);
  ASSERT_TRUE(program.HasStarted());
  const ScreenPicture first = Settled();
  size_t before = 0;
  for (int round = 0; round < 3; ++round) {
    for (int i = 0; i < 100; ++i) Program::Send(WM_SIZE, 0, PackPoint(200 + 4 * i, 700 - 5 * i));
    Program::Send(WM_SIZE, 0, PackPoint(300, 400));
    EXPECT_TRUE(Program::WaitUntil([&] { return ScreenPicture(device).size == Size{300, 400}; }));
    Program::Send(WM_SIZE, 0, PackPoint(400, 300));
    EXPECT_TRUE(Program::WaitUntil([&] { return ScreenPicture(device).size == Size{400, 300}; }));
    EXPECT_GT(first.SharedWith(Settled()), 0.9);
    if (round == 0) before = MemoryKb(program.Process());
  }
  EXPECT_LT(MemoryKb(program.Process()), before + kGrowthKb);
  Close(program);
}

TEST_F(MapProgram, WakesUpWithAPictureOfTheWindowsSize) {
  std::ofstream(device.Path("HotKeys.dat")) << "70 \"F1\" \"key\" \"minimize\"\n";
  Program program(device);
  ASSERT_TRUE(program.HasStarted());
  Program::Send(WM_KEYDOWN, kKeyF1);
  ASSERT_TRUE(program.HasLogged("command Minimize"));
  Program::Send(WM_SIZE, 0, PackPoint(300, 400));
  ASSERT_TRUE(program.HasLogged("command ScreenHasChanged 300 400"));
  EXPECT_TRUE(ActivateWindow("NAVI"));
  const ScreenPicture woken = Settled();
  Program::Send(WM_PAINT);
  EXPECT_EQ(woken.SharedWith(Settled()), 1);
  Close(program);
}

TEST_F(MapProgram, ADamagedPackageEndsTheStartAndChangesNoSettings) {
  {
    Program program(device);
    ASSERT_TRUE(program.HasStarted());
    Close(program);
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

TEST_F(MapProgram, StartsWithWhateverMapsThereAre) {
  const std::function<void()> damages[] = {
      [] {},
      [this] { device.Cut("TrMaps/TrMaps.atlas", 100); },
      [this] { device.Cut("TrMaps/West.trmap", 5000); },
      [this] { std::filesystem::remove_all(device.Path("TrMaps")); },
  };
  int starts = 0;
  for (const auto& damage : damages) {
    damage();
    Program program(device);
    ASSERT_TRUE(program.HasStarted(++starts));
    const ScreenPicture picture = Settled();
    EXPECT_GT(picture.Brightness(), 0.3);
    Close(program);
  }
}
