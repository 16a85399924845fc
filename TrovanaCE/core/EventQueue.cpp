#include "core/EventQueue.h"

#include <algorithm>
#include <chrono>
#include <iterator>

#include "platform/Clock.h"

namespace {

constexpr uint32_t kRepeatedTapMs = 300;
constexpr size_t kFirstRoom = 64;

struct Kind {
  SystemMessageId id;
  const char* name;
  enum : uint8_t {
    kMerged = 1,  // at most one waits
    kStale = 2,   // means nothing any more once the screen that it was meant for is gone
  };
  uint8_t flags;
};

// By id.
constexpr Kind kKinds[] = {
    {SystemMessageId::kSocket, "SOCKET", 0},
    {SystemMessageId::kSaveSettings, "SAVESETTINGS", Kind::kMerged},
    {SystemMessageId::kKeyDown, "KEY_DOWN", Kind::kStale},
    {SystemMessageId::kKeyUp, "KEY_UP", Kind::kStale},
    {SystemMessageId::kKeyPress, "KEY_PRESS", Kind::kStale},
    {SystemMessageId::kMouseDown, "MOUSE_DOWN", Kind::kStale},
    {SystemMessageId::kMouseUp, "MOUSE_UP", Kind::kStale},
    {SystemMessageId::kMouseMove, "MOUSE_MOVE", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kGestInit, "GEST_INIT", Kind::kStale},
    {SystemMessageId::kGestChange, "GEST_CHANGE", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kCloseActiveDlg, "CLOSE_ACTIVE_DLG", Kind::kStale},
    {SystemMessageId::kJavaTimer, "JAVA_TIMER", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kSysTimer, "SYSTIMER", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kTimer, "TIMER", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kCloseOpenGl, "CLOSE_OPENGL", Kind::kStale},
    {SystemMessageId::kOnGps, "ONGPS", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kOnFuel, "ONFUEL", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kMute, "MUTE", Kind::kMerged},
    {SystemMessageId::kShowPopup, "SHOWPOPUP", 0},
    {SystemMessageId::kRedraw, "REDRAW", Kind::kStale},
    {SystemMessageId::kPanelState, nullptr, 0},
    {SystemMessageId::kJamQuestion, "JAMQUESTION", Kind::kMerged | Kind::kStale},
    {SystemMessageId::kPhoneLineState, "PHONELINESTATE", 0},
    {SystemMessageId::kBatteryState, "BATTERYSTATE", 0},
    {SystemMessageId::kResetMemory, "RESETMEMORY", Kind::kMerged},
    {SystemMessageId::kShutdown, "SHUTDOWN", 0},
    {SystemMessageId::kSetTimerInt, "SET_TIMER_INT", 0},
    {SystemMessageId::kSetSleepState, "SET_SLEEP_STATE", 0},
    {SystemMessageId::kAddUser, "ADD_USER", 0},
    {SystemMessageId::kSendBlob, nullptr, 0},
    {SystemMessageId::kObtainData, "OBTAIN_DATA", 0},
    {SystemMessageId::kObtainString, "OBTAIN_STRING", 0},
    {SystemMessageId::kScreenSize, "SCREEN_SIZE", Kind::kMerged},
};
static_assert(std::size(kKinds) <= 64, "a class keeps a bit for each");

const Kind* FindKind(SystemMessageId id) {
  const Kind* kind = std::ranges::lower_bound(kKinds, id, {}, &Kind::id);
  return kind != std::end(kKinds) && kind->id == id ? kind : nullptr;
}

bool IsStale(SystemMessageId id) {
  const Kind* kind = FindKind(id);
  return kind && (kind->flags & Kind::kStale);
}

size_t ClassOf(SystemMessageId id) { return (static_cast<uint32_t>(id) & 0xF00) >> 8; }

}  // namespace

std::string SystemMessageName(SystemMessageId id) {
  const Kind* kind = FindKind(id);
  if (kind && kind->name) return kind->name;
  return "(" + std::to_string(static_cast<int32_t>(id)) + ")";
}

