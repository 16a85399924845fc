// On the country with half a million pieces of road: what a whole route costs beyond its path search, and what its line
// costs beyond the map.
#include <random>

#include "Bench.h"
#include "MapProgram.h"
#include "TrUtils/Geo.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/make/RouteSnap.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "VmJCore/Route/search/PathSearch.h"
#include "overlays/RouteLineLayer.h"
#include "support/FakeApp.h"

namespace {

struct Routing {
  Routing() {
    RouteSettingsRecord settings;
    settings.useYards = 0;  // so that both sides search between the same places
    manager.SetRouteSettings(settings);
    manager.SetRouteSet(&points);
  }

  // The middle of a road that no other chart covers.
  GeoPoint Somewhere() {
    for (;;) {
      const auto line = router->Source().ReadPoints(1 + random() % (router->Graph()->ElementCount() - 1));
      const GeoPoint place = router->Source().Sheet()->Camera().ScreenToGeo(line[line.size() / 2]);
      if (maps.FindMapAt(place) == router->Source().GetMapIndex()) return place;
    }
  }

  FakeApp app;
  MapProgram program{true};
  SavedRoutes points;
  jRouteManager manager{*program.maps};
  RouteMapSet maps{*program.maps};
  std::shared_ptr<MapRouter> router = maps.GetRouter(maps.FindMapAt(MapProgram::kCapital));
  std::minstd_rand random{1};
};

void CompareWholeRoute(Routing& routing) {
  constexpr size_t kPairs = 50;
  std::vector<GeoPoint> places;
  std::vector<jRoadPoint> onRoads;
  while (places.size() < 2 * kPairs) {
    places.push_back(routing.Somewhere());
    onRoads.push_back(SnapToRoadGraph(*routing.router, {.point = places.back()}).value().road);
  }
  const auto whole = [&] {
    uint64_t length = 0;
    for (size_t i = 0; i < places.size(); i += 2) {
      routing.points.SetStart(places[i]);
      routing.points.SetFinish(places[i + 1]);
      if (routing.manager.MakeRoute()) length += routing.manager.GetRouteAccess().Records()[0].ways.size();
    }
    return length;
  };
  PathSearch search;
  const jNdxGraph& graph = *routing.router->Graph();
  const FastestCost cost(graph, *routing.router->Cache(), true);
  const auto bare = [&] {
    uint64_t length = 0;
    for (size_t i = 0; i < onRoads.size(); i += 2) {
      length += search.Find(graph, cost, {&onRoads[i], 1}, {&onRoads[i + 1], 1}).ways.size();
    }
    return length;
  };
  CompareWithYardstick("whole_route", whole, bare, 5);
}

// Of all points of the route, and of those in view.
std::pair<size_t, size_t> CountPoints(Routing& routing) {
  size_t all = 0, inView = 0;
  for (const jRouteRecord& record : routing.manager.GetRouteAccess().Records()) {
    all += record.points.size();
    inView += std::ranges::count_if(record.points, [&](PlanePoint point) {
      const PointD at = routing.program.view->GetCamera().GeoToScreen(record.ToGeo(point));
      return at.x >= 0 && at.x < kScreenWidth && at.y >= 0 && at.y < kScreenHeight;
    });
  }
  return {all, inView};
}

// The shortest way to and fro across the country, row by row, so that like a real route it seldom runs over itself.
void MakeLongRoute(Routing& routing) {
  constexpr int kVias = 30;  // A route can have no more.
  std::vector<GeoPoint> places(5000);
  std::ranges::generate(places, [&] { return routing.Somewhere(); });
  const auto [south, north] = std::ranges::minmax(places, {}, &GeoPoint::lat);
  const auto [west, east] = std::ranges::minmax(places, {}, &GeoPoint::lon);
  const auto corner = [&](int row) {
    const GeoPoint wanted = {std::lerp(south.lat, north.lat, 1.0 * row / kVias), row % 2 ? east.lon : west.lon};
    return std::ranges::min(places, {}, [&](GeoPoint place) { return GeoDistanceM(wanted, place); });
  };
  BookmarkGroup tour;
  tour.SetStart(corner(0));
  for (int row = 1; row <= kVias; ++row) tour.AddVia(corner(row));
  routing.manager.SetRouteSettings({.routeType = kShortestRoute, .useYards = 0});
  routing.points.SetCurrent(tour);
  if (!routing.manager.MakeRoute()) std::abort();
}

void CompareRouteLine(Routing& routing) {
  constexpr int kFrames = 20;
  MakeLongRoute(routing);

  // The view grows until it shows a hundredth of the route.
  const std::span<const jRouteRecord> records = routing.manager.GetRouteAccess().Records();
  const jRouteRecord& middle = records[records.size() / 2];
  uint32_t scale = 5000;
  for (size_t all = 1, inView = 0; inView * 100 < all; std::tie(all, inView) = CountPoints(routing)) {
    routing.program.Look(scale += scale / 8, 0, middle.ToGeo(middle.points[middle.points.size() / 2]));
  }
  std::fprintf(stderr, "route_line: %zu points, %zu in view at 1:%u\n", CountPoints(routing).first,
               CountPoints(routing).second, scale);

  TrView& view = *routing.program.view;
  TrRouteLineLayer line;
  line.SetRouteManager(&routing.manager);
  TrDeclutterGrid grid(3);
  const auto frames = [&] {
    for (int i = 0; i < kFrames; ++i) view.Update(kFullFrame, false);
    return uint64_t{kFrames};
  };
  const auto lines = [&] {
    for (int i = 0; i < kFrames; ++i) line.Draw(routing.program.device, view.Params(), view.GetCamera(), grid);
    return uint64_t{kFrames};
  };
  frames();
  CompareWithYardstick("route_line", lines, frames);
}

const Bench wholeRoute([] {
  Routing routing;
  CompareWholeRoute(routing);
  CompareRouteLine(routing);
});

}  // namespace
