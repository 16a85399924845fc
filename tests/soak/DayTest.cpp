// Twenty-four hours of driving on the test clock, through dusk, midnight and the wrap of the tick count.
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace {

constexpr uint32_t kHourMs = 3'600'000;

// What the process holds.
struct Holdings {
  Holdings() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
      if (line.starts_with("RssAnon:")) memoryKb = std::stol(line.substr(8));
      if (line.starts_with("Threads:")) threads = std::stol(line.substr(8));
    }
    files = std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  }
  long memoryKb = 0, threads = 0, files = 0;
};

struct Day : testing::Test {
  static const jRouteAccess& Route() { return GetCoreContext().view->GetRouteManager()->GetRouteAccess(); }
  int Below(int limit) { return static_cast<int>(random() % limit); }
  GeoPoint Somewhere() { return {town.lat + (Below(200) - 60) * 1e-4, town.lon + (Below(300) - 100) * 1e-4}; }

  void Park(int seconds) {
    for (int i = 0; i < seconds; ++i) {
      Fix(story, car);
      story.Wait(1000);
    }
  }
  void DriveOn(size_t seconds) {
    if (!GetApp().IsRoute()) return;
    DriveRoute(story, Route(), seconds);
    if (GetApp().GetCarPosition().point.IsSet()) car = GetApp().GetCarPosition().point;
  }
  void Search() {
    constexpr std::u16string_view kPages[] = {u"address", u"POI", u"last10", u"bookmarks", u"r_listing"};
    story.Command(kPages[Below(std::size(kPages))]);
    Type(story, u"k");
    story.Wait(3000);
    EXPECT_TRUE(CloseScreens(story));
  }
  void ServeJam() {
    if (!GetApp().IsRoute()) return;
    const std::vector<int32_t>& ways = Route().Records()[Route().GetRecordCount() / 2].ways;
    server.Put("1.jams", std::to_string(ways[ways.size() / 2]) + " 0 30 2");
    story.Command(u"rs_refresh");
  }

  // A new finish, and something that happens on the way there.
  void Trip() {
    Park(3);
    Search();
    story.Do([finish = Somewhere()] { GetApp().SetRouteFinish(finish); });
    DriveOn(30 + Below(60));
    switch (Below(5)) {
      case 0:
        ServeJam();
        break;
      case 1:  // a wrong turn
        Drive(story, {car, {car.lat + 0.001, car.lon - 0.001}});
        break;
      case 2:  // a tunnel
        story.Wait(130'000);
        break;
      case 3:
        server.SetFault("jams", {Below(2) ? navserv::Fault::kRefuse : navserv::Fault::kNone});
        break;
    }
    DriveOn(900);
    arrivals += !GetApp().IsRoute();
    CloseScreens(story);
    story.HostCommands().clear();
  }

  Story story{{.screen = {480, 272}, .started = false, .firstTick = 0u - 5 * kHourMs}};
  TestServer server;
  std::mt19937 random{1};
  GeoPoint town, car;
  int arrivals = 0;
};

}  // namespace

TEST_F(Day, MemoryThreadsAndFilesAreLevelAfterTheFirstHour) {
  story.Device().SetSetting("track", "1");
  ASSERT_TRUE(story.Start());
  car = town = GetApp().GetCameraState();
  story.Do([] { GetApp().SetGpsOn(true); });
  const uint32_t start = platform::TickCount();
  std::optional<Holdings> level;
  int nights = 0;
  for (uint32_t hour = 1; hour <= 24; ++hour) {
    while (platform::TickCount() - start < hour * kHourMs) Trip();
    ASSERT_TRUE(story.IsRunning());
    nights += GetApp().IsNightPalette();
    const Holdings now;
    std::printf("hour %2u: %ld kB, %ld threads, %ld files, %d arrivals\n", hour, now.memoryKb, now.threads, now.files,
                arrivals);
    std::fflush(stdout);
    if (!level) level = now;
    // A session that is under way holds a thread and a socket, and so does the server's end of it.
    constexpr long kUnderWay = 6, kSlackKb = 6000;
    EXPECT_LE(now.memoryKb, level->memoryKb + kSlackKb);
    EXPECT_LE(now.threads, level->threads + kUnderWay);
    EXPECT_LE(now.files, level->files + kUnderWay);
  }
  EXPECT_GT(arrivals, 100);
  EXPECT_TRUE(nights >= 5 && nights <= 10) << nights;
}
