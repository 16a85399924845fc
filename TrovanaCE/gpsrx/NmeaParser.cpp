#include "gpsrx/NmeaParser.h"

#include <array>
#include <charconv>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"

namespace {

constexpr double kMsPerKnot = 0.5144444444444445;
constexpr double kMaxHdop = 50;
// For a fix that the receiver vouches for without saying how good it is.
constexpr int32_t kAssumedHdop = 2;
constexpr int64_t kDayMs = 86'400'000;

// What stands between '$' and '*', when the checksum fits.
std::optional<std::string_view> CheckedBody(std::string_view sentence) {
  const size_t star = sentence.find('*');
  if (star == sentence.npos || !sentence.starts_with('$')) return {};
  const std::string_view body = sentence.substr(1, star - 1);
  uint32_t sum = 0, claimed = 0;
  for (const char c : body) sum ^= static_cast<uint8_t>(c);
  const auto read = std::from_chars(sentence.data() + star + 1, sentence.data() + sentence.size(), claimed, 16);
  if (read.ec != std::errc() || claimed != sum) return {};
  return body;
}

// From degrees and minutes, as in 4807.038.
double ToDegrees(double value) {
  const double degrees = std::trunc(value / 100);
  return degrees + (value - degrees * 100) / 60;
}

}  // namespace

// The fields of a sentence; field 0 is talker and type.
class NmeaParser::Fields {
public:
  explicit Fields(std::string_view body) {
    for (size_t comma = 0; comma != body.npos && count_ < fields_.size(); body.remove_prefix(comma + 1)) {
      comma = body.find(',');
      fields_[count_++] = body.substr(0, comma);
    }
  }

  bool Has(size_t index) const { return index < count_; }
  std::string_view Text(size_t index) const { return fields_[index]; }

  double Number(size_t index) const {
    std::string_view text = fields_[index];
    text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    return std::isfinite(value) ? value : 0;
  }

  // Four fields: latitude, N or S, longitude, E or W.
  std::optional<GeoPoint> Position(size_t first) const {
    const std::string_view northSouth = Text(first + 1), eastWest = Text(first + 3);
    if (Text(first).empty() || Text(first + 2).empty()) return {};
    if ((northSouth != "N" && northSouth != "S") || (eastWest != "E" && eastWest != "W")) return {};
    const double lat = ToDegrees(Number(first)), lon = ToDegrees(Number(first + 2));
    if (std::fabs(lat) > 90 || std::fabs(lon) > 180) return {};
    return GeoPoint{northSouth == "S" ? -lat : lat, eastWest == "W" ? -lon : lon};
  }

private:
  std::array<std::string_view, 16> fields_;
  size_t count_ = 0;
};

