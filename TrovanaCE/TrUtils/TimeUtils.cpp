#include "TrUtils/TimeUtils.h"

#include <algorithm>
#include <chrono>
#include <ctime>

#include "TrUtils/NumCast.h"
#include "platform/Clock.h"
#include "platform/Files.h"

namespace {

constexpr double kSecondsPerDay = 86400;
constexpr double kDaysFrom1899To1970 = 25569;
constexpr int64_t kSecondsFrom1601To1970 = 11644473600;

}  // namespace

int64_t TimeNow() { return platform::UtcMicros() / 1'000'000; }

TimeParts UnixToUtc(int64_t seconds) {
  const time_t moment = static_cast<time_t>(seconds);
  tm utc = {};
  if (!gmtime_r(&moment, &utc)) return {};  // The year doesn't fit into an int.
  return {.year = utc.tm_year + 1900,
          .month = utc.tm_mon + 1,
          .day = utc.tm_mday,
          .hour = utc.tm_hour,
          .minute = utc.tm_min,
          .second = utc.tm_sec,
          .weekday = utc.tm_wday,
          .yearDay = utc.tm_yday,
          .daylight = false};
}

TimeParts UnixToLocal(int64_t seconds) {
  bool daylight = false;
  const int32_t offset = platform::ZoneOffsetSec(seconds, &daylight);
  TimeParts local = UnixToUtc(seconds + offset);
  local.daylight = daylight;
  return local;
}

int64_t LocalToUnix(const TimeParts& local) {
  if (local.year < 0) return -1;
  return std::max<int64_t>(
      platform::LocalToUnix(local.year, local.month, local.day, local.hour, local.minute, local.second), -1);
}

int64_t UtcToUnix(const TimeParts& utc) {
  using namespace std::chrono;
  const int64_t months = int64_t{utc.year} * 12 + utc.month - 1;
  if (months < 0 || months / 12 > static_cast<int>(year::max())) return -1;
  const sys_days first = year(static_cast<int>(months / 12)) / month(static_cast<unsigned>(months % 12 + 1)) / 1;
  const int64_t days = int64_t{first.time_since_epoch().count()} + utc.day - 1;
  const int64_t seconds = ((days * 24 + utc.hour) * 60 + utc.minute) * 60 + utc.second;
  return std::max<int64_t>(seconds, -1);
}

TimeParts NowLocal() { return UnixToLocal(TimeNow()); }

int TimeZoneBiasMin() { return platform::ZoneOffsetSec(TimeNow()) / 60; }

double OleNow() { return UnixToOle(TimeNow()); }

double UnixToOle(int64_t seconds) { return static_cast<double>(seconds) / kSecondsPerDay + kDaysFrom1899To1970; }

int64_t OleToUnix(double date) { return RoundCast<int64_t>((date - kDaysFrom1899To1970) * kSecondsPerDay); }

TimeParts OleDateToParts(double date) {
  constexpr double kRoundingError = 0.000001;  // a date computed from whole seconds may lie just below them
  if (!(date + kRoundingError >= kDaysFrom1899To1970)) return {};
  return UnixToUtc(SaturateCast<int64_t>((date + kRoundingError - kDaysFrom1899To1970) * kSecondsPerDay));
}

double FileOleTime(std::u16string_view path) {
  platform::FileEntry entry;
  if (!platform::FindEntry(path, entry)) return 0;
  const int64_t seconds = entry.lastWrite / 10'000'000 - kSecondsFrom1601To1970;
  return UnixToOle(seconds / 60 * 60);
}
