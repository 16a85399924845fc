#include "platform/Window.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <deque>
#include <mutex>
#include <optional>
#include <utility>

#include "platform/DeviceIni.h"
#include "platform/Files.h"
#include "platform/machine/Display.h"
#include "platform/machine/Frame.h"
#include "platform/machine/Mailbox.h"

namespace platform {

namespace {

using Clock = std::chrono::steady_clock;

// The window checks for letters and for signals to end at least this often.
constexpr auto kLongestWait = std::chrono::milliseconds(30);

// Rounds both sides up to even numbers, so that the picture covers the window.
Size MakeEven(Size size) { return {std::max((size.width + 1) & ~1, 2), std::max((size.height + 1) & ~1, 2)}; }

// Signals that ask the program to end are counted here. Each window compares the count with the last one it has seen.
std::atomic<unsigned> politeSignals{0};
static_assert(std::atomic<unsigned>::is_always_lock_free);

class SignalWatch {
public:
  SignalWatch() : seen_(politeSignals) {
    struct sigaction action = {};
    action.sa_handler = [](int) { ++politeSignals; };
    action.sa_flags = SA_RESTART;
    sigaction(SIGTERM, &action, &beforeTerm_);
    sigaction(SIGINT, &action, &beforeInt_);
    // SIGHUP means that the terminal was closed. It stays ignored for a program that was started with nohup.
    sigaction(SIGHUP, &action, &beforeHangUp_);
    if (beforeHangUp_.sa_handler == SIG_IGN) sigaction(SIGHUP, &beforeHangUp_, nullptr);
  }
  ~SignalWatch() {
    sigaction(SIGTERM, &beforeTerm_, nullptr);
    sigaction(SIGINT, &beforeInt_, nullptr);
    sigaction(SIGHUP, &beforeHangUp_, nullptr);
  }
  SignalWatch(const SignalWatch&) = delete;
  SignalWatch& operator=(const SignalWatch&) = delete;

  // Returns true once, however many signals have arrived since the last call.
  bool Take() {
    const unsigned before = std::exchange(seen_, politeSignals.load());
    return seen_ != before;
  }

private:
  unsigned seen_;
  struct sigaction beforeTerm_ = {}, beforeInt_ = {}, beforeHangUp_ = {};
};

struct Timer {
  uint32_t id;
  std::chrono::milliseconds period;
  Clock::time_point due;
};

}  // namespace

struct Window::State {
  // Only the host thread uses these. The window exists as long as `display` does.
  Procedure procedure;
  std::unique_ptr<SignalWatch> signals;
  Mailbox mailbox;
  std::vector<Timer> timers;
  std::vector<Message> input;
  Picture shown, shownPopup;
  bool quit = false;
  bool keptAwake = false;

  FrameBuffer frame, popup;

  // The mutex guards the members below. Only the host thread changes `display`, so it may read that without the lock.
  std::mutex mutex;
  std::unique_ptr<Display> display;
  bool desktop = false;
  bool woken = false;
  std::deque<Message> queue;
  Size size;
  std::optional<PixelRect> popupPlace;

