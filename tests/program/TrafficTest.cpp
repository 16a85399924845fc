// Traffic in the whole program, with navserv as its server.
#include <gtest/gtest.h>

#include <chrono>
#include <set>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/wire/Crc.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/graph/jRouUpdate.h"
#include "VmJCore/Route/result/RouteRecord.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "charts/Charts.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "platform/Clock.h"
#include "platform/Messages.h"
#include "support/Navigator.h"
#include "support/PowerCut.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"
#include "support/TripDuties.h"

namespace {

using navserv::Fault;

// Across the capital.
constexpr GeoPoint kStart = {46.492, -14.014}, kFinish = {46.509, -13.985};

struct TrafficTest : testing::Test {
  TrafficTest() {
    story.Start();
    story.Do([] {
      GetApp().SetRouteStart(kStart);
      GetApp().SetRouteFinish(kFinish);
    });
    story.Wait(4000);
    usual = Route();
    middle = usual.ways[usual.ways.size() / 2];
  }

  static const jRouteAccess& Access() { return GetCoreContext().view->GetRouteManager()->GetRouteAccess(); }
  static jRouteRecord Route() {
    const auto records = Access().Records();
    return *std::ranges::find(records, RouterKind::kRoads, &jRouteRecord::layer);
  }
  static bool RouteTakes(int32_t way) { return std::ranges::count(Route().ways, way) != 0; }

  void ServeJam(int32_t way, int speedKmh, int minutes = 90) {
    server.Put("1.jams", std::to_string(way) + " 0 " + std::to_string(minutes) + " " + std::to_string(speedKmh));
    Refresh();
  }
  // The road update closes the way.
  void ServeUpdate(int32_t way) {
    MemoryByteStream update;
    update.Write("CUPD", 4);
    update.WriteValue(std::array<uint32_t, 4>{4, 1, 0, 0});
    update.WriteValue(uint16_t{0});
    update.WriteValue(std::array<uint32_t, 5>{0, 0, 1, static_cast<uint32_t>(std::abs(way)) << 8, 0});
    server.Put("1.upd", update.Bytes());
    Refresh();
  }
  void Refresh() {
    story.Command(u"rs_refresh");
    story.Wait(2500);
  }
  void LetPassMinutes(int minutes) { platform::SetUtcMicros(platform::UtcMicros() + minutes * 60'000'000LL); }

  Story story{{.started = false}};
  TestServer server;
  jRouteRecord usual;
  int32_t middle = 0;
};

bool IsRed(const uint8_t* pixel) { return pixel[2] > 240 && pixel[1] < 60 && pixel[0] < 20; }

// Replaces the capital's chart by its bare roads, with a forecast: on every day this way crawls from noon to midnight, UTC.
void WriteChartWithAfternoonJam(const ChartRecord& old, int32_t way) {
  const demo::Country country = demo::MakeCountry({});
  const demo::Region& region = country.regions[0];
  demo::ChartWriter chart(u"\\Navi\\TrMaps\\West.trmap", demo::BoundsOf(country, region.box.Grown(60)),
                          GeoToMap(kStart));
  demo::SetIdentity(chart, {1, region.title, 800'000, 50'000});
  demo::AddRoads(chart, country, region, 1);
  demo::AddCoverage(chart, country, region.box, 1);

  MemoryByteStream afternoon, forecast;
  afternoon.WriteValue(std::array<int32_t, 3>{1, way, 0});
  afternoon.WriteValue(uint8_t{1});
  forecast.Write("JVS01", 5);
  forecast.WriteValue(old.mapId);
  forecast.WriteValue(static_cast<uint16_t>(old.version));
  forecast.WriteValue(std::array<uint32_t, 2>{0, old.roadElements});
  forecast.WriteValue(std::array<uint8_t, 11>{1, 1, 0, 0, 0, 0, 0, 0, 0, 2, 0});  // one period, one profile, two slots
  forecast.WriteValue(std::array{0u, 0u, afternoon.Size(), Crc32(afternoon.Bytes().data(), afternoon.Size())});
  forecast.Write(afternoon.Bytes().data(), afternoon.Size());
  chart.AddMember(ChartText::kJamStatistics, "forecast", forecast.Bytes());
  ASSERT_TRUE(chart.Finish());
}

}  // namespace

