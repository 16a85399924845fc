#include "VmJCore/Route/settings/RouteSettings.h"

#include <gtest/gtest.h>

#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Route/graph/RoadTables.h"
#include "support/TempDevice.h"

namespace {

void WriteLines(std::string_view text) { ASSERT_TRUE(WriteWholeFile(u"\\Navi\\route.txt", text.data(), text.size())); }

jRouteSettings Load(jRouteSettings settings = {}) {
  EXPECT_TRUE(LoadSettings(u"\\Navi\\route.txt", jRouteSettings::Fields(), settings));
  return settings;
}

}  // namespace

TEST(RouteSettings, AreReadFromAFile) {
  TempDevice device;
  WriteLines(
      "# xte_met=1\r\nxte_met=45\r\nroutype=1\nuse_yards=0\nuse_limits=1 and more\ncalc_forecast=40000.25\n"
      " routype=2\nnonsense\nno_such_key=1\nsay_new_route=1\nwarn_sec=7");
  const jRouteSettings settings = Load();
  EXPECT_EQ(settings.offRouteM, 45u);
  EXPECT_EQ(settings.offRouteSetM, 30u);
  EXPECT_EQ(settings.routeType, kShortestRoute);
  EXPECT_FALSE(settings.useYards);
  EXPECT_TRUE(settings.useLimits);
  EXPECT_EQ(settings.calcForecast, 40000.25);
  EXPECT_TRUE(settings.sayNewRoute);
  EXPECT_TRUE(settings.detailedRoute);
  EXPECT_EQ(settings.warnSec, 7u);

  // What is no value gives the default, not what was there before.
  WriteLines("xte_met=abc\nroutype=300\nuse_yards=no\ncalc_forecast=\n");
  const jRouteSettings defaults = Load(settings);
  EXPECT_EQ(defaults.offRouteM, 30u);
  EXPECT_EQ(defaults.routeType, kFastestRoute);
  EXPECT_TRUE(defaults.useYards);
  EXPECT_EQ(defaults.calcForecast, 0);
  EXPECT_TRUE(defaults.useLimits);

  const std::u16string wide = u"\xFEFFwarn_sec=9\r\n";
  WriteLines({reinterpret_cast<const char*>(wide.data()), wide.size() * 2});
  EXPECT_EQ(Load().warnSec, 9u);
  jRouteSettings untouched;
  EXPECT_FALSE(LoadSettings(u"\\Navi\\missing.txt", jRouteSettings::Fields(), untouched));
}

TEST(RouteSettings, TravelAsOneRecord) {
  RouteSettingsRecord record;
  record.free1 = 7;
  jRouteSettings().Fill(record);
  EXPECT_EQ(record, RouteSettingsRecord());
  EXPECT_EQ(record.free1, 7);
  EXPECT_TRUE(record.IsValid());

  record.routeType = kWalkingRoute;
  record.offRouteM = 77;
  record.allowUturn = 0;
  record.detailedRoute = 0;
  jRouteSettings settings = {.calcUsingJams = false};
  settings.Apply(record);
  EXPECT_EQ(settings.offRouteM, 77u);
  EXPECT_FALSE(settings.allowUturn);
  EXPECT_FALSE(settings.detailedRoute);
  EXPECT_FALSE(settings.calcUsingJams);  // not in the record
  RouteSettingsRecord back;
  settings.Fill(back);
  EXPECT_EQ(back, record);

  TempDevice device;  // for the log
  const auto isValid = [](auto change) {
    RouteSettingsRecord changed;
    change(changed);
    return changed.IsValid();
  };
  EXPECT_TRUE(isValid([](auto& r) { r.offRouteM = 0xFFFFE; }));
  EXPECT_FALSE(isValid([](auto& r) { r.offRouteM = 0xFFFFF; }));
  EXPECT_TRUE(isValid([](auto& r) { r.warnSec = 599; }));
  EXPECT_FALSE(isValid([](auto& r) { r.warnSec = 600; }));
  EXPECT_FALSE(isValid([](auto& r) { r.avoidTurns = 3; }));
}

TEST(RoadTables, TellRoadsApart) {
  EXPECT_GT(CategoryRank(16), CategoryRank(9));
  EXPECT_GT(CategoryRank(4), CategoryRank(5));
  EXPECT_EQ(CategoryRank(19), 0u);
  EXPECT_EQ(DefaultSpeedOfCategory(16), 110u);
  EXPECT_EQ(DefaultSpeedOfCategory(15), 60u);
  EXPECT_EQ(DefaultSpeedOfCategory(31), 60u);
  EXPECT_EQ(NormaliseRoadKind(25), 5u);
  EXPECT_EQ(NormaliseRoadKind(12), 11u);
  EXPECT_TRUE(IsListedRoad(24, 3));
  EXPECT_TRUE(IsListedRoad(0, 18));
  EXPECT_FALSE(IsUnlistedRoad(1, 3));
  EXPECT_TRUE(IsUnlistedRoad(0, 3));
}
