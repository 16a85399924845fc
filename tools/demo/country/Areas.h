// Puts together what belongs together on a map: one wood from many plots, one town from its blocks.
#pragma once

#include "country/Country.h"

namespace demo {

void BuildAreas(Region& region, const Settlement& settlement);

}
