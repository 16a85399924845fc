// The host side: window messages become events, commands reach the device, prompts play.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <chrono>
#include <fstream>
#include <iterator>
#include <sstream>
#include <thread>

#include "LibMain/host/DeviceServices.h"
#include "LibMain/host/MainWindow.h"
#include "core/CoreContext.h"
#include "core/HostCommandQueue.h"
#include "platform/DeviceIni.h"
#include "support/TempDevice.h"
#include "support/TestWave.h"

using enum SystemMessageId;
using platform::PackPoint;

namespace {

struct HostTest : testing::Test {
  HostTest() {
    unsetenv("DISPLAY");
    unsetenv("WAYLAND_DISPLAY");
    setenv("SDL_AUDIODRIVER", "none", 1);
    std::ofstream(device.Root() + "/device.ini") << "screen=800x480\njournal=journal.txt\nopener=/bin/true\n";
    TakeEvents();
  }

  std::string Journal() {
    std::ifstream file(device.Root() + "/journal.txt");
    return {std::istreambuf_iterator<char>(file), {}};
  }

  // What the core would handle, in its order.
  static std::string TakeEvents() {
    std::string all;
    for (SystemMessage message; GetCoreContext().events.Take(message);) {
      all += SystemMessageName(message.id);
      for (int i = 1; i <= 4 && message.P(i) != 0; ++i) all += (i == 1 ? "=" : ",") + std::to_string(message.P(i));
      all += " ";
    }
    return all;
  }

  TempDevice device;
  HostProgram hostProgram;
};

std::string Announcement(const char* name, int w) {
  return "message * " + std::to_string(platform::RegisterMessage(name)) + " " + std::to_string(w) + " 0\n";
}

}  // namespace

TEST_F(HostTest, WindowMessagesBecomeEvents) {
  SoundQueue sounds(hostProgram);
  MainWindow window(hostProgram, sounds);
  ASSERT_TRUE(window.Create());
  const struct {
    uint32_t message;
    intptr_t w, l;
    const char* events;
  } cases[] = {
      {platform::WM_LBUTTONDOWN, 1, PackPoint(30, 40), "MOUSE_DOWN=30,40 "},
      {platform::WM_MOUSEMOVE, 1, PackPoint(-5, 479), "MOUSE_MOVE=-5,479,-1,-1 "},
      {platform::WM_MOUSEMOVE, 0, PackPoint(7, 8), ""},
      {platform::WM_LBUTTONUP, 0, PackPoint(30, 40), "MOUSE_UP=30,40 "},
      {platform::WM_RBUTTONUP, 0, PackPoint(30, 40), "KEY_DOWN=93 KEY_UP=93 "},
      {platform::WM_MOUSEWHEEL, PackPoint(0, 120), 0, "KEY_DOWN=33 KEY_UP=33 "},
      {platform::WM_MOUSEWHEEL, PackPoint(0, -120), 0, "KEY_DOWN=34 KEY_UP=34 "},
      {platform::WM_KEYDOWN, platform::kKeyShift, 0, ""},
      {platform::WM_KEYUP, platform::kKeyShift, 0, "KEY_UP=16 "},
      {platform::WM_KEYDOWN, 'A', 0, "KEY_DOWN=65 "},
      {platform::WM_KEYDOWN, 'A', platform::kKeyHeld, "KEY_REPEAT=65 "},
      {platform::WM_CHAR, 0x430, 0, "KEY_PRESS=1072 "},
      {platform::WM_CLOSE, 0, 0, "SHUTDOWN "},
      {platform::WM_PAINT, 0, 0, "REDRAW "},
      {platform::WM_SIZE, 0, PackPoint(641, 360), ""},
      {platform::WM_PAINT, 0, 0, "SCREEN_SIZE=642,360 REDRAW "},
      {platform::WM_SIZE, 0, PackPoint(-1, 0), ""},
      {platform::WM_PAINT, 0, 0, "REDRAW "},
      {0xFFFFFFFF, INTPTR_MIN, INTPTR_MAX, ""},
  };
  for (const auto& test : cases) {
    window.OnMessage(test.message, test.w, test.l);
    EXPECT_EQ(TakeEvents(), test.events) << "message " << test.message;
  }
}

