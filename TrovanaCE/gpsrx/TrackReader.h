// Tracks in memory, and the reader of their files: ".plt" in the OziExplorer track point format, and ".log" with a
// latitude and a longitude on each line and markers that begin with '#'. Any thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "gpsrx/GpsFix.h"

struct TrackPoint {
  double latitude = 0;
  double longitude = 0;
  int32_t altitudeM = kNoAltitude;

  bool operator==(const TrackPoint&) const = default;
};

// One unbroken stretch of a track.
struct TrackRecord {
  std::vector<TrackPoint> points;
  std::u16string startText;  // such as "Start - 2010-06-30,08-15-00"
  std::u16string endText;
};

// The records in a file's text. The extension is "plt" or "log"; any other gives none. Malformed lines are read as far as
// they go.
std::vector<TrackRecord> ParseTrack(std::string_view text, std::u16string_view extension);
