// Turns a found path into a record of the route: its line, its names, its length and its time. Core thread only.
#pragma once

#include <optional>

#include "VmJCore/Route/result/RouteRecord.h"

class MapRouter;
struct jSearchResult;

// The kinds of its ends and its leg are left to the caller. Empty when there is no path, or the chart has no points for it.
std::optional<jRouteRecord> BuildRecordFromPath(MapRouter& router, const jSearchResult& path,
                                                const RouteEndMatch& start, const RouteEndMatch& finish);
