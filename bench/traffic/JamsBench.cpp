// Taking in and drawing the jams of a country with 500,000 pieces of road, in full map frames of its capital.
#include <random>

#include "Bench.h"
#include "MapProgram.h"
#include "TrUtils/TimeUtils.h"
#include "View/MapRenderer.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "geo/camera/DeclutterGrid.h"
#include "navserv/JamPacketWriter.h"
#include "netsvc/traffic/JamCache.h"
#include "netsvc/traffic/JamRenderer.h"

namespace {

constexpr size_t kRecords = 100'000;
constexpr size_t kRouteElements = 3000;  // some 300 km

// Stands in for the route manager.
struct Roads final : SizeBudget, JamRouteQuery {
  Roads(MapsDocument& maps, int chart) : router(MapRouter::Create(maps, *this, chart, settings)) {}
  void Add(int, size_t) override {}
  void Release(size_t) override {}
  std::shared_ptr<MapRouter> JmnGetNdxJamData(int) override { return router; }
  void JmnFillRouteFlagVec(int, std::vector<bool>& flags) override { flags = onRoute; }

  jRouteSettings settings;
  std::shared_ptr<MapRouter> router;
  std::vector<bool> onRoute;
};

const Bench jams([] {
  MapProgram program(true);
  const int chart = program.maps->FindChartAt(MapProgram::kCapital);
  Roads roads(*program.maps, chart);
  const auto elements = static_cast<int32_t>(roads.router->Graph()->ElementCount());
  std::minstd_rand random(3);
  const auto anyElement = [&] { return static_cast<int32_t>(1 + random() % (elements - 1)); };
  std::vector<navserv::Jam> list;
  while (list.size() < kRecords) {
    list.push_back({list.size() % 2 ? anyElement() : -anyElement(), 0, 60, static_cast<uint32_t>(3 + random() % 70)});
  }
  const HeldJams held{navserv::WriteJamPacket(list), RouterTraffic::kRecords, 10, OleNow(), 1};
  roads.onRoute.resize(elements);
  for (size_t i = 0; i < kRouteElements; ++i) roads.onRoute[anyElement()] = true;

  const auto frame = [&] { return program.view->Update(kFullFrame, false), uint64_t{1}; };
  JamCache cache;
  cache.SetFolder(JamsPath());
  program.Look(10'000, 0);
  CompareWithYardstick(
      "jam_delivery",
      [&] {
        cache.SaveJams(*program.maps->GetChart(chart), held);
        return uint64_t{
            roads.router->Jams().RefreshJams({held.bytes, held.variant, held.format, held.time}, held.time)};
      },
      frame);

  TrJamRenderer layer(*program.maps);
  layer.SetChart(chart);
  layer.SetSource(&roads);
  layer.SetRoadWidths(program.view->Renderer().RoadWidths());
  layer.SetOneWayArrows(true);
  TrDeclutterGrid grid(3);
  const auto draw = [&] {
    return layer.Draw(program.device, program.view->Params(), program.view->GetCamera(), grid), uint64_t{1};
  };
  for (const uint32_t scale : {10'000, 50'000, 300'000}) {
    program.Look(scale, 0);
    frame();
    CompareWithYardstick(("jam_layer_" + std::to_string(scale)).c_str(), draw, frame, 41);
  }
});

}  // namespace
