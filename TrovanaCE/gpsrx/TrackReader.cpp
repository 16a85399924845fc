#include "gpsrx/TrackReader.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

#include "TrUtils/NumCast.h"
#include "TrUtils/files/FieldLines.h"
#include "TrUtils/text/CodePage.h"

namespace {

constexpr int kPltHeaderLines = 6;
constexpr double kMetersPerFoot = 0.304799999536704;

// Takes everything up to the separator, and the separator, off the text.
std::string_view TakeUpTo(std::string_view& text, char separator) {
  const std::string_view piece = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(piece.size() + 1, text.size()));
  return piece;
}

// A decimal comma counts as a point, and what isn't a number as 0.
double ParseTrackField(std::string_view& line, char separator) {
  line.remove_prefix(std::min(line.find_first_not_of(" +"), line.size()));
  std::string field(TakeUpTo(line, separator));
  std::ranges::replace(field, ',', '.');
  double value = 0;
  std::from_chars(field.data(), field.data() + field.size(), value);
  return std::isfinite(value) ? value : 0;
}

void AddPoint(TrackRecord& record, TrackPoint point) {
  if (point.latitude != 0 || point.longitude != 0) record.points.push_back(point);
}

// Returns the date and time at the line's end.
std::u16string ReadPltLine(std::string_view line, TrackRecord& record) {
  TrackPoint point;
  point.latitude = ParseTrackField(line, ',');
  point.longitude = ParseTrackField(line, ',');
  const bool isBreak = SaturateCast<int32_t>(ParseTrackField(line, ',')) != 0;
  point.altitudeM = SaturateCast<int32_t>(ParseTrackField(line, ',') * kMetersPerFoot);
  ParseTrackField(line, ',');  // the day count
  const std::u16string when = MbToWcs(line, kCpSystem);
  if (isBreak) record.endText = u"End - " + when;
  if (record.startText.empty()) record.startText = u"Start - " + when;
  AddPoint(record, point);
  return when;
}

void ReadLogLine(std::string_view line, TrackRecord& record) {
  if (line.starts_with('#')) {
    (record.points.empty() ? record.startText : record.endText) = MbToWcs(line.substr(1), kCpSystem);
    return;
  }
  TrackPoint point;
  point.latitude = ParseTrackField(line, ' ');
  point.longitude = ParseTrackField(line, ' ');
  AddPoint(record, point);
}

}  // namespace

std::vector<TrackRecord> ParseTrack(std::string_view text, std::u16string_view extension) {
  std::vector<TrackRecord> tracks;
  const bool isPlt = extension == u"plt";
  if (!isPlt && extension != u"log") return tracks;
  for (int i = 0; isPlt && i < kPltHeaderLines; ++i) TakeLine(text);

  TrackRecord record;
  std::u16string lastTime;
  while (!text.empty()) {
    if (!record.endText.empty()) tracks.push_back(std::exchange(record, {}));
    if (isPlt) {
      // A power cut may have left half a line, and half a position lies in another country.
      const std::string_view line = TakeLine(text);
      if (std::ranges::count(line, ',') >= 2) lastTime = ReadPltLine(line, record);
    } else {
      ReadLogLine(TakeLine(text), record);
    }
  }
  if (!lastTime.empty()) record.endText = u"End - " + lastTime;
  if (!record.points.empty()) tracks.push_back(std::move(record));
  return tracks;
}
