// Merges neighbouring faces of the ground plan into the map's areas: many plots into one wood, many blocks into one
// town.
#pragma once

#include "country/Country.h"

namespace demo {

void BuildAreas(Region& region, const Settlement& settlement);

}
