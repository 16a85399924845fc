#include "core/EventQueue.h"

#include <algorithm>
#include <chrono>
#include <iterator>

#include "platform/Clock.h"

namespace {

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
    {SystemMessageId::kKeyRepeat, "KEY_REPEAT", Kind::kMerged | Kind::kStale},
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

int ClassOf(SystemMessageId id) { return static_cast<int>(id) >> 8 & 0xF; }

// These change only under the lock, which makes the cheap way safe.
template <class Bits>
void SetBits(std::atomic<Bits>& value, Bits bits) {
  value.store(value.load(std::memory_order_relaxed) | bits, std::memory_order_relaxed);
}
template <class Bits>
void ClearBits(std::atomic<Bits>& value, Bits bits) {
  value.store(value.load(std::memory_order_relaxed) & ~bits, std::memory_order_relaxed);
}

}  // namespace

std::string SystemMessageName(SystemMessageId id) {
  const Kind* kind = FindKind(id);
  if (kind && kind->name) return kind->name;
  return "(" + std::to_string(static_cast<int32_t>(id)) + ")";
}

// A merged event keeps its place and takes the newer tick, so ticks decide first. Both counters wrap.
bool EventQueue::Waiting::Before(const Waiting& other) const {
  const int classes = ClassOf(message.id) - ClassOf(other.message.id);
  if (classes != 0) return classes < 0;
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

// With the lock held.
uint32_t EventQueue::NextPlace() {
  const uint32_t place = places_.load(std::memory_order_relaxed);
  places_.store(place + 1, std::memory_order_relaxed);
  return place;
}

void EventQueue::Post(SystemMessage&& message) {
  const Kind* kind = FindKind(message.id);
  message.tick = platform::TickCount();
  std::unique_lock lock(mutex_);
  const bool stops = message.StopsAnimation();
  if (kind && (kind->flags & Kind::kMerged)) {
    const size_t row = kind - kKinds;
    if (!(mergedRows_ >> row & 1)) merged_[row].place = NextPlace();
    merged_[row].message = std::move(message);
    SetBits(mergedRows_, uint64_t{1} << row);
    return;
  }
  if (stops) {
    ++stopsWaiting_;  // first: BeginAnimation asks for the two in the other order
    stopAnimation_ = true;
  }
  SetBits(arrivedClasses_, 1u << ClassOf(message.id));
  arrived_.push_back({std::move(message), NextPlace()});
  const bool isFirst = arrived_.size() == 1;
  lock.unlock();
  if (isFirst) posted_.notify_one();
}

// With the lock held.
void EventQueue::FetchArrived() {
  collected_.swap(arrived_);
  arrivedClasses_ = 0;
}

void EventQueue::Sort() {
  for (Waiting& event : collected_) {
    const int ownClass = ClassOf(event.message.id);
    classes_[ownClass].Push(std::move(event));
    filledClasses_ |= 1u << ownClass;
  }
  collected_.clear();
}

bool EventQueue::Take(SystemMessage& next) {
  offered_ = places_;
  // Arrivals of the class whose turn it is are younger than what waits in it.
  const uint32_t lowerClasses = (filledClasses_ & -filledClasses_) - 1;
  if (arrivedClasses_ & lowerClasses) {
    std::unique_lock lock(mutex_);
    FetchArrived();
    offered_ = places_;
    lock.unlock();
    Sort();
  }
  // Asked last: whatever was posted before a merged event is seen with it.
  if (mergedRows_ && TakeMerged(next)) return true;
  if (!filledClasses_) return false;

  const int lowest = std::countr_zero(filledClasses_);
  next = classes_[lowest].Pop().message;
  if (next.StopsAnimation()) --stopsWaiting_;
  if (classes_[lowest].Size() == 0) filledClasses_ &= ~(1u << lowest);
  return true;
}

// False when another event comes before all merged ones.
bool EventQueue::TakeMerged(SystemMessage& next) {
  std::lock_guard lock(mutex_);
  FetchArrived();
  offered_ = places_;
  Sort();
  const Waiting* first = filledClasses_ ? &classes_[std::countr_zero(filledClasses_)].Front() : nullptr;
  int row = -1;
  for (uint64_t rows = mergedRows_; rows; rows &= rows - 1) {
    const Waiting& event = merged_[std::countr_zero(rows)];
    if (first && first->Before(event)) continue;
    first = &event;
    row = std::countr_zero(rows);
  }
  if (row < 0) return false;
  next = std::move(merged_[row].message);
  ClearBits(mergedRows_, uint64_t{1} << row);
  return true;
}

void EventQueue::DropStale() {
  const auto stale = [this](const Waiting& event) {
    return static_cast<int32_t>(event.place - offered_) < 0 && IsStale(event.message.id);
  };
  std::lock_guard lock(mutex_);
  FetchArrived();
  Sort();
  filledClasses_ = 0;
  for (Ring& events : classes_) {
    for (size_t left = events.Size(); left > 0; --left) {
      Waiting event = events.Pop();
      if (!stale(event)) {
        events.Push(std::move(event));
      } else if (event.message.StopsAnimation()) {
        --stopsWaiting_;
      }
    }
    if (events.Size() > 0) filledClasses_ |= 1u << (&events - classes_);
  }
  for (uint64_t rows = mergedRows_; rows; rows &= rows - 1) {
    if (stale(merged_[std::countr_zero(rows)])) ClearBits(mergedRows_, rows & -rows);
  }
}

const std::atomic<bool>& EventQueue::BeginAnimation() {
  stopAnimation_ = false;
  if (stopsWaiting_ > 0) stopAnimation_ = true;
  return stopAnimation_;
}

void EventQueue::Wait(uint32_t ms) {
  std::unique_lock lock(mutex_);
  posted_.wait_for(lock, std::chrono::milliseconds(ms), [this] { return !arrived_.empty(); });
}
