// The demo country: everything that its charts, searches, routes and warnings are written from.
//
// The landscape is there as a whole. What lies close up is made region by region; a region becomes a chart of its own.
// The same arguments always give the same country.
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
  enum Kind : uint8_t { kPlain, kRoundabout, kRamp, kBridge, kTunnel, kFerry };

  uint32_t from = 0;  // junctions
  uint32_t to = 0;
  LineKind grade = LineKind::kStreet;
  std::optional<LineKind> drawnAs = {};  // a roundabout looks like the greatest road that enters it
  Kind kind = kPlain;
  bool isOneWay = false;  // from its start to its end
  bool hasToll = false;
  uint8_t lanes = 2;
  uint8_t speedKmh = 50;
  uint16_t route = 0;
  uint32_t street = kNone;
  Line points = {};                   // with both ends
  std::vector<int16_t> heights = {};  // of the points of a bridge, tenths of a metre
};

// Nobody may turn from the one road into the other.
struct Ban {
  uint32_t from = 0;
  uint32_t to = 0;
};

struct Street {
  std::u16string name;
  uint32_t town = 0;
  struct Part {
    uint32_t road;
    bool isReversed;
  };
  std::vector<Part> parts;  // one after another
};

struct Building {
  std::array<Vec, 4> corners;
  uint8_t floors = 2;
  uint8_t colour = 0;   // of its walls
  uint16_t number = 0;  // 0: none
  uint32_t street = kNone;
};

struct Area {
  LandUse use = LandUse::kField;
  uint8_t shade = 0;        // fields differ a little: 0 to 3
  std::vector<Line> rings;  // the outer one first
  std::u16string name;
};

// Something to look for: its class is an ObjectClass of the demo device.
struct Place {
  uint16_t code = 0;
  Vec at;
  std::u16string name;
  uint32_t street = kNone;  // its address, if it has one
  uint16_t number = 0;
};

// A traffic sign or a camera, for those who drive the way that it says.
struct Sign {
  uint16_t code = 0;
  Vec at;
  uint16_t bearingDeg = 0;
  std::u16string text = {};  // the lanes, for signs that show them
  uint16_t seenFromM = 0;    // 0: as far as the program likes
  uint16_t holdsForM = 0;
  uint8_t speedKmh = 0;  // that a camera checks
};

// A way through a block of houses from one road to another, with a place to park beside its middle.
struct Yard {
  struct Gate {
    Vec at;  // on the road
    uint32_t road = 0;
    double along = 0;  // 0 at the road's start, 1 at its end
  };
  Vec middle;
  Vec parking;
  std::array<Gate, 2> gates;
};

struct Region {
  std::u16string title;
  uint16_t edition = 0;  // the subversion of its chart
  Box box;
  TownIndex towns;  // and villages; some may lie just outside
  std::vector<Vec> junctions;
  std::vector<Road> roads;
  std::vector<Ban> bans;
  std::vector<Street> streets;
  std::vector<Area> areas;   // sea, water, woods, towns
  std::vector<Area> blocks;  // what towns and the open land are made of
  std::vector<Line> railways;
  std::vector<Building> buildings;
  std::vector<Place> places;
  std::vector<Sign> signs;
  std::vector<Sign> cameras;
  std::vector<Yard> yards;

  // The greatest one that lies in the box.
  const Town& MainTown() const;
};

struct Country {
  GeoPoint capital;
  std::u16string name;
  Landscape land;
  Region overview;  // only the great roads, of the whole country
  std::vector<Region> regions;

  GeoPoint ToGeo(Vec p) const;
  Vec FromGeo(GeoPoint place) const;
};

struct CountryPlan {
  GeoPoint capital = {46.5, -14};  // out in the ocean, where nobody else's map is
  uint32_t roads = 2000;           // about so many in the first region
};
// With its first region, around the capital.
Country MakeCountry(const CountryPlan& plan);
// Gives a country of the usual size its second region, which touches the first one in the south-east.
void AddSecondRegion(Country& country);
Region MakeRegion(const Landscape& land, const Box& box, const Plenty& plenty, std::u16string title);

// The program's demonstration drive leads from the one to the other. A small country of one region lies around them.
constexpr GeoPoint kDriveStart = {55.87003, 37.71142};
constexpr GeoPoint kDriveFinish = {55.89169, 37.673446};
Country MakeNeighbour();

}  // namespace demo
