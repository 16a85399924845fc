// Twenty-four hours of driving on the test clock, through dusk, midnight and the wrap of the tick count. Whatever is meant
// to happen is counted only when the program has shown that it noticed. DAY_HOURS shortens the day, for a profiler.
#include <gtest/gtest.h>
#include <malloc.h>

#include <fstream>
#include <random>

#include "TrUtils/Geo.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "soak/Environment.h"
#include "support/CommunityPeer.h"
#include "support/StoryDrive.h"
#include "support/StorySearch.h"
#include "support/TestServer.h"

namespace {

using navserv::Fault;

constexpr uint32_t kHourMs = 3'600'000;
constexpr int kWholeDay = 24;
constexpr int kJamsUpToDate = 1, kJamsFailed = 6;  // the numbers of the icons

// What the process holds.
struct Holdings {
  Holdings() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
      if (line.starts_with("RssAnon:")) residentKb = std::stol(line.substr(8));
      if (line.starts_with("Threads:")) threads = std::stol(line.substr(8));
    }
    files = std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    const struct mallinfo2 heap = mallinfo2();
    heapKb = static_cast<long>((heap.uordblks + heap.hblkhd) / 1024);
  }
  long residentKb = 0, heapKb = 0, threads = 0, files = 0;
};

int64_t LocalDay() {
  const int64_t seconds = platform::UtcMicros() / 1'000'000;
  return (seconds + platform::ZoneOffsetSec(seconds)) / 86'400;
}

struct Day : testing::Test {
  static const jRouteAccess& Route() { return GetCoreContext().view->GetRouteManager()->GetRouteAccess(); }
  static bool RouteTakes(int32_t way) {
    return std::ranges::any_of(Route().Records(), [way](const jRouteRecord& record) {
      return record.layer == RouterKind::kRoads && std::ranges::count(record.ways, way) != 0;
    });
  }
  // The last way of the route that is still so far from its finish that there may be another. 0 when there is none.
  static int32_t WayAhead() {
    constexpr size_t kBeforeFinish = 6;
    for (const jRouteRecord& record : Route().Records()) {
      if (record.layer == RouterKind::kRoads && record.ways.size() > 2 * kBeforeFinish) {
        return record.ways[record.ways.size() - kBeforeFinish];
      }
    }
    return 0;
  }
  int Below(size_t limit) { return static_cast<int>(random() % limit); }
  GeoPoint Somewhere() { return {town.lat + (Below(200) - 60) * 1e-4, town.lon + (Below(300) - 100) * 1e-4}; }
  void Count(const std::string& what, bool happened = true) { seen[what] += happened; }

  // ---- The car

  void Park(int seconds) {
    for (int i = 0; i < seconds; ++i) {
      Fix(story, car);
      story.Wait(1000);
    }
  }
  bool ParkUntil(const std::function<bool()>& condition, int mostSeconds) {
    while (!condition() && mostSeconds-- > 0) Park(1);
    return condition();
  }
  void NoteCar() {
    if (GetApp().GetCarPosition().point.IsSet()) car = GetApp().GetCarPosition().point;
  }
  void DriveOn(size_t seconds) {
    if (!GetApp().IsRoute()) return;
    DriveRoute(story, Route(), seconds);
    NoteCar();
    Count("phrases", !Spoken(story).empty());
  }

  // ---- Where to

  void BrowseAList() {
    constexpr std::u16string_view kPages[] = {u"POI", u"last10", u"bookmarks", u"trinhis"};
    story.Command(kPages[Below(std::size(kPages))]);
    Type(story, u"k");
    story.Wait(3000);
    Count("lists", TopScreen());
    EXPECT_TRUE(CloseScreens(story));
  }
  void SearchAStreet() {
    constexpr std::u16string_view kLetters = u"bdgklmprstv";
    const std::u16string clear(30, u'\b');
    const GeoPoint before = GetApp().GetRoutePoints()->GetFinish();
    story.Command(u"address");
    if (FindCell(u"search_country")) Pick(story, u"search_country", u"Lirnija");  // Later it is remembered.
    Pick(story, u"search_town", clear + u"Kamengrad");
    Pick(story, u"search_street", clear + kLetters[Below(kLetters.size())]);
    TapOn(story, u"search_action_finish");
    if (TopScreen()) story.Press(kKeyEnter);
    CloseScreens(story);
    Count("searches that gave a route", GetApp().IsRoute() && FinishDistanceM(before) > 1);
  }

  // ---- What happens on the way

  void MeetAJam() {
    const int32_t way = WayAhead();
    if (way == 0) return;
    server.Put("1.jams", std::to_string(way) + " 0 10 1");
    story.Command(u"rs_refresh");
    Count("jams driven around", ParkUntil([way] { return !RouteTakes(way); }, 5) && GetApp().IsRoute());
  }
  void TurnWrongly() {
    const std::vector<int32_t> before = Route().Records().front().ways;
    Drive(story, {car, OffsetPoint(car, 250, Below(360))});
    NoteCar();
    Park(3);
    Count("wrong turns with a new route", GetApp().IsRoute() && Route().Records().front().ways != before);
  }
  void LoseTheSignal() {
    story.Wait(130'000);
    const bool wasLost = !GetApp().GetCarPosition().point.IsSet();
    Park(4);
    Count("signals lost and found", wasLost && GetApp().GetCarPosition().point.IsSet());
  }
  void LoseTheServer() {
    const auto serve = [this](Fault fault) {
      for (const char* role : {"jams", "passages", "dpoi", "addp", "mess", "moni", "news"})
        server.SetFault(role, fault);
      story.Command(u"rs_refresh");
      Park(3);
      return GetApp().GetJamsState();
    };
    const bool wasMissed = serve(Below(2) ? Fault{Fault::kRefuse} : Fault{Fault::kCut, 3}) == kJamsFailed;
    DriveOn(120);
    Count("servers gone and back", serve({}) == kJamsUpToDate && wasMissed);
  }
  void GetAMessageAndReply() {
    using enum FieldId;
    CommunityPeer bob(server, u"bob");
    const std::u16string question = FormatWide(u"Where are you, %d?", Below(1000));
    bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(kLogin, u"guest").Text(kText, question));
    if (!ParkUntil([&] { return TopScreen() && ScreenShows(question); }, 200)) return;
    TapOn(story, u"@g_reply");
    Choose(story, u"@message");
    Type(story, u"On my way");
    story.Press(kKeyEnter);
    TapOn(story, u"StdButtonNext");
    Park(10);
    CloseScreens(story);
    const auto isReply = [](const OnlineMessage& message) { return message.Text(kText) == u"On my way"; };
    Count("messages read and answered", std::ranges::any_of(bob.Poll(), isReply));
  }

