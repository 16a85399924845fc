#include "VmJCore/Route/follow/EdgeTracker.h"

#include <gtest/gtest.h>

#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/follow/ApproachDetector.h"
#include "VmJCore/Route/result/GuidanceTypes.h"

namespace {

// A street that runs east in three elements of 200 m; the second one's points run the other way.
Bytes Street() {
  RoadChart chart;
  chart.Add({{0, 0}, {2000, 0}}, {.from = 0, .to = 1});
  chart.Add({{4000, 0}, {2000, 0}}, {.from = 2, .to = 1});
  chart.Add({{4000, 0}, {6000, 0}}, {.from = 2, .to = 3});
  return chart.Build();
}

std::shared_ptr<ManeuverList> RouteOver(std::initializer_list<int32_t> ways) {
  auto list = std::make_shared<ManeuverList>();
  for (const int32_t way : ways) {
    list->nodes.emplace_back().edge.element = way;
    list->route.items.emplace_back();
  }
  list->BuildIndex();
  return list;
}

class EdgeTrackerTest : public testing::Test {
protected:
  // One fix a second.
  void Drive(int seconds, double speedKmh) {
    for (; seconds > 0; --seconds, eastM += speedKmh / 3.6, tick += 1000) {
      RouteEndpoint fix;
      fix.position = device.router->Source().SheetToGeo({eastM * 10, 30});
      fix.courseDeg = 90;
      fix.speedKmh = speedKmh;
      tracker.OnFix(*device.router, nullptr, fix, tick, 30);
      questions += tracker.Passages().TakeJamSuspicion();
    }
  }
  std::vector<PassageRecord> Passages() {
    std::vector<PassageRecord> passages;
    for (PassageRecord passage; tracker.Passages().PopPassage(passage);) passages.push_back(passage);
    return passages;
  }

  RoadDevice device{Street()};
  jEdgeTracker tracker;
  double eastM = 95;
  uint32_t tick = 0xFFFFC000;
  int questions = 0;
};

}  // namespace

TEST_F(EdgeTrackerTest, TimesThePassageOfEachWay) {
  Drive(45, 36);
  EXPECT_EQ(tracker.GetWay(), 3);
  const std::vector<PassageRecord> passages = Passages();
  ASSERT_EQ(passages.size(), 2);
  EXPECT_EQ(std::pair(passages[0].way, passages[1].way), std::pair(1, -2));
  EXPECT_NEAR(passages[0].entryPercent, 48, 1);
  for (const PassageRecord& passage : passages) {
    EXPECT_NEAR(passage.exitTick - passage.entryTick, 200 * (passage.exitPercent - passage.entryPercent), 300);
  }
  EXPECT_GT(passages[1].exitPercent - passages[1].entryPercent, 90);
}

