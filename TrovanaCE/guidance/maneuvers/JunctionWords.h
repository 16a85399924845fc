// Chooses the words for one junction, for a driver who sees the roads there and knows neither the map nor the route.
//
// He takes each word for the road that it fits best. Told nothing, he goes on as straight as he can, and rather on his own
// street than on a lesser road. "Keep right" is the outermost of the roads ahead, and "turn right" the one nearest to a right
// angle. So he gets the plainest words that mean the road of the route.
#pragma once

#include "guidance/maneuvers/ManeuverContext.h"

namespace maneuvers {

// Sets the type of the node's maneuver, and its count when the words are "second, turn right". The chosen road is the one
// that the route takes behind the node.
void ChooseWords(const ManeuverContext& context, ManeuverNode& node, const ManeuverEdge& chosen);
// True when a driver who is told to go straight ahead takes the route's road.
bool LeadsStraightAhead(const ManeuverContext& context, const ManeuverNode& node);

}  // namespace maneuvers
