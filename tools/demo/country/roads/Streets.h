// Gives the roads of a region what signs tell about them: names, house numbers, limits, one-way arrows.
#pragma once

#include "country/Country.h"

namespace demo {

// Joins roads that go straight on to streets, and names them.
void NameStreets(Region& region);
// Lanes and limits, and the toll for the tunnel.
void SetRules(Region& region);
// Some lanes in old towns can be driven one way only, but one still gets from everywhere to everywhere.
void MakeOneWayStreets(Region& region);
// Nobody may turn left across some great roads in towns.
void ForbidTurns(Region& region);
// Buildings know their road so far; now they get a street and a number, odd ones to its left.
void NumberHouses(Region& region);

}  // namespace demo
