// Generates a region's points of interest, traffic signs and speed cameras.
#pragma once

#include "country/Country.h"

namespace demo {

void BuildPlaces(Region& region, std::span<const Landmark> landmarks);
// Adds speed limits where they begin, lane signs before junctions, and cameras along the major roads.
void BuildSigns(Region& region);

}  // namespace demo
