// Where the objects of a layer lie in its set: by the cells of a grid, numbered from the south-western corner eastwards.
// Core thread only.
#pragma once

#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "mapdata/objects/ObjectSetFormat.h"

class ObjectGrid {
public:
  // False when the tables can't be read or don't fit together: then there are no cells.
  bool Load(jStream& stream, const ObjectSetHeader& header);

  const MapRect& Area() const { return area_; }
  uint32_t CellCount() const { return static_cast<uint32_t>(cells_.size()); }
  // Returns an empty cell for an invalid number.
  const ObjectCell& Cell(uint32_t cell) const { return cell < cells_.size() ? cells_[cell] : kNoCell; }
  MapRect GetCellRect(uint32_t cell) const;
  // Which classes a cell has objects of. Sets before version 10 don't say.
  std::span<const ObjectGroup> GetCellGroups(uint32_t cell) const;

  struct Range {
    uint32_t firstRow = 0;
    uint32_t firstColumn = 0;
    uint32_t endRow = 0;
    uint32_t endColumn = 0;
  };
  // Returns the cells that a box touches. The box may reach outside the grid.
  Range CellRangeOfRect(const MapRect& rect) const;
  uint32_t NumberOf(uint32_t row, uint32_t column) const { return row * columns_ + column; }
  // Calls visit(cell) for those that have objects.
  template <class Visit>
  void ForEachCell(const MapRect& rect, Visit visit) const {
    const Range range = CellRangeOfRect(rect);
    for (uint32_t row = range.firstRow; row < range.endRow; ++row) {
      for (uint32_t column = range.firstColumn; column < range.endColumn; ++column) {
        if (cells_[NumberOf(row, column)].count != 0) visit(NumberOf(row, column));
      }
    }
  }

private:
  static constexpr ObjectCell kNoCell = {};

  MapRect area_;
  uint32_t columns_ = 0;
  uint32_t rows_ = 0;
  std::vector<ObjectCell> cells_;
  std::vector<ObjectGroup> groups_;
};
