// Generates the ground plan of a region: it splits the land into faces by roads and hedges, and gives each face a use.
#pragma once

#include "country/TownIndex.h"

namespace demo {

enum class LandUse : uint8_t {
  kOutside,  // The face lies outside the region.
  kSea,
  kWater,
  kHomes,
  kOldTown,
  kIndustry,
  kSquare,
  kPark,
  kWood,
  kField,
  kMeadow,
};

struct Settlement {
  Partition land;
  std::vector<LandUse> uses;  // This is the use of each face.
  TownIndex towns;            // These are all towns and villages that may reach into the region.
};

Settlement Settle(const Landscape& landscape, const Box& region, const Density& density);

}  // namespace demo
