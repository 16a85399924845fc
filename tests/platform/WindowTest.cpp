// The window without a display: what other threads and programs send it, its timers, its picture.
#include "platform/Window.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstddef>
#include <cstring>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>
#include <thread>
#include <vector>

#include "platform/machine/Display.h"
#include "support/TempDevice.h"

using namespace platform;

namespace {

class WindowTest : public testing::Test {
protected:
  void SetUp() override {
    setenv("DISPLAY", "", 1);  // as good as none
    unsetenv("WAYLAND_DISPLAY");
    std::ofstream(device_.Root() + "/device.ini") << "screen=800x480\n";
  }

  // Keeps what arrives; WM_USER + 99 ends the loop.
  bool Create(Window& window, const std::string& title = "TEST") {
    return window.Create(title, [this, &window](uint32_t number, intptr_t w, intptr_t l) {
      if (number == WM_USER + 99) return window.PostQuit();
      received_.push_back({number, w, l});
      window.DefaultProcedure(number, w, l);
    });
  }
  void RunUntilQuiet(Window& window) {
    for (int round = 0; round < 2; ++round) {  // what the first one collects is handled by the second
      window.Post(WM_USER + 99);
      window.Run();
    }
  }
  std::vector<Message> Take(uint32_t number) {
    std::vector<Message> found;
    for (const Message& message : received_) {
      if (message.number == number) found.push_back(message);
    }
    return found;
  }

  TempDevice device_;
  std::vector<Message> received_;
};

// Runs something as another program.
pid_t Fork(const std::function<bool()>& action) {
  const pid_t child = fork();
  if (child == 0) _exit(action() ? 0 : 1);
  return child;
}
bool Succeeded(pid_t child) {
  int status = 1;
  return waitpid(child, &status, 0) == child && status == 0;
}

// The abstract name of this program's window, which any program can see. Others may have windows of the same title.
std::string SocketName(const std::string& title) {
  constexpr socklen_t kHead = offsetof(sockaddr_un, sun_path) + 1;
  for (int descriptor = 0; descriptor < 1000; ++descriptor) {
    sockaddr_un address = {};
    socklen_t length = sizeof address;
    if (getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &length) != 0 || length <= kHead) continue;
    const std::string name(address.sun_path + 1, length - kHead);
    if (address.sun_family == AF_UNIX && name.ends_with("/" + title)) return name;
  }
  return {};
}

bool SendRaw(const std::string& name, const void* bytes, size_t size) {
  sockaddr_un address = {};
  address.sun_family = AF_UNIX;
  std::memcpy(address.sun_path + 1, name.data(), name.size());
  const int socket = ::socket(AF_UNIX, SOCK_SEQPACKET, 0);
  const auto length = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + name.size());
  const bool sent = connect(socket, reinterpret_cast<sockaddr*>(&address), length) == 0 &&
                    send(socket, bytes, size, MSG_NOSIGNAL) == static_cast<ssize_t>(size);
  close(socket);
  return sent;
}

uint32_t PixelOf(const std::string& bmp, int x, int y) {
  std::ifstream file(bmp, std::ios::binary);
  const std::string bytes{std::istreambuf_iterator<char>(file), {}};
  const auto number = [&](size_t at) {
    int32_t value = 0;
    if (at + 4 <= bytes.size()) std::memcpy(&value, &bytes[at], 4);
    return value;
  };
  const int width = number(18), height = number(22);
  const size_t at = 54 + static_cast<size_t>(height - 1 - y) * ((width * 3 + 3) / 4 * 4) + x * 3;
  return x < width && y < height ? number(at) & 0xFFFFFF : 0xFFFFFFFF;
}

}  // namespace

