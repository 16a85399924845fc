// The route in words, for the legend screen: of each record its start, the stretches between the junctions where the road's
// name changes or the car turns round, and its finish. A legend is a plain value.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "VmJCore/Route/result/RouteRecord.h"

class RouteMapSet;

struct jLegendItem {
  enum Kind : uint32_t {
    kUnknownTurn,  // this one and the last four are stretches, named after the turn at their end
    kStart,
    kFinish,       // its length is the way from the road to the point
    kApproach,     // from the start to the road
    kLastStretch,  // up to where the road is left
    kStraight,
    kRight,
    kLeft,
    kUturn,
  };

  Kind kind = kUnknownTurn;
  double lengthM = kUnset;
  double timeSec = kUnset;
  GeoPoint point = {};       // where a stretch ends
  std::u16string name = {};  // of the road, at most 31 characters
};

struct RouteLegendEntry {
  RouteEndKind startKind = RouteEndKind::kRouteEnd;
  RouteEndKind finishKind = RouteEndKind::kRouteEnd;
  int chart = -1;
  uint32_t mapId = 0;
  std::vector<jLegendItem> items = {};                    // none when the record's chart is gone
  jLegendItem::Kind turnAtGate = jLegendItem::kStraight;  // of the yard where the record ends
};

// One entry for each record.
using RouteLegendData = std::vector<RouteLegendEntry>;

RouteLegendData BuildRouteLegend(const RouteMapSet& maps, std::span<const jRouteRecord> records);
