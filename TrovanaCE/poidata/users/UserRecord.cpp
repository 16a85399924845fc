#include "poidata/users/UserRecord.h"

#include "TrUtils/TimeUtils.h"

void UserRecord::SetFlagsAndMask(uint8_t granted) {
  permissionMask = flags = granted;
  showOnMap = granted & kPermitPosition;
  writeTrack = granted & kPermitTrack;
}

void UserRecord::SetFlags(uint8_t wanted) {
  flags = wanted;
  if (permissionMask & kPermitPosition) showOnMap = wanted & kPermitPosition;
  if (permissionMask & kPermitTrack) writeTrack = wanted & kPermitTrack;
}

bool UserRecord::IsPositionStale() const {
  constexpr double kMsPerDay = 86'400'000, kLimitMs = 150'000;
  return !(std::round(std::fabs(OleNow() - report.time) * kMsPerDay) <= kLimitMs);
}

int UserRecord::GetMarkerKind() const {
  enum Marker { kStale, kBusy, kPlain, kOnRoute, kWoman = 10 };
  const int marker = IsPositionStale()                ? kStale
                     : report.flags & kReportBusy     ? kBusy
                     : report.flags & kReportHasRoute ? kOnRoute
                                                      : kPlain;
  return isWoman ? marker + kWoman : marker;
}

bool UserRecord::IsPollDue(int minuteOfDay) const {
  return !isPollDisabled && minuteOfDay > pollFrom.Minutes() && minuteOfDay <= pollTo.Minutes();
}
