#include <gtest/gtest.h>

#include "core/TrApp.h"
#include "gpsrx/TrackReader.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "program/Program.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

TEST(GuidanceStory, TheNextManeuverIsSpokenAndShownAsAnArrow) {
  Story story;
  TrNaviView& view = *GetCoreContext().view;
  jRouteManager& manager = *view.GetRouteManager();
  story.Do([] {
    GetApp().SetRouteStart({46.503, -14.008});
    GetApp().SetRouteFinish({46.497, -13.99});
  });
  const RouteLine line(manager.GetRouteAccess().Records());

  std::vector<std::string> spoken;
  for (const demo::CarState& car : line.Drive()) {
    Fix(story, line.ToGeo(car.at), car.speedKmh, car.courseDeg);
    story.Wait(1000);
    spoken = Spoken(story);
    if (!spoken.empty() && spoken.back().starts_with("turn")) break;
  }
  ASSERT_FALSE(spoken.empty());
  const jRouteResult& route = manager.GetRouteView();
  EXPECT_TRUE(spoken.back().starts_with(route.GetNextKind() == PanelKind::kLeft ? "turnleft" : "turnright"));
  EXPECT_FALSE(route.GetNextRoad().empty());
  EXPECT_NE(route.GetNextRoad(), route.GetCurrentRoad());

  const GeoPoint junction = MapToGeo(route.GetRouteItem(route.GetNextNode())->junctionPoint);
  const auto pictureWithArrowsUpTo = [&](uint32_t scale) {
    story.Do([&] {
      view.Params().scaleDrawRouteManeuver = scale;
      view.SetCamera({.scale = 5000, .centre = junction, .pitchDeg = 0}, false);
      view.Update(kKeptFrame);
    });
    return story.Picture();
  };
  const ScreenPicture without = pictureWithArrowsUpTo(4999);
  EXPECT_EQ(pictureWithArrowsUpTo(1), without);
  EXPECT_NE(pictureWithArrowsUpTo(5000), without);
}

// The widest card of the drive shows it, in towns, between them, and before the finish.
TEST(GuidanceStory, TheNextStreetHasANameAllTheWay) {
  constexpr GeoPoint kOtherTown = {46.4344, -13.932};
  Story story({.screen = {320, 240}});
  const jRouteManager& manager = *GetCoreContext().view->GetRouteManager();
  story.Do([=] {
    GetApp().SetRouteStart({46.503, -14.008});
    GetApp().SetRouteFinish(kOtherTown);
  });
  OpenMenu(story);  // The map behind a menu isn't drawn, which keeps the test quick.
  const RouteLine line(manager.GetRouteAccess().Records());
  for (const demo::CarState& car : line.Drive()) {
    Fix(story, line.ToGeo(car.at), car.speedKmh, car.courseDeg);
    story.Wait(1000);
    ASSERT_TRUE(!GetApp().IsRoute() || !manager.GetRouteView().GetNextRoad().empty()) << car.along;
  }
}

TEST(GuidanceProcess, TheSearchFindsTheRecordedDriveAndItsFixesBecomeATrack) {
  DemoDevice device;
  std::ofstream(device.Root() + "/device.ini", std::ios::app) << "COM1=\\Navi\\drive.nmea\n";
  for (const char* key : {"subset_autostartgps", "track"}) device.SetSetting(key, "1");
  Program program(device);
  ASSERT_TRUE(program.HasLogged("command GPSOn COM1 baud4800 timeSync0 timeSyncMin1000 pause0"));
  std::this_thread::sleep_for(std::chrono::milliseconds(2500));  // the recording plays in real time
  Program::Send(platform::WM_CLOSE);
  ASSERT_EQ(program.Wait(), 0);
  const std::string name = std::filesystem::directory_iterator(device.Path("Tracks"))->path().filename();
  EXPECT_NEAR(ParseTrack(device.Read("Tracks/" + name), u"plt").at(0).points.at(0).latitude, 46.5, 0.01);
}
