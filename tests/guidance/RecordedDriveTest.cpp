#include <gtest/gtest.h>

#include <sstream>

#include "ObjectClasses.h"
#include "charts/Charts.h"
#include "guidance/Streets.h"
#include "support/DemoDevice.h"
#include "support/Folders.h"

namespace {

std::string PromptFile(const std::string& language, const std::string& word) {
  return BuildFolder() + "/test-device/Navi/Voice/" + language + "/default/" + word + "." + language + ".wav";
}

// How long the words take when their samples are joined into one sound.
double SecondsOf(const std::string& phrase, const std::string& language) {
  constexpr double kHeaderBytes = 44, kBytesPerSecond = 44100;
  std::istringstream words(phrase);
  double seconds = 0;
  for (std::string word; words >> word;) {
    seconds += (std::filesystem::file_size(PromptFile(language, word)) - kHeaderBytes) / kBytesPerSecond;
  }
  return seconds;
}

// North for 1.2 km, right onto a bridge, round three quarters of a roundabout, and left soon before the finish.
class RecordedDriveTest : public testing::Test {
protected:
  RecordedDriveTest() {
    streets.Add({{0, -100}, {0, 600}, {0, 1200}, {0, 1500}}).Add({{-300, 600}, {0, 600}, {300, 600}});
    streets.Add({{0, 1200}, {300, 1200}}, {.kind = RoadKind::kBridge}).Add({{300, 1200}, {680, 1200}});
    streets.AddRoundabout({700, 1200}).Add({{700, 1180}, {700, 900}}).Add({{720, 1200}, {1000, 1200}});
    streets.Add({{700, 1220}, {700, 1700}, {700, 1900}}).Add({{700, 1700}, {400, 1700}});
    car.emplace(streets.Open());
    EXPECT_TRUE(car->Route({streets.At({0, 0}), streets.At({550, 1700})}));
    line.emplace(car->manager.GetRouteAccess().Records());
    drive = line->Drive();
  }

  void DriveSecond(const demo::CarState& state) {
    car->Receive(line->ToGeo(state.at), state.speedKmh, state.courseDeg);
    for (int tick = 0; tick < 10; ++tick) car->Step(100);
  }

  Streets streets;
  std::optional<Navigator> car;
  std::optional<RouteLine> line;
  std::vector<demo::CarState> drive;
};

}  // namespace

TEST_F(RecordedDriveTest, GivesItsPromptsAndEachEndsBeforeItsJunction) {
  for (auto now = drive.begin(); now != drive.end(); ++now) {
    const size_t said = car->phrases.said.size();
    DriveSecond(*now);
    if (car->phrases.said.size() == said) continue;
    const double junction = line->nodeEnds[0][car->View().GetNextNode()];
    const auto there = std::find_if(now, drive.end() - 1, [&](const demo::CarState& s) { return s.along >= junction; });
    for (const char* language : {"en", "ru"}) {
      EXPECT_LT(SecondsOf(car->phrases.said.back(), language), there - now - 1) << car->phrases.said.back();
    }
  }
  const std::vector<std::string> expected = {"in0500 turnright tobridge",
                                             "in0150 turnright tobridge",
                                             "turnright tobridge",
                                             "in0500 cycle 3 exit",
                                             "in0150 cycle 3 exit",
                                             "cycle 3 exit",
                                             "in0400 turnleft then in0150 finish",
                                             "in0150 turnleft then in0150 finish",
                                             "turnleft then in0150 finish",
                                             "finish"};
  EXPECT_EQ(car->phrases.said, expected);
  EXPECT_EQ(car->arrivals, std::vector<std::u16string>{u"@finish"});
}

TEST_F(RecordedDriveTest, ThePanelsReadWhatLiesAheadUntilTheRouteIsDeleted) {
  const auto passed = std::ranges::find_if(drive, [](const demo::CarState& state) { return state.along > 400; });
  std::for_each(drive.begin(), passed, [&](const demo::CarState& state) { DriveSecond(state); });
  const jRouteResult& view = car->View();
  EXPECT_EQ(std::pair(view.GetNextKind(), view.GetAfterKind()), std::pair(PanelKind::kRight, PanelKind::kRoundabout));
  EXPECT_NEAR(view.GetDistanceToManeuver(), 1200 - passed->along, 10);
  EXPECT_NEAR(view.GetDistanceNextToAfter(), 680, 2);
  EXPECT_NEAR(view.GetDistanceToEnd(), Length(line->points) - passed->along, 10);
  EXPECT_NEAR(view.GetTimeToEnd(), drive.end() - passed, 25);
  const jRouteRecord& record = view.GetManeuvers()->route;
  const size_t segment = view.GetPolylinePosition();
  EXPECT_NEAR(std::lerp(record.points[segment].y, record.points[segment + 1].y, view.GetSegmentFraction()) / -10,
              passed->along, 10);

  EXPECT_FALSE(car->Route({}));
  std::for_each(passed, drive.end() - 1, [&](const demo::CarState& state) { DriveSecond(state); });
  EXPECT_TRUE(car->phrases.said.empty() && car->arrivals.empty());
  EXPECT_EQ(view.GetDistanceToManeuver(), -1);
  RoadElementInfo road;
  EXPECT_TRUE(car->manager.GetCurEdgeInfo(road));  // the car is still followed
}

