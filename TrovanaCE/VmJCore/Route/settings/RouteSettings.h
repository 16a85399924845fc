// The driver's options for routes and their announcements.
//
// The application hands them over as one RouteSettingsRecord and reads them back so; the record is also stored in
// journals. Plain values, core thread only.
#pragma once

#include <cstdint>
#include <span>

#include "VmJCore/Route/settings/SettingsFile.h"

enum RouteType : uint8_t { kFastestRoute = 0, kShortestRoute = 1, kWalkingRoute = 2 };

struct RouteSettingsRecord {
  uint8_t routeType = kFastestRoute;
  uint8_t smoothRoute = 0;  // 0 to 2, as is the next one
  uint8_t avoidTurns = 0;
  uint8_t free1 = 0;
  uint32_t offRouteM = 30;
  uint32_t warnSec = 3;
  uint8_t useLimits = 0;
  uint8_t useYards = 1;
  uint8_t usePaidRoads = 1;
  uint8_t useGroundRoads = 1;
  uint8_t useSideWays = 0;
  uint8_t sayNewRoute = 0;
  uint8_t sayJamUpdateError = 0;
  uint8_t detailedRoute = 1;
  uint8_t checkTwoWay = 1;
  uint8_t allowUturn = 1;
  uint8_t warnShortDist = 1;
  uint8_t warnLongDist = 1;
  uint8_t warnLongDistPeriodic = 1;
  uint8_t free2[3] = {};

  // False, with a line in the log, when a number is out of its range.
  bool IsValid() const;
  // The comparison ignores the record's unused bytes.
  bool operator==(const RouteSettingsRecord& other) const;
};
static_assert(sizeof(RouteSettingsRecord) == 28);

struct jRouteSettings {
  uint8_t routeType = kFastestRoute;
  uint8_t smoothRoute = 0;
  uint8_t avoidTurns = 0;
  uint32_t offRouteM = 30;     // in force: walkers leave the route sooner than the driver's setting says
  uint32_t offRouteSetM = 30;  // as set
  uint32_t warnSec = 3;        // how long before a maneuver it is announced for the last time
  bool useLimits = false;      // temporary closures
  bool useYards = true;        // ways through yards at both ends
  bool usePaidRoads = true;
  bool useGroundRoads = true;
  bool useSideWays = false;
  bool sayNewRoute = false;
  bool sayJamUpdateError = false;
  bool detailedRoute = true;  // on the most detailed charts rather than on the one that covers it all
  bool calcUsingJams = true;
  double calcForecast = 0;
  bool checkTwoWay = true;  // begin and end on the right side of the road
  bool allowUturn = true;
  bool warnShortDist = true;
  bool warnLongDist = true;
  bool warnLongDistPeriodic = true;
  bool updateFileNearMap = false;

  // Lists the fields under their keys in settings files. detailedRoute has no key.
  static std::span<const SettingField<jRouteSettings>> Fields();

  // Copies the settings that the record has fields for. The record's unused bytes stay unchanged.
  void Fill(RouteSettingsRecord& record) const;
  void Apply(const RouteSettingsRecord& record);  // a valid one
};
