// The words without a distance, on which a driver acts at once: they must come in time for each of several turns in a
// row, and not before another road that they could mean has been passed.
#include <gtest/gtest.h>

#include "guidance/Streets.h"

namespace {

using Road = Streets::Road;

// The car comes from the south and reaches the first junction at (0, 0).
void RoundaboutAndStreet(Streets& s) {
  s.AddRoundabout({0, 20}).Add({{0, -500}, {0, 0}}).Add({{20, 20}, {500, 20}}).Add({{-20, 20}, {-500, 20}});
  s.Add({{0, 40}, {0, 75}, {0, 600}}).Add({{-500, 75}, {0, 75}, {500, 75}});
}
// The way out and the turn behind it together make a right angle.
void SlantingExit(Streets& s) {
  s.AddRoundabout({0, 20}).Add({{0, -500}, {0, 0}}).Add({{-20, 20}, {-500, 20}}).Add({{0, 40}, {0, 500}});
  s.Add({{20, 20}, {45, 65}, {250, 434}}).Add({{45, 65}, {373, -312}}).Add({{45, 65}, {-200, 250}});
}
void ThreeInARow(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{-500, 0}, {0, 0}, {60, 0}, {500, 0}});
  s.Add({{60, 500}, {60, 0}, {60, -5}, {60, -500}}).Add({{-500, -5}, {60, -5}, {500, -5}});
}
void BackOnAnotherStreet(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {40, 0}, {500, 0}}).Add({{40, 0}, {40, -500}});
}
void TwoStreetsToTheRight(Streets& s) {
  s.Add({{0, -500}, {0, -30}, {0, 0}, {0, 500}}).Add({{0, -30}, {400, -30}}).Add({{0, 0}, {400, 0}});
}
void TwoStreetsCloseTogether(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 15}, {0, 500}}).Add({{0, 0}, {400, 0}}).Add({{0, 15}, {400, 15}});
}
void HalfTurnRightBehindStreet(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 4}, {18, 24}, {420, 470}}).Add({{0, 0}, {400, -60}}).Add({{0, 4}, {-400, 100}});
}
void WideForkBeforeTurn(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {-5, 14}, {-374, -142}}).Add({{0, 0}, {343, 206}}).Add({{-5, 14}, {10, 500}});
}
void RoadBeforeFork(Streets& s) {
  s.Add({{0, -500}, {0, -35}, {0, 0}}).Add({{0, -35}, {-290, 40}}).Add({{0, 0}, {-170, 470}}).Add({{0, 0}, {170, 470}});
}
void CrossingBeforeTrident(Streets& s) {
  s.Add({{0, -500}, {0, -40}, {0, 0}}).Add({{0, 0}, {0, 500}}, {.category = 13});
  s.Add({{-300, -40}, {0, -40}, {300, -40}}).Add({{-400, 330}, {0, 0}, {400, 330}});
}
void RoadBackBeforeTurn(Streets& s) {
  s.Add({{14, -500}, {14, -32}, {0, 0}, {-250, 433}}).Add({{14, -32}, {286, -260}}).Add({{0, 0}, {433, 250}});
}
void BendBeforeTurn(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {24, 32}, {264, 352}}).Add({{0, 0}, {-394, 70}}).Add({{24, 32}, {344, -208}});
}
void RoadBetweenTwoTurns(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{-500, 0}, {0, 0}, {25, 0}, {60, 0}, {500, 0}});
  s.Add({{25, 0}, {25, 400}}).Add({{60, 0}, {60, 400}});
}
void TwoHalfTurns(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 500}}).Add({{0, 0}, {20, 20}, {500, 20}}).Add({{20, 20}, {400, 400}});
}
void SlipLane(Streets& s) {
  s.Add({{0, -500}, {0, 0}, {0, 25}, {0, 500}}).Add({{0, 0}, {25, 25}}, Streets::kOneWay);
  s.Add({{-500, 25}, {0, 25}, {25, 25}, {500, 25}});
}
void FastExit(Streets& s) {
  s.Add({{0, -1500}, {0, 0}, {0, 2000}}, {.speedKmh = 110, .speedBackKmh = 0, .category = 16});
  s.Add({{0, 0}, {100, 500}}, {.speedKmh = 80, .speedBackKmh = 0, .kind = RoadKind::kRamp, .category = 11});
}

}  // namespace

TEST(QuickTurnsTest, TheLastWordComesInTimeAndBehindOtherRoads) {
  constexpr double kEnoughSec = 2;
  const struct {
    void (*draw)(Streets&);
    demo::Vec start, finish;
    const char* expected;
    double maxLeftM = 200;  // Farther from the turn the words could mean another road.
  } cases[] = {
      {RoundaboutAndStreet, {0, -450}, {400, 75}, "cycle 2 exit; turnright; "},
      {RoundaboutAndStreet, {0, -450}, {-400, 75}, "cycle 2 exit; turnleft; "},
      {SlantingExit, {0, -450}, {340, -274}, "cycle 1 exit; turnright; "},
      {ThreeInARow, {0, -450}, {450, -5}, "rightagainright; rightthenleft; "},
      {BackOnAnotherStreet, {0, -450}, {40, -450}, "rightagainright; turnright; "},
      {TwoStreetsToTheRight, {0, -450}, {350, 0}, "turnright; ", 26},
      {TwoStreetsCloseTogether, {0, -450}, {350, 15}, "keepcenter then turnright; turnright; "},
      {HalfTurnRightBehindStreet, {0, -450}, {400, 448}, "keepcenter then turnright; "},
      {WideForkBeforeTurn, {0, -450}, {-282, -103}, "keepcenter then turnleft; turnleft; "},
      {RoadBeforeFork, {0, -450}, {-153, 423}, "keepleft; ", 26},
      {CrossingBeforeTrident, {0, -450}, {0, 450}, "keepcenter; ", 31},
      {RoadBackBeforeTurn, {14, -450}, {390, 225}, "turnright; ", 26},
      {BendBeforeTurn, {0, -450}, {304, -178}, "turnright; ", 40},
      {RoadBetweenTwoTurns, {0, -450}, {60, 350}, "turnright; turnleft; "},
      {TwoHalfTurns, {0, -450}, {450, 20}, "rightagainright; turnright; "},
      {SlipLane, {0, -450}, {450, 25}, "turnright; "},
      {FastExit, {0, -900}, {80, 400}, "keepright highwayexit; "},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE("case " + std::to_string(&one - cases));
    Streets streets;
    one.draw(streets);
    Navigator car(streets.Open());
    ASSERT_TRUE(car.Route({streets.At(one.start), streets.At(one.finish)}));
    const RouteLine line(car.manager.GetRouteAccess().Records());
    std::string heard;
    for (const demo::CarState& state : line.Drive()) {
      car.Receive(line.ToGeo(state.at), state.speedKmh, state.courseDeg);
      car.Step(1000);
      for (const std::string& phrase : std::exchange(car.phrases.said, {})) {
        if (phrase.starts_with("in") || phrase == "finish") continue;
        heard += phrase + "; ";
        const double leftM = car.View().GetDistanceToManeuver();
        EXPECT_GT(leftM, state.speedKmh / 3.6 * kEnoughSec) << phrase;
        EXPECT_LT(leftM, one.maxLeftM) << phrase;
      }
    }
    EXPECT_EQ(heard, one.expected);
  }
}
