// Filled outlines for the demo device's fonts: drawn shapes and the letters of TrueType files, on the grid of the
// program's fonts (256 units to the text size, y downwards, the baseline at 0).
//
// The program fills by the even-odd rule, so an outline here never overlaps itself: whatever is added is united.
#pragma once

#include <cstdint>
#include <polyclipping/clipper.hpp>
#include <vector>

class Outline {
public:
  struct Point {
    double x;
    double y;
  };

  // The rings follow the convention of font files: those that run the other way round are holes.
  static Outline FromLetter(const std::vector<std::vector<Point>>& rings);

  // Adds a closed ring, which is filled whichever way it runs.
  Outline& Ring(const std::vector<Point>& points);
  Outline& Rect(double left, double top, double right, double bottom);
  Outline& Disc(double x, double y, double radius);
  // Adds a line with round ends and joins.
  Outline& Line(const std::vector<Point>& points, double width);

  Outline& Add(const Outline& other);
  Outline& Cut(const Outline& other);
  Outline& Move(double dx, double dy);
  Outline& Widen(double factor);
  // Returns the outline grown by this distance on every side, with round corners.
  Outline Thickened(double by) const;

  // The font file takes rings rounded to whole units, without needless points and without a repeated first point.
  struct GridPoint {
    int x;
    int y;
    bool operator==(const GridPoint&) const = default;
  };
  std::vector<std::vector<GridPoint>> GridRings() const;

private:
  ClipperLib::Paths rings_;  // The coordinates are in fractions of a grid unit.
};
