// The packed records inside the community's messages, for both ends.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "TrUtils/NumCast.h"

// Coordinates travel as integers of this size.
constexpr double kWireUnitsPerDegree = (1 << 25) / 360.0;

// The program cuts what lies between two units. The server, which passes on what it has read from such integers, takes the
// nearest one, or a position would wander a little with each exchange.
struct WirePosition {
  int32_t lat = 0;
  int32_t lon = 0;

  static WirePosition Cut(GeoPoint point) {
    return {SaturateCast<int32_t>(point.lat * kWireUnitsPerDegree),
            SaturateCast<int32_t>(point.lon * kWireUnitsPerDegree)};
  }
  static WirePosition Nearest(GeoPoint point) {
    return {RoundCast<int32_t>(point.lat * kWireUnitsPerDegree), RoundCast<int32_t>(point.lon * kWireUnitsPerDegree)};
  }
  GeoPoint ToGeo() const { return {lat / kWireUnitsPerDegree, lon / kWireUnitsPerDegree}; }
};
static_assert(sizeof(WirePosition) == 8);

// A group describes a run of reports or texts of one kind. The runs follow one another in the order of the groups.
struct ReportGroup {
  uint8_t unused = 0;
  uint8_t kind = 0;
  uint16_t count = 0;
  uint32_t reserved = 0;
  uint32_t number = 0;
};
static_assert(sizeof(ReportGroup) == 12);

struct ReportRecord {
  WirePosition position;
  uint32_t unixTime = 0;
};
static_assert(sizeof(ReportRecord) == 12);

// What a client asks for: a kind of reports, or the group of texts that it has.
struct ReportRequest {
  uint32_t unused = 0;
  int32_t group = -1;
  int32_t kind = 0;
};
static_assert(sizeof(ReportRequest) == 12);

// The positions of an advertised place. They follow one another in the order of the groups.
struct PlaceGroup {
  int32_t id = 0;
  uint16_t unused = 0;
  uint16_t count = 0;
  uint32_t reserved = 0;
  uint32_t number = 0;
};
static_assert(sizeof(PlaceGroup) == 16);
