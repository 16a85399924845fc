// Keeps labels and icons from being drawn over each other, with one bit for each square cell of the view. A painter
// tests whether its place is free and marks it when it draws there. Everything outside the view is free.
#pragma once

#include <cstdint>
#include <vector>

#include "TrUtils/MapTypes.h"

class TrDeclutterGrid {
public:
  explicit TrDeclutterGrid(unsigned shift) : shift_(shift) {}  // cells of 2^shift pixels

  // Sets the view's rectangle and clears the grid. Call it for every frame.
  void SetRect(const MapRect& rect);

  // True where the cell is marked. Points on the view's edge are free.
  bool TestPoint(ScreenPoint point) const;
  // Both edges count: a rectangle that ends where a cell begins covers that cell too.
  bool TestRect(const MapRect& rect) const;
  void MarkRect(const MapRect& rect);

private:
  // A range of cells, both ends included. It may reach beyond the grid.
  struct Cells {
    int64_t left, top, right, bottom;
  };
  Cells CellsOf(const MapRect& rect) const;
  // Visits the cells under a rectangle until the visitor returns true.
  template <class Visitor>
  bool VisitRect(MapRect rect, Visitor visit) const;

  unsigned shift_;
  MapRect rect_;
  int64_t columns_ = 0;
  int64_t rows_ = 0;
  std::vector<bool> marks_;  // row by row
};
