// The screen that lists the route's maneuvers. Choosing a line shows its place on the map. Core thread only.
#pragma once

#include "VmJCore/Route/result/RouteLegend.h"

class TrDialog;

// With the name of the road that the car is on, the selection goes there after a while and then runs down the list by
// itself, until the user touches the screen. True when the menus are to close; `next` takes any other action.
bool ShowRouteLegend(TrDialog* owner, const RouteLegendData& legend, std::u16string_view currentRoad,
                     std::u16string* next);
