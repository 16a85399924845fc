// The country as one sees it from afar: an island with its rivers, woods, towns, and the great roads between them. What
// lies close up, streets and houses, is made from it one region at a time (Country.h).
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
  double radius = 0;  // of the built-up ground
  uint32_t population = 0;
  bool isCyrillic = false;  // the language of its people
};

struct River {
  std::u16string name;
  Line middle = {};
  Line left = {};  // its banks, looking downstream
  Line right = {};
};

struct Wood {
  std::u16string name;
  Line outline;
  Box box;
};

constexpr uint16_t kMotorwayRoute = 1;
constexpr uint16_t kRingRoute = 10;

// Something to see that is no house among others; its class is an ObjectClass.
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
  Line coast;               // counter-clockwise, as all outlines
  std::vector<Line> isles;  // in the sea and in rivers
  std::vector<Line> piers;
  std::vector<FarLand> farLands;  // beyond the horizon
  std::vector<River> rivers;
  std::vector<WaterName> waters;  // lakes and bays
  std::vector<Wood> woods;        // also where sea or towns have taken their ground
  std::vector<Landmark> landmarks;
  std::vector<Town> towns;       // the greatest first, so the capital
  std::vector<DrawnLine> lines;  // great roads, the middle of the motorway, the railway
  Line ringRoad;                 // around the capital; lines has it, too

  bool IsLand(Vec p) const;
  bool IsWater(Vec p) const;  // fresh
  bool IsWood(Vec p) const;
  static bool IsCyrillic(Vec p);  // the south
};

// How much there is of everything; 1 is the usual.
struct Plenty {
  double towns = 1;  // how many
  double townRadius = 1;
  double villages = 1;  // on the same land
  double countryRoads = 1;
  uint32_t firstVillage = 0;  // names of villages are counted on from here, so that regions don't share them
};
Landscape MakeLandscape(const Plenty& plenty);

}  // namespace demo
