// The first thing that a tap on the map is tried for: a point of the route, which the user may then delete. Core thread
// only.
#pragma once

#include "TrUtils/MapTypes.h"

class TrNaviView;

// From further above a finger covers too much ground to mean a route point, or an address.
bool IsRouteEditScale();
bool IsPointInfoScale();

// Shows the map with the marker at the point. It is gone again with the next picture.
void FlashMapPoint(TrNaviView& view, ScreenPoint point);

// True when a route point was hit, whatever the user answered.
bool AskDeleteRoutePointAt(TrNaviView& view, ScreenPoint point);
