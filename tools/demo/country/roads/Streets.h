// Gives the roads of a region their street names, house numbers, speed limits and traffic rules.
#pragma once

#include "country/Country.h"

namespace demo {

// Joins roads that continue one another into streets, and names the streets.
void NameStreets(Region& region);
// Names the roads between the towns. Until then, a road with a street lies in a town.
void NameCountryRoads(Region& region);
// Sets the lanes and speed limits, and the toll for the tunnel.
void SetRules(Region& region);
// Makes some lanes in town centres one-way, while every junction stays reachable from every other.
void MakeOneWayStreets(Region& region);
// Bans left turns from minor streets onto major roads at some crossroads.
void ForbidTurns(Region& region);
// Replaces each building's road by its street, and gives it a number. Odd numbers are on the left.
void NumberHouses(Region& region);

}  // namespace demo
