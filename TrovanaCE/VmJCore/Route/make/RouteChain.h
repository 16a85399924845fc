// The way between two places on one chart: over its roads, with the ways through yards at both ends. Core thread only.
#pragma once

#include <vector>

#include "VmJCore/Route/make/RouteAssembly.h"

// One to three records in driving order, or none when there is no way.
std::vector<jRouteRecord> MakeMapChain(const RouteContext& context, int chart, const RouteLegEnd& start,
                                       const RouteLegEnd& finish);
