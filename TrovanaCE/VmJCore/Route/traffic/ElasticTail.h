// Keeps the route from jumping with every small change of the traffic. Any thread may call it.
#pragma once

#include <span>

struct jRouteRecord;

// True when the old way is to stay. The new one, which begins on the old or beside it, wins when it is no slower and either
// shorter or faster by a minute, and by a minute more for every six that both ways still have in common. Neither way is empty,
// both end at the same place, and their records have the times of the present traffic.
bool ElasticTail(std::span<const jRouteRecord> made, std::span<const jRouteRecord> old);
