// Measures the roads of a route and those that branch off it: where each points near its ends, what it is, and at which
// angle it leaves the junction. Core thread only.
#pragma once

#include "guidance/maneuvers/ManeuverContext.h"

class MapRouter;

namespace maneuvers {

// Returns the bearing from the second point to the first, in (-180, 180].
double DirectionAngle(PlanePoint to, PlanePoint from);

// The router must have a graph. The path item is null for a road that isn't part of the route.
ManeuverEdge MakeManeuverEdge(const ManeuverContext& context, MapRouter& router, int32_t way, const jPathItem* item);
// Fills a node but for its links, its angles and its maneuver.
void FillManeuverNode(const ManeuverContext& context, MapRouter& router, const jRouteRecord& route, uint32_t index,
                      ManeuverNode& node);

// Works out the angles at the junction behind a node, and drops the forbidden branches that a driver wouldn't take for a
// choice. All nodes must be filled and linked.
void MeasureJunction(const ManeuverContext& context, ManeuverNode& node);
// True for a branch that is much slower than the road that the route stays on, as a driveway is.
bool IsMuchSlower(const ManeuverNode& node, const ManeuverEdge& branch);
// True for such a branch, and for one that is much less important than that road.
bool IsMinorBranch(const ManeuverContext& context, const ManeuverNode& node, const ManeuverEdge& branch);

}  // namespace maneuvers