TEST_F(HostTest, TwoFingersZoomAndTurnFromWhereTheyCameDown) {
  SoundQueue sounds(hostProgram);
  MainWindow window(hostProgram, sounds);
  const uint32_t zooming = platform::RegisterMessage("HTC_Zooming");
  const struct {
    intptr_t a, b;
    int x, y;
    double factor, turn;
  } steps[] = {
      {PackPoint(100, 200), PackPoint(200, 200), 150, 200, 1, 0},
      {PackPoint(50, 200), PackPoint(250, 200), 150, 200, 0.5, 0},   // apart: closer to the ground
      {PackPoint(150, 150), PackPoint(150, 250), 150, 200, 1, -90},  // clockwise, and north with them
      {PackPoint(-10, 200), PackPoint(-10, 200), -10, 200, 100, 0},  // one on the other
  };
  for (int pinch = 0; pinch < 2; ++pinch) {
    window.OnMessage(platform::RegisterMessage("HTC_Zoom_Begin"), 0, 0);
    EXPECT_EQ(TakeEvents(), "GEST_INIT=1 ");
    for (const auto& step : steps) {
      window.OnMessage(zooming, step.a, step.b);
      SystemMessage event;
      ASSERT_TRUE(GetCoreContext().events.Take(event));
      EXPECT_EQ(event.id, kGestChange);
      EXPECT_EQ(event.P(1), step.x);
      EXPECT_EQ(event.P(2), step.y);
      EXPECT_NEAR(event.Double(5), step.factor, 1e-9);
      EXPECT_NEAR(event.Double(7), step.turn, 1e-9);
    }
    window.OnMessage(platform::RegisterMessage("HTC_Zoom_End"), 0, 0);
    EXPECT_EQ(TakeEvents(), "GEST_INIT ");
  }
}

TEST_F(HostTest, CommandsReachTheDevice) {
  SoundQueue sounds(hostProgram);
  MainWindow window(hostProgram, sounds);
  ASSERT_TRUE(window.Create());
  HostCommands commands(window.Get(), sounds);
  const auto run = [&](const char* command) {
    PushHostCommand(command);
    commands.RunAll();
  };

  run("Minimize");
  EXPECT_EQ(TakeEvents(), "SET_SLEEP_STATE=1 ");
  run("Maximize");
  EXPECT_EQ(TakeEvents(), "SET_SLEEP_STATE ");

  run("Orientation-Portrait");
  EXPECT_EQ(window.Get().ClientSize(), (platform::Size{480, 800}));
  run("Orientation-User");
  EXPECT_EQ(window.Get().ClientSize(), (platform::Size{800, 480}));

  run("WWW https://example.org/?a=b;c$(d)");
  run("WWW file:///etc/passwd");
  run("PHONE 0123, fax: 45");
  run(".wav");
  run("something else");
  std::string opened;
  std::ifstream file(device.Root() + "/journal.txt");
  for (std::string line; std::getline(file, line);) {
    if (line.starts_with("open")) opened += line + "\n";
  }
  EXPECT_EQ(opened, "open https://example.org/?a=b;c$(d)\nopen tel:0123, fax: 45\n");
}

TEST_F(HostTest, TheScreenStaysLitWhileTheReceiverIsOpen) {
  constexpr intptr_t kKeepAliveTimer = 4659, kCommandTimer = 4660;
  std::ofstream(device.Root() + "/drive");
  std::ofstream(device.Root() + "/device.ini") << "journal=journal.txt\nCOM1=\\drive\n";
  platform::ForgetDeviceSettings();
  SoundQueue sounds(hostProgram);
  MainWindow window(hostProgram, sounds);
  ASSERT_TRUE(window.Create());
  for (const char* command : {"GPSOn COM2", "GPSOn COM1", "GPSOff"}) {
    PushHostCommand(command);
    for (const intptr_t timer : {kCommandTimer, kKeepAliveTimer, kKeepAliveTimer})
      window.OnMessage(platform::WM_TIMER, timer, 0);
  }
  EXPECT_EQ(Journal(), "command GPSOn COM2\ncommand GPSOn COM1\nawake 1\ncommand GPSOff\nawake 0\n");
}

