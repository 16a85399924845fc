#include <gtest/gtest.h>

#include "VmJCore/Graphics/Picture.h"
#include "VmJCore/Graphics/raster/CornerCoverage.h"

namespace {

constexpr uint32_t kRed = 0x0000FF, kBlue = 0xFF0000;

// Half white shows as '8'.
TEST(Rects, WhichRowsAndColumns) {
  const MapRect rect = {1, 1, 4, 3};
  const struct {
    void (*draw)(jGraphics&, const MapRect&);
    Picture expected;
  } cases[] = {
      {[](jGraphics& g, const MapRect& r) { g.FillRect(r, kWhite); },
       {"......", ".####.", ".####.", "......", "......"}},
      {[](jGraphics& g, const MapRect& r) {
         g.FillRect({r.right, r.bottom, r.left, r.top}, kWhite);
       },
       {"......", ".####.", ".####.", "......", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.FillRectAlpha(r, kWhite, 256); },
       {"......", ".####.", ".####.", "......", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.FillRectAlpha(r, kWhite, 128); },
       {"......", ".8888.", ".8888.", ".8888.", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.DrawRect(r, kWhite); },
       {"......", ".####.", ".#..#.", ".####.", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.DrawRectAlpha(r, kWhite, 128); },
       {"......", ".8888.", ".8..8.", ".8888.", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.FillRoundRect(r, 0, kWhite); },
       {"......", ".####.", ".####.", "......", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.FillRoundRect(r, 1, kWhite); },
       {"......", ".b##b.", ".####.", ".b##b.", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.FillGradientV(r, kWhite, kWhite); },
       {"......", ".####.", ".####.", "......", "......"}},
      {[](jGraphics& g, const MapRect& r) {
         g.FillGradientV({r.left, r.bottom, r.right, r.top}, kWhite, 0);
       },
       {"......", "......", "......", "......", "......"}},
      // Opacities 128, 192 and 256, rounded up.
      {[](jGraphics& g, const MapRect& r) { g.FillGradientVAlpha(r, kWhite, kWhite, 128, 256); },
       {"......", ".8888.", ".cccc.", ".####.", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.DrawHLine(r.right, -9, r.top, kWhite); },
       {"......", "#####.", "......", "......", "......"}},
      {[](jGraphics& g, const MapRect& r) { g.DrawVLine(r.right, r.bottom, 99, kWhite); },
       {"......", "......", "......", "....#.", "....#."}},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    const auto g = NewPicture(6, 5);
    cases[i].draw(*g, rect);
    EXPECT_EQ(PictureOf(*g), cases[i].expected) << "case " << i;
  }
}

TEST(Rects, KeepToTheClip) {
  void (*const draws[])(jGraphics&, const MapRect&) = {
      [](jGraphics& g, const MapRect& r) { g.FillRect(r, kWhite); },
      [](jGraphics& g, const MapRect& r) { g.FillRectAlpha(r, kWhite, 256); },
      [](jGraphics& g, const MapRect& r) { g.FillRoundRect(r, 3, kWhite); },
      [](jGraphics& g, const MapRect& r) { g.FillRoundGradientH(r, 3, kRed, kBlue); },
      [](jGraphics& g, const MapRect& r) { g.FillRoundGradientVAlpha(r, 3, kRed, kBlue, 90, 200); },
      [](jGraphics& g, const MapRect& r) { g.FillGradientHAlpha(r, kRed, kBlue, 90, 200); },
      [](jGraphics& g, const MapRect& r) { g.DrawRoundRectAlpha(r, 3, kWhite, 90); },
      [](jGraphics& g, const MapRect& r) { g.DrawRectAlpha(r, kWhite, 90); },
  };
  const MapRect rects[] = {{2, 2, 17, 13},
                           {-5, -5, 30, 30},
                           {12, 0, 19, 15},
                           {0, 0, 3, 3},
                           {18, 12, 19, 19},
                           {5, 5, 5, 9},
                           {7, 5, 12, 5},
                           {9, 9, 2, 2},
                           {-2000000000, 4, 2000000000, 8},
                           {4, -2000000000, 9, 2000000000},
                           {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}};
  for (const MapRect& rect : rects) {
    for (const auto draw : draws) {
      const auto whole = NewPicture(20, 16), part = NewPicture(20, 16);
      part->SetClip({5, 4, 14, 11});
      draw(*whole, rect);
      draw(*part, rect);
      for (int y = 0; y < 16; ++y) {
        for (int x = 0; x < 20; ++x) {
          const bool inside = x >= 5 && x < 14 && y >= 4 && y < 11;
          ASSERT_EQ(part->GetRow(y)[x], inside ? whole->GetRow(y)[x] : 0) << x << ' ' << y;
        }
      }
    }
  }
}

TEST(Rects, GradientColours) {
  // Rows 0 and 10 have the colours themselves, row 5 half of each, rounded down.
  const auto g = NewPicture(12, 11);
  g->FillGradientV({0, 0, 11, 10}, kRed, kBlue);
  EXPECT_EQ(g->GetRow(0)[3], 0xF800);
  EXPECT_EQ(g->GetRow(5)[3], 15 << 11 | 15);
  EXPECT_EQ(g->GetRow(10)[3], 0x001F);
  g->FillGradientH({0, 0, 10, 10}, kRed, kBlue);
  EXPECT_EQ(g->GetRow(4)[0], 0xF800);
  EXPECT_EQ(g->GetRow(4)[5], 15 << 11 | 15);
  EXPECT_EQ(g->GetRow(4)[10], 0x001F);
}

TEST(Rects, CornerTables) {
  const struct {
    int radius, ring;
    std::vector<uint32_t> expected;
  } cases[] = {{1, 0, {176}},
               {2, 0, {48, 224, 224, 256}},
               {3, 0, {0, 128, 240, 128, 256, 256, 240, 256, 256}},
               {3, 1, {0, 128, 208, 128, 128, 0, 208, 0, 0}}};
  CornerCoverage corner;
  for (const auto& [radius, ring, expected] : cases) {
    corner.Set(radius, ring);
    std::vector<uint32_t> table;
    for (int i = 0; i < radius * radius; ++i) table.push_back(corner.At(i / radius, i % radius));
    EXPECT_EQ(table, expected);
  }
}

// However large the radius, a translucent shape is blended once everywhere.
TEST(Rects, LargeRadius) {
  const auto g = NewPicture(12, 7);
  g->FillRoundRectAlpha({0, 0, 11, 6}, 50, kWhite, 128);
  EXPECT_EQ(PictureOf(*g)[3], "888888888888");
  EXPECT_EQ(PictureOf(*g)[0].substr(3, 6), "888888");
  const uint16_t half = g->GetRow(3)[3];
  for (const uint16_t pixel : PixelsOf(*g)) EXPECT_LE(pixel, half);
}

}  // namespace

// Whole corners are painted in blocks, and cut ones pixel by pixel.
TEST(Rects, RoundCornersAreTheSameWholeAndCut) {
  for (const int radius : {8, 13, 16, 20}) {
    for (const int opacity : {256, 150}) {
      const auto whole = NewPicture(50, 46), halves = NewPicture(50, 46);
      const auto paint = [&](jGraphics& g, const MapRect& clip) {
        g.SetClip(clip);
        g.FillRoundRectAlpha({3, 2, 43, 42}, radius, 0x40C0F0, opacity);
        g.DrawRoundRectAlpha({3, 2, 43, 42}, radius, 0xF02010, opacity);
      };
      paint(*whole, {0, 0, 50, 46});
      paint(*halves, {0, 0, 17, 46});
      paint(*halves, {17, 0, 50, 46});
      EXPECT_EQ(PixelsOf(*whole), PixelsOf(*halves)) << radius << " " << opacity;
    }
  }
}
