// Fills the faces of the ground plan with blocks, the houses along their streets, and fields.
#pragma once

#include "country/Country.h"

namespace demo {

// `roadOf` is the result of BuildRoads, and `roundabouts` that of BuildRoundabouts.
void BuildBlocks(Region& region, const Settlement& settlement, std::span<const uint32_t> roadOf,
                 std::span<const Vec> roundabouts);

}  // namespace demo
