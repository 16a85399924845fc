#include "gpsrx/ClockSync.h"

#include "TrUtils/TimeUtils.h"
#include "platform/Clock.h"

namespace {

// Receivers without a fix report the date of their firmware.
constexpr int kFirstTrustedYear = 9;
constexpr int64_t kMinuteMs = 60'000;

}  // namespace

void GpsClockSync(NmeaTime time, ClockSyncSettings settings) {
  if (!settings.timeSync || time.date % 100 < kFirstTrustedYear) return;
  const bool changesZone =
      settings.timeSyncMin != ClockSyncSettings::kKeepZone && TimeZoneBiasMin() != settings.timeSyncMin;
  if (changesZone) platform::SetFixedZone(settings.timeSyncMin);
  const int64_t unixMs = time.UnixMs();
  if (changesZone || platform::UtcMicros() / 1000 / kMinuteMs != unixMs / kMinuteMs) {
    platform::SetUtcMicros(unixMs * 1000);
  }
}
