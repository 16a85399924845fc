// Finds the towns around a place without looking at all of them.
#pragma once

#include <map>

#include "country/Landscape.h"

namespace demo {

class TownIndex {
public:
  void Add(Town town) {
    largest_ = std::max(largest_, town.radius);
    cells_[CellOf(town.centre)].push_back(static_cast<uint32_t>(towns_.size()));
    towns_.push_back(std::move(town));
  }
  const std::vector<Town>& Towns() const { return towns_; }

  // Calls visit(number, town) for those whose ground, grown by the margin, may touch the box.
  template <class Visit>
  void ForNear(const Box& box, double margin, Visit visit) const {
    const Box all = box.Grown(largest_ + margin);
    const auto [column, row] = CellOf(all.low);
    const auto [lastColumn, lastRow] = CellOf(all.high);
    for (int x = column; x <= lastColumn; ++x) {
      for (auto cell = cells_.lower_bound({x, row}); cell != cells_.end() && cell->first <= std::pair(x, lastRow);
           ++cell) {
        for (const uint32_t i : cell->second) {
          if (box.Grown(towns_[i].radius + margin).Contains(towns_[i].centre)) visit(i, towns_[i]);
        }
      }
    }
  }

private:
  static std::pair<int, int> CellOf(Vec p) {
    return {static_cast<int>(std::floor(p.x / 2000)), static_cast<int>(std::floor(p.y / 2000))};
  }

  std::vector<Town> towns_;
  std::map<std::pair<int, int>, std::vector<uint32_t>> cells_;
  double largest_ = 0;
};

}  // namespace demo