TEST(DemoDriveTest, TheRecordingKeepsToNamedRoads) {
  MapFolder folder;
  const demo::Country country = demo::MakeCountry({});
  ASSERT_TRUE(demo::WriteRegionChart(country, country.regions[0], 1, u"\\Maps\\West.trmap"));
  Start start;
  Navigator car(start.maps);
  const std::string recording = demo::RecordDrive(country);
  size_t named = 0;
  for (size_t at = 0; at < recording.size(); at += 480) {
    car.Receive(std::string_view(recording).substr(at, 480));
    car.Step(1000);
    RouteEndpoint fix, onRoad;
    ASSERT_TRUE(car.View().GetPosition(fix) && car.View().GetRoutePosition(onRoad));
    EXPECT_LT(GeoDistanceMeters(fix.position, onRoad.position), 40) << at / 480;
    named += !car.View().GetCurrentRoad().empty();
  }
  EXPECT_GT(named, 300);
}

// The frame in which the car arrives may stay on the screen for seconds.
TEST(DemoDriveTest, TheStreetIsStillNamedInTheStepThatEndsTheRoute) {
  MapFolder folder;
  const demo::Country country = demo::MakeCountry({});
  ASSERT_TRUE(demo::WriteRegionChart(country, country.regions[0], 1, u"\\Maps\\West.trmap"));
  Start start;
  Navigator car(start.maps);
  ASSERT_TRUE(car.Route({{46.503, -14.008}, {46.497, -13.99}}));
  const RouteLine line(car.manager.GetRouteAccess().Records());
  for (const demo::CarState& state : line.Drive()) {
    car.Receive(line.ToGeo(state.at), state.speedKmh, state.courseDeg);
    for (int tick = 0; tick < 10 && car.arrivals.empty(); ++tick) car.Step(100);
  }
  ASSERT_EQ(car.arrivals.size(), 1u);
  EXPECT_FALSE(car.View().GetCurrentRoad().empty());
}

TEST(DemoDriveTest, EveryWarnedSignHasAPrompt) {
  for (const ObjectTopic& topic : kObjectTopics) {
    for (const ObjectCategory& category : topic.categories) {
      if (!(std::stoi(category.flags + 2, nullptr, 2) & 0x20)) continue;
      for (const ObjectClass& sign : category.classes) {
        std::string word = sign.acronym;
        std::ranges::transform(word, word.begin(), [](char c) { return std::tolower(c); });
        EXPECT_TRUE(std::filesystem::exists(PromptFile("en", word)) && std::filesystem::exists(PromptFile("ru", word)))
            << word;
      }
    }
  }
}

TEST(DemoDriveTest, GuidanceLeadsOutOfAYardOverABorderAndIntoAnother) {
  DemoDevice device;
  WorkSpace workSpace;
  MapsDocument maps(workSpace, u"\\Navi\\TrMaps", u"\\Navi\\TrMaps");
  maps.Load();
  Navigator car(maps);
  ASSERT_TRUE(car.Route({{46.496758, -13.997989}, {46.405362, -13.632946}}));
  const RouteLine line(car.manager.GetRouteAccess().Records());
  std::vector<demo::CarState> drive = line.Drive();
  drive.insert(drive.end(), 5, drive.back());
  size_t secondsUnguided = 0;
  for (const demo::CarState& state : drive) {
    car.Receive(line.ToGeo(state.at), state.speedKmh, state.courseDeg);
    for (int quarter = 0; quarter < 4; ++quarter) car.Step(250);
    secondsUnguided += car.manager.IsRoute() && car.View().GetDistanceToManeuver() < 0;
  }
  EXPECT_LT(secondsUnguided, 15);
  EXPECT_EQ(car.arrivals, std::vector<std::u16string>{u"@finish"});
  for (const char* word : {"fromyard", "mapchange", "toyard"}) {
    EXPECT_TRUE(std::ranges::any_of(car.phrases.said, [&](auto& phrase) { return phrase.find(word) != phrase.npos; }))
        << word;
  }
}
