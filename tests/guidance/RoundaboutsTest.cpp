#include <gtest/gtest.h>

#include "guidance/Streets.h"

namespace {

constexpr double kRadiusM = 20;  // that of Streets::AddRoundabout

// The car comes from the south. There are exits in all four directions.
Streets& DrawRoundabout(Streets& streets) {
  streets.AddRoundabout({0, kRadiusM}).Add({{0, -500}, {0, 0}}).Add({{0, 2 * kRadiusM}, {0, 500}});
  return streets.Add({{kRadiusM, kRadiusM}, {500, kRadiusM}}).Add({{-kRadiusM, kRadiusM}, {-500, kRadiusM}});
}

void Approach(Navigator& car, Streets& streets) {
  for (double y = -440; y <= -25; y += 10) {
    car.Receive(streets.At({0, y}), 36, 0);
    car.Step(1000);
  }
}

// Returns what was said since the last call.
std::vector<std::string> SaidWhileWaiting(Navigator& car, Streets& streets) {
  for (int second = 0; second < 10; ++second) {
    car.Receive(streets.At({0, -22}), 0, 0);
    car.Step(1000);
  }
  return std::exchange(car.phrases.said, {});
}

}  // namespace

TEST(RoundaboutsTest, AnotherExitIsToldWhenTheDestinationChangesInFrontOfThem) {
  Streets streets;
  Navigator car(DrawRoundabout(streets).Open());
  ASSERT_TRUE(car.Route({streets.At({0, -450}), streets.At({400, kRadiusM})}));
  Approach(car, streets);
  SaidWhileWaiting(car, streets);
  ASSERT_TRUE(car.Route({streets.At({0, -22}), streets.At({-400, kRadiusM})}));
  EXPECT_FALSE(SaidWhileWaiting(car, streets).empty());
}

TEST(RoundaboutsTest, ThePanelShowsTheWayOutWhileTheCarIsInside) {
  Streets streets;
  Navigator car(DrawRoundabout(streets).Open());
  ASSERT_TRUE(car.Route({streets.At({0, -450}), streets.At({0, 400})}));
  Approach(car, streets);
  EXPECT_EQ(car.View().GetNextKind(), PanelKind::kRoundabout);
  for (const demo::Vec place : {demo::Vec{0, -8}, {8, 2}, {14, 6}, {19, 13}, {20, 20}}) {
    car.Receive(streets.At(place), 25, 45);
    car.Step(1000);
  }
  EXPECT_EQ(car.View().GetNextKind(), PanelKind::kRight);
}

// The driver has missed the exit to the right, and gets a new route inside the roundabout.
TEST(RoundaboutsTest, ExitsAreCountedFromTheCarWhenTheRouteBeginsInside) {
  Streets streets;
  Navigator car(DrawRoundabout(streets).Open());
  ASSERT_TRUE(car.Route({streets.At({19.5, 15.5}), streets.At({-400, kRadiusM})}));
  for (const demo::Vec place : {demo::Vec{19.5, 15.5}, {20, 18}}) {
    car.Receive(streets.At(place), 20, 10);
    car.Step(500);
  }
  EXPECT_EQ(car.phrases.said, std::vector<std::string>{"cycle 3 exit"});
}
