#include "VmJCore/Route/RouteManager.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteHooks.h"
#include "VmJCore/Route/manager/CatchAll.h"
#include "VmJCore/Route/manager/RouteJournal.h"
#include "mapdata/MapFolder.h"
#include "support/RouteLand.h"

namespace {

struct Hooks final : RouteHooks {
  void OnRouteChanged() override {
    ++changes;
    if (throws) throw std::length_error("too long");
  }
  void OnRoutePointReached(GeoPoint, std::u16string_view) override {}

  int changes = 0;
  bool throws = false;
};

void ExpectNoRoute(RouteLand& land) {
  jRouteManager& manager = *land.manager;
  const jRouteResult& view = manager.GetRouteView();
  EXPECT_FALSE(manager.IsRoute());
  EXPECT_EQ(manager.GetRouteAccess().GetRecordCount(), 0u);
  EXPECT_TRUE(manager.Legend().empty());
  EXPECT_EQ(view.GetManeuvers(), nullptr);
  EXPECT_EQ(view.GetItemCount(), 0u);
  EXPECT_EQ(view.GetMapIndex(), -1);
  EXPECT_EQ(view.GetDistanceToEnd(), 0);
  EXPECT_EQ(view.GetTimeToEnd(), 0);
  EXPECT_EQ(view.GetDistanceToManeuver(), -1);
}

std::vector<uint8_t> ReadJournal(std::u16string_view folder) {
  std::vector<uint8_t> file;
  for (const std::u16string& path : FindFilesRecursive(folder, u"*.brta", FindKind::kFiles, true)) {
    ReadWholeFile(path, file);
  }
  return file;
}

}  // namespace

TEST(RouteManager, RoutesNothingBeforeItIsAskedTo) {
  Hooks hooks;
  RouteLand land(TownsInACountry(1));
  land.manager->SetRouteHooks(&hooks);
  land.points.SetStart(PlaceAt({100, 0}));
  land.points.SetFinish(PlaceAt({900, 0}));
  land.manager->SetRouteSet(&land.points);
  EXPECT_EQ(hooks.changes, 1);
  ExpectNoRoute(land);
  EXPECT_TRUE(land.manager->MakeRoute());

  // Only settings that are valid and differ make it again.
  RouteSettingsRecord settings = land.manager->GetRouteSettings();
  land.manager->SetRouteSettings(settings);
  settings.routeType = 9;
  land.manager->SetRouteSettings(settings);
  EXPECT_EQ(hooks.changes, 2);
  settings.routeType = kWalkingRoute;
  land.manager->SetRouteSettings(settings);
  EXPECT_EQ(hooks.changes, 3);
  EXPECT_EQ(land.manager->GetRouteSettings(), settings);
  EXPECT_NEAR(land.manager->GetRouteView().GetTimeToEnd(), 800 / (5 / 3.6), 5);
}

