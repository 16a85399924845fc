// One of the people with whom the user exchanges positions and messages. Core thread only.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "poidata/users/EventRecord.h"

// What one user allows another, or asks of them.
enum ContactPermission : uint8_t { kPermitTrack = 1, kPermitPosition = 2, kPermitAll = 3 };

// What a position report says about its sender.
enum ReportFlag : uint32_t { kReportBusy = 1, kReportHasRoute = 2, kReportHasFix = 4 };

struct PositionReport {
  uint32_t flags = 0;
  double time = 0;       // days since 1899-12-30; it decides whether the position is stale
  double shownTime = 0;  // the time that lists and labels show; 0 while there has been no report
  GeoPoint point = {0, 0};
};

struct WatchedZone {
  enum Kind : uint8_t { kAlert, kStay };  // The user is expected outside an alert zone and inside a stay zone.

  std::u16string name;
  Kind kind = kAlert;
  bool isViolated = false;
};

struct DayTime {
  int hour = 0;
  int minute = 0;

  int Minutes() const { return hour * 60 + minute; }
};

struct UserRecord {
  static constexpr int32_t kNoId = -1;

  std::u16string name;
  std::u16string key;  // Unique in the list, in any case; it must not be changed.
  std::u16string group;
  std::u16string nickname;  // The login, under which the user stands in messages and in their history.
  int32_t id = kNoId;
  bool isWoman = false;
  bool isNotInMyList = false;  // Such a user isn't drawn and has no switches.

  uint8_t permissionMask = 0;  // what this user has granted
  uint8_t flags = 0;           // what was last asked of them
  uint8_t myPermissions = 0;   // what they have been granted
  bool writeTrack = true;
  bool showOnMap = true;

  PositionReport report;
  std::vector<WatchedZone> watchedZones;

  std::vector<EventRecord> items;
  double itemsTime = 0;
  bool isPollDisabled = false;
  DayTime pollFrom;
  DayTime pollTo = {23, 59};

  void SetFlagsAndMask(uint8_t granted);
  // A switch that the user hasn't granted keeps its value.
  void SetFlags(uint8_t wanted);

  bool IsActive() const { return !isNotInMyList; }
  const std::u16string& GetDisplayName() const { return name.empty() ? nickname : name; }
  // True when the last report is more than 150 seconds away from now.
  bool IsPositionStale() const;
  // 0 stale, 1 busy, 2 plain, 3 on a route; 10 more for a woman.
  int GetMarkerKind() const;
  // True when the user's items are to be asked for at this minute of the local day.
  bool IsPollDue(int minuteOfDay) const;
};
