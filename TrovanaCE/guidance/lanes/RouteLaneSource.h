// Guesses the lanes of the route's next junctions from the roads that leave them and from the size of the road.
// Core thread only.
#pragma once

#include "guidance/lanes/Lanes.h"

class jRouteResult;
struct ManeuverNode;

class RouteLaneSource final : public LaneSource {
public:
  // The route may be null.
  void Build(const jRouteResult* route);
  void AddLanes(std::vector<LaneRecord>& records) override;

private:
  std::vector<LaneRecord> records_;
};

// Returns the nodes of the record that is being driven, or none while the car isn't on it.
std::span<const ManeuverNode> NodesOf(const jRouteResult* route);
// Returns the metres from the car to the junction at the node's end.
double JunctionDistance(const jRouteResult& route, const ManeuverNode& node);
uint32_t LaneDirectionOfManeuver(const ManeuverNode& node, bool driveOnLeft);
