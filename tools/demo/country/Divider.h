// Cuts faces in two, over and over: land into estates, towns into blocks, estates into fields. Each new border runs from
// one old one to another, squarely and by a short way where it can.
//
// Roads begin and end at other roads. Some reach a railway, a motorway or the coast: over the first two they may go on
// once the face beyond is cut, the last ends at the beach.
#pragma once

#include "country/Chance.h"
#include "country/Partition.h"

namespace demo {

class Divider {
public:
  struct Style {
    Partition::Border border;
    double gap = 30;    // between its ends and other corners
    double square = 1;  // how much right angles matter
    double whim = 0.2;  // how much chance does
    bool isWinding = false;
    bool goesOn = false;  // from a road that ends at a railway or a motorway, or not at all
  };

  Divider(Partition& land, Chance& chance) : land_(land), chance_(chance) {}

  // Where the motorway has an exit no road may come near.
  void KeepClear(Vec exit) { exits_.push_back(exit); }

  // The new face, or kNone when there is no good place for a border. With a place given the border leads through it.
  uint32_t Divide(uint32_t face, const Style& style, const Vec* through = nullptr);

private:
  // Where a border may begin or end.
  struct Place {
    size_t side;  // of the outline
    bool isCorner;
    double cost;
    Vec at;
    Vec inwards;
    double swept;  // by the outline up to here, seen from its first point: twice the area
  };
  struct Choice {
    double cost;
    size_t from, to;
  };

  void FindPlaces(const Style& style);
  void AddPlaces(size_t firstSide, size_t endSide, double length, const Style& style);
  static bool MayStart(LineKind from, const Style& style);
  void Weigh(const Style& style, const Vec* through);
  Line Draw(const Place& from, const Place& to, const Style& style, const Vec* through) const;
  bool IsClear(const Line& line, double room) const;

  Partition& land_;
  Chance& chance_;
  std::vector<Vec> exits_;

  // Of the face at hand.
  std::vector<uint32_t> sides_;
  Line outline_;
  std::vector<double> swept_;
  std::vector<Place> places_;
  std::vector<Choice> choices_;
};

}  // namespace demo
