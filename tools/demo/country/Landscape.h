// Generates the large-scale geography of the country: an island with its rivers, woods and towns, and the major roads
// between them. Streets and houses are generated from it one region at a time (Country.h).
//
// The capital stands at the origin, on the western coast, where the river reaches the sea.
#pragma once

#include <string>
#include <string_view>

#include "country/Partition.h"

namespace demo {

struct Town {
  std::u16string name;
  Vec centre;
  double radius = 0;  // This is the radius of the built-up area.
  uint32_t population = 0;
  bool isCyrillic = false;  // Its names are written in Cyrillic.
};

struct River {
  std::u16string name;
  Line middle = {};
  Line left = {};  // These are the banks, looking downstream.
  Line right = {};
};

struct Wood {
  std::u16string name;
  Line outline;
  Box box;
};

constexpr uint16_t kMotorwayRoute = 1;
constexpr uint16_t kRingRoute = 10;

// A point of interest that is placed by hand and has no address. The acronym is that of an ObjectClass.
struct Landmark {
  std::string_view acronym;
  Vec at;
};

struct WaterName {
  std::u16string name;
  Vec at;
};

struct FarLand {
  std::u16string name;
  Line outline;
};

struct Landscape {
  Line coast;               // It runs counter-clockwise, like all outlines.
  std::vector<Line> isles;  // They lie in the sea and in rivers.
  std::vector<Line> piers;
  std::vector<FarLand> farLands;  // These islands appear only on the general map.
  std::vector<River> rivers;
  std::vector<WaterName> waters;  // These are the names of lakes and bays.
  std::vector<Wood> woods;        // They may overlap the sea and towns, which are drawn over them.
  std::vector<Landmark> landmarks;
  std::vector<Town> towns;       // They are roughly sorted by size, with the capital first.
  std::vector<DrawnLine> lines;  // These are the major roads, the motorway's centre line, the railway and the ferry.
  Line ringRoad;                 // It runs around the capital, and is also among the lines.

  bool IsLand(Vec p) const;
  bool IsWater(Vec p) const;  // True for rivers and lakes, but not for the sea.
  bool IsWood(Vec p) const;
  static bool IsCyrillic(Vec p);  // True in the south, where names are written in Cyrillic.
};

// Factors that scale the generated country. 1 gives the usual demo.
struct Density {
  double towns = 1;  // It scales the number of towns.
  double townRadius = 1;
  double villages = 1;  // It scales the number of villages on the same area.
  double countryRoads = 1;
  uint32_t firstVillage = 0;  // Village names are numbered from here, so that two regions don't share any.
};
Landscape MakeLandscape(const Density& density);

}  // namespace demo
