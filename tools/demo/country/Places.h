// What people look for in a region, and what drivers are warned of.
#pragma once

#include "country/Country.h"

namespace demo {

void BuildPlaces(Region& region, std::span<const Landmark> landmarks);
// Limits where they begin, lanes before the exits of the motorway, cameras along the great roads.
void BuildSigns(Region& region);

}  // namespace demo
