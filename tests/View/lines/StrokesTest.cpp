// The painters of wide, dashed and shifted lines.
#include <gtest/gtest.h>

#include <cmath>

#include "View/lines/OffsetDash.h"
#include "View/lines/WidePolyline.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/Picture.h"
#include "core/CoreContext.h"
#include "geo/camera/TrCamera.h"

namespace {

using Line = std::vector<ScreenPoint>;
using LineD = std::vector<PointD>;

TrCamera Tilted(double pitchDeg) {
  TrCamera camera;
  camera.SetPixelsPerMm(4);
  camera.SetScreenAnchor({160, 160});
  camera.SetState({.scale = 10000, .centre = {59.93, 30.31}, .pitchDeg = pitchDeg});
  MapRect ground;
  camera.Perspective().SetupForView({0, 0, 320, 240}, {0, 0, 320, 240}, ground);
  return camera;
}

TEST(WidePolyline, FillsStripsAndTheirTurns) {
  const auto g = NewPicture(16, 12);
  DrawThickPolyline(*g, Line{{2, 3}, {2, 3}, {10, 3}, {10, 9}}, 4, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{
                               "................",
                               "..#########.....",
                               "..##########....",
                               "..###########...",
                               "..###########...",
                               "..###########...",
                               "........#####...",
                               "........#####...",
                               "........#####...",
                               "........#####...",
                               "................",
                               "................",
                           }));
  g->Clear(0);
  OutlineThickPolyline(*g, Line{{2, 3}, {10, 3}, {10, 9}}, 4, kWhite);
  EXPECT_EQ(PictureOf(*g), (Picture{
                               "..#########.....",
                               "...........#....",
                               "............#...",
                               ".............#..",
                               ".............#..",
                               ".......#.....#..",
                               "..#######....#..",
                               ".......#.....#..",
                               ".......#.....#..",
                               ".......#.....#..",
                               "................",
                               "................",
                           }));
}

// How far a place lies from the line, and whether it lies beside one of its segments, not off a corner.
struct Nearest {
  double distance = 1e9;
  bool isBeside = false;
};
Nearest NearestOf(const Line& line, PointD p, double halfWidth) {
  Nearest nearest;
  for (size_t i = 1; i < line.size(); ++i) {
    const PointD a = {1.0 * line[i - 1].x, 1.0 * line[i - 1].y}, b = {1.0 * line[i].x, 1.0 * line[i].y};
    const PointD way = {b.x - a.x, b.y - a.y};
    const double length = VectorLength(way);
    if (length == 0) continue;
    const double along = ((p.x - a.x) * way.x + (p.y - a.y) * way.y) / length;
    const double distance = std::sqrt(DistanceSquared(p, Lerp(a, b, std::clamp(along / length, 0.0, 1.0))));
    nearest.distance = std::min(nearest.distance, distance);
    nearest.isBeside |= distance < halfWidth - 1 && along > 1 && along < length - 1;
  }
  return nearest;
}

TEST(WidePolyline, CoversItsWidth) {
  const auto g = NewPicture(120, 100);
  uint32_t seed = 1;
  const auto random = [&seed](int end) { return static_cast<int>((seed = seed * 1664525 + 1013904223) >> 8) % end; };
  for (int round = 0; round < 300; ++round) {
    Line line;
    for (int i = 2 + random(4); i > 0; --i) line.push_back({random(120), random(100)});
    const int width = 2 + random(16);
    g->Clear(0);
    DrawThickPolyline(*g, line, width, kWhite);
    for (int y = 0; y < 100; ++y) {
      for (int x = 0; x < 120; ++x) {
        const Nearest nearest = NearestOf(line, {1.0 * x, 1.0 * y}, width / 2.0);
        if (nearest.isBeside) {
          ASSERT_NE(g->GetRow(y)[x], 0) << round << ": " << x << " " << y;
        } else if (nearest.distance > width / 2.0 + 2) {
          ASSERT_EQ(g->GetRow(y)[x], 0) << round << ": " << x << " " << y;
        }
      }
    }
  }
}

TEST(WidePolyline, StaysInTheClip) {
  const auto g = NewPicture(40, 30);
  const MapRect clip = {5, 6, 21, 17};
  g->SetClip(clip);
  const TrCamera tilted = Tilted(60), flat = Tilted(0);
  const int far[] = {INT32_MIN, -100000, -30, 0, 10, 35, 70000, INT32_MAX};
  for (int i = 0; i < 4000; ++i) {
    Line line;
    LineD exact;
    for (int k = 0; k < 4; ++k) {
      line.push_back({far[(i * 7 + k * k * 3) % 8], far[(i / 8 + k * 5) % 8]});
      exact.push_back({line.back().x * 1.5, line.back().y * 1.5});
    }
    const int width = far[i / 64 % 8];
    DrawThickPolyline(*g, line, width, kWhite);
    OutlineThickPolyline(*g, line, width, kWhite);
    for (const TrCamera* camera : {&tilted, &flat}) {
      DrawThickPolyline3D(*g, camera->Perspective(), exact, width, kWhite, i % 2);
      DrawThickSegment3D(*g, camera->Perspective(), exact[0], exact[1], width);
    }
  }
  int inside = 0;
  for (int y = 0; y <= g->GetHeight(); ++y) {
    for (int x = 0; x < g->GetWidth(); ++x) {
      const bool isInside = x >= clip.left && x < clip.right && y >= clip.top && y < clip.bottom;
      if (isInside)
        ++inside;
      else
        ASSERT_EQ(g->GetRow(y)[x], 0) << x << " " << y;
    }
  }
  EXPECT_EQ(inside, 16 * 11);
}

