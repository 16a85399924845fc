// Reads single NMEA-0183 sentences and keeps what the receiver has said so far: RMC gives position, speed, course and
// time, GGA the quality and the altitude, GSA the satellites in use. The talker doesn't matter. One thread at a time.
#pragma once

#include <optional>
#include <string_view>

#include "TrUtils/MapTypes.h"
#include "gpsrx/GpsFix.h"

enum class NmeaResult {
  kNothing,  // a bad checksum, a malformed or unknown sentence, or no news
  kRmc,      // the fix has changed
  kGga,
  kGsa,
  kUnusable,  // a sentence without data: the receiver has no fix
};

struct NmeaTime {
  int32_t date = 0;  // ddmmyy, in the years 2000 to 2099; 0 when the receiver gave none
  int32_t time = 0;  // hhmmss * 1000 + milliseconds, UTC

  int32_t MsOfDay() const;
  // The date must be set.
  int64_t UnixMs() const;
};

class NmeaParser {
public:
  // The sentence begins with its '$'.
  NmeaResult NmeaParseSentence(std::string_view sentence);
  // After this, losing the fix doesn't report the last position once more.
  void ForgetMotion() { fix_.speedMs = 0; }

  // The last position with the current quality, altitude and satellites.
  GpsFix GetFix() const;
  // The time in the sentence just parsed, when that was an RMC with a fix and a date. Until it has a fix, a receiver may
  // send any date.
  std::optional<NmeaTime> GetDatedTime() const { return datedTime_; }

private:
  class Fields;

  NmeaResult ParseRmc(const Fields& fields);
  NmeaResult ParseGga(const Fields& fields);
  NmeaResult ParseGsa(const Fields& fields, bool continuesRun);
  void TakeCourseFromWay(GeoPoint position);
  int32_t AdvanceCounter(NmeaTime time);

  GpsFix fix_;
  GeoPoint courseFrom_;         // where the course was taken last
  bool fixIsActive_ = false;    // the RMC sentence said 'A'
  std::optional<double> hdop_;  // of the last GGA sentence, or kGpsNoFix; some receivers send none
  bool ggaHasFix_ = false;
  bool lastWasGsa_ = false;
  std::optional<NmeaTime> datedTime_;
  std::optional<int64_t> firstMidnightMs_;  // where the counter is 0, in Unix time
  int64_t counterMs_ = 0;
};
