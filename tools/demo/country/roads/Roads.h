// Makes the roads of a region from its ground plan: pieces from junction to junction, bridges, the motorway with its
// ramps, roundabouts and one-way streets.
#pragma once

#include "country/Country.h"

namespace demo {

// Returns the road of each border of the partition, or kNone for a border that is no road.
std::vector<uint32_t> BuildRoads(Region& region, Settlement& settlement);

// Sorts the roads into drawing order: tunnels first and bridges last, minor roads before major ones, and neighbours
// together. Whatever names a road by its number follows.
void SortRoads(Region& region);
// Turns some junctions of major roads into roundabouts, and returns their centres.
std::vector<Vec> BuildRoundabouts(Region& region);
// Puts a roundabout in the place of a junction, whose road ends are given.
void MakeRoundabout(Region& region, uint32_t junction, std::span<const uint32_t> ends);
constexpr double kRoundaboutRadius = 19;
// Gives bridges their heights: they rise from the ground at both ends.
void RaiseBridges(Region& region);

uint32_t AddJunction(Region& region, Vec at);
// The road's first and last points are moved onto the junctions.
uint32_t AddRoad(Region& region, Road road, uint32_t from, uint32_t to);
// Cuts a road in two at this distance from its start, and returns the new junction.
uint32_t SplitRoad(Region& region, uint32_t road, double along);
// Lists the road ends at each junction. An end is numbered 2 * road for the first point and 2 * road + 1 for the last.
std::vector<std::vector<uint32_t>> EndsAtJunctions(const Region& region);

}  // namespace demo
