// Sets the device's clock, and if wanted its time zone, by the receiver's time. Any thread.
#pragma once

#include "gpsrx/NmeaParser.h"

struct ClockSyncSettings {
  static constexpr int32_t kKeepZone = 1000;

  int32_t timeSync = 0;             // 0 leaves clock and zone alone
  int32_t timeSyncMin = kKeepZone;  // the zone, in minutes east of UTC
};

// The clock is left alone while it shows the right minute.
void GpsClockSync(NmeaTime time, ClockSyncSettings settings);
