// The map where two charts meet.
#include <gtest/gtest.h>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/chart/ChartFormat.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"

namespace {

constexpr GeoPoint kCapital = {46.5, -14}, kSouth = {46.405362, -13.632946};

// Charts that don't tell which of their sheets has the roads show all sheets.
void ForgetRoadSheets(const DemoDevice& device) {
  for (const char* const name : {"TrMaps/West.trmap", "TrMaps/South.trmap", "TrMaps/Country.trmap"}) {
    std::string chart = device.Read(name);
    ChartFileHeader header;
    std::memcpy(&header, chart.data(), sizeof header);
    const size_t place = header.values.offset + sizeof kNoValue * static_cast<size_t>(ChartNumber::kRoadSheet);
    EXPECT_NE(std::memcmp(&chart[place], &kNoValue, sizeof kNoValue), 0) << name;
    std::memcpy(&chart[place], &kNoValue, sizeof kNoValue);
    device.Write(name, chart);
  }
}

// Starts the program. Returns the last kilometre to the border on the way from one town to another, and the first one
// behind it.
std::vector<GeoPoint> StartAtBorder(Story& story) {
  story.Device().SetSetting("subset_startmenu", "0");
  story.Device().SetSetting("subset_autostartgps", "0");
  story.Start();
  story.Do([] {
    GetApp().SetRouteStart(kCapital);
    GetApp().SetRouteFinish(kSouth);
  });
  story.Wait(4000);
  const auto records = GetCoreContext().view->GetRouteManager()->GetRouteAccess().Records();
  const auto border = std::ranges::find(records, RouteEndKind::kBorder, &jRouteRecord::finishKind);
  std::vector<GeoPoint> way;
  if (border == records.end()) return way;
  const GeoPoint middle = border->ToGeo(border->points.back());
  for (const jRouteRecord& record : records) {
    for (const PlanePoint point : record.points) {
      const GeoPoint at = record.ToGeo(point);
      if (GeoDistanceM(at, middle) < 1000) way.push_back(at);
    }
  }
  story.Do([] { GetApp().DeleteRoute(); });
  return way;
}

std::vector<ScreenPicture> PanAndDrive(bool chartsNameTheirRoads) {
  Story story({.screen = {400, 240}, .started = false});
  if (!chartsNameTheirRoads) ForgetRoadSheets(story.Device());
  const std::vector<GeoPoint> way = StartAtBorder(story);
  std::vector<ScreenPicture> pictures;
  for (const uint32_t scale : {5'000, 30'000, 200'000}) {
    for (const double pitchDeg : {0, 50}) {
      for (size_t i = 0; i < way.size(); i += way.size() / 5) {
        story.Do([&] {
          GetCoreContext().view->SetCamera({scale, way[i], 30, pitchDeg}, false);
          GetApp().RedrawMap(true);
        });
        pictures.push_back(story.Picture());
      }
    }
  }
  const RouteLine line(way, 90);
  for (const demo::CarState& car : line.Drive()) {
    Fix(story, line.ToGeo(car.at), car.speedKmh, car.courseDeg);
    story.Wait(1000);
    pictures.push_back(story.Picture());
  }
  return pictures;
}

// Hands the map's traffic the roads of each chart, as the route manager does. Roads in use can't be dropped from memory.
struct RoadsInUse final : JamRouteQuery {
  std::shared_ptr<MapRouter> JmnGetNdxJamData(int chart) override {
    for (const std::weak_ptr<MapRouterBase>& before : given) {
      EXPECT_GT(before.use_count(), 1) << "A chart may drop the one before it.";
    }
    auto router = std::static_pointer_cast<MapRouter>(maps.GetMapRouter(chart, RouterKind::kRoads, true));
    if (router) given.push_back(router);
    return router;
  }
  void JmnFillRouteFlagVec(int, std::vector<bool>&) override {}

  MapsDocument& maps = GetCoreContext().view->Route().Jams()->GetMapsDocument();
  std::vector<std::weak_ptr<MapRouterBase>> given;
};

}  // namespace

TEST(Border, MissesNoRoad) {
  const std::vector<ScreenPicture> pictures = PanAndDrive(true), withAllSheets = PanAndDrive(false);
  ASSERT_GT(pictures.size(), 60u);
  ASSERT_EQ(pictures.size(), withAllSheets.size());
  // Under the edge of a road lies that of the country's chart, or it doesn't.
  for (size_t i = 0; i < pictures.size(); ++i) EXPECT_GT(pictures[i].SharedWith(withAllSheets[i]), 0.97) << i;
}

// Both carriageways of the motorway are one-way roads.
TEST(Border, HasOneWayArrowsOnBothSides) {
  Story story({.started = false});
  const std::vector<GeoPoint> way = StartAtBorder(story);
  ASSERT_GT(way.size(), 2u);
  story.Do([&] {
    GetCoreContext().view->SetCamera({100'000, way[way.size() / 2], 0, 0}, false);
    GetApp().RedrawMap(true);
  });
  const ScreenPicture picture = story.Picture();
  for (const GeoPoint side : {way.front(), way.back()}) {
    ScreenPoint at;
    ASSERT_TRUE(GetCoreContext().view->GetCamera().GeoToScreenEx(side, at));
    int green = 0;
    for (int y = std::max(at.y - 40, 0); y < std::min(at.y + 40, picture.size.height); ++y) {
      for (int x = std::max(at.x - 40, 0); x < std::min(at.x + 40, picture.size.width); ++x) {
        const uint8_t* const pixel = picture.At(x, y);
        green += pixel[0] < 20 && pixel[1] > 240 && pixel[2] < 20;
      }
    }
    EXPECT_GT(green, 5) << at.x << " " << at.y;
  }
}

// The memory of a small device has room for the roads of one chart.
TEST(Border, NeedsTheRoadsOfBothSidesOnlyOnce) {
  Story story({.started = false});
  const std::vector<GeoPoint> way = StartAtBorder(story);
  ASSERT_GT(way.size(), 2u);
  RoadsInUse roads;
  story.Do([&] {
    GetCoreContext().view->Route().Jams()->SetRouteLink(&roads);
    GetCoreContext().view->SetCamera({100'000, way[way.size() / 2], 0, 0}, false);
    GetApp().RedrawMap(true);
    GetCoreContext().view->Route().Jams()->SetRouteLink(nullptr);
  });
  EXPECT_GT(roads.given.size(), 1u);
}
