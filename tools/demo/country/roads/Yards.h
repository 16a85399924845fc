// Ways into the blocks of great towns, which lie beside the roads and are no part of them.
#pragma once

#include "country/Country.h"

namespace demo {

// They pass between the houses; sheds that are in the way are pulled down.
void BuildYards(Region& region);

}  // namespace demo