TEST_F(TrafficTest, ASmallJamChangesTheTimeAndALargeOneTheWayUntilItIsStale) {
  const double usualKmh = usual.items[usual.ways.size() / 2].speed * 3.6;
  ServeJam(middle, static_cast<int>(usualKmh / 2));
  EXPECT_EQ(Route().ways, usual.ways);
  EXPECT_GT(Route().timeSec, usual.timeSec + 1);

  ServeJam(middle, 1);
  EXPECT_FALSE(RouteTakes(middle));

  server.SetFault("jams", {Fault::kRefuse});
  story.Restart();
  story.Wait(4000);
  EXPECT_FALSE(RouteTakes(middle));
  story.Stop();
  LetPassMinutes(61);
  story.Start();
  EXPECT_EQ(Route().ways, usual.ways);
}

TEST_F(TrafficTest, TheArrivalCountsAJamBehindTheNextStop) {
  story.Do([] { GetApp().SetRouteFromPoints(std::array{kFinish, kStart}); });
  const auto arrivalSec = [] { return GetCoreContext().view->GetRouteManager()->GetRouteView().GetTimeToEnd(); };
  const double usualSec = arrivalSec();
  const jRouteRecord back = Access().Records().back();
  const int32_t way = back.ways[back.ways.size() / 2];
  ServeJam(way, static_cast<int>(back.items[back.ways.size() / 2].speed * 3.6 / 2));
  EXPECT_GT(arrivalSec(), usualSec + 1);
  ServeJam(way, 0);
  EXPECT_EQ(std::ranges::count(Access().Records().back().ways, way), 0);
  EXPECT_EQ(Route().ways, usual.ways);
}

