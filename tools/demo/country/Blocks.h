// Fills the faces of the ground plan: blocks between their streets, houses along them, fields.
#pragma once

#include "country/Country.h"

namespace demo {

// The road of each border is as BuildRoads answers it.
void BuildBlocks(Region& region, const Settlement& settlement, std::span<const uint32_t> roadOf,
                 std::span<const Vec> roundabouts);

}  // namespace demo
