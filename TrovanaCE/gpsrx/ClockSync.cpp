#include "gpsrx/ClockSync.h"

#include <algorithm>

#include "TrUtils/TimeUtils.h"
#include "platform/Clock.h"

namespace {

// Receivers without a fix report the date of their firmware.
constexpr int kFirstTrustedYear = 9;
constexpr int64_t kMinuteMs = 60'000;

// Zones are named by their winter time. It is the lesser one, in whichever half of the year it holds.
int32_t WinterOffsetMin(int year) {
  const auto offsetMin = [year](int month) {
    return platform::ZoneOffsetSec(UtcToUnix({.year = year, .month = month, .day = 1})) / 60;
  };
  return std::min(offsetMin(1), offsetMin(7));
}

}  // namespace

void GpsClockSync(NmeaTime time, ClockSyncSettings settings) {
  if (!settings.timeSync || time.date % 100 < kFirstTrustedYear) return;
  const auto isOtherZone = [&] {
    return settings.timeSyncMin != ClockSyncSettings::kKeepZone &&
           WinterOffsetMin(2000 + time.date % 100) != settings.timeSyncMin;
  };
  const bool changesZone = isOtherZone();
  if (changesZone) platform::SetZone("");  // The device's own may be chosen again, and only that has summer time.
  if (isOtherZone()) platform::SetFixedZone(settings.timeSyncMin);
  const int64_t unixMs = time.UnixMs();
  if (changesZone || platform::UtcMicros() / 1000 / kMinuteMs != unixMs / kMinuteMs) {
    platform::SetUtcMicros(unixMs * 1000);
  }
}