  void Enqueue(const Message& message);
  void Wake();
  void Collect();
  void FollowSize();
  void ShowPictures();
  void Dispatch();
  void FireTimers();
  bool TakeAway();
};

// The caller holds the mutex.
void Window::State::Enqueue(const Message& message) {
  const auto isPaint = [](const Message& waiting) { return waiting.number == WM_PAINT; };
  if (message.number == WM_PAINT && std::any_of(queue.begin(), queue.end(), isPaint)) return;
  queue.push_back(message);
}

// The caller holds the mutex.
void Window::State::Wake() {
  if (!std::exchange(woken, true)) display->Wake();
}

// Waits for the next message or timer, and brings what has come from outside into the queue.
void Window::State::Collect() {
  Clock::duration wait = kLongestWait;
  for (const Timer& timer : timers) wait = std::min(wait, timer.due - Clock::now());
  {
    std::lock_guard lock(mutex);
    if (!queue.empty()) wait = {};
  }
  input.clear();
  const auto ms = std::chrono::ceil<std::chrono::milliseconds>(std::max(wait, Clock::duration::zero()));
  display->Wait(static_cast<uint32_t>(ms.count()), input);
  for (const Letter& letter : mailbox.Collect()) {
    if (letter.kind == Letter::kActivate) {
      display->Restore();
      input.push_back({WM_ACTIVATE, 1, 0});
    } else if (letter.kind == Letter::kMessage && letter.number != WM_DESTROY && letter.number != WM_ENDSESSION) {
      input.push_back({letter.number, static_cast<intptr_t>(letter.w), static_cast<intptr_t>(letter.l)});
    }
  }
  if (signals->Take()) input.push_back({WM_CLOSE, 0, 0});

  std::lock_guard lock(mutex);
  woken = false;
  for (const Message& message : input) {
    if (message.number == WM_PAINT) frame.Touch();
    Enqueue(message);
  }
}

void Window::State::FollowSize() {
  const Size now = MakeEven(display->ClientSize());
  std::lock_guard lock(mutex);
  if (now == size) return;
  size = now;
  frame.Resize(now);
  Enqueue({WM_PAINT, 0, 0});
}

void Window::State::ShowPictures() {
  PixelRect changed;
  if (frame.Take(shown, changed)) display->Show(shown, changed);
  if (popup.Take(shownPopup, changed)) {
    std::unique_lock lock(mutex);
    const PixelRect place = *popupPlace;
    lock.unlock();
    display->ShowPopup(shownPopup, place.left, place.top);
  }
}

// Handles the messages that are waiting now. Those that arrive meanwhile wait until the timers have run.
void Window::State::Dispatch() {
  std::unique_lock lock(mutex);
  for (size_t waiting = queue.size(); waiting > 0 && !queue.empty() && !quit && display; --waiting) {
    const Message message = queue.front();
    queue.pop_front();
    lock.unlock();
    procedure(message.number, message.w, message.l);
    lock.lock();
  }
}

void Window::State::FireTimers() {
  for (size_t i = 0; i < timers.size() && !quit && display; ++i) {
    const Clock::time_point now = Clock::now();
    if (now < timers[i].due) continue;
    timers[i].due += timers[i].period;
    if (timers[i].due < now) timers[i].due = now + timers[i].period;
    procedure(WM_TIMER, timers[i].id, 0);
  }
}

// Shows the last picture and closes the display. Returns false when there is no window.
bool Window::State::TakeAway() {
  if (!display) return false;
  ShowPictures();
  std::unique_ptr<Display> last;
  {
    std::lock_guard lock(mutex);
    last = std::move(display);
  }
  last.reset();
  mailbox.Close();
  signals.reset();
  timers.clear();
  return true;
}

Window::Window() : state_(std::make_unique<State>()) {}

Window::~Window() { state_->TakeAway(); }

bool Window::Create(const std::string& title, Procedure procedure) {
  State& s = *state_;
  if (s.display || !s.mailbox.Open(title)) return false;
  const auto onLost = [&s] {
    if (s.display) s.procedure(WM_ENDSESSION, 0, 0);
  };
  std::unique_ptr<Display> display = HasDisplay() ? OpenDesktop(title, onLost) : nullptr;
  const bool desktop = display != nullptr;
  if (!desktop) {
    if (HasDisplay()) std::fprintf(stderr, "No display answers. See %s/screen.bmp.\n", DeviceRoot().c_str());
    display = OpenOffscreen(s.mailbox.Handle());
  }
  s.procedure = std::move(procedure);
  s.signals = std::make_unique<SignalWatch>();
  s.quit = false;
  s.keptAwake = false;
  {
    std::lock_guard lock(s.mutex);
    s.display = std::move(display);
    s.desktop = desktop;
    s.size = {};
    s.popupPlace.reset();
    s.queue.clear();
  }
  s.FollowSize();
  return true;
}

void Window::Destroy() {
  if (state_->TakeAway()) state_->procedure(WM_DESTROY, 0, 0);
}

void Window::DefaultProcedure(uint32_t message, intptr_t, intptr_t l) {
  if (message == WM_CLOSE) Destroy();
  if (message == WM_SIZE) Resize({LowHalf(l), HighHalf(l)});
}

void Window::Post(uint32_t message, intptr_t w, intptr_t l) {
  std::lock_guard lock(state_->mutex);
  if (!state_->display) return;
  state_->Enqueue({message, w, l});
  state_->Wake();
}

void Window::SetTimer(uint32_t id, uint32_t periodMs) {
  const auto period = std::chrono::milliseconds(std::max(periodMs, 1u));
  std::erase_if(state_->timers, [&](const Timer& timer) { return timer.id == id; });
  state_->timers.push_back({id, period, Clock::now() + period});
}

void Window::Run() {
  State& s = *state_;
  while (!s.quit && s.display) {
    s.Collect();
    s.FollowSize();
    s.ShowPictures();
    s.Dispatch();
    s.FireTimers();
  }
  s.quit = false;
}

void Window::PostQuit() { state_->quit = true; }

Size Window::ClientSize() const {
  std::lock_guard lock(state_->mutex);
  return state_->size;
}

void Window::Resize(Size size) {
  const bool valid = size.width > 0 && size.height > 0 && size.width <= kMaxSide && size.height <= kMaxSide;
  if (!valid || !state_->display || !state_->display->CanResize()) return;
  state_->display->Resize(size);
  state_->FollowSize();
}

void Window::Minimize() {
  if (state_->display) state_->display->Minimize();
}

void Window::Maximize() {
  if (state_->display) state_->display->Restore();
}

void Window::KeepAwake(bool on) {
  if (!state_->display || std::exchange(state_->keptAwake, on) == on) return;
  Journal(on ? "awake 1" : "awake 0");
  state_->display->KeepAwake(on);
}

int Window::Orientation() const {
  const Size size = ClientSize();
  return size.width > size.height ? kLying : kUpright;
}

bool Window::SetOrientation(int code) {
  if (code == Orientation()) return true;
  if ((code != kUpright && code != kLying) || !state_->display || !state_->display->CanResize()) return false;
  const Size size = ClientSize();
  Resize({size.height, size.width});
  return true;
}

void Window::Present(const uint16_t* pixels, int stride, PixelRect rect) {
  state_->frame.Put(pixels, stride, rect);
  std::lock_guard lock(state_->mutex);
  if (state_->display) state_->Wake();
}

bool Window::PresentPopup(const uint16_t* pixels, int stride, PixelRect place) {
  const Size size = {place.right - place.left, place.bottom - place.top};
  std::lock_guard lock(state_->mutex);
  if (!state_->display || !state_->desktop || size.width <= 0 || size.height <= 0) return false;
  if (!state_->popupPlace) {
    state_->popupPlace = place;
    state_->popup.Resize(size);
  }
  state_->popup.Put(pixels, stride, {0, 0, size.width, size.height});
  state_->Wake();
  return true;
}

bool FindWindow(const std::string& title) { return HasMailbox(title); }

bool ActivateWindow(const std::string& title) { return SendLetter(title, {.kind = Letter::kActivate}); }

bool SendToWindow(const std::string& title, uint32_t message, intptr_t w, intptr_t l) {
  if (!SendLetter(title, {.number = message, .w = w, .l = l})) return false;
  Journal("message " + title + " " + std::to_string(message) + " " + std::to_string(w) + " " + std::to_string(l));
  return true;
}

void Broadcast(uint32_t message, intptr_t w, intptr_t l) {
  Journal("message * " + std::to_string(message) + " " + std::to_string(w) + " " + std::to_string(l));
  for (const std::string& title : AllMailboxes()) SendLetter(title, {.number = message, .w = w, .l = l});
}

// Programs don't share a table of names, so the number comes out of the name itself.
uint32_t RegisterMessage(const char* name) {
  uint32_t hash = 2166136261;
  for (; *name; ++name) hash = (hash ^ static_cast<uint8_t>(std::toupper(static_cast<uint8_t>(*name)))) * 16777619;
  return kFirstNamed + (hash ^ hash >> 14 ^ hash >> 28) % 0x4000;
}

}  // namespace platform
