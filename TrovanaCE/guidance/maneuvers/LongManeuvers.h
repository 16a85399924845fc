// Maneuvers that span several junctions: roundabouts, U-turns over a short connecting road, turning back on the same road,
// and the way into or out of a yard at the end of a record.
#pragma once

#include <span>

#include "guidance/maneuvers/ManeuverContext.h"

class MapRouter;

namespace maneuvers {

// The entry node gets the whole instruction with the exit's number; the exit is a turn that is mostly silent.
class RoundaboutTracker {
public:
  // Must see the nodes in driving order. True when the node belongs to a roundabout and needs no other rule.
  bool TrackRoundabout(ManeuverNode& node);
  // Must follow the last node, since a route may end on a roundabout. A border may also cut it: then the first node beyond,
  // which may be null, counts the exits from there on.
  void End(bool leftTraffic, ManeuverNode* beyond);

private:
  void Leave(ManeuverNode& node);

  ManeuverNode* entry_ = nullptr;
};

void DetectTwoStepUTurns(const ManeuverContext& context, std::span<ManeuverNode> nodes);
void DetectTurnBack(std::span<ManeuverNode> nodes);
// Tells a merge onto a highway from any other road that joins from behind.
bool IsHighwayMerge(const ManeuverNode& node);
// Makes the end of a record a turn into the next record, which runs on the chart's other graph.
void ClassifyYardGate(const ManeuverContext& context, ManeuverNode& last, const jRouteRecord& route,
                      const jRouteRecord& next, MapRouter& nextRouter);

}  // namespace maneuvers
