// A grid index that finds the towns near a place.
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

  // Calls visit(index, town) for each town whose built-up area, grown by the margin, may touch the box.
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
    constexpr double kCellM = 2000;
    return {static_cast<int>(std::floor(p.x / kCellM)), static_cast<int>(std::floor(p.y / kCellM))};
  }

  std::vector<Town> towns_;
  std::map<std::pair<int, int>, std::vector<uint32_t>> cells_;
  double largest_ = 0;
};

}  // namespace demo
