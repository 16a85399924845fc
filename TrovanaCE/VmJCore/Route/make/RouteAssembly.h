// Routes legs across charts. No router sees beyond its chart, so a leg whose ends lie on more detailed charts is first
// routed on the chart that covers both. Where that way crosses their borders the leg is cut, and each piece is routed
// on its own chart. An end in a yard gets a piece from there to the best exit. A leg that fails is tried again on the
// coarser charts, since the way to a carriageway that enters a chart lies outside of it. Core thread only.
#pragma once

#include <vector>

#include "VmJCore/Route/make/RouteLeg.h"
#include "VmJCore/Route/result/RouteRecord.h"

class RouteMapSet;
class RouteSearch;
struct jRouteSettings;

// What routing a leg takes. All of it is the route maker's.
struct RouteContext {
  const RouteMapSet& maps;
  const jRouteSettings& settings;
  RouteSearch& search;
};

struct AssembledLeg {
  std::vector<jRouteRecord> records;  // in driving order, without those that can't be routed
  bool isWhole = false;
};

AssembledLeg AssembleLeg(const RouteContext& context, const jRouteSegment& leg);