TEST(RouteManager, LeavesNoStaleRouteWhereThereIsNoWay) {
  std::vector<LandChart> charts = TownsInACountry(1);
  charts[0].Road({{200, 800}, {600, 800}});                       // an island
  charts[0].Road({{2500, 500}, {3100, 0}}, {.speedBackKmh = 0});  // nothing leads to it
  RouteLand land(charts);
  const std::vector<Spot> noWays[] = {{{100, 0}, {400, 800}},
                                      {{100, 0}, {2600, 420}},
                                      {{100, 0}, {100, 0}},
                                      {{100, 0}, {900'000, 0}},
                                      {{800'000, 0}, {900'000, 0}}};
  for (const std::vector<Spot>& spots : noWays) {
    SCOPED_TRACE(&spots - noWays);
    ASSERT_TRUE(land.Route({{100, 0}, {900, 0}}));
    ASSERT_FALSE(land.manager->Legend().empty());
    EXPECT_FALSE(land.Route(spots));
    EXPECT_EQ(land.manager->GetOutcome(), RouteOutcome::kNoWay);
    ExpectNoRoute(land);
  }

  // Far from all roads, the route ends on the nearest one.
  ASSERT_TRUE(land.Route({{100, 0}, {900, -950}}));
  EXPECT_LT(MetresBetween(land.Records()[0].finish.matched, {900, 0}), 1);
  // The legs beside one that can't be routed stand.
  ASSERT_TRUE(land.Route({{100, 0}, {900, 0}, {400, 800}}));
  EXPECT_EQ(land.Records().size(), 1u);
  EXPECT_EQ(land.manager->GetOutcome(), RouteOutcome::kPartial);
  // So does the piece up to the island's chart, also when the route is made once more.
  ASSERT_TRUE(land.Route({{3400, 0}, {400, 800}}));
  ASSERT_TRUE(land.manager->MakeRoute());
  EXPECT_EQ(land.manager->GetOutcome(), RouteOutcome::kPartial);

  land.points.ClearCurrent();
  EXPECT_FALSE(land.manager->MakeRoute());
  ExpectNoRoute(land);
  EXPECT_FALSE(land.manager->GetRouteAccess().GetBounds().IsValid());
  EXPECT_TRUE(land.manager->GetMapIndexArray(16).empty());
}

TEST(RouteManager, OutlivesTheChartsThatCarryItsRoute) {
  RouteLand land(TownsInACountry(2));
  const auto mapIds = [&land] {
    std::vector<uint32_t> ids;
    for (const RouteLegendEntry& entry : land.manager->Legend()) ids.push_back(entry.mapId);
    return ids;
  };
  using Ids = std::vector<uint32_t>;
  ASSERT_TRUE(land.Route({{1500, 400}, {5500, 300}}));
  land.Maps().CloseAllCharts();
  EXPECT_EQ(mapIds(), (Ids{1, 3, 2}));

  land.Maps().SetChartEnabled(land.Chart(2), false);
  EXPECT_EQ(mapIds(), (Ids{1, 3}));
  land.Maps().SetChartEnabled(land.Chart(2), true);
  EXPECT_EQ(mapIds(), (Ids{1, 3, 2}));

  LandChart smaller({4000, -1000}, {7000, 1000});
  smaller.Road({{3900, 0}, {5500, 0}, {5500, 300}});
  land.Folder().Write("2.trmap", smaller.Build(7));
  land.Maps().Rescan();
  EXPECT_EQ(mapIds(), (Ids{1, 3, 7}));
  EXPECT_EQ(land.Records().back().ways, std::vector{1});

  land.Maps().CloseAllCharts();
  land.Folder().Write("1.trmap", Bytes(500, 'x'));
  EXPECT_EQ(land.manager->GetRouteAccess().GetRecordSheet(0), nullptr);
  ASSERT_TRUE(land.manager->MakeRoute());
  EXPECT_EQ(mapIds(), (Ids{3, 7}));

  for (const char* name : {"1.trmap", "2.trmap", "3.trmap"}) std::filesystem::remove(land.Folder().Path(name));
  land.Maps().Rescan();
  ExpectNoRoute(land);
}

TEST(RouteManager, KeepsExceptionsInside) {
  Hooks hooks;
  RouteLand land(TownsInACountry(1));
  land.manager->SetRouteHooks(&hooks);
  hooks.throws = true;
  EXPECT_FALSE(land.Route({{100, 0}, {900, 0}}));
  EXPECT_NE(land.Folder().Log().find("exception occured"), std::string::npos);
  hooks.throws = false;
  EXPECT_TRUE(land.Route({{100, 0}, {800, 0}}));
  EXPECT_NEAR(land.manager->GetRouteView().GetDistanceToEnd(), 700, 1);

  CatchAll guard;
  EXPECT_EQ(guard.GetBanner(), u"");
  for (int i = 0; i < 1002; ++i) guard.Run("Bypass", [] { throw std::out_of_range(""); });
  EXPECT_EQ(guard.GetBanner(), u"Exception occured: Bypass  1 002");
}

TEST(RouteJournal, IsWrittenWhenTheOptionsAskForIt) {
  RouteLand land(TownsInACountry(1));
  const std::string_view options = "brta=1\n";
  ASSERT_TRUE(WriteWholeFile(u"\\Navi\\rtlog.ini", options.data(), options.size()));
  land.Restart();
  land.Route({{100, 0}, {500, 0}, {900, 0}});
  land.manager->SetRouteSettings({});
  land.manager.reset();
  const std::vector<uint8_t> file = ReadJournal(u"\\Navi\\RtaLog");
  ASSERT_EQ(file.size(), (12u + 6) + (12 + 17 + 17 + 4 + 16) + (12 + 28));
  MemoryReader second(file.data() + 18, 66);
  EXPECT_EQ((second.Get<std::array<uint32_t, 3>>()), (std::array<uint32_t, 3>{1, 0, 3}));
  EXPECT_EQ(second.Get<uint8_t>(), 1);
  EXPECT_NEAR(second.Get<double>(), std::numbers::pi / 3, 1e-6);
}

TEST(RouteJournal, PacksWhatGetsSmaller) {
  const TempDevice device;
  const uint32_t tick = 77;
  {
    RouteJournal journal(tick);
    journal.Open(u"\\Logs");
    journal.WriteFix({});
    journal.WriteJams(5, {}, 0);
    journal.WriteRoadUpdate(5, std::vector<uint8_t>{1, 9, 4, 7, 3});
    journal.WriteRoadUpdate(5, std::vector<uint8_t>(1000, 8));
  }
  const std::vector<uint8_t> file = ReadJournal(u"\\Logs");
  constexpr size_t kLastBlock = 72 + (12 + 25) + (16 + 5 + 5 + 1) + 16;
  MemoryReader reader(file.data(), file.size());
  reader.Seek(kLastBlock);
  const uint32_t packedSize = reader.Get<uint32_t>();
  EXPECT_EQ(reader.Get<uint8_t>(), 1);
  ASSERT_EQ(reader.Left(), packedSize + 4);
  reader.Seek(reader.Tell() + packedSize);
  EXPECT_EQ(reader.Get<uint32_t>(), 1000u);
}
