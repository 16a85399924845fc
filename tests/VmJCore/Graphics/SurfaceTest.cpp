#include <gtest/gtest.h>

#include "Picture.h"
#include "core/CoreScope.h"

namespace {

// Each pixel tells its place.
void Number(jGraphics& g) {
  for (int y = 0; y < g.GetHeight(); ++y) {
    for (int x = 0; x < g.GetWidth(); ++x) g.GetRow(y)[x] = static_cast<uint16_t>(100 * y + x);
  }
}

TEST(Surface, SizeAndClip) {
  EXPECT_FALSE(NewPicture(0, 5));
  EXPECT_FALSE(NewPicture(5, 0));
  EXPECT_FALSE(NewPicture(5, -1));
  const auto g = NewPicture(5, 4);
  EXPECT_EQ(g->GetWidth(), 6);
  EXPECT_EQ(g->GetClip(), (MapRect{0, 0, 6, 4}));
  EXPECT_EQ(g->GetLineWidth(), 2.0);
  g->SetClip({-5, -5, 10000, 10000});
  EXPECT_EQ(g->GetClip(), (MapRect{0, 0, 6, 4}));

  g->GetRow(4)[0] = 77;
  g->Clear(kWhite);
  EXPECT_EQ(PictureOf(*g), Picture(4, "######"));
  EXPECT_EQ(g->GetRow(4)[0], 77);  // the spare row is no part of the picture
}

TEST(Surface, Colours) {
  const std::pair<uint32_t, uint16_t> cases[] = {
      {0x0000FF, 0xF800}, {0x00FF00, 0x07E0}, {0xFF0000, 0x001F}, {0xFFFFFF, 0xFFFF}, {0x070307, 0}};
  for (const auto& [color, pixel] : cases) EXPECT_EQ(ColorToPixel(color), pixel);
  EXPECT_EQ(PixelToColor(0xF800), 0x0000F8u);
  EXPECT_EQ(PixelToColor(0xFFFF), 0xF8FCF8u);
}

TEST(Surface, Blit) {
  const auto from = NewPicture(10, 10), to = NewPicture(8, 8);
  Number(*from);
  EXPECT_TRUE(to->Blit(*from, {-3, 2, 4, 6}, 1, 5));  // the last row doesn't fit
  EXPECT_EQ(to->GetRow(5)[0], 0);
  EXPECT_EQ(to->GetRow(5)[1], 200);
  EXPECT_EQ(to->GetRow(7)[4], 403);
  EXPECT_EQ(to->GetRow(7)[5], 0);
  EXPECT_TRUE(to->Blit(*from, {0, 0, 2, 4}, 0, -2));
  EXPECT_EQ(to->GetRow(0)[1], 201);
  EXPECT_FALSE(to->Blit(*from, {0, 0, 9, 2}, 0, 0));
  EXPECT_FALSE(to->Blit(*from, {0, 0, 4, 2}, 5, 0));
  EXPECT_FALSE(to->Blit(*from, {4, 0, 4, 2}, 0, 0));
  EXPECT_TRUE(to->Blit(*from, {0, 0, 4, 2}, 0, INT32_MAX));

  const uint32_t red = 0x0000FF;
  from->Clear(red);
  from->GetRow(0)[1] = 5;
  to->Clear(kWhite);
  EXPECT_TRUE(to->Blit(*from, {0, 0, 3, 1}, 0, 0, &red));
  EXPECT_EQ(to->GetRow(0)[0], 0xFFFF);
  EXPECT_EQ(to->GetRow(0)[1], 5);

  Number(*to);
  from->CopySurface(*to);
  EXPECT_EQ(from->GetRow(7)[7], 707);
  EXPECT_EQ(from->GetRow(7)[8], 0xF800);
}

TEST(Surface, ScrollKeepsToTheClip) {
  const auto g = NewPicture(6, 8);
  const auto firstColumn = [&] {
    std::vector<int> rows;
    for (int y = 0; y < 8; ++y) rows.push_back(g->GetRow(y)[1] / 100);
    return rows;
  };
  Number(*g);
  g->SetClip({0, 2, 6, 6});
  EXPECT_TRUE(g->ScrollRows({1, 0, 99, 99}, -2));
  EXPECT_EQ(firstColumn(), (std::vector{0, 1, 4, 5, 6, 7, 6, 7}));
  EXPECT_EQ(g->GetRow(2)[0], 200);  // beside the block
  Number(*g);
  EXPECT_TRUE(g->ScrollRows({1, 2, 4, 5}, 1));
  EXPECT_EQ(firstColumn(), (std::vector{0, 1, 2, 2, 3, 4, 6, 7}));
  EXPECT_FALSE(g->ScrollRows({0, 5, 5, 4}, 1));
  EXPECT_TRUE(g->ScrollRows({0, 0, 5, 7}, INT32_MIN));
}

TEST(Surface, PresentsThroughTheSink) {
  struct Sink : FrameSink {
    bool Present(jGraphics& picture, const MapRect& clip) override {
      shown = &picture;
      part = clip;
      return true;
    }
    jGraphics* shown = nullptr;
    MapRect part;
  } sink;
  const auto g = NewPicture(6, 6);
  EXPECT_FALSE(g->Present());
  const CoreScope scope;
  GetCoreContext().frameSink = &sink;
  g->SetClip({1, 2, 3, 4});
  EXPECT_TRUE(g->Present());
  EXPECT_EQ(sink.shown, g.get());
  EXPECT_EQ(sink.part, (MapRect{1, 2, 3, 4}));
}

}  // namespace
