// Makes the roads of a region from its ground plan: pieces from junction to junction, bridges, the motorway with its
// ramps, roundabouts and one-way streets.
#pragma once

#include "country/Country.h"

namespace demo {

// Answers the road of each border of the land, kNone where there is none.
std::vector<uint32_t> BuildRoads(Region& region, Settlement& settlement);

// In the order in which they are drawn, lesser ones first and bridges last, and neighbours one after another.
void SortRoads(Region& region);
// Puts them where great roads meet, and answers their middles.
std::vector<Vec> BuildRoundabouts(Region& region);
constexpr double kRoundaboutRadius = 19;
// Gives bridges their heights: they rise from the ground at both ends.
void RaiseBridges(Region& region);

uint32_t AddJunction(Region& region, Vec at);
// The ends of its points become the places of the junctions.
uint32_t AddRoad(Region& region, Road road, uint32_t from, uint32_t to);
// Ends of roads by junction: 2 * road, and 1 more for its last point.
std::vector<std::vector<uint32_t>> EndsAtJunctions(const Region& region);

}  // namespace demo
