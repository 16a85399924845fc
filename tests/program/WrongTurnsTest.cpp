// What the program does for a driver who doesn't drive as it says, in a small town of its own.
#include <gtest/gtest.h>

#include <filesystem>

#include "core/TrApp.h"
#include "support/RouteLand.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

// A main street with a side street to the north at 1000 m, and a way back round a block to the south. Another street with
// many corners leaves it at 100 m, and runs beside it.
LandChart Town() {
  LandChart town({-1000, -1000}, {4000, 1000});
  const double corners[] = {0, 100, 600, 1000, 1400, 2500};
  for (size_t i = 1; i < std::size(corners); ++i) town.Road({{corners[i - 1], 0}, {corners[i], 0}});
  town.Road({{1000, 0}, {1000, 30}});
  town.Road({{1400, 0}, {1400, -100}, {600, -100}, {600, 0}});
  for (double x = 100; x < 900; x += 20) {
    town.Road({{x, x == 100 ? 0.0 : 60}, {x + 20, 60}});
    town.Road({{x + 20, 60}, {x + 20, 100}});
  }
  return town;
}

struct WrongTurns : testing::Test {
  WrongTurns() {
    const std::string maps = story.Device().Path("TrMaps");
    std::filesystem::remove_all(maps);
    std::filesystem::create_directory(maps);
    const std::vector<uint8_t> town = Town().Build(1);
    story.Device().Write("TrMaps/town.trmap", {town.begin(), town.end()});
    story.Start();
  }
  void Drive(const std::vector<Spot>& line) {
    std::vector<GeoPoint> places;
    for (const Spot spot : line) places.push_back(PlaceAt(spot));
    ::Drive(story, places);
  }
  void StandAt(Spot spot, int seconds) {
    for (; seconds > 0; --seconds, story.Wait(1000)) Fix(story, PlaceAt(spot));
  }
  void LeadTo(Spot finish) {
    story.Do([finish] { GetApp().SetRouteFinish(PlaceAt(finish)); });
    ASSERT_TRUE(GetApp().IsRoute());
    Spoken(story);
  }
  // Whether one of the phrases since the last call had the word.
  bool HasSaid(std::string_view word) {
    return std::ranges::any_of(Spoken(story),
                               [&](const std::string& phrase) { return phrase.find(word) != phrase.npos; });
  }

  Story story{{.screen = {320, 240}, .started = false}};
};

}  // namespace

TEST_F(WrongTurns, WhoMissesTheLastTurnIsLedBackToHisFinish) {
  Drive({{500, 0}, {610, 0}});
  LeadTo({1000, 20});
  Drive({{610, 0}, {994, 0}});
  StandAt({994, 0}, 30);  // at a red light
  EXPECT_TRUE(GetApp().IsRoute());
  Spoken(story);
  Drive({{994, 0}, {1400, 0}, {1400, -100}});
  ASSERT_TRUE(GetApp().IsRoute());
  EXPECT_TRUE(HasSaid("turnright"));
  Drive({{1400, -100}, {600, -100}, {600, 0}, {1000, 0}, {1000, 20}});
  StandAt({1000, 20}, 4);
  EXPECT_FALSE(GetApp().IsRoute());
  EXPECT_TRUE(HasSaid("finish"));
}

// The route turns round in the street that he has taken.
TEST_F(WrongTurns, WhoTakesTheParallelStreetIsLedBackWithinSeconds) {
  Drive({{0, 0}, {50, 0}});
  LeadTo({2000, 0});
  Drive({{50, 0}, {100, 0}, {120, 60}, {260, 60}});
  EXPECT_TRUE(HasSaid("uturnasap"));
}