TEST_F(TrafficTest, AForecastMovesTheRouteInItsHoursUnlessTheServerKnowsBetter) {
  constexpr int64_t kDayMicros = 86'400'000'000;
  const ChartRecord chart = *GetCoreContext().maps->GetChart(GetCoreContext().maps->FindChartAt(kStart));
  story.Stop();
  WriteChartWithAfternoonJam(chart, middle);
  server.SetFault("jams", {Fault::kRefuse});
  platform::SetUtcMicros((platform::UtcMicros() / kDayMicros + 1) * kDayMicros);
  LetPassMinutes(11 * 60 + 58);
  story.Start();
  story.Wait(4000);
  EXPECT_EQ(Route().ways, usual.ways);

  story.Wait(180'000);
  EXPECT_FALSE(RouteTakes(middle));
  story.Restart();
  story.Wait(4000);
  EXPECT_FALSE(RouteTakes(middle));

  server.SetFault("jams", {});
  ServeJam(middle, 90);
  story.Do([] {  // A route that stands is not given up for so small a gain.
    GetApp().DeleteRoute();
    GetApp().SetRouteStart(kStart);
    GetApp().SetRouteFinish(kFinish);
  });
  EXPECT_TRUE(RouteTakes(middle));
}

TEST_F(TrafficTest, AClosureAndARoadUpdateMoveTheRoute) {
  ServeUpdate(middle);
  EXPECT_FALSE(RouteTakes(middle));

  const int32_t other = Route().ways[Route().ways.size() / 3];
  ServeJam(other, 0);
  EXPECT_FALSE(RouteTakes(other));
  EXPECT_FALSE(RouteTakes(middle));
}

// A new version of a chart finds the old one's update beside it.
TEST_F(TrafficTest, ARoadUpdateForAnotherVersionOfTheChartIsNotAppliedButAskedForAnew) {
  constexpr size_t kVersionPlace = 20;
  ServeUpdate(middle);
  ASSERT_FALSE(RouteTakes(middle));
  story.Stop();
  std::string file = story.Device().Read("Jams/West.prod.upd");
  ++file.at(kVersionPlace);
  story.Device().Write("Jams/West.prod.upd", file);
  server.SetFault("jams", {Fault::kRefuse});
  story.Start();
  story.Wait(4000);
  EXPECT_EQ(Route().ways, usual.ways);

  // This one has the same number.
  const int32_t other = usual.ways[usual.ways.size() / 3];
  server.SetFault("jams", {});
  ServeUpdate(other);
  EXPECT_FALSE(RouteTakes(other));
}

TEST_F(TrafficTest, ARoadClosesForAsLongAsSomebodyReportsItAlsoUnderTheCar) {
  const auto routeAnew = [this] {
    story.Do([] {
      GetApp().DeleteRoute();
      GetApp().SetRouteStart(kStart);
      GetApp().SetRouteFinish(kFinish);
    });
    return Route().ways;
  };
  ServeJam(middle, 0);
  EXPECT_NE(routeAnew(), usual.ways);
  server.Put("1.jams", "");
  Refresh();
  EXPECT_EQ(routeAnew(), usual.ways);

  // The car stands on a road that closes, and so does the next one.
  DriveRoute(story, Access(), 15);
  const GeoPoint car = GetApp().GetCarPosition().point;
  const auto stand = [&] {
    for (int second = 0; second < 5; ++second) {
      Fix(story, car);
      story.Wait(1000);
    }
  };
  stand();
  std::string closed;
  const uint32_t node = GetCoreContext().view->GetRouteManager()->GetRouteView().GetCurrentNode();
  for (const int32_t way : std::span(usual.ways).subspan(node, 2)) {
    for (const int32_t direction : {way, -way}) closed += std::to_string(direction) + " 0 90 0\n";
  }
  server.Put("1.jams", closed);
  Refresh();
  stand();
  EXPECT_FALSE(RouteTakes(usual.ways[node + 1]));
}

TEST_F(TrafficTest, AFinishOnAClosedStreetIsReachedOnceTheStreetIsOpen) {
  const std::string last = std::to_string(std::abs(usual.ways.back()));
  server.Put("1.jams", last + " 0 90 0\n-" + last + " 0 90 0\n");
  Refresh();
  EXPECT_FALSE(RouteTakes(usual.ways.back()));
  server.Put("1.jams", "");
  Refresh();
  EXPECT_EQ(Route().ways, usual.ways);
}

// All but the last street stays as it was.
TEST_F(TrafficTest, ARouteToAClosedStreetEndsAtItsCorner) {
  const RouteLine line({&usual, 1});
  const GeoPoint finish = line.ToGeo(demo::PointAt(line.points, line.nodeEnds[0][6] + 15));
  story.Do([&] { GetApp().SetRouteFinish(finish); });
  const jRouteRecord open = Route();
  const std::string last = std::to_string(std::abs(open.ways.back()));
  server.Put("1.jams", last + " 0 90 0\n-" + last + " 0 90 0\n");
  Refresh();
  EXPECT_EQ(Route().ways, std::vector(open.ways.begin(), open.ways.end() - 1));
  EXPECT_LT(Route().timeSec, open.timeSec);
  server.Put("1.jams", "");
  Refresh();
  EXPECT_EQ(Route().ways, open.ways);
}

TEST_F(TrafficTest, AClosedRoadWithoutADetourLeavesRouteAndArrivalAsTheyWere) {
  DriveRoute(story, Access(), 20);
  const jRouteRecord open = Route();
  std::string closed;
  for (size_t road = 1; road <= DemoCountry().regions[0].roads.size(); ++road) {
    const auto isRoad = [&](int32_t way) { return static_cast<size_t>(std::abs(way)) == road; };
    if (!isRoad(middle) && std::ranges::any_of(usual.ways, isRoad)) continue;
    for (const char* direction : {"", "-"}) closed += direction + std::to_string(road) + " 0 90 0\n";
  }
  server.Put("1.jams", closed);
  Refresh();
  EXPECT_EQ(Route().ways, open.ways);
  EXPECT_NEAR(Route().timeSec, open.timeSec, 1);
  story.Command(u"alter");
  ASSERT_TRUE(GetApp().IsRoute());
  EXPECT_EQ(Route().ways, open.ways);
}

// The list of turns still has those stretches.
TEST_F(TrafficTest, ARoadThatClosesBehindTheCarKeepsItsTime) {
  DriveRoute(story, Access(), 60);
  const jRouteRecord open = Route();
  const uint32_t node = GetCoreContext().view->GetRouteManager()->GetRouteView().GetCurrentNode();
  ASSERT_GT(node, 1u);
  std::string closed;
  for (const int32_t way : std::span(open.ways).first(node - 1)) {
    for (const int32_t direction : {way, -way}) closed += std::to_string(direction) + " 0 90 0\n";
  }
  server.Put("1.jams", closed);
  Refresh();
  EXPECT_EQ(Route().ways, open.ways);
  EXPECT_NEAR(Route().timeSec, open.timeSec, 1);
}

TEST_F(TrafficTest, AClosedExitOfARoundaboutStillCounts) {
  const demo::Region& region = DemoCountry().regions[0];
  const auto isRing = [&](int32_t way) {
    return region.roads[static_cast<size_t>(std::abs(way) - 1)].kind == demo::Road::kRoundabout;
  };
  const auto exits = [] {
    std::vector<uint32_t> counts;
    for (const ManeuverNode& node : GetCoreContext().view->GetRouteManager()->GetRouteView().GetManeuvers()->nodes)
      counts.push_back(node.count);
    return counts;
  };
  const std::vector<uint32_t> before = exits();
  std::string closed;
  for (size_t i = 0; i + 1 < usual.ways.size(); ++i) {
    if (!isRing(usual.ways[i]) || !isRing(usual.ways[i + 1])) continue;
    const size_t ring = static_cast<size_t>(std::abs(usual.ways[i]) - 1);
    const uint32_t junction = region.roads[ring].to;
    for (size_t road = 0; road < region.roads.size(); ++road) {
      const demo::Road& exit = region.roads[road];
      if (exit.kind == demo::Road::kRoundabout) continue;
      if (exit.from == junction) closed += std::to_string(road + 1) + " 0 90 0\n";
      if (exit.to == junction) closed += "-" + std::to_string(road + 1) + " 0 90 0\n";
    }
  }
  ASSERT_FALSE(closed.empty());
  server.Put("1.jams", closed);
  Refresh();
  ASSERT_EQ(Route().ways, usual.ways);
  EXPECT_EQ(exits(), before);
}

TEST_F(TrafficTest, AJamIsDrawnOnTheSideThatIsDrivenAlsoWithoutARoute) {
  // The longest straight piece of the route.
  size_t longest = 1;
  const auto length = [&](size_t i) {
    return std::hypot(usual.points[i].x - usual.points[i - 1].x, usual.points[i].y - usual.points[i - 1].y);
  };
  for (size_t i = 1; i < usual.points.size(); ++i) longest = length(i) > length(longest) ? i : longest;
  const int32_t way = usual.ways[std::ranges::upper_bound(usual.firstPoints, longest) - usual.firstPoints.begin() - 1];
  const GeoPoint from = usual.ToGeo(usual.points[longest - 1]), to = usual.ToGeo(usual.points[longest]);
  story.Do([&] {
    GetApp().DeleteRoute();
    GetApp().SetJamsView(JamsView::kColors);
    GetCoreContext().view->SetCamera({.scale = 10000, .centre = {(from.lat + to.lat) / 2, (from.lon + to.lon) / 2}},
                                     false);
  });
  story.Restart();

  // The red pixels on a line from the middle of the road to its right, or to its left.
  const auto redBeside = [&](int side) {
    const PointD a = GetApp().GetCamera()->GeoToScreen(from), b = GetApp().GetCamera()->GeoToScreen(to);
    const double scale = side / VectorLength({b.x - a.x, b.y - a.y});
    const ScreenPicture picture = story.Picture();
    int count = 0;
    for (int i = 1; i < 25; ++i) {
      count += IsRed(picture.At(static_cast<int>((a.x + b.x) / 2 - (b.y - a.y) * scale * i),
                                static_cast<int>((a.y + b.y) / 2 + (b.x - a.x) * scale * i)));
    }
    return count;
  };
  ServeJam(way, 3);
  EXPECT_GT(redBeside(1), 1);
  EXPECT_EQ(redBeside(-1), 0);
  ServeJam(-way, 3);
  EXPECT_EQ(redBeside(1), 0);
  EXPECT_GT(redBeside(-1), 1);
  story.Do([] { GetApp().SetJamsShown(false); });
  story.Wait(500);
  EXPECT_EQ(redBeside(-1), 0);
}

TEST_F(TrafficTest, TheBypassLeavesTheRoadAhead) {
  DriveRoute(story, Access(), 20);
  const std::vector<int32_t> before = Route().ways;
  story.Command(u"alter");
  const std::vector<int32_t> after = Route().ways;
  EXPECT_FALSE(std::ranges::equal(after, std::span(before).last(std::min(before.size(), after.size()))));
  Refresh();
  EXPECT_EQ(Route().ways, after);
}

TEST_F(TrafficTest, ADrivesPassagesArriveOnceAfterAnOutage) {
  server.SetFault("passages", {Fault::kRefuse});
  DriveRoute(story, Access(), 90);
  story.Restart();
  server.SetFault("passages", {});
  story.Wait(70'000);
  server.Exchanges("passages");
  std::istringstream lines(server.Get("passages.txt"));
  std::set<std::string> seen;
  for (std::string line; std::getline(lines, line);) {
    EXPECT_TRUE(seen.insert(line).second) << line;
    EXPECT_NE(std::ranges::count(usual.ways, std::stoi(line.substr(2))), 0) << line;
  }
  EXPECT_GE(seen.size(), 3u);
}

TEST_F(TrafficTest, AWalkIsNoNewsOfTheTraffic) {
  DriveRoute(story, Access(), 10);
  story.Do([] { GetApp().SetRouteType(kWalkingRoute); });
  DriveRoute(story, Access(), 300);
  story.Wait(70'000);
  server.Exchanges("passages");
  EXPECT_EQ(server.Get("passages.txt"), "");
}

TEST_F(TrafficTest, ADriveIsNotReportedInTheNameOfWhoeverLogsInNext) {
  story.Do([] { GetApp().SetLogin(u"ann"); });
  server.SetFault("passages", {Fault::kRefuse});
  DriveRoute(story, Access(), 90);
  story.Restart();
  PowerCut power;
  story.Do([] { GetApp().SetLogin(u"carl"); });
  story.Wait(5000);
  story.Do([] { GetApp().SaveSettings(true); });
  power.Cut();
  story.Stop();
  power.Restore();
  server.SetFault("passages", {});
  ASSERT_TRUE(story.Start());
  EXPECT_EQ(GetApp().GetLogin(), u"carl");
  story.Wait(70'000);
  server.Exchanges("passages");
  EXPECT_EQ(server.Get("passages.txt"), "");
}

TEST_F(TrafficTest, ADriverWhoStandsIsAskedAndTheYesIsSent) {
  DriveRoute(story, Access(), 20);
  const CarPosition car = GetApp().GetCarPosition();
  for (int second = 0; second < 600 && !ScreenShows(u"traffic jam here"); ++second) {
    Fix(story, car.point);
    story.Wait(1000);
  }
  TapOn(story, u"SEND_JAM_MB_OK");
  EXPECT_FALSE(ScreenShows(u"traffic jam here"));
  story.Wait(35'000);
  server.Exchanges("passages");
  EXPECT_NE(server.Get("passages.txt").find(" 0\n"), std::string::npos);

  story.Do([] { GetApp().AskSendJam(); });
  story.Wait(19'000);
  EXPECT_TRUE(ScreenShows(u"traffic jam here"));
  story.Wait(5000);
  EXPECT_FALSE(ScreenShows(u"traffic jam here"));
}

TEST_F(TrafficTest, TheDriversOwnWordsGoOnTheMapAndToTheServer) {
  DriveRoute(story, Access(), 3);
  story.Command(u"dp_text");
  Type(story, u"Sheep");
  story.Press(platform::kKeyEnter);
  story.Wait(20'000);
  const auto hits = GetCoreContext().view->OnlineLayers().Texts().FindNear(kStart, 1);
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_EQ(hits[0].text, u"Sheep");
  const auto hasText = [](const navserv::Exchange& exchange) {
    return !std::ranges::search(exchange.received, std::string_view("S\0h\0e\0e\0p", 9)).empty();
  };
  EXPECT_TRUE(std::ranges::any_of(server.Exchanges("dpoi"), hasText));
}

TEST_F(TrafficTest, TheChartsScreenTellsHowOldItsTrafficIs) {
  ServeJam(middle, 10);
  story.Command(u"chart_info");
  const SettingsList& rows = *dynamic_cast<TrMenuDialog&>(*TopScreen()).GetItems();
  const auto lineBelow = [&rows](std::u16string_view heading) {
    return std::ranges::find(rows, heading, &SettingsNode::key)[1].key;
  };
  EXPECT_NE(lineBelow(u"chart_info_jam").find(u"15.06.26"), std::u16string::npos);
  EXPECT_NE(lineBelow(u"chart_info_upd").find(Localize(u"@N/A")), std::u16string::npos);
  CloseScreens(story);
}

TEST_F(TrafficTest, TheJamScreenTellsHowTheLastDownloadWent) {
  struct Case {
    Fault fault;
    std::u16string text;
    int icon;
  };
  const Case cases[] = {{{Fault::kRefuse}, u"No connection to the server", 6},
                        {{Fault::kCode, 7}, u"Check your login and password", 6},
                        {{Fault::kCut, 3}, u"No connection to the server", 6},
                        {{Fault::kTrickle}, u"Connected", 1},
                        {{Fault::kStall, 2}, u"Loading", 5}};
  for (const Case& c : cases) {
    server.SetFault("jams", c.fault);
    Refresh();
    EXPECT_EQ(GetApp().GetJamsState(), c.icon);
    story.Command(u"rs_info");
    EXPECT_TRUE(ScreenShows(c.text)) << c.icon;
    EXPECT_EQ(ScreenShows(u"Next update in"), c.icon != 5) << c.icon;
    ASSERT_TRUE(CloseScreens(story));
  }

  // The server still stalls: the map moves all the same, and the program ends without waiting for it.
  const ScreenPicture before = story.Picture();
  story.Drag({300, 200}, {400, 260});
  EXPECT_FALSE(story.Picture() == before);
  story.Stop();
  EXPECT_TRUE(TcpSocket::WaitForWorkers(0));
}
