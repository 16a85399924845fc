// What the application's operations take and answer. Plain values; points are in degrees.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "TrUtils/MapTypes.h"

enum class MessageButtons { kOk = 0, kYesNo = 4 };
enum class MessageAnswer { kOk = 1, kCancel = 2, kYes = 6, kNo = 7 };

enum class GpsStatus { kFix, kNoFix, kNoReceiver };

struct CarPosition {
  GeoPoint point;  // unset: no fix, and no simulated drive
  double speedKmh = 0;
};

// What a user reports from the road, numbered as the services number them.
enum class RoadEvent { kRadar = 1, kPolice, kBadRoad, kAccident, kBlocked, kTowing, kDanger };

// The role that a found place gets in the route.
enum class FoundPlace { kStart = 3, kFinish = 4, kVia = 6 };

// Which parts of an address to answer, as bits.
enum AddressPart : uint32_t { kTownPart = 1, kStreetPart = 2, kHousePart = 4, kWholeAddress = 7 };

// The colours of a route as 0x00BBGGRR. They are day colours unless noted otherwise.
struct RouteColors {
  uint32_t subInner = 0x00C0C0;
  uint32_t subEdge = 0xFF0000;
  uint32_t inner = 0x00FFFF;
  uint32_t edge = 0xFF0000;
  uint32_t arrow = 0x00FF00;
  uint32_t arrowBorder = 0xFF0000;
  uint32_t text = 0xFF0000;
  uint32_t routeLink = 0xFF0000;
  uint32_t routeDirArrow = 0xFF0000;
};

// Where the car is and where it is going, as the online services are told.
struct RouteReport {
  struct Waypoint {
    GeoPoint point;
    double arrival = 0;  // days since 1899-12-30; 0 before the finish
    std::u16string name;

    bool operator==(const Waypoint&) const = default;
  };

  GeoPoint position;
  double speedKmh = 0;
  bool isFix = false;  // otherwise the position is the route's start or the map's centre
  bool hasRoute = false;
  std::vector<Waypoint> waypoints;  // the last is the finish
};

// When a map's jams and its road graph were last updated, in Unix seconds; 0: never.
struct JamTimes {
  uint32_t jams = 0;
  uint32_t roadGraph = 0;
};

// What to ask the update service for.
enum class MapRequest { kNewMaps = 0, kTheseMaps = 2, kProgram = 3 };

// Data of the online services, packed as they came; the map's layers check and read them.
using WireRecords = std::span<const uint8_t>;

// An update of an advertised place. The parts that it lacks stay unchanged.
struct AdvPoiUpdate {
  int32_t id = 0;
  int32_t code = -1;
  std::optional<std::u16string> label;
  std::optional<std::u16string> text;
  std::optional<uint16_t> showFrom;  // minutes of the day
  std::optional<uint16_t> showTo;
  std::optional<uint8_t> byteValue;
  int32_t scaleClass = -1;  // of the picture and its mask, 0 to 3
  WireRecords picture;
  WireRecords mask;
  WireRecords infoPicture;
  WireRecords details;
};

struct AdvPoiCode {
  int32_t id = 0;
  int32_t code = 0;
};
