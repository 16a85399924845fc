// Declares the model of the demo country, from which its charts, road graphs and object sets are written.
//
// The landscape is generated for the whole country. Streets and houses are generated region by region, and each region
// becomes a chart of its own. The same arguments always give the same country.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "country/Landscape.h"
#include "country/Settling.h"

namespace demo {

// A road between two junctions. It touches others at its ends only, and exactly there.
struct Road {
  enum Kind : uint8_t { kPlain, kRoundabout, kRamp, kBridge, kTunnel, kFerry, kFootpath };

  uint32_t from = 0;  // These are indices of junctions.
  uint32_t to = 0;
  LineKind grade = LineKind::kStreet;
  std::optional<LineKind> drawnAs = {};  // A roundabout is drawn like the highest-grade road that enters it.
  Kind kind = kPlain;
  bool isOneWay = false;  // Traffic runs from its start to its end.
  bool hasToll = false;
  bool isForResidents = false;  // Nobody may drive through.
  uint8_t lanes = 2;
  uint8_t speedKmh = 50;
  uint16_t route = 0;
  uint32_t street = kNone;
  Line points = {};                   // They include both ends.
  std::vector<int16_t> heights = {};  // A bridge has a height for each point, in tenths of a metre.
};

// A turn restriction: traffic must not turn from the first road into the second.
struct Ban {
  uint32_t from = 0;
  uint32_t to = 0;
};

struct Street {
  std::u16string name;
  uint32_t town = 0;  // kNone for a road between the towns
  struct Part {
    uint32_t road;
    bool isReversed;
  };
  std::vector<Part> parts;  // They are in their order along the street.
};

struct Building {
  std::array<Vec, 4> corners;
  uint8_t floors = 2;
  uint8_t colour = 0;   // This is an index into the roof and wall colours.
  uint16_t number = 0;  // 0 means that it has no house number.
  uint32_t street = kNone;
};

struct Area {
  LandUse use = LandUse::kField;
  uint8_t shade = 0;        // It varies the colour of fields, from 0 to 3.
  std::vector<Line> rings;  // The outer ring comes first.
  std::u16string name;
};

// A point of interest. Its code is that of an ObjectClass.
struct Place {
  uint16_t code = 0;
  Vec at;
  std::u16string name;
  uint32_t street = kNone;  // Street and number are its address, if it has one.
  uint16_t number = 0;
};

// A traffic sign or a camera. It applies to traffic that moves in the direction of its bearing.
struct Sign {
  uint16_t code = 0;
  Vec at;
  uint16_t bearingDeg = 0;
  std::u16string text = {};  // A lane sign lists its lanes here.
  uint16_t seenFromM = 0;    // 0 leaves the distance to the program.
  uint16_t holdsForM = 0;
  uint8_t speedKmh = 0;  // This is the limit that a camera checks.
};

// A way through a block of houses from one road to another, with a place to park beside its middle.
struct Yard {
  struct Gate {
    Vec at;  // The point lies on the road.
    uint32_t road = 0;
    double along = 0;  // 0 at the road's start, 1 at its end
  };
  Vec middle;
  Vec parking;
  std::array<Gate, 2> gates;
};

struct Region {
  std::u16string title;
  uint16_t edition = 0;  // This is the subversion of its chart.
  Box box;
  TownIndex towns;  // It includes the villages. Some towns may lie just outside the box.
  std::vector<Vec> junctions;
  std::vector<Road> roads;
  std::vector<Ban> bans;
  std::vector<Street> streets;
  std::vector<Area> areas;   // These are the sea, inland water, woods and towns.
  std::vector<Area> blocks;  // These are the single town blocks and fields.
  std::vector<Line> railways;
  std::vector<Building> buildings;
  std::vector<Place> places;
  std::vector<Sign> signs;
  std::vector<Sign> cameras;
  std::vector<Yard> yards;

  // Returns the most populous town inside the box.
  const Town& MainTown() const;
};

struct Country {
  GeoPoint capital;
  std::u16string name;
  Landscape land;
  Region overview;  // It has only the numbered roads, but those of the whole country.
  std::vector<Region> regions;

  GeoPoint ToGeo(Vec p) const;
  Vec FromGeo(GeoPoint place) const;
};

struct CountryPlan {
  GeoPoint capital = {46.5, -14};  // This lies in the ocean, where it overlaps no real map.
  uint32_t roads = 2000;           // The first region gets about this many roads.
};
// Generates the country with its first region, which lies around the capital.
Country MakeCountry(const CountryPlan& plan);
// Gives a country of the usual size its second region, which touches the first one in the south-east.
void AddSecondRegion(Country& country);
Region MakeRegion(const Landscape& land, const Box& box, const Density& density, std::u16string title);

// The program's built-in demonstration drive runs between these points. MakeNeighbour generates a small country around
// them.
constexpr GeoPoint kDriveStart = {55.87003, 37.71142};
constexpr GeoPoint kDriveFinish = {55.89169, 37.673446};
Country MakeNeighbour();

}  // namespace demo