  // A new finish, and something that happens on the way there. Each thing has its turn within the first hour.
  void Trip() {
    constexpr void (Day::*kIncidents[])() = {&Day::MeetAJam, &Day::TurnWrongly, &Day::LoseTheSignal,
                                             &Day::LoseTheServer, &Day::GetAMessageAndReply};
    const uint32_t firstTick = platform::TickCount();
    const int64_t firstDay = LocalDay();
    const bool wasNight = GetApp().IsNightPalette();
    Park(3);
    BrowseAList();
    if (trips % 2 == 0) {
      SearchAStreet();
    } else {
      story.Do([finish = Somewhere()] { GetApp().SetRouteFinish(finish); });
    }
    Count("new routes", GetApp().IsRoute());
    DriveOn(20 + Below(40));
    if (GetApp().IsRoute()) (this->*kIncidents[trips % std::size(kIncidents)])();
    ++trips;
    DriveOn(900);
    Count("arrivals", !GetApp().IsRoute());
    CloseScreens(story);
    if (GetApp().IsRoute()) story.Do([] { GetApp().DeleteRoute(); });
    story.HostCommands().clear();

    Count("wraps of the tick count", platform::TickCount() < firstTick);
    Count("midnights", LocalDay() != firstDay);
    Count("dusks", !wasNight && GetApp().IsNightPalette());
    Count("dawns", wasNight && !GetApp().IsNightPalette());
  }

  void ExpectEverythingHappened() {
    for (const char* once : {"wraps of the tick count", "midnights", "dusks", "dawns"})
      EXPECT_EQ(seen[once], 1) << once;
    for (const char* often : {"jams driven around", "wrong turns with a new route", "signals lost and found",
                              "servers gone and back", "messages read and answered", "searches that gave a route"}) {
      EXPECT_GE(seen[often], kWholeDay) << often;
    }
    for (const char* usual : {"lists", "new routes", "phrases", "arrivals"}) {
      EXPECT_GE(seen[usual], trips * 8 / 10) << usual;
    }
  }

  Story story{{.screen = {480, 272}, .started = false, .firstTick = 0u - 5 * kHourMs - kHourMs / 2}};
  TestServer server;
  std::mt19937 random{1};
  GeoPoint town, car;
  int trips = 0;
  std::map<std::string, int> seen;
};

}  // namespace

TEST_F(Day, MemoryThreadsAndFilesAreLevelAfterTheFirstHour) {
  server.Record(false);  // What it keeps would count as the program's.
  server.Put("friends.txt", "mira|Mira|1|Hello!|||30|46.51|-14.01|46.52|-14.01\n");
  server.Put("reports.txt", "2|46.503|-14.008|5|\n0|46.505|-14.002|5|Market today\n");
  story.Device().SetSetting("track", "1");
  ASSERT_TRUE(story.Start());
  car = town = GetApp().GetCameraState();
  story.Do([] { GetApp().SetGpsOn(true); });
  const uint32_t start = platform::TickCount(), hours = FromEnvironment("DAY_HOURS", kWholeDay);
  std::optional<Holdings> level;
  for (uint32_t hour = 1; hour <= hours; ++hour) {
    const int arrivalsBefore = seen["arrivals"];
    while (platform::TickCount() - start < hour * kHourMs) Trip();
    ASSERT_TRUE(story.IsRunning());
    EXPECT_GT(seen["arrivals"], arrivalsBefore);
    const Holdings now;
    std::printf("hour %2u: %ld kB resident, %ld kB of heap in use, %ld threads, %ld files, %d trips\n", hour,
                now.residentKb, now.heapKb, now.threads, now.files, trips);
    std::fflush(stdout);
    if (!level) level = now;
    // A session that is under way holds a thread and a socket, and so does the server's end of it.
    constexpr long kUnderWay = 4;
    // The image cache goes on filling with the pictures of maneuvers, of which the skin has only so many. Dusk empties it.
    constexpr long kHeapSlackKb = 1000, kResidentSlackKb = 2000;
    EXPECT_LE(now.heapKb, level->heapKb + kHeapSlackKb);
    EXPECT_LE(now.residentKb, level->residentKb + kResidentSlackKb);
    EXPECT_LE(now.threads, level->threads + kUnderWay);
    EXPECT_LE(now.files, level->files + kUnderWay);
  }
  for (const auto& [what, count] : seen) std::printf("%s: %d\n", what.c_str(), count);
  if (hours == kWholeDay) ExpectEverythingHappened();
}
