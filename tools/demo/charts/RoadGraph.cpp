#include "charts/RoadGraph.h"

#include "charts/writers/GraphWriter.h"

namespace demo {

namespace {

// Returns the road's category in the road cache, from which the router takes its usual speed limit.
uint32_t CategoryOf(const Road& road) {
  constexpr uint32_t kFootpath = 14;
  if (road.kind == Road::kFootpath) return kFootpath;
  switch (road.grade) {
    case LineKind::kMotorway:
      return 16;
    case LineKind::kTrunkRoad:
      return 10;
    case LineKind::kMainRoad:
      return road.speedKmh > 60 ? 11 : 3;  // in towns the usual limit is that of a street
    case LineKind::kSecondaryRoad:
      return road.speedKmh > 60 ? 17 : 3;
    case LineKind::kStreet:
      return 4;
    case LineKind::kLane:
      return 13;
    case LineKind::kTrack:
      return kGroundRoad;
    default:
      return 2;
  }
}

RoadKind KindOf(const Road& road) {
  switch (road.kind) {
    case Road::kRoundabout:
      return RoadKind::kRoundabout;
    case Road::kRamp:
      return RoadKind::kRamp;
    case Road::kBridge:
      return RoadKind::kBridge;
    case Road::kTunnel:
      return RoadKind::kTunnel;
    default:
      return RoadKind::kUsual;
  }
}

}  // namespace

void AddRoadGraph(ChartWriter& chart, const Region& region, const SheetBuilder& sheet, const jMapIdentity& identity) {
  GraphWriter graph;
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const Road& road = region.roads[i];
    // A street is identified by its first road. A road without a name is a street of its own.
    const int flags = (road.hasToll ? RoadSpeeds::kToll : 0) | (road.isForResidents ? RoadSpeeds::kAvoided : 0);
    const uint32_t street = (road.street == kNone ? i : region.streets[road.street].parts[0].road) + 1;
    graph.AddRoad({.from = road.from,
                   .to = road.to,
                   .speedKmh = road.speedKmh,
                   .speedBackKmh = road.isOneWay ? uint8_t{0} : road.speedKmh,
                   .flags = static_cast<uint8_t>(flags),
                   .kind = KindOf(road),
                   .category = CategoryOf(road),
                   .street = street & RoadRecord::kMaxStreet},
                  sheet.PointsOf(i + 1));
  }
  for (const Ban& ban : region.bans) graph.ForbidTurn(ban.from + 1, ban.to + 1);
  chart.AddMember(ChartText::kRoadGraph, "road_graph", graph.BuildGraph(identity));
  chart.AddMember(ChartText::kRoadCache, "road_cache", graph.BuildCache(identity, sheet.MetresPerUnit()));
}

}  // namespace demo
