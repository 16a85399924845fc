#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "VmJCore/Graphics/FillRules.h"
#include "VmJCore/Graphics/Picture.h"
#include "support/Allocations.h"

namespace {

constexpr PathStep kMove = PathStep::kMoveTo;
constexpr PathStep kLine = PathStep::kLineTo;

// Quarter pixels.
void AddRing(jGraphics& g, std::initializer_list<std::pair<int, int>> points) {
  bool first = true;
  for (const auto& [x, y] : points) {
    g.PathAddPoint(x, y, first ? kMove : kLine);
    first = false;
  }
  g.PathClose();
}

void FillRing(jGraphics& g, std::initializer_list<std::pair<int, int>> points, uint32_t color = kWhite) {
  g.BeginPath();
  AddRing(g, points);
  g.FillPath(color);
}

TEST(Path, DropsWhatDrawsNothing) {
  const auto g = NewPicture(8, 8);
  g->PathAddPointF(0.3, -0.3, kMove);
  g->PathAddPoint(1, 0, kMove);  // a repetition
  g->PathAddPoint(1, 0, kLine);  // none: a line may end where it begins
  EXPECT_EQ(g->Path().size(), 2u);
  g->PathClose();  // too short for a ring
  EXPECT_TRUE(g->Path().empty());

  const ScreenPoint square[] = {{1, 1}, {3, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}};
  g->PathAddPoints(square);
  g->PathClose();  // closed already
  ASSERT_EQ(g->Path().size(), 5u);
  EXPECT_EQ(g->Path()[4], (PathPoint{4, 4, kLine}));
}

TEST(PathFill, RectangleOnPixelBorders) {
  // A sub-line belongs to a segment when it lies below its upper end: of the first row three do, of the last one one.
  const auto g = NewPicture(8, 5);
  FillRing(*g, {{8, 4}, {24, 4}, {24, 12}, {8, 12}});
  EXPECT_EQ(PictureOf(*g), (Picture{"........", "..cccc..", "..####..", "..4444..", "........"}));
}

TEST(PathFill, EdgesInsidePixels) {
  const auto g = NewPicture(8, 4);
  FillRing(*g, {{6, -1}, {17, -1}, {17, 11}, {6, 11}});
  EXPECT_EQ(PictureOf(*g), (Picture{".8##4...", ".8##4...", ".8##4...", "........"}));

  // A span inside one pixel counts a quarter more.
  g->Clear(0);
  FillRing(*g, {{9, -1}, {11, -1}, {11, 7}, {9, 7}});
  EXPECT_EQ(PictureOf(*g), (Picture{"..c.....", "..c.....", "........", "........"}));

  // 45 degrees: the sub-lines end after 15, 14, 13... quarters, the last two after 1. The last row's spans lie inside a
  // pixel: 4 + 3 + 2 + 2.
  g->Clear(0);
  FillRing(*g, {{0, -1}, {16, -1}, {0, 15}});
  EXPECT_EQ(PictureOf(*g), (Picture{"###6....", "##6.....", "#6......", "b......."}));
}

TEST(PathFill, RingInsideRingIsAHole) {
  const auto g = NewPicture(10, 5);
  AddRing(*g, {{0, -1}, {40, -1}, {40, 19}, {0, 19}});
  AddRing(*g, {{12, 3}, {28, 3}, {28, 11}, {12, 11}});
  g->FillPath(kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{"##########", "###....###", "###....###", "##########", "##########"}));
}

TEST(PathFill, FillsToTheLastRowAndColumn) {
  for (const bool antiAlias : {true, false}) {
    const auto g = NewPicture(34, 7);
    g->SetAntiAlias(antiAlias);
    FillRing(*g, {{-9, -9}, {500, -9}, {500, 500}, {-9, 500}});
    EXPECT_EQ(PictureOf(*g), Picture(7, std::string(34, '#')));

    g->Clear(0);
    g->SetClip({3, 2, 31, 5});
    g->FillPath(kWhite);
    const std::string none(34, '.'), inside = "..." + std::string(28, '#') + "...";
    EXPECT_EQ(PictureOf(*g), (Picture{none, none, inside, inside, inside, none, none}));
  }
}

// Areas that share a border leave no pixel between them, whatever else they are made of: maps are full of such.
TEST(PathFill, NeighboursLeaveNoGap) {
  std::mt19937 random(1);
  const auto g = NewPicture(200, 160);
  g->SetAntiAlias(false);
  for (int round = 0; round < 300; ++round) {
    std::vector<ScreenPoint> border = {{-50, 70}};
    for (int x = 30; x < 200; x += 60) border.push_back({x + int(random() % 40), 60 + int(random() % 40)});
    border.push_back({300, 80});
    g->Clear(0);
    for (const int side : {-300, 500}) {
      std::vector<ScreenPoint> area = border;
      area.insert(area.end(), {{300, side}, {-50, side}});
      if (round % 2) {
        for (ScreenPoint& point : area) std::swap(point.x, point.y);
      }
      g->BeginPath();
      g->PathAddPoints(area);
      g->PathClose();
      g->FillPath(kWhite);
    }
    ASSERT_EQ(std::ranges::count(PixelsOf(*g), 0), 0) << round;
  }
}

