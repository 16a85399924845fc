// Generates yards: ways through the blocks of the main town that are not part of the road graph.
#pragma once

#include "country/Country.h"

namespace demo {

// The ways pass between the houses. Sheds that stand in their way are removed.
void BuildYards(Region& region);

}  // namespace demo
