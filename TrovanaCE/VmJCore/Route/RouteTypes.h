// Small records that roads and routes are described with. They are plain values.
//
// Throughout, an element is a piece of road between two junctions, known by its number: the same one in the road sheet,
// the road graph and the road cache. 0 is none. A way is an element with the direction in which it is driven: e along its
// points, -e against them.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"

// Identifies a chart. All road data store it, so that they can be matched with their chart.
struct jMapIdentity {
  uint32_t mapId = 0;
  uint16_t version = 0;
  uint16_t subversion = 0;  // may differ: it stands for changes that leave the roads as they are
  uint32_t stamp = 0;       // 0 fits any

  bool Matches(const jMapIdentity& other) const {
    return mapId == other.mapId && version == other.version && (stamp == other.stamp || stamp == 0 || other.stamp == 0);
  }
  bool operator==(const jMapIdentity&) const = default;
};
static_assert(sizeof(jMapIdentity) == 12);

// A start or finish on the road network.
struct jRoadPoint {
  static constexpr uint8_t kStrictly = 2;  // as oneDirection: the other direction is never driven

  int32_t element = 0;
  uint8_t position = 0;          // along the element: 0 its first end, 255 its last
  uint8_t oneDirection = 0;      // not 0: only one direction should be driven here, if the roads allow it
  uint8_t direction = 0;         // with oneDirection: not 0 the one along the element
  uint8_t approachSpeedKmh = 0;  // of the way to the point, 0 for none
  uint32_t approach = 0;         // its length, as lengths of elements
  uint32_t exit = 0;             // of a yard: which one this is
};
static_assert(sizeof(jRoadPoint) == 16);

// One element of a found path. Stored with routes.
struct jPathItem {
  int32_t way = 0;
  uint32_t street = 0;  // as RoadElementInfo's
  uint32_t length = 0;
  uint32_t coveredLength = 0;  // less than the length at both ends of a path
  double speed = 0;
  double time = 0;
  uint32_t timeUnits = 0;  // 64ths of the time
  uint32_t free = 0;
};
static_assert(sizeof(jPathItem) == 40);

// What is known of the road under the car or on a route. Speeds are km/h.
struct RoadElementInfo {
  uint32_t kind = 0;      // RoadKind
  uint32_t category = 0;  // RoadTables.h knows them
  double speed = 0;       // that routes reckon with in the direction asked for, and against it
  double speedBack = 0;
  double usualSpeed = 0;  // of the category: taken as the limit
  uint32_t street = 0;    // equal on all elements of one street; its name goes by this number
  bool isOpen = false;    // in the direction asked for, and against it
  bool isOpenBack = false;
  // Only the route manager fills the next three fields.
  bool isOnRoute = false;
  double meanSpeed = 0;  // in the traffic of the moment, along the element and against it
  double meanSpeedBack = 0;
};

// A position as guidance gets it for each fix.
struct RouteEndpoint {
  GeoPoint position;
  GeoPoint secondPosition;
  int32_t hdop = -1;
  double courseDeg = -7200;  // none
  double speedKmh = -1000;   // none
  bool noPosition = false;
  bool isSimulated = false;
  int16_t height = 0;
  uint32_t ageMs = 0;
};