int32_t NmeaTime::MsOfDay() const {
  return ((time / 10'000'000 * 60 + time / 100'000 % 100) * 60 + time / 1000 % 100) * 1000 + time % 1000;
}

int64_t NmeaTime::UnixMs() const {
  return UtcToUnix({.year = 2000 + date % 100, .month = date / 100 % 100, .day = date / 10000}) * 1000 + MsOfDay();
}

NmeaResult NmeaParser::NmeaParseSentence(std::string_view sentence) {
  datedTime_.reset();
  const std::optional<std::string_view> body = CheckedBody(sentence);
  NmeaResult result = NmeaResult::kNothing;
  // A 'P' begins the sentences of a vendor, some of which end in the same three letters.
  if (body && body->size() >= 5 && !body->starts_with('P')) {
    const std::string_view type = body->substr(2, 3);
    if (type == "RMC") result = ParseRmc(Fields(*body));
    if (type == "GGA") result = ParseGga(Fields(*body));
    if (type == "GSA") result = ParseGsa(Fields(*body), lastWasGsa_);
  }
  lastWasGsa_ = result == NmeaResult::kGsa;
  return result;
}

NmeaResult NmeaParser::ParseRmc(const Fields& fields) {
  enum { kTime = 1, kStatus, kPosition, kSpeed = 7, kCourse, kDate };
  if (!fields.Has(kPosition)) return NmeaResult::kNothing;
  const std::optional<GeoPoint> position = fields.Position(kPosition);
  fixIsActive_ = fields.Text(kStatus) == "A";
  if (!position) {
    // The last position is reported once more, standing, so that the car doesn't roll on.
    if (fix_.speedMs == 0) return hdop_ ? NmeaResult::kNothing : NmeaResult::kUnusable;
    fix_.speedMs = 0;
    return NmeaResult::kRmc;
  }
  if (!fields.Has(kDate)) return NmeaResult::kNothing;

  const NmeaTime time = {SaturateCast<int32_t>(fields.Number(kDate)),
                         SaturateCast<int32_t>(fields.Number(kTime) * 1000 + 0.5)};
  if (time.date != 0 && fixIsActive_) datedTime_ = time;
  fix_.latitude = position->lat;
  fix_.longitude = position->lon;
  fix_.speedMs = fields.Number(kSpeed) * kMsPerKnot;
  if (fields.Text(kCourse).empty()) {
    TakeCourseFromWay(*position);
  } else {
    fix_.courseDeg = fields.Number(kCourse);
    courseFrom_ = *position;
  }
  fix_.counterMs = AdvanceCounter(time);
  return NmeaResult::kRmc;
}

// Many receivers name no course below 3 knots, and nobody walks faster. It is then that of the last few metres.
void NmeaParser::TakeCourseFromWay(GeoPoint position) {
  constexpr double kStepM = 5;
  if (!courseFrom_.IsSet()) courseFrom_ = position;
  if (GeoDistanceM(courseFrom_, position) < kStepM) return;
  const double east = (position.lon - courseFrom_.lon) * std::cos(position.lat * kRadPerDeg);
  fix_.courseDeg = std::fmod(std::atan2(east, position.lat - courseFrom_.lat) * kDegPerRad + 360, 360);
  courseFrom_ = position;
}

// Milliseconds since the first fix's midnight. Without a date the counter goes on to the next such time of day.
int32_t NmeaParser::AdvanceCounter(NmeaTime time) {
  counterMs_ += ((time.MsOfDay() - counterMs_) % kDayMs + kDayMs) % kDayMs;
  if (time.date != 0) {
    if (!firstMidnightMs_) firstMidnightMs_ = time.UnixMs() - counterMs_;
    counterMs_ = time.UnixMs() - *firstMidnightMs_;
  }
  const int32_t wrapped = static_cast<int32_t>(counterMs_);
  return wrapped != 0 ? wrapped : 1;  // 0 would mean that there is no counter
}

NmeaResult NmeaParser::ParseGga(const Fields& fields) {
  enum { kPosition = 2, kQuality = 6, kHdop = 8, kAltitude };
  ggaHasFix_ = fields.Has(kAltitude) && fields.Position(kPosition) && fields.Text(kQuality) != "0";
  if (!ggaHasFix_) {
    hdop_ = kGpsNoFix;
    return NmeaResult::kUnusable;
  }
  fix_.altitudeM = fields.Text(kAltitude).empty() ? kNoAltitude : SaturateCast<int32_t>(fields.Number(kAltitude) + 0.5);
  hdop_ = fields.Text(kHdop).empty() ? kAssumedHdop : fields.Number(kHdop);
  if (*hdop_ > 0 && *hdop_ <= kMaxHdop) return NmeaResult::kGga;
  hdop_ = kGpsNoFix;
  return NmeaResult::kUnusable;
}

// Receivers send one sentence for each constellation, so the counts of a run of them add up.
NmeaResult NmeaParser::ParseGsa(const Fields& fields, bool continuesRun) {
  enum { kFirstId = 3, kLastId = 14 };
  if (!fields.Has(kLastId)) return NmeaResult::kUnusable;
  if (!continuesRun) fix_.gpsSatellites = fix_.glonassSatellites = 0;
  for (size_t i = kFirstId; i <= kLastId; ++i) {
    const double id = fields.Number(i);
    fix_.gpsSatellites += id >= 1 && id <= 32;
    fix_.glonassSatellites += id >= 65 && id <= 95;
  }
  return NmeaResult::kGsa;
}

GpsFix NmeaParser::GetFix() const {
  GpsFix fix = fix_;
  fix.status = fixIsActive_ && !ggaHasFix_ ? kAssumedHdop : SaturateCast<int32_t>(hdop_.value_or(kGpsNoFix));
  fix.flags = GpsFix::kFromReceiver;
  return fix;
}
