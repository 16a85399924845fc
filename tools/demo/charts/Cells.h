// Splits the objects of a chart into sheets on a grid, so that a view needs to read only a few.
#pragma once

#include <algorithm>
#include <tuple>

#include "charts/MapObjects.h"

namespace demo {

struct CellStyle {
  std::string name;  // The sheets get this name, followed by the cell's column and row.
  double size;       // This is the side of a cell in metres.
};

// Writes one sheet for each cell that has items, with neighbouring items stored together. `add` puts an item into a
// sheet.
template <class Item, class PlaceOf, class Add>
void AddCells(ChartWriter& chart, const Country& country, const CellStyle& style, const std::vector<Item>& items,
              PlaceOf placeOf, Add add) {
  struct Entry {
    int32_t row, column;
    uint32_t order;  // This is the position on a Z-order curve through the cell.
    uint32_t item;
  };
  std::vector<Entry> entries;
  for (uint32_t i = 0; i < items.size(); ++i) {
    const Vec place = placeOf(items[i]) * (1 / style.size);
    const double column = std::floor(place.x), row = std::floor(place.y);
    const auto x = static_cast<uint32_t>((place.x - column) * 32), y = static_cast<uint32_t>((place.y - row) * 32);
    uint32_t order = 0;
    for (uint32_t bit = 0; bit < 5; ++bit) order |= (x >> bit & 1) << (2 * bit) | (y >> bit & 1) << (2 * bit + 1);
    entries.push_back({static_cast<int32_t>(row), static_cast<int32_t>(column), order, i});
  }
  const auto cellOf = [](const Entry& entry) { return std::pair(entry.row, entry.column); };
  std::ranges::sort(entries, {}, [](const Entry& e) { return std::tuple(e.row, e.column, e.order, e.item); });
  for (size_t first = 0, end; first < entries.size(); first = end) {
    const auto [row, column] = cellOf(entries[first]);
    MapSheet sheet(chart, country, Vec{column + 0.5, row + 0.5} * style.size);
    for (end = first; end < entries.size() && cellOf(entries[end]) == cellOf(entries[first]); ++end) {
      add(sheet, items[entries[end].item]);
    }
    const std::string name = style.name + std::to_string(column) + "_" + std::to_string(row);
    chart.AddSheet(name, sheet.Bounds(), sheet.Finish());
  }
}

}  // namespace demo