TEST_F(WindowTest, AnotherProgramFindsItAndItsMessagesStayInOrder) {
  EXPECT_FALSE(FindWindow("TEST"));
  EXPECT_FALSE(SendToWindow("TEST", WM_USER, 0, 0));
  Window window;
  ASSERT_TRUE(Create(window));
  const pid_t sender = Fork([] {
    bool sent = FindWindow("TEST") && ActivateWindow("TEST");
    for (int i = 0; i < 300; ++i) sent &= SendToWindow("TEST", WM_USER + 1, i, -i);
    return sent && SendToWindow("TEST", WM_USER + 99, 0, 0);
  });
  window.Run();
  EXPECT_TRUE(Succeeded(sender));
  const auto numbered = Take(WM_USER + 1);
  ASSERT_EQ(numbered.size(), 300u);
  for (int i = 0; i < 300; ++i) EXPECT_EQ(numbered[i], (Message{WM_USER + 1, i, -i}));
  EXPECT_EQ(Take(WM_ACTIVATE).back(), (Message{WM_ACTIVATE, 1, 0}));
}

TEST_F(WindowTest, ATitleBelongsToOneProgramUntilItEnds) {
  int ready[2];
  ASSERT_EQ(pipe(ready), 0);
  const pid_t first = Fork([&] {
    Window window;
    const char opened = Create(window);
    return write(ready[1], &opened, 1) == 1 && pause() != 0;
  });
  char opened = 0;
  ASSERT_EQ(read(ready[0], &opened, 1), 1);
  EXPECT_TRUE(opened);
  Window second;
  EXPECT_FALSE(Create(second));
  kill(first, SIGKILL);
  waitpid(first, nullptr, 0);
  EXPECT_TRUE(Create(second));
  close(ready[0]);
  close(ready[1]);
}

TEST_F(WindowTest, LettersThatAreNoMessagesChangeNothing) {
  Window window;
  ASSERT_TRUE(Create(window));
  RunUntilQuiet(window);
  received_.clear();
  const std::string name = SocketName("TEST");
  struct {
    uint32_t kind, number;
    int64_t w, l, more;
  } letter = {1, WM_USER + 1, 0, 0, 0};
  EXPECT_TRUE(SendRaw(name, &letter, sizeof letter));  // too long
  EXPECT_TRUE(SendRaw(name, &letter, 23));             // cut
  letter.number = 0x10000 + WM_USER;
  EXPECT_TRUE(SendRaw(name, &letter, 24));  // no such message
  letter = {77, WM_USER + 1, 0, 0, 0};
  EXPECT_TRUE(SendRaw(name, &letter, 24));              // no such kind
  EXPECT_TRUE(SendToWindow("TEST", WM_DESTROY, 0, 0));  // only the window itself says that
  EXPECT_TRUE(SendToWindow("TEST", WM_SIZE, 0, PackPoint(-5, 30000)));
  EXPECT_TRUE(SendToWindow("TEST", WM_USER + 99, 0, 0));
  window.Run();
  EXPECT_EQ(received_, (std::vector<Message>{{WM_SIZE, 0, PackPoint(-5, 30000)}}));
  EXPECT_EQ(window.ClientSize(), (Size{800, 480}));
}

TEST_F(WindowTest, OtherUsersAreRefused) {
  if (geteuid() != 0) GTEST_SKIP() << "takes the right to become another user";
  Window window;
  ASSERT_TRUE(Create(window));
  const std::string name = SocketName("TEST");
  const pid_t stranger = Fork([&] {
    const struct {
      uint32_t kind, number;
      int64_t w, l;
    } letter = {1, WM_USER + 1, 0, 0};
    return setuid(65534) == 0 && SendRaw(name, &letter, sizeof letter);
  });
  EXPECT_TRUE(Succeeded(stranger));
  EXPECT_TRUE(SendToWindow("TEST", WM_USER + 99, 0, 0));
  window.Run();
  EXPECT_TRUE(Take(WM_USER + 1).empty());
}

