// Adds to classified maneuvers what the driver will recognise: the bridge, tunnel or highway that is left or entered, a
// landmark at the junction, and how far back the maneuver can't be mistaken for another. The codes are those of Kind.
#pragma once

#include <span>

#include "guidance/maneuvers/ManeuverContext.h"

namespace maneuvers {

// Returns the kind of road object that the edge is, or 0 for an ordinary road.
uint32_t RoadObjectAt(const ManeuverEdge& edge);
// The nodes must have their type and their objectAt.
void AddRoadObjects(const ManeuverContext& context, std::span<ManeuverNode> nodes);
// Returns how far in front of a turn or a fork the last junction lies where the driver could do the same; infinite for none.
double MetresBehindSimilar(const ManeuverNode& maneuver);

}  // namespace maneuvers
