// The whole program inside a test: the real core on a copy of the demo device, on the test clock.
//
//   Story story;
//   story.Drag({150, 150}, {240, 110});
//   story.Press('V');
//   story.Wait(2000);
//   EXPECT_LT(story.Picture().Brightness(), 0.5);
//   story.Restart();
//
// The core runs on a thread of its own, but only while a word of the story is under way. Each word returns when the core
// has nothing left to do, in whichever nested loop that is, so between two words the test may read anything through
// GetApp and GetCoreContext. What may open a screen or wait goes through Do. The story plays the host: it keeps the
// picture and the host's commands. Time passes only in Wait, in the gestures, and on a slow device in frames.
//
// Words for screens, fixes and servers are functions over this class, in the other Story*.h files.
#pragma once

#include <semaphore.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "core/CoreScope.h"
#include "platform/Clock.h"
#include "support/DemoDevice.h"
#include "support/NetworkInTurns.h"

struct StoryOptions {
  platform::Size screen = {800, 480};
  int dpi = 133;                 // that of a 7-inch screen of this size
  bool started = true;           // False lets the test change the device first, and then call Start.
  uint32_t firstTick = 1000000;  // Near 2^32 the count wraps during the story.
  uint32_t slowMs = 0;           // A slow device needs so long for a frame or a turn of its loop, and draws less often.
  uint32_t paceMs = 150;         // The user's finger comes down no sooner than this after the time before.
  bool networkInTurns = false;   // True makes a story with a server repeat itself exactly; see NetworkInTurns.h.
};

class Story {
public:
  explicit Story(const StoryOptions& options = {});
  ~Story();

  // ---- The program's life
  // False when the program ended at once.
  bool Start();
  // Sends SHUTDOWN and waits for the end.
  void Stop();
  void Restart();
  bool IsRunning() const { return running_; }

  // ---- Time
  void Wait(uint32_t ms);
  // Lets time pass until the condition holds. False when it doesn't within the limit.
  bool WaitUntil(const std::function<bool()>& condition, uint32_t limitMs = 60000);

  // ---- The user
  void Tap(ScreenPoint point);
  // The finger rests before it lifts, so that nothing glides on.
  void Drag(ScreenPoint from, ScreenPoint to);
  // The finger lifts in full swing.
  void Fling(ScreenPoint from, ScreenPoint to);
  void PutFinger(ScreenPoint point);
  void MoveFinger(ScreenPoint point);
  void LiftFinger(ScreenPoint point);
  void Press(int key);
  void Resize(platform::Size size);

  // ---- From outside
  void Post(SystemMessage&& message);
  void Post(SystemMessageId id, int32_t p1 = 0, int32_t p2 = 0, int32_t p3 = 0, int32_t p4 = 0);
  // Runs it on the core's thread. When it opens a screen, Do returns while that screen waits for input, so what it uses
  // must live until the screen has closed.
  void Do(std::function<void()> action);
  // An action word of the skin, as a button would give it.
  void Command(std::u16string_view word);

  // ---- What came of it
  ScreenPicture Picture() const;
  void SavePicture(const std::string& bmpPath) const;
  int FrameCount() const { return frames_; }
  // Everything that the core has asked of the host, oldest first. A test may clear it.
  std::vector<std::string>& HostCommands() { return commands_; }
  DemoDevice& Device() { return device_; }

private:
  // The standard semaphore yields several times before it sleeps, which makes a story crawl on a busy machine.
  class Turn {
  public:
    Turn() { sem_init(&given_, 0, 0); }
    ~Turn() { sem_destroy(&given_); }
    void Give() { sem_post(&given_); }
    void Await() {
      while (sem_wait(&given_) != 0) continue;
    }

  private:
    sem_t given_;
  };

  void RunCore();
  void OnIdle();
  void Present(const uint16_t* pixels, int stride, platform::PixelRect rect);
  void GiveNetworkItsTurn();
  void PlayHost();
  // Lets the core run until it is idle, or has ended.
  void Resume();
  void Slide(ScreenPoint from, ScreenPoint to);

  StoryOptions options_;
  DemoDevice device_;
  platform::TestClock clock_;
  NetworkInTurns network_;
  std::optional<CoreScope> scope_;

  // Only one of the two threads runs at a time, so nothing below needs a lock.
  Turn coreTurn_;
  Turn testTurn_;
  std::thread core_;
  bool running_ = false;
  std::function<void()> action_;
  uint32_t timeLeftMs_ = 0;
  std::optional<uint32_t> lastTouch_;

  std::vector<uint16_t> pixels_;
  int frames_ = 0;
  std::vector<std::string> commands_;
};
