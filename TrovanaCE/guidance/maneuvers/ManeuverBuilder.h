// Turns a record of a route into its maneuvers, and these into the items that panels and arrows draw. Core thread only.
#pragma once

#include <memory>
#include <vector>

#include "VmJCore/Route/result/GuidanceTypes.h"

class MapRouter;

// The routers are those of the two records. The next record, which may be null, matters only where this one ends at the
// gate of a yard or at a border. Null for an empty record, and for one that doesn't fit its router's roads.
std::shared_ptr<ManeuverList> BuildManeuverList(MapRouter& router, const jRouteRecord& route,
                                                const jRouteRecord* next = nullptr, MapRouter* nextRouter = nullptr);

// Returns one item for each node, also for those beyond the border.
std::vector<RouteItem> MakeRouteItems(const ManeuverList& list);
