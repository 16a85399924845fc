#include "mapview/geo/DeclutterGrid.h"

#include <gtest/gtest.h>

#include <string>

namespace {

constexpr MapRect kView = {0, 0, 480, 272};

// The marked cells, as columns and rows of a view with 8-pixel cells.
std::string Marked(const TrDeclutterGrid& grid, MapRect view = kView) {
  std::string cells;
  for (int row = 0; row < 34; ++row) {
    for (int column = 0; column < 60; ++column) {
      if (grid.TestPoint({view.left + column * 8 + 4, view.top + row * 8 + 4})) {
        cells += std::to_string(column) + "," + std::to_string(row) + " ";
      }
    }
  }
  return cells;
}

TEST(DeclutterGrid, MarksRectangles) {
  TrDeclutterGrid grid(3);
  EXPECT_FALSE(grid.TestRect({0, 0, 100, 100}));  // before the first frame
  grid.SetRect(kView);
  grid.MarkRect({0, 0, 8, 8});
  EXPECT_EQ(Marked(grid), "0,0 1,0 0,1 1,1 ");
  EXPECT_TRUE(grid.TestRect({9, 9, 20, 20}));
  EXPECT_FALSE(grid.TestRect({17, 17, 30, 30}));
  EXPECT_FALSE(grid.TestPoint({0, 4}));  // the edge of the view is free
  EXPECT_TRUE(grid.TestPoint({1, 4}));

  grid.SetRect(kView);
  EXPECT_EQ(Marked(grid), "");
  grid.MarkRect({470, 100, 600, 101});  // not into the next row
  EXPECT_EQ(Marked(grid), "58,12 59,12 ");
  grid.SetRect(kView);
  for (const MapRect& outside : {MapRect{500, 0, 600, 50}, {-50, -50, 0, 300}, {10, 10, 10, 20}, {20, 10, 10, 20}}) {
    grid.MarkRect(outside);
    EXPECT_FALSE(grid.TestRect(outside));
  }
  EXPECT_EQ(Marked(grid), "");
  grid.MarkRect(kOpenClip);
  EXPECT_TRUE(grid.TestRect({479, 271, 480, 272}));
}

TEST(DeclutterGrid, TurnsLabelsAboutTheirAnchor) {
  const MapRect label = {96, 84, 104, 116};
  const DirectionD level(0, 1), upright(1, 0);
  // The same wherever the view lies.
  for (const int32_t at : {0, 1000}) {
    const MapRect view = {at, at, at + 480, at + 272};
    const MapRect moved = {label.left + at, label.top + at, label.right + at, label.bottom + at};
    const ScreenPoint anchor = {100 + at, 100 + at};
    TrDeclutterGrid grid(3);
    grid.SetRect(view);
    grid.MarkRotatedRect(moved, anchor, level);
    EXPECT_EQ(Marked(grid, view), "12,10 13,10 12,11 13,11 12,12 13,12 12,13 13,13 12,14 13,14 ");

    grid.SetRect(view);
    grid.MarkRotatedRect(moved, anchor, upright);
    EXPECT_EQ(Marked(grid, view), "12,9 13,9 14,9 15,9 16,9 12,10 13,10 14,10 15,10 16,10 ");
    EXPECT_FALSE(grid.TestRotatedRect(moved, anchor, upright));
    const auto point = [at](int column, int row) {
      return MapRect{at + column * 8 + 1, at + row * 8 + 1, at + column * 8 + 2, at + row * 8 + 2};
    };
    for (const auto& [column, row, tested] :
         {std::tuple{10, 11, true}, {14, 12, true}, {9, 11, false}, {12, 10, false}}) {
      grid.SetRect(view);
      grid.MarkRect(point(column, row));
      EXPECT_EQ(grid.TestRotatedRect(moved, anchor, upright), tested) << column << ' ' << row;
    }
  }
  TrDeclutterGrid grid(3);
  grid.SetRect(kView);
  grid.MarkRotatedRect(kOpenClip, {INT32_MIN, INT32_MAX}, DirectionD(3, 4));
  EXPECT_FALSE(grid.TestRotatedRect({0, 0, 50, 10}, {-500, -500}, DirectionD(3, 4)));
}

}  // namespace
