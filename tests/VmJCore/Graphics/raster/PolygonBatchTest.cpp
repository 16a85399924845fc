#include "VmJCore/Graphics/raster/jPolygonBatch.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "VmJCore/Graphics/Picture.h"
#include "VmJCore/Graphics/raster/jBitMask.h"
#include "support/Allocations.h"

namespace {

constexpr uint32_t kEdge = 0x0000FF, kFill = 0x00FF00;  // red around green
constexpr uint16_t kFillPixel = 0x07E0;

void AddLine(jPolygonBatch& batch, std::initializer_list<ScreenPoint> points, int width) {
  batch.BeginPolyline(kEdge, kFill);
  const ScreenPoint* from = nullptr;
  for (const ScreenPoint& to : points) {
    if (from) {
      const Direction direction(to.x - from->x, to.y - from->y);
      batch.AddQuad(WideSegmentQuad(direction, *from, to, width, width), direction);
    }
    from = &to;
  }
}

// '#' the fill colour, 'e' the edge colour, '.' nothing, '+' a shade.
Picture RoadPicture(const jGraphics& g) {
  Picture picture;
  for (int y = 0; y < g.GetHeight(); ++y) {
    std::string row;
    for (int x = 0; x < g.GetWidth(); ++x) {
      const uint16_t pixel = g.GetRow(y)[x];
      row += pixel == 0 ? '.' : pixel == kFillPixel ? '#' : pixel == 0xF800 ? 'e' : '+';
    }
    picture.push_back(row);
  }
  return picture;
}

TEST(PolygonBatch, UprightAndLevelLines) {
  // The edge colour lies in the column or row before the shape and in its last one.
  const auto g = NewPicture(12, 9);
  jPolygonBatch batch;
  batch.BeginPolyline(kEdge, kFill);
  batch.AddQuad({{{8, 1}, {3, 1}, {3, 7}, {8, 7}}}, Direction(0, 1));
  batch.Flush(*g);
  const std::string row = "..e####e....", none(12, '.');
  EXPECT_EQ(RoadPicture(*g), (Picture{none, row, row, row, row, row, row, none, none}));

  batch.Clear();
  g->Clear(0);
  batch.BeginPolyline(kEdge, kFill);
  batch.AddQuad({{{2, 2}, {2, 7}, {10, 7}, {10, 2}}}, Direction(1, 0));
  batch.Flush(*g);
  const std::string edge = "..eeeeeeee..", inside = "..########..";
  EXPECT_EQ(RoadPicture(*g), (Picture{none, edge, inside, inside, inside, inside, edge, none, none}));
}

TEST(PolygonBatch, EdgesAreShadedByTheirPlaceInThePixel) {
  // Both sides move by half a pixel a row: the left one from 4 to 2, the right one from 10 to 8.
  const auto g = NewPicture(14, 6);
  jPolygonBatch batch;
  batch.BeginPolyline(0, kWhite);
  batch.AddQuad({{{10, 0}, {4, 0}, {2, 4}, {8, 4}}}, Direction(-1, 2));
  batch.Flush(*g);
  // Entry 16 of the ramp from black to white is 127 in each channel.
  const uint16_t half = ColorToPixel(0x7F7F7F);
  const uint16_t left[] = {half, 0xFFFF, half, 0xFFFF};  // at 3.5, 3, 2.5 and 2
  const int columns[] = {3, 3, 2, 2};
  for (int y = 0; y < 4; ++y) EXPECT_EQ(g->GetRow(y)[columns[y]], left[y]) << y;
}

// Where lines cross and join, no edge shows inside another line.
TEST(PolygonBatch, CrossingsShowNoSeams) {
  const auto g = NewPicture(120, 120), solid = NewPicture(120, 120);
  jPolygonBatch batch;
  for (int i = 0; i < 24; ++i) {
    const double angle = i * M_PI / 24;
    const int x = static_cast<int>(50 * std::cos(angle)), y = static_cast<int>(50 * std::sin(angle));
    AddLine(batch, {{60 - x, 60 - y}, {60, 60}, {60 + x, 60 + y}}, 11);
  }
  batch.Flush(*g);
  for (int y = 0; y < 120; ++y) {
    for (int x = 0; x < 120; ++x) {
      if (std::hypot(x - 60, y - 60) > 25) continue;
      ASSERT_EQ(g->GetRow(y)[x], kFillPixel) << x << ' ' << y;
    }
  }
}

// Segments that share two corners look like one.
TEST(PolygonBatch, JointsLeaveNeitherGapsNorHoles) {
  const auto g = NewPicture(800, 400);
  jPolygonBatch batch;
  batch.BeginPolyline(kEdge, kFill);
  batch.AddQuad({{{711, 309}, {720, 335}, {471, 323}, {471, 298}}}, Direction(-240, -11));
  batch.AddQuad({{{471, 298}, {471, 323}, {245, 308}, {253, 283}}}, Direction(-218, -15));
  batch.Flush(*g);
  for (int x = 300; x < 700; ++x) EXPECT_EQ(g->GetRow(305 + (x - 471) / 20)[x], kFillPixel) << x;

  // The edge always comes first, however the joints and the line lean.
  for (const int lean : {-3, 3}) {
    for (const int slant : {-5, 5}) {
      g->Clear(0);
      batch.Clear();
      batch.BeginPolyline(kEdge, kFill);
      for (int i = 0; i < 9; ++i) {
        const int x = 100 + lean * i, y = 10 + 20 * i;
        batch.AddQuad({{{x + 20, y + slant}, {x, y}, {x + lean, y + 20}, {x + lean + 20, y + 20 + slant}}},
                      Direction(lean, 20));
      }
      batch.Flush(*g);
      for (int y = 20; y < 180; ++y) {
        int left = 0, right = 799;
        while (g->GetRow(y)[left] == 0) ++left;
        while (g->GetRow(y)[right] == 0) --right;
        EXPECT_NE(g->GetRow(y)[left], kFillPixel) << lean << ' ' << slant << ' ' << y;
        EXPECT_NE(g->GetRow(y)[right], kFillPixel) << lean << ' ' << slant << ' ' << y;
      }
    }
  }
}

TEST(PolygonBatch, FillsTheGapOfASharpTurn) {
  for (const int side : {1, -1}) {
    const auto g = NewPicture(100, 100);
    jPolygonBatch batch;
    // Right angle at (50, 50), 24 wide: the gap is the corner beyond both ends.
    AddLine(batch, {{50 - side * 45, 50}, {50, 50}, {50, 50 + side * 45}}, 24);
    batch.Flush(*g);
    EXPECT_EQ(g->GetRow(50 - side * 4)[50 + side * 4], kFillPixel);
    EXPECT_EQ(g->GetRow(50 - side * 11)[50 + side * 11], 0);  // cut off straight
  }
}

TEST(PolygonBatch, ClipChangesNoPixel) {
  std::mt19937 random(11);
  const auto whole = NewPicture(64, 48), part = NewPicture(64, 48);
  part->SetClip({9, 7, 50, 41});
  jPolygonBatch batch;
  for (int round = 0; round < 500; ++round) {
    const int reach = round % 5 == 0 ? 1000000 : 80;
    const auto pick = [&] { return static_cast<int>(random() % (2 * reach)) - reach + 30; };
    const ScreenPoint a = {pick(), pick()}, b = {pick(), pick()}, c = {pick(), pick()};
    const int width = 1 + static_cast<int>(random() % 30);
    for (jGraphics* g : {whole.get(), part.get()}) {
      g->Clear(0);
      batch.Clear();
      AddLine(batch, {a, b, c}, width);
      batch.Flush(*g);
    }
    for (int y = 8; y < 40; ++y) {
      for (int x = 9; x < 50; ++x) ASSERT_EQ(part->GetRow(y)[x], whole->GetRow(y)[x]) << x << ' ' << y;
    }
    ASSERT_EQ(part->GetRow(6)[20], 0);
    ASSERT_EQ(part->GetRow(20)[50], 0);
  }
}

TEST(PolygonBatch, AllocatesNothingOnceWarm) {
  const auto g = NewPicture(100, 100);
  jPolygonBatch batch;
  const auto draw = [&] {
    for (int i = 0; i < 100; ++i) AddLine(batch, {{i, 3}, {99 - i, 50}, {i, 99}}, 9);
    batch.Flush(*g);
    batch.Clear();
  };
  draw();
  const size_t before = AllocationCount();
  draw();
  EXPECT_EQ(AllocationCount(), before);
}

TEST(BitMask, OnlyGrows) {
  jBitMask mask;
  EXPECT_TRUE(mask.IsCleared());
  mask.Resize(12, 10);
  EXPECT_EQ(mask.RowBytes(), 2);
  EXPECT_EQ(mask.Size(), 20u);
  mask.Row(9)[1] = 0x80;
  mask.Resize(8, 5);
  EXPECT_EQ(mask.Size(), 20u);
  mask.Clear();
  mask.Resize(12, 10);
  EXPECT_EQ(mask.Row(9)[1], 0);
}

}  // namespace