bool TapRepeatFilter::Filter(const SystemMessage& message) {
  if (message.id == SystemMessageId::kMouseDown) {
    swallowed_ = pressedBefore_ && message.tick - lastDown_ < kRepeatedTapMs;
    pressedBefore_ = true;
    lastDown_ = message.tick;
    return swallowed_;
  }
  return message.id == SystemMessageId::kMouseUp && swallowed_;
}

// A merged event keeps its place and takes the newer tick, so ticks decide first. Both counters wrap.
bool EventQueue::Waiting::Before(const Waiting& other) const {
  const int32_t ticks = static_cast<int32_t>(message.tick - other.message.tick);
  return ticks != 0 ? ticks < 0 : static_cast<int32_t>(place - other.place) < 0;
}

void EventQueue::Ring::Push(Waiting&& event) {
  if (count_ == slots_.size()) {
    std::vector<Waiting> larger(std::max(kFirstRoom, 2 * count_));
    for (size_t i = 0; i < count_; ++i) larger[i] = std::move(slots_[(first_ + i) & (count_ - 1)]);
    slots_ = std::move(larger);
    first_ = 0;
  }
  slots_[(first_ + count_++) & (slots_.size() - 1)] = std::move(event);
}

EventQueue::Waiting EventQueue::Ring::Pop() {
  Waiting event = std::move(slots_[first_]);
  first_ = (first_ + 1) & (slots_.size() - 1);
  --count_;
  return event;
}

EventQueue::EventQueue() : merged_(std::size(kKinds)) {}

void EventQueue::Post(SystemMessage&& message) {
  const Kind* kind = FindKind(message.id);
  Class& own = classes_[ClassOf(message.id)];
  {
    std::lock_guard lock(mutex_);
    message.tick = platform::TickCount();
    for (EventFilter* filter : filters_) {
      if (filter->Filter(message)) return;
    }
    if (kind && (kind->flags & Kind::kMerged)) {
      const size_t row = kind - kKinds;
      if (!(own.merged >> row & 1)) merged_[row].place = posted_++;
      merged_[row].message = std::move(message);
      own.merged |= uint64_t{1} << row;
      return;
    }
    own.events.Push({std::move(message), posted_++});
    urgent_ = true;
  }
  arrived_.notify_one();
}

bool EventQueue::Take(SystemMessage& next) {
  std::lock_guard lock(mutex_);
  offered_ = posted_;
  urgent_ = false;
  for (Class& own : classes_) {
    size_t row = 0;
    Waiting* first = nullptr;
    for (uint64_t rows = own.merged; rows; rows &= rows - 1) {
      Waiting& event = merged_[std::countr_zero(rows)];
      if (first && first->Before(event)) continue;
      first = &event;
      row = std::countr_zero(rows);
    }
    if (!own.events.Empty() && (!first || own.events.Front().Before(*first))) {
      next = own.events.Pop().message;
      return true;
    }
    if (first) {
      next = std::move(first->message);
      own.merged &= ~(uint64_t{1} << row);
      return true;
    }
  }
  return false;
}

void EventQueue::DropStale() {
  std::lock_guard lock(mutex_);
  const auto stale = [this](const Waiting& event) {
    return static_cast<int32_t>(event.place - offered_) < 0 && IsStale(event.message.id);
  };
  for (Class& own : classes_) {
    for (uint64_t rows = own.merged; rows; rows &= rows - 1) {
      if (stale(merged_[std::countr_zero(rows)])) own.merged &= ~(rows & -rows);
    }
    for (size_t left = own.events.Size(); left > 0; --left) {
      Waiting event = own.events.Pop();
      if (!stale(event)) own.events.Push(std::move(event));
    }
  }
}

void EventQueue::Wait(uint32_t ms) {
  std::unique_lock lock(mutex_);
  arrived_.wait_for(lock, std::chrono::milliseconds(ms), [this] { return urgent_; });
}

void EventQueue::AddFilter(EventFilter* filter) {
  std::lock_guard lock(mutex_);
  filters_.push_back(filter);
}

void EventQueue::RemoveFilter(EventFilter* filter) {
  std::lock_guard lock(mutex_);
  const auto found = std::ranges::find(filters_, filter);
  if (found != filters_.end()) filters_.erase(found);
}