TEST_F(HostTest, PromptsPlayInOrderWithinOneAnnouncement) {
  for (const char* name : {"turn", "left", "now"}) WriteWave(device.Root() + "/Navi/" + name + ".wav", 30);
  const uint32_t volume = platform::SoundVolume();
  SoundQueue sounds(hostProgram);
  sounds.Queue("\\Navi\\silent.wav", 0);
  sounds.Queue("\\Navi\\turn.wav", 60);
  sounds.Queue("\\Navi\\missing.wav", 60);
  sounds.Queue("\\Navi\\left.wav*", 60);
  sounds.Queue("\\Navi\\NOW.WAV", 100);
  EXPECT_TRUE(sounds.Finish(60000));
  EXPECT_EQ(Journal(), Announcement("NAV_VOICE_GUIDANCE", 1) + Announcement("NAVI_START_GUIDENCE", 0) +
                           "sound \\Navi\\turn.wav\nsound \\Navi\\left.wav\nsound \\Navi\\NOW.WAV\n" +
                           Announcement("NAV_VOICE_GUIDANCE", 0) + Announcement("NAVI_STOP_GUIDENCE", 0));
  EXPECT_EQ(platform::SoundVolume(), volume);
}

TEST_F(HostTest, TheEndDoesNotWaitForALongPrompt) {
  WriteWave(device.Root() + "/Navi/long.wav", 600000);
  const auto start = std::chrono::steady_clock::now();
  {
    SoundQueue sounds(hostProgram);
    sounds.Queue("\\Navi\\long.wav", 60);
    sounds.Queue("\\Navi\\long.wav", 60);
    (void)sounds.Finish(400);
  }
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(300));
  EXPECT_TRUE(Journal().ends_with(Announcement("NAVI_STOP_GUIDENCE", 0))) << "others may turn their music up again";
}

namespace {

// A phrase that has begun, and whose first word hangs until it is let go: opening a pipe waits for its writer.
struct HeldUpSound : HostTest {
  HeldUpSound() {
    for (const char* name : {"left", "right", "camera"}) WriteWave(device.Root() + "/Navi/" + name + ".wav", 1);
    EXPECT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    const uint32_t volumeBefore = platform::SoundVolume();
    Ask("hangs.wav*");
    Ask("left.wav");
    while (platform::SoundVolume() == volumeBefore) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  void Ask(const std::string& word, bool isAboutTurn = true) { sounds.Queue("\\Navi\\" + word, 60, isAboutTurn); }
  void LetGo() { std::ofstream(pipe).close(); }
  std::string SaidAtLast() {
    LetGo();
    EXPECT_TRUE(sounds.Finish(60'000));
    std::string said;
    std::istringstream journal(Journal());
    for (std::string line; std::getline(journal, line);) {
      if (line.starts_with("sound ")) said += line.substr(line.rfind('\\') + 1) + ' ';
    }
    return said;
  }

  const std::string pipe = device.Root() + "/Navi/hangs.wav";
  platform::TestClock clock{0xFFFFFF00, 0};
  SoundQueue sounds{hostProgram};
};

}  // namespace

TEST_F(HeldUpSound, DoesNotKeepTheProgramFromEnding) {
  const bool isFinished = sounds.Finish(500);
  EXPECT_FALSE(isFinished);
  if (!isFinished) LetGo();
}

TEST_F(HeldUpSound, IsFollowedByNothingAboutATurnThatTheCarHasMade) {
  Ask("camera.wav", false);
  Ask("right.wav*");
  Ask("left.wav");
  sounds.ForgetTurn();
  Ask("right.wav");
  EXPECT_EQ(SaidAtLast(), "left.wav camera.wav right.wav ") << "a phrase that has begun is said to its end";
}

TEST_F(HeldUpSound, IsFollowedByNothingThatIsOverdue) {
  Ask("camera.wav", false);
  Ask("left.wav*");
  clock.Advance(10'000);
  Ask("left.wav");
  clock.Advance(2'000);
  Ask("right.wav");
  EXPECT_EQ(SaidAtLast(), "left.wav right.wav ");
}

TEST(DeviceServices, BatteryPercent) {
  using namespace platform;
  const struct {
    uint8_t battery, percent;
    int expected;
  } cases[] = {
      {0, 100, 100},
      {kBatteryLow, 37, 37},
      {kBatteryHigh, 255, 80},
      {kBatteryLow, 255, 20},
      {kBatteryLow, 0, 20},
      {kBatteryLow | kBatteryCritical, 255, 10},
      {kBatteryCritical, 255, 5},
      {0, 255, 0},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(BatteryPercent({.external = false, .battery = test.battery, .percent = test.percent}), test.expected);
  }
  EXPECT_TRUE(IsOnExternalPower({.external = false, .battery = kBatteryCharging, .percent = 50}));
}