TEST_F(WindowTest, APoliteSignalIsAWishToClose) {
  std::signal(SIGHUP, SIG_DFL);
  for (const int number : {SIGTERM, SIGINT, SIGHUP}) {
    Window window;
    ASSERT_TRUE(Create(window));
    kill(getpid(), number);
    window.Run();
    ASSERT_GE(received_.size(), 2u);
    EXPECT_EQ(received_[received_.size() - 2].number, WM_CLOSE);
    EXPECT_EQ(received_.back().number, WM_DESTROY);
    EXPECT_FALSE(FindWindow("TEST"));
    received_.clear();
  }
}

TEST_F(WindowTest, ThreadsPostWhileItRunsAndTimersFireOnceWhenLate) {
  Window window;
  using Clock = std::chrono::steady_clock;
  std::vector<Clock::time_point> ticks;
  std::vector<int> last(3, -1);
  bool inOrder = true;
  ASSERT_TRUE(window.Create("TEST", [&](uint32_t number, intptr_t w, intptr_t l) {
    if (number == WM_TIMER && w == 7 && ticks.size() < 3) {
      if (ticks.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(50));
      ticks.push_back(Clock::now());
    }
    if (number == WM_USER) inOrder &= last[w] + 1 == l, last[w] = static_cast<int>(l);
    if (ticks.size() == 3 && last == std::vector<int>(3, 999)) window.PostQuit();
  }));
  window.SetTimer(7, 1000);
  window.SetTimer(7, 10);  // the same timer with another period
  std::vector<std::thread> threads;
  for (int id = 0; id < 3; ++id) {
    threads.emplace_back([&, id] {
      for (int i = 0; i < 1000; ++i) window.Post(WM_USER, id, i);
    });
  }
  window.Run();
  for (std::thread& thread : threads) thread.join();
  EXPECT_TRUE(inOrder);
  EXPECT_GE(ticks[2] - ticks[0], std::chrono::milliseconds(10));  // of those that were missed only one comes
}

TEST_F(WindowTest, ThePictureIsInTheFileWhenTheWindowHasGone) {
  std::ofstream(device_.Root() + "/device.ini") << "screen=321x200\n";
  Window window;
  ASSERT_TRUE(Create(window));
  EXPECT_EQ(window.ClientSize(), (Size{322, 200}));
  std::vector<uint16_t> red(400 * 200, 0xF800), green(400 * 200, 0x07E0);
  std::thread core([&] {
    window.Present(red.data(), 400, {0, 0, 400, 200});
    window.Present(green.data(), 400, {10, 20, 30, 40});
  });
  RunUntilQuiet(window);
  core.join();

  EXPECT_TRUE(SendToWindow("TEST", WM_SIZE, 0, PackPoint(101, 91)));
  received_.clear();
  while (Take(WM_SIZE).empty() || Take(WM_PAINT).empty()) RunUntilQuiet(window);
  EXPECT_EQ(window.ClientSize(), (Size{102, 92}));
  window.Present(red.data(), 400, {29, 39, 31, 41});
  window.Destroy();
  EXPECT_FALSE(window.PresentPopup(red.data(), 400, {0, 0, 10, 10}));

  const std::string bmp = device_.Root() + "/screen.bmp";
  EXPECT_EQ(PixelOf(bmp, 9, 20), 0xFF0000u);
  EXPECT_EQ(PixelOf(bmp, 10, 20), 0x00FF00u);
  EXPECT_EQ(PixelOf(bmp, 28, 39), 0x00FF00u);
  EXPECT_EQ(PixelOf(bmp, 29, 39), 0xFF0000u);
  EXPECT_EQ(PixelOf(bmp, 101, 91), 0xFF0000u);
  EXPECT_EQ(PixelOf(bmp, 102, 91), 0xFFFFFFFFu);
}

