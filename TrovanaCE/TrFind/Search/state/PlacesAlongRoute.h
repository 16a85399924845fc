// The places beside what is left of the program's route. Core thread only.
#pragma once

#include <optional>
#include <vector>

#include "VmJCore/Route/result/RouteObjectSearch.h"

// Returns nothing while there is no route. The driver's own side is the right one, or the left where traffic keeps
// left.
std::optional<std::vector<RouteObjects>> FindPlacesAlongRoute(bool onlyOwnSide);