// The traffic service makes jams of the passages, for everybody.
TEST_F(EdgeTrackerTest, AnHourOfParkingBesideTheStreetIsNoJam) {
  Drive(5, 36);
  Drive(3600, 0);
  Drive(35, 36);
  EXPECT_EQ(tracker.GetWay(), 3);
  const std::vector<PassageRecord> passages = Passages();
  EXPECT_FALSE(passages.empty());
  for (const PassageRecord& passage : passages) EXPECT_LT(passage.exitTick - passage.entryTick, 60'000u);
}

TEST_F(EdgeTrackerTest, AsksOnceAboutALongStandstillAfterDriving) {
  Drive(200, 0);
  Drive(3, 36);
  Drive(180, 0);
  EXPECT_EQ(questions, 0);
  Drive(600, 0);
  EXPECT_EQ(questions, 1);
  tracker.Passages().AnswerJamSuspicion(true);
  const std::vector<PassageRecord> report = Passages();
  ASSERT_EQ(report.size(), 1);
  EXPECT_EQ(std::tuple(report[0].way, report[0].entryTick, report[0].exitTick), std::tuple(1, 0, 0));
}

TEST_F(EdgeTrackerTest, BeginsAnewAfterALongGap) {
  Drive(3, 36);
  tick += 30'000;
  eastM = 500;
  Drive(1, 36);
  EXPECT_EQ(tracker.GetWay(), 3);
  EXPECT_TRUE(Passages().empty());
}

TEST_F(EdgeTrackerTest, ACarThatStartsOffIsSoonPutOnTheWayThatItDrives) {
  for (const double parkedM : {100, 300}) {
    tick += 30'000;
    eastM = parkedM;
    Drive(3, 0);
    Drive(2, 15);
    EXPECT_EQ(tracker.GetWay(), parkedM == 100 ? 1 : -2);
  }
}

// A route round the block begins and ends on the same road. New traffic only changes its times.
TEST_F(EdgeTrackerTest, ARouteThatStaysGoesOnWhereTheCarIs) {
  tracker.SetRoute(RouteOver({1, -2, 1}));
  Drive(20, 36);
  EXPECT_EQ(tracker.GetRouteIndex(), 1);
  eastM = 20;
  tick += 30'000;
  Drive(5, 36);
  EXPECT_EQ(tracker.GetRouteIndex(), 2);
  tracker.SetRoute(RouteOver({1, -2, 1}));
  EXPECT_EQ(tracker.GetRouteIndex(), 2);
}

// Else the driver would see the next turn while he waits for this one.
TEST_F(EdgeTrackerTest, ACarThatWaitsAtARedLightHasNotPassedTheJunction) {
  tracker.SetRoute(RouteOver({1, -2, 3}));
  Drive(10, 36);
  eastM = 207;  // The receiver's position drifts.
  Drive(60, 0);
  EXPECT_EQ(tracker.GetRouteIndex(), 0);
  Drive(3, 15);
  EXPECT_EQ(tracker.GetRouteIndex(), 1);
}

// While it waits, the receiver's position drifts onto the crossing road.
TEST(EdgeTracker, AWaitingCarKeepsTheRoadOnWhichItCame) {
  RoadChart chart;
  chart.Add({{0, 0}, {2000, 0}}, {.from = 0, .to = 1});
  chart.Add({{2000, -2000}, {2000, 0}}, {.from = 2, .to = 1});
  chart.Add({{2000, 0}, {2000, 2000}}, {.from = 1, .to = 3});
  RoadDevice device{chart.Build()};
  for (const double noiseDeg : {0, 180}) {
    jEdgeTracker tracker;
    for (int second = 0; second < 90; ++second) {
      const bool waits = second >= 15;
      RouteEndpoint fix;
      fix.position = device.router->Source().SheetToGeo(waits ? PointD{2010, 80} : PointD{450.0 + 100 * second, 0});
      fix.courseDeg = waits ? noiseDeg : 90;
      fix.speedKmh = waits ? 0 : 36;
      tracker.OnFix(*device.router, nullptr, fix, 1000 * second, 30);
    }
    EXPECT_EQ(tracker.GetWay(), 1);
    // In a jam it turns off so slowly that the receiver takes it to be standing.
    for (int second = 0; second < 40; ++second) {
      RouteEndpoint fix;
      fix.position = device.router->Source().SheetToGeo({2000, 80 + 5.0 * second});
      fix.courseDeg = noiseDeg;
      fix.speedKmh = 0;
      tracker.OnFix(*device.router, nullptr, fix, 90'000 + 1000 * second, 30);
    }
    EXPECT_EQ(std::abs(tracker.GetWay()), 3);
  }
}

TEST(ApproachDetectorTest, ReportsAnArrivalWhenCloseOrNoLongerApproaching) {
  // The distances come two seconds apart; the answer is the step that arrives.
  const std::pair<std::vector<double>, int> cases[] = {
      {{40, 35, 35, 35, 35}, -1}, {{25, 2.5}, 1}, {{25, 24, 24, 24}, 3}, {{29, 28, 27, 26, 25}, -1}, {{20, 50, 80}, 2}};
  for (const auto& [distances, expected] : cases) {
    jApproachDetector detector(30);
    detector.Enable();
    int arrived = -1;
    for (int i = 0; i < std::ssize(distances) && arrived < 0; ++i) {
      if (detector.Step(distances[i], 2000 * i)) arrived = i;
    }
    EXPECT_EQ(arrived, expected);
  }
}
