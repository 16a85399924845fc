// How people have taken hold of a region: the ground plan that its roads, blocks and fields follow.
#pragma once

#include "country/TownIndex.h"

namespace demo {

enum class LandUse : uint8_t {
  kOutside,  // of the region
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
  std::vector<LandUse> uses;  // of each face
  TownIndex towns;            // and villages, all that may reach into the region
};

Settlement Settle(const Landscape& landscape, const Box& region, const Plenty& plenty);

}  // namespace demo
