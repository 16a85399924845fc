// Adds to classified maneuvers what the driver will recognise: the bridge, tunnel or highway that is left or entered, a
// landmark at the junction, and how far back the maneuver can't be mistaken for another. The codes are those of Kind.
#pragma once

#include <limits>
#include <span>

#include "guidance/maneuvers/ManeuverContext.h"

namespace maneuvers {

// Returns the kind of road object that the edge is, or 0 for an ordinary road.
uint32_t RoadObjectAt(const ManeuverEdge& edge);
// The nodes must have their type and their objectAt.
void AddRoadObjects(const ManeuverContext& context, std::span<ManeuverNode> nodes);
struct SimilarJunction {
  ManeuverNode* node = nullptr;
  double metres = std::numeric_limits<double>::infinity();  // to the maneuver
};
// Returns the last junction before a maneuver where the driver could do the same, or would seem to, if there is one.
SimilarJunction FindSimilarJunction(const ManeuverNode& maneuver);

}  // namespace maneuvers
