// Dates and times: seconds since 1970 (UTC), broken-down local time, and the day counts of files and protocols (days
// since 1899-12-30 with the time of day as fraction). The device's zone rules hold. Any thread may call these.
#pragma once

#include <cstdint>
#include <string_view>

struct TimeParts {
  int year = 0;   // full, such as 2009
  int month = 0;  // 1 to 12
  int day = 0;
  int hour = 0;
  int minute = 0;
  int second = 0;
  int weekday = 0;  // 0 is Sunday
  int yearDay = 0;  // 0 is 1 January
  bool daylight = false;
};

int64_t TimeNow();
TimeParts UnixToUtc(int64_t seconds);
TimeParts UnixToLocal(int64_t seconds);
// The fields may lie outside their ranges: month 13 is January of the next year. Returns -1 for a time before 1970.
int64_t LocalToUnix(const TimeParts& local);
int64_t UtcToUnix(const TimeParts& utc);

// Returns the current local time.
TimeParts NowLocal();
// Returns the minutes by which local time is ahead of UTC at present.
int TimeZoneBiasMin();

double OleNow();  // UTC
double UnixToOle(int64_t seconds);
int64_t OleToUnix(double date);
// All fields are zero for a date before 1970.
TimeParts OleDateToParts(double date);
// Returns the time of the file's last write, in UTC and to the minute, or 0 when the file is missing.
double FileOleTime(std::u16string_view path);
