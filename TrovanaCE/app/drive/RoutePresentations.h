// The colour sets that the route can be drawn in. The resource catalogue lists them under "route_presentations": each as a
// "route_pres" with its name, followed by two "rc_pres" for day and night.
#pragma once

#include <string>
#include <vector>

#include "core/AppTypes.h"

class XmlTree;

struct RoutePresentation {
  RouteColors day;
  RouteColors night = {0x006060, 0x800000, 0x008080, 0x800000, 0x008000, 0x800000, 0x800000, 0x800000, 0x800000};
  std::u16string name;
};

// Reading ends at the first set that isn't complete.
std::vector<RoutePresentation> ReadRoutePresentations(const XmlTree& catalog);
