// The layer of places with 100,000 of them in the chart and 200 in view, against a picture of the map without it.
#include <cstdio>
#include <random>

#include "Bench.h"
#include "MapProgram.h"
#include "View/places/OnlinePoiLayer.h"
#include "support/Allocations.h"

namespace {

constexpr uint32_t kScale = 10000;  // Here everything in view is drawn, and every other class has its name.
constexpr int kFrames = 60;

// A folder with the usual region, but for its places.
std::u16string MakeCrowdedChart(MapProgram& program) {
  demo::Country country = demo::MakeCountry({});
  demo::Region& region = country.regions[0];
  const demo::Box box = region.box;
  std::minstd_rand random(3);
  const auto between = [&random](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
  const auto add = [&](demo::Vec at) {
    constexpr uint16_t kCodes[] = {18101, 18201, 18501, 18401};
    region.places.push_back({.code = kCodes[region.places.size() % 4], .at = at, .name = u"Grand hotel Lirna"});
  };
  region.places.clear();
  // Around the capital an area of three by three screens has 200 in each.
  const TrCamera& camera = program.view->GetCamera();
  const double east = camera.ScaleLengthAlt(1.5 * program.device.GetWidth()),
               north = camera.ScaleLengthAlt(1.5 * program.device.GetHeight());
  while (region.places.size() < 9 * 200) add({between(-east, east), between(-north, north)});
  while (region.places.size() < 100'000) add({between(box.low.x, box.high.x), between(box.low.y, box.high.y)});
  const std::u16string folder = ProgramPath(u"Crowded");
  platform::MakeFolder(folder);
  if (!demo::WriteRegionChart(country, region, 1, folder + u"\\West.trmap")) std::abort();
  return folder;
}

const Bench places([] {
  MapProgram program(false);
  program.Look(kScale, 0);
  const std::u16string folder = MakeCrowdedChart(program);
  MapsDocument maps(program.GetWorkSpace(), folder, folder);
  maps.Load();
  ObjectLayers objects(maps, program.GetWorkSpace());
  TrView& view = *program.view;
  view.SetMapContext(&maps);
  TrOnlinePoiLayer layer(program.catalog);
  layer.SetObjects(&objects);
  TrDeclutterGrid grid(3);
  const auto drawLayer = [&] { layer.Draw(program.device, view.Params(), view.GetCamera(), grid); };

  // There and back at a finger's pace, so that every fifth picture chooses anew.
  const auto pan = [&](auto draw) {
    program.Look(kScale, 0);
    TrCamera& camera = view.GetCamera();
    for (int i = 0; i < kFrames; ++i) {
      const ScreenPoint anchor = camera.GetScreenAnchor();
      camera.SetState({.centre = camera.ScreenToGeoPoint({anchor.x + (i < kFrames / 2 ? 15 : -15), anchor.y})});
      draw();
    }
    return uint64_t{program.device.Graphics().GetRow(100)[100]};
  };
  const auto drawMap = [&] { view.Update(kFullFrame, false); };
  pan(drawMap);
  pan(drawLayer);
  pan(drawLayer);
  const size_t before = AllocationCount();
  pan(drawLayer);
  std::fprintf(stderr, "places: %zu in view, %zu allocations\n", layer.Drawn().size(), AllocationCount() - before);
  CompareWithYardstick(
      "places_layer", [&] { return pan(drawLayer); }, [&] { return pan(drawMap); });
  view.SetMapContext(nullptr);
});

}  // namespace
