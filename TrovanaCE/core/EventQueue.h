// Everything that happens outside the core thread reaches it as an event in one queue.
//
// Any thread posts. The core thread takes events one at a time: the lowest class first, in it the oldest. Events that
// arrive meanwhile take part in the next choice, so a tap overtakes waiting ticks and fixes. Of a coalesced kind at
// most one event waits: a newer one takes over its place. Nothing else is ever merged or dropped.
//
// One lock guards the queue. It is never held while an event is handled.
#pragma once

#include <atomic>
#include <bit>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// Bits 8 to 11 are the class. Other programs on the device know these numbers.
enum class SystemMessageId : int32_t {
  kSocket = 2,  // p1 what happened, 1 to 5; p2 the transport's number
  kSaveSettings = 144,

  kKeyDown = 272,    // p1 key code; 0 when a dialog has closed
  kKeyUp = 273,      // p1 key code
  kKeyPress = 274,   // p1 character
  kKeyRepeat = 275,  // p1 key code: it is held. Keys repeat quicker than the map moves, so these don't pile up
  kMouseDown = 288,  // p1 x, p2 y in the window's pixels
  kMouseUp = 289,
  kMouseMove = 290,       // p3, p4 a second point, or -1, -1
  kGestInit = 291,        // p1 1 begins, others end
  kGestChange = 292,      // p1, p2, p5 to p8 are the view's
  kCloseActiveDlg = 404,  // closes the innermost dialog
  kScreenSize = 4432,     // p1 width, p2 height, both even

  kJavaTimer = 513,  // the core's tick
  kOnGps = 865,      // p1 HDOP or a status, p2 altitude, p3 flags, p4 receiver state, then doubles from p5 on

  kMute = 1123,       // p1 1 silent, 0 sound
  kShowPopup = 1136,  // p1 0 hides
  kRedraw = 1137,
  kPanelState = 1266,  // p1 bit 0: p2 Bluetooth, p3 mute, p4 CAN; bit 1: p5 a language, as a double

  kPhoneLineState = 1408,  // p1 state, -1 unknown
  kBatteryState = 1409,    // p1 percent, -1 unknown; p2 on external power
  kResetMemory = 1425,
  kShutdown = 1426,
  kSetTimerInt = 1427,    // p1 milliseconds between ticks
  kSetSleepState = 1429,  // p1 1 asleep
  kAddUser = 1430,        // p1, p2 handed on; data: a name in code page 1251
  kSendBlob = 1431,       // p4 handed on with the data
  kObtainData = 1520,     // data: a block of script commands
  kObtainString = 1521,   // data: a script in UTF-16

  // Known on the device, but nothing here handles them.
  kSysTimer = 514,
  kTimer = 818,
  kCloseOpenGl = 832,
  kOnFuel = 1122,
  kJamQuestion = 1394,
};

using EventData = std::vector<uint8_t>;

struct SystemMessage {
  SystemMessageId id{};
  uint32_t tick = 0;  // of posting, or of the last merge
  int32_t p[12] = {};
  std::unique_ptr<EventData> data = {};

  // True for an event that interrupts a running animation.
  bool StopsAnimation() const {
    using enum SystemMessageId;
    return id == kMouseDown || id == kMouseUp || id == kKeyDown || id == kShutdown;
  }

  // Parameters count from 1. A double takes two of them.
  int32_t P(int n) const { return p[n - 1]; }
  double Double(int n) const {
    return std::bit_cast<double>(static_cast<uint32_t>(p[n - 1]) | uint64_t{static_cast<uint32_t>(p[n])} << 32);
  }
  void SetDouble(int n, double value) {
    const uint64_t bits = std::bit_cast<uint64_t>(value);
    p[n - 1] = static_cast<int32_t>(bits);
    p[n] = static_cast<int32_t>(bits >> 32);
  }
};

// For log lines: "SCREEN_SIZE", or "(1266)" for a number without a name.
std::string SystemMessageName(SystemMessageId id);

class EventQueue {
public:
  EventQueue();
  EventQueue(const EventQueue&) = delete;
  EventQueue& operator=(const EventQueue&) = delete;

  // Any thread may post.
  void Post(SystemMessage&& message);

  // The functions below are for the core thread only.

  // The next event to handle; false when none waits.
  bool Take(SystemMessage& next);
  bool HasWaiting() const { return filledClasses_ || arrivedClasses_ || mergedRows_; }
  // Drops the events that were meant for a screen that is gone: input, ticks, fixes, repaints. Those posted since the
  // last Take stay.
  void DropStale();
  // Starts an animation that draws frames while events wait. The returned flag turns true as soon as an event that
  // stops animations is waiting, which may be at once. It is valid until the next animation begins.
  const std::atomic<bool>& BeginAnimation();
  // Returns after the given time, or as soon as an event of a kind that isn't coalesced is waiting.
  void Wait(uint32_t ms);

private:
  struct Waiting {
    SystemMessage message;
    uint32_t place = 0;
    bool Before(const Waiting& other) const;
  };
  // A first-in, first-out queue in a ring buffer that grows.
  class Ring {
  public:
    size_t Size() const { return count_; }
    const Waiting& Front() const { return slots_[first_]; }
    void Push(Waiting&& event);
    Waiting Pop();

  private:
    std::vector<Waiting> slots_;  // a power of two
    size_t first_ = 0;
    size_t count_ = 0;
  };

  uint32_t NextPlace();
  void FetchArrived();
  void Sort();
  bool TakeMerged(SystemMessage& next);

  std::mutex mutex_;  // guards what follows
  std::condition_variable posted_;
  std::vector<Waiting> arrived_;  // what the core thread hasn't collected yet
  std::vector<Waiting> merged_;   // the event of each coalesced kind, by its row in the table of kinds

  // These members are written under the lock. The core thread also reads them without it, so that it can take most
  // events while other threads post.
  std::atomic<uint64_t> mergedRows_ = 0;      // the coalesced kinds that wait
  std::atomic<uint32_t> arrivedClasses_ = 0;  // what is in arrived_, a bit for each class
  std::atomic<uint32_t> places_ = 0;          // numbers the events
  std::atomic<int> stopsWaiting_ = 0;
  std::atomic<bool> stopAnimation_ = false;

  // Only the core thread uses the members below.
  Ring classes_[16];
  uint32_t filledClasses_ = 0;
  std::vector<Waiting> collected_;
  uint32_t offered_ = 0;  // events in places below this one took part in the last choice
};
