#include <gtest/gtest.h>

#include <random>

#include "VmJCore/Graphics/Picture.h"

namespace {

TEST(Lines, Widths) {
  const auto g = NewPicture(4, 4);
  const std::pair<double, double> cases[] = {{0.5, 1}, {1, 1}, {2.6, 2.5}, {200, 200}, {201, 200}};
  for (const auto& [width, expected] : cases) {
    g->SetLineWidthF(width);
    EXPECT_EQ(g->GetLineWidth(), expected);
  }
  g->SetLineWidth(0);
  EXPECT_EQ(g->GetLineWidth(), 1);
  g->SetLineWidth(201);
  EXPECT_EQ(g->GetLineWidth(), 1);
}

TEST(Lines, PlainHairline) {
  const auto g = NewPicture(8, 5);
  g->DrawPixelLine(6, 3, 0, 0, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{"#.......", ".##.....", "...##...", ".....##.", "........"}));
  g->Clear(0);
  g->DrawPixelLine(7, 4, 7, 4, kWhite);
  EXPECT_EQ(PictureOf(*g)[4], ".......#");
}

TEST(Lines, SmoothHairline) {
  // Four sixteenths below the line, twelve above it; its ends count by the part of the pixel that they cover.
  const auto g = NewPicture(8, 4);
  g->DrawHairlineEx(1, 2, 4, 2, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{"........", ".ccc....", ".444....", "........"}));
  g->Clear(0);
  g->DrawHairlineExF(1.5, 2, 3.25, 2, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{"........", ".6c3....", ".241....", "........"}));
  g->Clear(0);
  g->DrawHairlineEx(2, 1, 2, 3, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{"........", ".c4.....", ".c4.....", "........"}));
  g->Clear(0);
  g->DrawHairlineEx(3, 3, 3, 3, kWhite);
  EXPECT_EQ(PictureOf(*g)[3], "........");
}

TEST(Lines, WideLine) {
  // Two pixels wide: from a pixel above to a pixel below, as a filled path.
  const auto g = NewPicture(8, 5);
  g->SetAntiAlias(false);
  g->DrawLine(1, 2, 6, 2, kCurrentWidth, kWhite);  // always smooth
  EXPECT_EQ(PictureOf(*g), (Picture{"........", ".ccccc..", ".#####..", ".44444..", "........"}));
  g->Clear(0);
  g->DrawLineEx(1, 2, 6, 2, 2, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{"........", "........", ".######.", ".######.", "........"}));
  g->Clear(0);
  for (const int width : {0, -2, 201}) g->DrawLine(1, 2, 6, 2, width, kWhite);
  g->DrawLine(3, 3, 3, 3, 5, kWhite);
  g->FillCircle(4, 2, 0, kWhite);
  EXPECT_EQ(PictureOf(*g), Picture(5, "........"));
}

// Circles and capped lines are the outlines that their corners say, in quarter pixels.
TEST(Lines, OutlinesOfCirclesAndCaps) {
  const auto expectPath = [](std::initializer_list<std::pair<int, int>> ring, auto draw) {
    const auto shape = NewPicture(60, 60), path = NewPicture(60, 60);
    draw(*shape);
    bool first = true;
    for (const auto& [x, y] : ring) {
      path->PathAddPoint(x, y, first ? PathStep::kMoveTo : PathStep::kLineTo);
      first = false;
    }
    path->PathClose();
    path->FillPath(kWhite);
    EXPECT_EQ(PictureOf(*shape), PictureOf(*path));
  };
  // Radius 40: 34 and 20 at 30 degrees.
  expectPath({{140, 100},
              {134, 120},
              {120, 134},
              {100, 140},
              {80, 134},
              {66, 120},
              {60, 100},
              {66, 80},
              {80, 66},
              {100, 60},
              {120, 66},
              {134, 80}},
             [](jGraphics& g) { g.FillCircle(25, 25, 10, kWhite); });
  // Width 24, level: half is 12, 8 at 45 degrees.
  expectPath({{80, 68}, {72, 72}, {68, 80}, {72, 88}, {80, 92}, {160, 92}, {168, 88}, {172, 80}, {168, 72}, {160, 68}},
             [](jGraphics& g) { g.DrawLineF(20, 20, 40, 20, 6, kWhite); });
}

TEST(Lines, StrokesEachSegmentAndKeepsThePath) {
  const auto stroked = NewPicture(40, 40), drawn = NewPicture(40, 40);
  const ScreenPoint ring[] = {{5, 5}, {30, 8}, {20, 33}};
  for (const int width : {1, 4}) {
    for (const bool antiAlias : {true, false}) {
      for (jGraphics* g : {stroked.get(), drawn.get()}) {
        g->Clear(0);
        g->SetAntiAlias(antiAlias);
      }
      stroked->BeginPath();
      stroked->PathAddPoints(ring);
      stroked->PathClose();
      stroked->StrokePath(width, kWhite);
      EXPECT_EQ(stroked->Path().size(), 4u);
      for (int i = 0; i < 3; ++i) {
        const ScreenPoint from = ring[i], to = ring[(i + 1) % 3];
        drawn->DrawLineEx(from.x, from.y, to.x, to.y, width, kWhite);
      }
      EXPECT_EQ(PixelsOf(*stroked), PixelsOf(*drawn));
    }
  }
}

// A clip shows the pixels that are there without it, and no others; lines from far away arrive in place.
TEST(Lines, ClipChangesNoPixel) {
  std::mt19937 random(5);
  const auto whole = NewPicture(64, 48), part = NewPicture(64, 48);
  for (int round = 0; round < 2000; ++round) {
    const int reach = round % 3 == 0 ? 100000000 : 90;
    const auto pick = [&] { return static_cast<int>(random() % (2 * reach)) - reach + 30; };
    const int x0 = pick(), y0 = pick(), x1 = pick(), y1 = pick();
    part->SetClip({9, 7, 50, 41});
    for (jGraphics* g : {whole.get(), part.get()}) {
      g->Clear(0);
      g->SetAntiAlias(round % 2);
      g->DrawHairlineEx(x0, y0, x1, y1, kWhite);
    }
    for (int y = 0; y < 48; ++y) {
      for (int x = 0; x < 64; ++x) {
        const bool inside = x >= 9 && x < 50 && y >= 7 && y < 41;
        ASSERT_EQ(part->GetRow(y)[x], inside ? whole->GetRow(y)[x] : 0) << x << ' ' << y << " round " << round;
      }
    }
  }
  whole->Clear(0);
  whole->SetAntiAlias(true);
  whole->DrawHairlineEx(-100000000, -100000000, 100000000, 100000000, kWhite);
  whole->DrawLine(-300000000, 20, 300000000, 20, 2, kWhite);
  EXPECT_EQ(PictureOf(*whole, 30, 30, 34, 32), (Picture{"c...", "4c.."}));
  EXPECT_EQ(PictureOf(*whole, 40, 20, 44, 21), Picture{"####"});
}

}  // namespace
