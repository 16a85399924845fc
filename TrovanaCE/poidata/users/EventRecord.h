// A named point with a time, as the community's services send and take it: the points of a route, the items of a user.
#pragma once

#include <algorithm>
#include <cmath>
#include <string_view>

#include "TrUtils/MapTypes.h"

struct EventRecord {
  GeoPoint point;
  double time = 0;  // days since 1899-12-30
  char16_t name[128] = {};

  // A received name may lack its terminator.
  std::u16string_view Name() const { return {name, std::find(name, std::end(name), u'\0')}; }
  void SetName(std::u16string_view text) {
    std::fill(name + text.copy(name, std::size(name) - 1), std::end(name), u'\0');
  }
};
static_assert(sizeof(EventRecord) == 280);

// True for the same point at times less than four minutes apart: a smaller change of an arrival isn't worth a report.
inline bool EventRecordsMatch(const EventRecord& a, const EventRecord& b) {
  constexpr double kToleranceDays = 1.0 / 360;
  return a.point == b.point && std::fabs(a.time - b.time) < kToleranceDays;
}
