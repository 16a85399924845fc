// Keeps labels and icons from being drawn over each other: one bit for each square cell of the view. Whoever wants to draw
// asks whether the place is free, and marks it when he does. What lies outside the view is free.
#pragma once

#include <cstdint>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "mapview/geo/Directions.h"

class TrDeclutterGrid {
public:
  explicit TrDeclutterGrid(unsigned shift) : shift_(shift) {}  // cells of 2^shift pixels

  // Also how the grid is cleared for a frame.
  void SetRect(const MapRect& rect);

  // True where the cell is marked. Points on the view's edge are free.
  bool TestPoint(ScreenPoint point) const;
  // Both edges count: a rectangle that ends where a cell begins covers that cell too.
  bool TestRect(const MapRect& rect) const;
  void MarkRect(const MapRect& rect);

  // The same for a text that is laid out level, as `rect`, and drawn in a direction about the anchor. What is marked lies
  // half the text's height above the anchor.
  bool TestRotatedRect(const MapRect& rect, ScreenPoint anchor, const DirectionD& direction) const;
  void MarkRotatedRect(const MapRect& rect, ScreenPoint anchor, const DirectionD& direction);

private:
  // Numbers of cells, both ends included; beyond the grid's ends for what lies outside.
  struct Cells {
    int64_t left, top, right, bottom;
  };
  Cells CellsOf(const MapRect& rect) const;
  // The cells on which a rectangle and a turned one lie, until the visitor answers true.
  template <class Visitor>
  bool VisitRect(MapRect rect, Visitor visit) const;
  template <class Visitor>
  bool VisitRotatedRect(const MapRect& rect, ScreenPoint anchor, int64_t rise, const DirectionD& direction,
                        Visitor visit) const;

  unsigned shift_;
  MapRect rect_;
  int64_t columns_ = 0;
  int64_t rows_ = 0;
  std::vector<bool> marks_;  // row by row
};
