// Classifies what the driver does at one junction: nothing, keep to a side, turn, or turn round.
//
// The rules read mirrored angles, in which the chosen road always turns to the positive side; the node's `left` tells the
// real side afterwards. In the sources, x is the angle of the chosen road and y that of a branch.
#pragma once

#include "guidance/maneuvers/ManeuverContext.h"

namespace maneuvers {

// Classifies a junction without a branch that matters.
ManeuverType ClassifyBend(const ManeuverEdge& arriving, const ManeuverEdge& chosen);
// Classifies a junction with one branch.
ManeuverType ClassifyFork(const ManeuverContext& context, const ManeuverNode& node, const ManeuverEdge& chosen,
                          const ManeuverEdge& branch);
// Classifies a junction with two or more branches.
ManeuverType ClassifyJunction(const ManeuverContext& context, const ManeuverNode& node);

// Classifies by the angle alone. With requireBend a slight turn is no maneuver; wideKeep widens the range of "keep".
ManeuverType ClassifyByAngle(double angle, bool requireBend = true, bool wideKeep = false);
// True when both roads belong to one named street, or to a quay.
bool IsSameStreet(const ManeuverEdge& arriving, const ManeuverEdge& other);
// True when, for a car on the arriving road, the candidate outranks the other road.
bool Dominates(const ManeuverEdge& arriving, const ManeuverEdge& candidate, const ManeuverEdge& other);

}  // namespace maneuvers
