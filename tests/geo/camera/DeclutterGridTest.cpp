#include "geo/camera/DeclutterGrid.h"

#include <gtest/gtest.h>

#include <string>

namespace {

constexpr MapRect kView = {0, 0, 480, 272};

// The marked cells, as columns and rows of a view with 8-pixel cells.
std::string Marked(const TrDeclutterGrid& grid) {
  std::string cells;
  for (int row = 0; row < 34; ++row) {
    for (int column = 0; column < 60; ++column) {
      if (grid.TestPoint({column * 8 + 4, row * 8 + 4})) {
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

  grid.SetRect({1000, -500, 1480, -228});  // the same wherever the view lies
  grid.MarkRect({1000, -500, 1008, -492});
  EXPECT_TRUE(grid.TestRect({1009, -491, 1020, -480}));
  EXPECT_FALSE(grid.TestRect({1017, -483, 1030, -470}));
}

}  // namespace
