// Sunrise and sunset, which switch the map between its day and night colours. Good to a minute or two, and less so close
// to the polar circles. Any thread.
#pragma once

#include "TrUtils/MapTypes.h"
#include "TrUtils/TimeUtils.h"

struct SunTimes {
  enum Kind { kRisesAndSets, kNeverRises, kNeverSets };

  Kind kind = kRisesAndSets;
  double riseHour = 0;  // local time, from 0 to 24
  double setHour = 0;   // after the rise, so above 24 when the sun sets after midnight
};

// Only the date is used. The zone is local time minus UTC.
SunTimes SunRiseSet(const TimeParts& date, double zoneHours, GeoPoint place);
bool IsDaylight(const TimeParts& local, double zoneHours, GeoPoint place);