TEST(WidePolyline, NarrowsWithTheDistance) {
  const auto g = NewPicture(320, 240);
  const TrCamera tilted = Tilted(60);
  const auto widthAt = [&g](int y) { return std::count(g->GetRow(y), g->GetRow(y) + g->GetWidth(), 0xFFFF); };
  DrawThickPolyline3D(*g, tilted.Perspective(), LineD{{160, -400}, {160, 200}}, 40, kWhite);
  EXPECT_NEAR(widthAt(160), 40, 2);
  EXPECT_LT(widthAt(100), 30);
  // A segment is drawn as far as the eye sees it.
  g->Clear(0);
  g->SetColor(kWhite);
  DrawThickSegment3D(*g, tilted.Perspective(), {160, 100}, {160, 3000}, 20);
  EXPECT_NEAR(widthAt(160), 40, 2);
  EXPECT_GT(widthAt(200), 45);
}

TEST(OffsetPolyline, MovesLinesSideways) {
  const struct {
    LineD line;
    double distance;
    LineD moved;
  } cases[] = {
      {{{0, 0}, {10, 0}}, 2, {{0, 2}, {10, 2}}},
      {{{0, 0}, {10, 0}}, -2, {{0, -2}, {10, -2}}},
      {{{0, 0}, {10, 0}, {10, 0}, {10, 10}}, 2, {{0, 2}, {8, 2}, {8, 10}}},
      {{{0, 0}, {10, 0}, {10, 10}}, -2, {{0, -2}, {12, -2}, {12, 10}}},
      {{{0, 0}, {10, 0}, {0, 10}},
       -4 * std::sqrt(0.5),
       {{0, -4 * std::sqrt(0.5)}, {10, -4 * std::sqrt(0.5)}, {12, 2}, {2, 12}}},
      {{{0, 0}, {10, 0}, {0, 0}}, 1, {{0, 1}, {10, 1}, {10, -1}, {0, -1}}},
      {{{5, 5}, {5, 5}, {5, 5}}, 2, {}},
      {{}, 2, {}},
  };
  LineD moved;
  for (const auto& c : cases) {
    OffsetPolyline(c.line, c.distance, moved);
    ASSERT_EQ(moved.size(), c.moved.size());
    for (size_t i = 0; i < moved.size(); ++i) {
      EXPECT_NEAR(moved[i].x, c.moved[i].x, 1e-9);
      EXPECT_NEAR(moved[i].y, c.moved[i].y, 1e-9);
    }
  }
}

using Runs = std::vector<std::pair<int, int>>;

class Dashes : public testing::Test {
protected:
  void SetUp() override { ASSERT_TRUE(device_.Init(workSpace_, 320, 240, 4)); }

  // The row's runs of pixels that are at least half white.
  Runs RunsOf(int y) {
    Runs runs;
    for (int x = 0; x < 320; ++x) {
      if ((device_.Graphics().GetRow(y)[x] & 31) < 16) continue;
      if (runs.empty() || runs.back().second != x) runs.push_back({x, x});
      ++runs.back().second;
    }
    return runs;
  }
  Runs Draw(const TrCamera& camera, const LineD& line, const std::vector<double>& pattern, int y) {
    device_.Graphics().Clear(0);
    device_.Graphics().SetColor(kWhite);
    DrawDashedPolyline(device_, camera.Perspective(), line, pattern, 6);
    return RunsOf(y);
  }

  WorkSpace workSpace_;
  MapOutputDevice device_;
};

TEST_F(Dashes, FollowTheirPattern) {
  const TrCamera flat = Tilted(0);
  const Runs even = {{19, 41}, {49, 71}, {79, 101}, {109, 121}}, whole = {{19, 121}};  // ends reach a pixel further
  EXPECT_EQ(Draw(flat, {{20, 50}, {120, 50}}, {20, 10}, 50), even);
  EXPECT_EQ(Draw(flat, {{20, 50}, {75, 50}, {75, 50}, {120, 50}}, {20, 10}, 50), even);
  // What would end just behind a corner ends there.
  EXPECT_EQ(Draw(flat, {{20, 50}, {79.5, 50}, {120, 50}}, {20, 10}, 50),
            (Runs{{19, 41}, {49, 71}, {79, 100}, {109, 121}}));
  EXPECT_EQ(Draw(flat, {{20, 50}, {120, 50}}, {20}, 50), (Runs{{19, 41}, {59, 81}, {99, 121}}));
  EXPECT_EQ(Draw(flat, {{20, 50}, {120, 50}}, {0, 0}, 50), whole);
  EXPECT_EQ(Draw(flat, {{20, 50}, {120, 50}}, {}, 50), whole);
  EXPECT_EQ(Draw(flat, {{20, 50}, {1e9, 50}}, {20, 10}, 50), Runs());
  EXPECT_EQ(Draw(Tilted(60), {{20, 160}, {120, 160}}, {20, 10}, 160),
            (Runs{{19, 40}, {50, 70}, {80, 100}, {110, 120}}));
}

}  // namespace
