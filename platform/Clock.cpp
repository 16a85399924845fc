#include "platform/Clock.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <mutex>
#include <utility>

namespace platform {

namespace {

std::atomic<int64_t> utcOffset{0};  // microseconds by which the device's clock was set

std::atomic<bool> testing{false};
std::atomic<uint32_t> testTick{0};
std::atomic<int64_t> testUtc{0};

std::mutex zoneMutex;  // the C library reads the zone from the environment

int64_t Nanoseconds(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return now.tv_sec * int64_t{1'000'000'000} + now.tv_nsec;
}

// A receiver may name any time at all: sums and differences wrap.
int64_t Add(int64_t a, int64_t b) { return static_cast<int64_t>(static_cast<uint64_t>(a) + static_cast<uint64_t>(b)); }

}  // namespace

uint32_t TickCount() {
  return testing ? testTick.load() : static_cast<uint32_t>(Nanoseconds(CLOCK_MONOTONIC) / 1'000'000);
}

void Sleep(uint32_t ms) {
  if (testing) {
    testTick += ms;
    testUtc += int64_t{ms} * 1000;
    return;
  }
  timespec left = {static_cast<time_t>(ms / 1000), static_cast<long>(ms % 1000) * 1'000'000};
  while (nanosleep(&left, &left) != 0 && errno == EINTR) {}
}

int64_t UtcMicros() { return testing ? testUtc.load() : Add(Nanoseconds(CLOCK_REALTIME) / 1000, utcOffset); }

void SetUtcMicros(int64_t micros) {
  if (testing) {
    testUtc = micros;
  } else {
    utcOffset = Add(micros, -(Nanoseconds(CLOCK_REALTIME) / 1000));
  }
}

int32_t ZoneOffsetSec(int64_t unixSeconds, bool* daylight) {
  const time_t moment = static_cast<time_t>(unixSeconds);
  tm local = {};
  std::lock_guard lock(zoneMutex);
  // localtime_r alone goes on with the zone of its first call. Asking for it takes longer than all the rest.
  static time_t askedAt = 0;
  if (const time_t now = std::time(nullptr); std::exchange(askedAt, now) != now) tzset();
  localtime_r(&moment, &local);
  if (daylight) *daylight = local.tm_isdst > 0;
  return static_cast<int32_t>(local.tm_gmtoff);
}

int64_t LocalToUnix(int year, int month, int day, int hour, int minute, int second) {
  tm local = {};
  if (__builtin_sub_overflow(year, 1900, &local.tm_year) || __builtin_sub_overflow(month, 1, &local.tm_mon)) return -1;
  local.tm_mday = day;
  local.tm_hour = hour;
  local.tm_min = minute;
  local.tm_sec = second;
  local.tm_isdst = -1;
  std::lock_guard lock(zoneMutex);
  return mktime(&local);
}

void SetZone(const char* name) {
  std::lock_guard lock(zoneMutex);
  if (name && *name) {
    setenv("TZ", name, 1);
  } else {
    unsetenv("TZ");
  }
  tzset();
}

void SetFixedZone(int minutesEast) {
  constexpr int kMaxMinutes = 24 * 60 - 1;
  const int minutes = std::abs(std::clamp(minutesEast, -kMaxMinutes, kMaxMinutes));
  char rule[32];  // A POSIX zone rule counts its offset westward.
  std::snprintf(rule, sizeof rule, "LOC%c%d:%02d", minutesEast < 0 ? '+' : '-', minutes / 60, minutes % 60);
  SetZone(rule);
}

TestClock::TestClock(uint32_t tick, int64_t utcMicros) {
  testTick = tick;
  testUtc = utcMicros;
  testing = true;
}

TestClock::~TestClock() { testing = false; }

void TestClock::Advance(uint32_t ms) { Sleep(ms); }

}  // namespace platform