// Any path, clip, level, boost and mask gives the pixels of the rules.
TEST(PathFill, FollowsTheRules) {
  std::mt19937 random(7);
  const auto pick = [&](int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); };
  const auto ours = NewPicture(60, 40), expected = NewPicture(60, 40);
  for (jGraphics* g : {ours.get(), expected.get()}) {
    AddRing(*g, {{20, 20}, {200, 40}, {100, 140}});
    g->PathToMask(true);
  }
  for (int round = 0; round < 3000; ++round) {
    const int reach = pick(0, 3) ? 30 : 300;  // quarter pixels past the picture
    ours->BeginPath();
    for (int ring = pick(1, 3); ring > 0; --ring) {
      for (int i = 0, points = pick(3, round % 50 ? 9 : 60); i < points; ++i) {
        ours->PathAddPoint(pick(-reach, 240 + reach), pick(-reach, 160 + reach), i ? kLine : kMove);
      }
      ours->PathClose();
    }
    if (round % 2) ours->PathAddPoint(0, 0, kMove);  // A move alone draws nothing.

    const fill_rules::Style style = {.pixel = static_cast<uint16_t>(random()),
                                     .level = pick(0, 2) ? 0 : pick(1, 15),
                                     .boost = pick(0, 3) ? 0 : pick(0, 255),
                                     .masked = pick(0, 4) == 0};
    const bool antiAlias = pick(0, 2) > 0;
    const MapRect clip =
        pick(0, 1) ? MapRect{0, 0, 60, 40} : MapRect{pick(-5, 40), pick(-5, 30), pick(20, 70), pick(10, 50)};
    for (jGraphics* g : {ours.get(), expected.get()}) {
      g->Clear(0x204060);
      g->SetClip(clip);
    }
    ours->SetCoverageBoost(static_cast<uint8_t>(style.boost));
    ours->SetAntiAlias(antiAlias);
    ours->SetMaskMode(style.masked);
    ours->FillPath(PixelToColor(style.pixel), style.level);
    (antiAlias ? fill_rules::FillAntiAliased : fill_rules::FillPlain)(*expected, ours->Path(), style);
    ASSERT_EQ(PixelsOf(*ours), PixelsOf(*expected)) << "round " << round;
  }
}

TEST(PathFill, FarCoordinates) {
  constexpr int kFar = 2000000000;
  for (const bool antiAlias : {true, false}) {
    const auto g = NewPicture(16, 8);
    g->SetAntiAlias(antiAlias);
    FillRing(*g, {{-kFar, -kFar}, {kFar, -kFar}, {kFar, kFar}, {-kFar, kFar}});
    EXPECT_EQ(PictureOf(*g), Picture(8, std::string(16, '#')));

    // Below the diagonal through the middle of the pixels.
    g->Clear(0);
    FillRing(*g, {{-kFar, -kFar}, {kFar, kFar}, {-kFar, kFar}, {-kFar, 0}});
    for (int y = 0; y < 8; ++y) {
      EXPECT_EQ(PictureOf(*g)[y].substr(0, y), std::string(y, '#'));
      EXPECT_EQ(PictureOf(*g)[y].substr(y + 1), std::string(15 - y, '.'));
    }
    // A needle that passes far away, and points past every limit.
    g->Clear(0);
    FillRing(*g, {{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MIN}, {INT32_MAX, -50}});
    EXPECT_EQ(PictureOf(*g), Picture(8, std::string(16, '.')));
  }
}

// A path with more crossings than one batch of lines holds is filled as a whole.
TEST(PathFill, VeryManySegments) {
  const auto whole = NewPicture(200, 200), bands = NewPicture(200, 200);
  for (jGraphics* g : {whole.get(), bands.get()}) {
    std::mt19937 random(3);
    for (int i = 0; i < 6000; ++i) {
      g->PathAddPoint(static_cast<int>(random() % 800), i % 2 ? 820 : -20, i ? kLine : kMove);
    }
    g->PathClose();
  }
  whole->FillPath(kWhite);
  for (int y = 0; y < 200; y += 10) {
    bands->SetClip({0, y, 200, y + 10});
    bands->FillPath(kWhite);
  }
  EXPECT_EQ(PixelsOf(*whole), PixelsOf(*bands));
}

TEST(PathFill, AllocatesNothingOnceWarm) {
  const auto g = NewPicture(300, 200);
  const auto draw = [&] {
    for (int i = 0; i < 50; ++i) {
      FillRing(*g, {{i, 10 * i}, {900 - i, 30}, {400, 700 + i}, {20, 300}}, 0x123456);
      g->DrawLineF(i, 3, 290, 190 - i, 5, kWhite);
      g->DrawLine(i, 3, 290, 190 - i, 1, kWhite);
      g->FillCircle(100, 100, i + 1, kWhite);
      g->StrokePath(3, kWhite);
      g->FillRoundGradientHAlpha({3, 3, 100 + i, 60}, 9, 0, kWhite, 100, 256);
    }
  };
  draw();
  const size_t before = AllocationCount();
  draw();
  EXPECT_EQ(AllocationCount(), before);
}

}  // namespace
