// Small helpers around the millisecond counter: they pace periodic work, or tell the error log what took too long.
//
// The counter wraps after 49 days, so only differences mean anything. Each object belongs to one thread.
#pragma once

#include <cstdint>
#include <string>

#include "platform/Clock.h"

// Milliseconds from one moment to a later one. When the "later" one lies a little before the other, because another
// thread has just taken that, no time has passed.
inline uint32_t TicksBetween(uint32_t from, uint32_t to) {
  constexpr uint32_t kLittle = 60000;
  const uint32_t passed = to - from;
  return passed > UINT32_MAX - kLittle ? 0 : passed;
}

// Tells whether more than an interval has passed since the start.
class TickTimer {
public:
  // Without an interval the answer is always noIntervalResult. An expired timer is due at once.
  void Start(uint32_t intervalMs, bool noIntervalResult = false, bool expired = false) {
    interval_ = intervalMs;
    noIntervalResult_ = noIntervalResult;
    start_ = platform::TickCount() - (expired ? intervalMs + 1 : 0);
  }
  // Restarts the timer now, with the old interval or a new one, and returns the current tick.
  uint32_t Restart(uint32_t newIntervalMs = 0) {
    if (newIntervalMs != 0) interval_ = newIntervalMs;
    return start_ = platform::TickCount();
  }
  bool Elapsed(uint32_t* elapsedMs = nullptr) const {
    const uint32_t elapsed = TicksBetween(start_, platform::TickCount());
    if (elapsedMs) *elapsedMs = elapsed;
    return interval_ == 0 ? noIntervalResult_ : elapsed > interval_;
  }

private:
  uint32_t start_ = 0;
  uint32_t interval_ = 0;
  bool noIntervalResult_ = false;
};

// Lets an action through once a period. The ticks come from the caller; 0 stands for "the last one".
class TickThrottle {
public:
  TickThrottle() = default;
  // Without a start the first tick begins the period, or ends it when the throttle is due at once.
  explicit TickThrottle(uint32_t periodMs, uint32_t start = 0, bool dueAtOnce = false) {
    Init(periodMs, start, dueAtOnce);
  }
  void Init(uint32_t periodMs, uint32_t start = 0, bool dueAtOnce = false) {
    now_ = last_ = start;
    period_ = periodMs;
    dueAtOnce_ = dueAtOnce;
  }

  void SetNow(uint32_t tick) {
    now_ = tick != 0 ? tick : 1;
    if (last_ == 0) last_ = dueAtOnce_ ? now_ - period_ : now_;
  }
  bool Due(uint32_t tick = 0) {
    if (tick != 0) SetNow(tick);
    return TicksBetween(last_, now_) >= period_;
  }
  // Records that the action was done, which begins a new period.
  void Mark(uint32_t tick = 0) {
    if (tick != 0) now_ = tick;
    last_ = now_;
  }

private:
  uint32_t now_ = 0;
  uint32_t last_ = 0;  // 0: never
  uint32_t period_ = 0;
  bool dueAtOnce_ = false;
};

// Logs how long its scope took, when that reached the threshold.
class ProfileScope {
public:
  explicit ProfileScope(const char* name, uint32_t thresholdMs = 0, bool quiet = false);
  ~ProfileScope();
  ProfileScope(const ProfileScope&) = delete;
  ProfileScope& operator=(const ProfileScope&) = delete;

  // Ends a part of the scope; the log lists up to eight.
  void Lap();

private:
  static constexpr uint32_t kMaxLaps = 8;

  const char* name_;
  uint32_t start_;
  uint32_t lapStart_;
  uint32_t threshold_;
  uint32_t lapCount_ = 0;
  uint32_t laps_[kMaxLaps];
  bool quiet_;
};

// Logs when too much time lies between two steps, such as two messages of a window.
class GapProbe {
public:
  GapProbe(const char* name, uint32_t maxGapMs) : name_(name), maxGap_(maxGapMs) {}
  void Step(uint32_t id);

private:
  const char* name_;
  uint32_t maxGap_;
  uint32_t lastTick_ = platform::TickCount();
  uint32_t lastId_ = 0;
};
