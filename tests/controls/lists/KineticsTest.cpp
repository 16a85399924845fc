#include "controls/lists/Kinetics.h"

#include <gtest/gtest.h>

namespace {

constexpr double kWidthMm = 101.6;  // A flick is then faster than 80 pixels a second and longer than 4 pixels.

struct Step {
  int32_t pixels;
  uint32_t ms;
};

DragRecord Record(const std::vector<Step>& steps) {
  DragRecord record;
  int32_t y = 0;
  uint32_t tick = 0xFFFFFFF0;
  record.Start(y, tick);
  for (const Step& step : steps) record.RecordMove(y += step.pixels, tick += step.ms);
  return record;
}

TEST(Kinetics, OnlyAFlickGoesOn) {
  const struct {
    const char* what;
    std::vector<Step> steps;
    double speed;
  } cases[] = {
      {"no move", {}, 0},
      {"steady", {{3, 0}, {10, 20}, {10, 20}, {10, 20}}, 500},
      {"upwards", {{-3, 0}, {-10, 20}, {-10, 20}, {-10, 20}}, -500},
      {"slow", {{3, 0}, {1, 20}, {1, 20}, {1, 20}, {1, 20}}, 0},
      {"rested", {{3, 0}, {40, 20}, {40, 20}, {3, 20}, {0, 300}}, 0},
      {"one quick sample", {{3, 0}, {10, 10}}, 1000},
      {"three samples, too short", {{3, 0}, {10, 10}, {10, 10}, {10, 10}}, 0},
      {"capped", {{3, 0}, {300, 20}}, 4000},
      {"reversed", {{3, 0}, {90, 20}, {90, 20}, {-4, 20}, {-4, 20}}, -200},
      {"only the end counts", {{3, 0}, {900, 100}, {40, 200}, {40, 200}}, 200},
      {"samples of one tick", {{3, 0}, {10, 0}, {10, 40}}, 1000.0 / 3},
  };
  for (const auto& test : cases) EXPECT_NEAR(Record(test.steps).EstimateFling(kWidthMm), test.speed, 0.01) << test.what;
}

TEST(Kinetics, AFlingSlowsDownNeverJumpsAndEndsInTime) {
  Fling fling(-1000, 0, 0);
  EXPECT_EQ(fling.Step(0), 0);
  EXPECT_EQ(fling.Step(10), -20);
  EXPECT_EQ(fling.Step(346), -20);
  EXPECT_NEAR(fling.Speed(), -1000, 1);
  EXPECT_TRUE(fling.Step(1500));
  EXPECT_FALSE(fling.Step(1501));
  EXPECT_FALSE(Fling(10, 0, 0).Step(700));
}

}  // namespace
