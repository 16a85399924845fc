// Splits the faces of a partition in two. Repeated splits turn towns into blocks and open land into fields. A new
// border joins two existing ones, and prefers right angles and a short length.
//
// Roads normally begin and end at other roads. A road that reaches a railway or a motorway may be continued when the
// face beyond is split. A road that reaches the coast ends there.
#pragma once

#include "country/Partition.h"
#include "country/Random.h"

namespace demo {

class Divider {
public:
  struct Style {
    Partition::Border border;
    double gap = 30;          // The border's ends keep this many metres from other corners.
    double square = 1;        // This is the weight of right angles in the cost.
    double randomness = 0.2;  // This is the weight of chance in the cost.
    bool isWinding = false;
    bool goesOn = false;  // The border must continue a road that ends at a railway or a motorway.
  };

  Divider(Partition& land, Random& random) : land_(land), random_(random) {}

  // Keeps new roads away from this motorway exit.
  void KeepClear(Vec exit) { exits_.push_back(exit); }

  // Returns the new face, or kNone when there is no good place for a border. With `through`, the border passes that
  // point.
  uint32_t Divide(uint32_t face, const Style& style, const Vec* through = nullptr);

private:
  // A place where a border may begin or end.
  struct Place {
    size_t side;  // This is an index into the outline.
    bool isCorner;
    double cost;
    Vec at;
    Vec inwards;
    double swept;  // This is twice the area that the outline sweeps up to here, seen from its first point.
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
  Random& random_;
  std::vector<Vec> exits_;

  // These describe the face that is being split.
  std::vector<uint32_t> sides_;
  Line outline_;
  std::vector<double> swept_;
  std::vector<Place> places_;
  std::vector<Choice> choices_;
};

}  // namespace demo
