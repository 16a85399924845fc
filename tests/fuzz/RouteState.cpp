// The route maker's state file with a few words changed and its end cut off: whatever a new manager takes from it can be
// read, put into words and routed on from.
#include "VmJCore/Route/make/RouteState.h"
#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "fuzz/Damage.h"
#include "support/RouteLand.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static RouteLand land(TownsInACountry(1));
  static const std::vector<uint8_t> good = [] {
    land.Route({{100, 0}, {1500, 300}, {2900, 0}});
    const RouteMapSet maps(land.Maps());
    const GeoPoint points[] = {land.points.GetStart(), land.points.GetVia(0), land.points.GetFinish()};
    return WriteRouteState(
        {maps.GetMapIdentities(), {land.Records().begin(), land.Records().end()}, BuildLegs(maps, {points})});
  }();
  const std::vector<uint8_t> file = Damage(data, size).Apply(good);
  if (!WriteWholeFile(u"\\Navi\\rmstate.bin", file.data(), file.size())) std::abort();
  land.Restart();
  if (file == good && !land.manager->IsRoute()) __builtin_trap();
  land.manager->Legend();
  if (!land.manager->MakeRoute() || land.manager->GetRouteView().GetDistanceToEnd() < -1) __builtin_trap();
  land.manager->Legend();
  return 0;
}