TEST_F(WindowTest, AGrowingPictureHasNoHoles) {
  FrameBuffer frame;
  Picture shown;
  PixelRect changed;
  frame.Resize({2, 2});
  const uint16_t pixels[] = {1, 2, 3, 4};
  frame.Put(pixels, 2, {0, 0, 2, 2});
  frame.Resize({4, 3});
  ASSERT_TRUE(frame.Take(shown, changed));
  EXPECT_EQ(shown.pixels, (std::vector<uint16_t>{1, 2, 2, 2, 3, 4, 4, 4, 3, 4, 4, 4}));
  EXPECT_EQ(changed.right * changed.bottom, 12);
  frame.Resize({2, 2});
  ASSERT_TRUE(frame.Take(shown, changed));
  EXPECT_EQ(shown.pixels, (std::vector<uint16_t>{1, 2, 3, 4}));
}

TEST_F(WindowTest, TheDeviceIsTurned) {
  std::ofstream(device_.Root() + "/device.ini") << "screen=240x320\ndpi=120\n";
  Window window;
  ASSERT_TRUE(Create(window));
  EXPECT_EQ(ScreenDpi(), 120);
  EXPECT_EQ(window.Orientation(), kUpright);
  EXPECT_TRUE(window.SetOrientation(kLying));
  EXPECT_TRUE(window.SetOrientation(kLying));
  EXPECT_EQ(window.ClientSize(), (Size{320, 240}));
  EXPECT_FALSE(window.SetOrientation(1));
}

TEST(Screen, OfUnknownDensityIsAsLargeAsTheUsualOne) {
  const std::pair<const char*, int> cases[] = {
      {"screen=800x480", 96}, {"screen=1920x1080", 226}, {"screen=320x240", 96}, {"screen=1920x1080\ndpi=100", 100}};
  for (const auto& [ini, dpi] : cases) {
    TempDevice device;
    std::ofstream(device.Root() + "/device.ini") << ini << "\n";
    EXPECT_EQ(ScreenDpi(), dpi) << ini;
  }
}

TEST_F(WindowTest, NamedMessagesHaveNumbersOfTheirOwn) {
  EXPECT_EQ(RegisterMessage("HTC_Zooming"), RegisterMessage("htc_zooming"));
  std::set<uint32_t> numbers;
  for (const char* name :
       {"HTC_Zooming", "HTC_Zoom_Begin", "HTC_Zoom_End", "NAV_VOICE_GUIDANCE", "NAVI_START_GUIDENCE",
        "NAVI_STOP_GUIDENCE", "RUZARO_MAIN_DISPLAY_MESSAGE", "RUZARO_NAVI_WATCHDOG", "RUZARO_MUTE_MESSAGE",
        "RUZARO_ODOMETER_MESSAGE", "RUZARO_SPEEDOMETER_MESSAGE", "RUZARO_ENDURANCE_MESSAGE"}) {
    const uint32_t number = RegisterMessage(name);
    EXPECT_TRUE(number >= kFirstNamed && number <= 0xFFFF);
    EXPECT_TRUE(numbers.insert(number).second) << name;
  }
}

TEST_F(WindowTest, GuidanceReachesEveryWindowAndTheJournal) {
  std::ofstream(device_.Root() + "/device.ini") << "journal=\\journal.txt\n";
  Window window, other;
  ASSERT_TRUE(Create(window));
  ASSERT_TRUE(Create(other, "Launcher application"));
  Broadcast(WM_USER + 5, 1, 2);
  EXPECT_TRUE(SendToWindow("Launcher application", 3033, 80, 0));
  RunUntilQuiet(window);
  RunUntilQuiet(other);
  EXPECT_EQ(Take(WM_USER + 5).size(), 2u);
  EXPECT_EQ(received_.back(), (Message{3033, 80, 0}));
  std::ifstream file(device_.Root() + "/journal.txt");
  const std::string journal{std::istreambuf_iterator<char>(file), {}};
  EXPECT_EQ(journal, "message * 1029 1 2\nmessage Launcher application 3033 80 0\n");
}
