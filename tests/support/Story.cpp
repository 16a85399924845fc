#include "support/Story.h"

#include <utility>

#include "LibMain/CoreStartup.h"
#include "TrUtils/CoreThread.h"
#include "core/CoreLoop.h"
#include "core/HostCommandQueue.h"
#include "core/InputGuard.h"
#include "core/TrApp.h"
#include "netsvc/SrvProtProcessManager.h"
#include "support/TestServer.h"

using enum SystemMessageId;

namespace {

// 2026-06-15 at 10:00 UTC: broad daylight in the demo country.
constexpr int64_t kMorningMicros = 1781517600 * int64_t{1'000'000};
// How far a finger rolls on the screen during a tap.
constexpr double kRollMm = 0.9;

}  // namespace

Story::Story(const StoryOptions& options) : options_(options), clock_(options.firstTick, kMorningMicros) {
  if (options.started) Start();
}

Story::~Story() { Stop(); }

// The program's life

bool Story::Start() {
  Stop();
  scope_.emplace();
  CoreContext& core = GetCoreContext();
  core.screenWidth = options_.screen.width;
  core.screenHeight = options_.screen.height;
  core.pixelsPerMm = options_.dpi / 25.4;
  core.onIdle = [this] { OnIdle(); };
  pixels_.assign(static_cast<size_t>(core.screenWidth) * core.screenHeight, 0);
  AddSystemMessage(kSetTimerInt, kCoreTickMs);
  running_ = true;
  core_ = std::thread(&Story::RunCore, this);
  Resume();
  return running_;
}

void Story::Stop() {
  Post(kShutdown);
  if (core_.joinable()) core_.join();
  scope_.reset();
}

void Story::Restart() {
  Stop();
  Start();
}

// Taking turns

void Story::RunCore() {
  coreTurn_.Await();
  (void)CoreRun(
      [this](const uint16_t* pixels, int stride, platform::PixelRect rect) { Present(pixels, stride, rect); });
  PlayHost();
  running_ = false;
  testTurn_.Give();
}

void Story::Resume() {
  if (!running_) return;
  coreTurn_.Give();
  testTurn_.Await();
}

void Story::OnIdle() {
  PlayHost();
  if (options_.networkInTurns) GiveNetworkItsTurn();
  // Sockets take real time, and the test clock waits for them.
  while (!TestServer::IsQuiet() && !GetCoreContext().events.HasWaiting()) {
    std::this_thread::sleep_for(std::chrono::microseconds(50));
  }
  if (GetCoreContext().events.HasWaiting()) return;
  if (timeLeftMs_ > 0) {
    const uint32_t step = std::min(timeLeftMs_, std::max(options_.slowMs, kLoopPauseMs));
    timeLeftMs_ -= step;
    return clock_.Advance(step);
  }
  {
    const CoreThreadParked parked;
    testTurn_.Give();
    coreTurn_.Await();
  }
  if (action_) std::exchange(action_, nullptr)();
}

void Story::GiveNetworkItsTurn() {
  CoreContext& core = GetCoreContext();
  if (!core.workSpace || !core.workSpace->GetProcessManager()) return;
  core.workSpace->GetProcessManager()->SetLinkFactory(network_.Factory());
  if (!core.events.HasWaiting()) network_.BeginNext();
}

void Story::PlayHost() {
  while (std::optional<std::string> command = PopHostCommand()) commands_.push_back(std::move(*command));
}

void Story::Present(const uint16_t* pixels, int stride, platform::PixelRect rect) {
  const platform::Size size = options_.screen;
  if (stride != size.width) return;  // The core hasn't heard of the new size yet.
  for (int y = rect.top; y < std::min(rect.bottom, size.height); ++y) {
    std::copy(pixels + y * stride + rect.left, pixels + y * stride + rect.right, &pixels_[y * stride + rect.left]);
  }
  ++frames_;
  clock_.Advance(options_.slowMs);
}

// Time

void Story::Wait(uint32_t ms) {
  timeLeftMs_ = ms;
  Resume();
  timeLeftMs_ = 0;
}

bool Story::WaitUntil(const std::function<bool()>& condition, uint32_t limitMs) {
  for (uint32_t waited = 0; !condition(); waited += kCoreTickMs) {
    if (waited >= limitMs || !running_) return false;
    Wait(kCoreTickMs);
  }
  return true;
}

// The user

void Story::PutFinger(ScreenPoint point) {
  const uint32_t passed = lastTouch_ ? platform::TickCount() - *lastTouch_ : options_.paceMs;
  if (passed < options_.paceMs) Wait(options_.paceMs - passed);
  // Whoever sees a new screen needs a moment before touching the same spot again.
  while (running_ && GetInputGuard().IsStrayPress(point, platform::TickCount())) Wait(kLoopPauseMs);
  lastTouch_ = platform::TickCount();
  Post(kMouseDown, point.x, point.y);
}

void Story::MoveFinger(ScreenPoint point) { Post(kMouseMove, point.x, point.y, -1, -1); }
void Story::LiftFinger(ScreenPoint point) { Post(kMouseUp, point.x, point.y); }

void Story::Tap(ScreenPoint point) {
  constexpr uint32_t kDownMs = 60;
  const int roll = static_cast<int>(kRollMm * options_.dpi / 25.4);
  const ScreenPoint rolled = {point.x, point.y + (point.y + roll < options_.screen.height ? roll : -roll)};
  PutFinger(point);
  Wait(kDownMs / 2);
  MoveFinger(rolled);
  Wait(kDownMs / 2);
  LiftFinger(rolled);
}

void Story::Slide(ScreenPoint from, ScreenPoint to) {
  constexpr int kSteps = 5;
  PutFinger(from);
  for (int step = 1; step <= kSteps; ++step) {
    Wait(kLoopPauseMs);
    MoveFinger({from.x + (to.x - from.x) * step / kSteps, from.y + (to.y - from.y) * step / kSteps});
  }
}

void Story::Drag(ScreenPoint from, ScreenPoint to) {
  constexpr uint32_t kRestMs = 500;
  Slide(from, to);
  Wait(kRestMs);
  LiftFinger(to);
}

void Story::Fling(ScreenPoint from, ScreenPoint to) {
  Slide(from, to);
  LiftFinger(to);
}

void Story::Press(int key) {
  while (running_ && GetInputGuard().IsStrayKey(platform::TickCount())) Wait(kLoopPauseMs);
  Post(kKeyDown, key);
  Post(kKeyUp, key);
}

void Story::Resize(platform::Size size) {
  options_.screen = size;
  pixels_.assign(static_cast<size_t>(size.width) * size.height, 0);
  Post(kScreenSize, size.width, size.height);
  Post(kRedraw);
}

// From outside

void Story::Post(SystemMessage&& message) {
  if (!running_) return;
  AddSystemMessage(std::move(message));
  Resume();
}

void Story::Post(SystemMessageId id, int32_t p1, int32_t p2, int32_t p3, int32_t p4) {
  Post({.id = id, .p = {p1, p2, p3, p4}});
}

void Story::Do(std::function<void()> action) {
  action_ = std::move(action);
  Resume();
  action_ = nullptr;
}

void Story::Command(std::u16string_view word) {
  Do([word = std::u16string(word)] {
    std::u16string next;
    GetApp().ExecuteCommand(nullptr, word, &next);
  });
}

// What came of it

ScreenPicture Story::Picture() const { return ScreenPicture(pixels_, options_.screen); }
void Story::SavePicture(const std::string& bmpPath) const { Picture().Save(bmpPath); }
