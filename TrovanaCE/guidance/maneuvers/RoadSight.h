// Where a road seems to lead, for a driver who looks along it from a junction. Core thread only.
#pragma once

#include <cstdint>

class MapRouter;

namespace maneuvers {

// Returns the bearing in which the road leads that begins with this way, up to so many metres from its beginning. Where the
// road parts before, it is that to the parting. The way must be the chart's.
double SeenDirection(MapRouter& router, int32_t way, double metres);

}  // namespace maneuvers
