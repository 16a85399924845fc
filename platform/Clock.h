// The device's clock: a counter of milliseconds, the calendar and the time zone.
//
// Any thread may read it. Setting the clock moves an offset of our own, never the machine's clock. Tests may stop the
// clock and drive it.
#pragma once

#include <cstdint>

namespace platform {

// Unsigned milliseconds that wrap after 49 days: compare differences, never the values.
uint32_t TickCount();
void Sleep(uint32_t ms);

// Microseconds since 1970-01-01 UTC.
int64_t UtcMicros();
void SetUtcMicros(int64_t micros);

// Local time minus UTC at that moment, in seconds, by the device's zone rules; daylight says whether summer time holds.
int32_t ZoneOffsetSec(int64_t unixSeconds, bool* daylight = nullptr);
// The moment that a local calendar time means, in seconds since 1970-01-01 UTC. Fields may lie outside their ranges.
int64_t LocalToUnix(int year, int month, int day, int hour, int minute, int second);
// Selects a zone by the machine's name for it, such as "Europe/Vienna". An empty name selects the machine's own.
void SetZone(const char* name);
// Selects a zone without summer time, so many minutes east of UTC.
void SetFixedZone(int minutesEast);

// A clock that stands still until it is moved. Sleep moves it and returns at once.
class TestClock {
public:
  TestClock(uint32_t tick, int64_t utcMicros);
  ~TestClock();
  void Advance(uint32_t ms);
};

}  // namespace platform
