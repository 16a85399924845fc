// Opens what lies under a tap on the map: the question about a route point, the screen of the one place under the
// finger, or the list of everything there. Core thread only.
#pragma once

#include "TrUtils/MapTypes.h"

class TrNaviView;

// False when there is nothing to tell, and the map's own menu of the point is to open.
bool OnMapTap(TrNaviView& view, ScreenPoint tap);
