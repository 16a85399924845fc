// Tests a tap on the map against the route's points, before anything else gets it, and offers to delete the point that
// was hit. Core thread only.
#pragma once

#include "TrUtils/MapTypes.h"

class TrNaviView;

// True when the map is zoomed in far enough for a finger to pick a route point, or an address.
bool IsRouteEditScale();
bool IsPointInfoScale();

// Draws one frame with the tap marker at the point. The next frame is drawn without it.
void FlashMapPoint(TrNaviView& view, ScreenPoint point);

// True when a route point was hit, whatever the user answered.
bool AskDeleteRoutePointAt(TrNaviView& view, ScreenPoint point);
