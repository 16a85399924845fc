// Tells whether the car is still on the chart of the route. Just after a route has come into force a position slightly
// outside counts as inside, since a record may begin on the very border; this margin shrinks with every check.
#pragma once

#include "VmJCore/Route/roads/RouteMapSet.h"

class MapContainCheck {
public:
  void Set(int chart, double marginM) {
    chart_ = chart;
    marginM_ = marginM;
  }
  bool Check(const RouteMapSet& maps, GeoPoint position);

private:
  int chart_ = -1;
  double marginM_ = 0;
};
