// Keeps the route from jumping with every small change of the traffic. Any thread may call it.
#pragma once

struct jRouteRecord;

// True when the old way is to stay. The new one, which begins at the car, wins when it is no slower and either shorter or
// faster by a minute, and by a minute more for every six that both ways still have in common. Both records have the times
// of the present traffic.
bool ElasticTail(const jRouteRecord& made, const jRouteRecord& old);
