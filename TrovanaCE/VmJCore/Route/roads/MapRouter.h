// Everything that routes need of one chart: its road graph and cache, with update files and the driver's settings applied
// to them, and the traffic on its roads.
//
// A chart with yards has a second router for the ways through them. That one hands out graph and cache in the same form,
// and knows neither updates nor closed roads.
//
// The roads are read when somebody first asks for them, and again when settings or updates change. They are taken whole
// or not at all: where any of their data prove damaged, or don't fit each other, what was there before stays. Callers hold
// the router as long as they use what it hands out, and keep neither from one fix to the next. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "VmJCore/Route/graph/jJam.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"
#include "VmJCore/Route/graph/jNdxYard.h"
#include "VmJCore/Route/roads/RouteMapSource.h"
#include "VmJCore/Route/search/OpenedRoads.h"
#include "VmJCore/Route/traffic/RouterTraffic.h"
#include "mapdata/RouterFactory.h"

class jRouUpdate;
struct jRouteSettings;

class MapRouter final : public MapRouterBase {
public:
  // Returns null for a chart that can't be opened, and for yards that the chart lacks or the driver doesn't want. The
  // settings must outlive the router.
  static std::shared_ptr<MapRouter> Create(MapsDocument& maps, SizeBudget& budget, int chart,
                                           const jRouteSettings& settings, RouterKind kind = RouterKind::kRoads);
  ~MapRouter() override;
  MapRouter(const MapRouter&) = delete;
  MapRouter& operator=(const MapRouter&) = delete;

  jRouteMapSource& Source() { return source_; }
  // Null when the chart has no usable roads.
  const jNdxGraph* Graph() { return Load() ? &roads_.graph : nullptr; }
  const jNdxCache* Cache() { return Load() ? &roads_.cache : nullptr; }
  // Tells that a path is about to be searched. From the second time on the graph knows the places of its elements, which
  // lead a search to its finish: one search doesn't repay reading them. Requires that Graph() isn't null.
  void PrepareSearch();
  // Returns the yard network, or null when this router is the one for roads.
  const jNdxYard* Yard() { return Load() ? yard_.get() : nullptr; }
  // How fast cars go in yards, 1 to 20 km/h. A router of roads ignores it.
  void SetYardParameter(uint32_t speedKmh);

  // Converts metres to units of the road sheet. Returns 0 when the chart has no road sheet.
  double MetresToUnits(double metres);
  // How far from its route a car counts as having left it, in units of the road sheet.
  double CrossTrackUnits();

  // Reloads the roads after a change of the settings or of an update file. Traffic is kept unless the roads have
  // changed.
  bool Reload();
  // Applies a newer road update from the chart's maker. Returns false when it is damaged or for another chart. An
  // update that is applied already counts as success.
  bool ApplyUpdate(std::span<const uint8_t> file);

  // Returns the guard with which one search opens closed roads; it closes them again. Requires that Graph() isn't null.
  OpenedRoads OpenRoads() { return {roads_.cache, roads_.graph}; }

  // A way that the chart doesn't have is not usable. A way that the settings close is usable, since a drive may begin
  // there. On foot every road is usable in both directions, also a footpath, on which nobody drives.
  bool IsUsable(int32_t way);
  // Returns the way's own speed, also while traffic closes it. 0 where there is no road in this direction. Requires that
  // Graph() isn't null.
  uint32_t OpenSpeedKmh(int32_t way) const;

  // Returns the traffic layer, or null when there is none. Layers belong to the router's current graph.
  const jJamLayer* Traffic() const { return traffic_.get(); }
  const jJamLayer* UsualSpeeds() const { return usualSpeeds_.get(); }
  void SetTraffic(std::unique_ptr<jJamLayer> layer);
  void SetUsualSpeeds(std::unique_ptr<jJamLayer> layer);
  // Returns the object that decodes traffic data into the layers.
  RouterTraffic& Jams() { return jams_; }
  // Traffic closes these ways: they are out of the road network until ReopenWays or until the roads are loaded again.
  void CloseWays(std::span<const int32_t> ways);
  void ReopenWays();

private:
  struct ClosedWay {
    int32_t way;
    uint32_t speedKmh;
    bool isOpen;
  };
  struct Roads {
    jNdxCache cache;
    jNdxGraph graph;
    std::vector<ClosedWay> closed = {};  // as they were before, sorted
  };

  MapRouter(MapsDocument& maps, SizeBudget& budget, int chart, const jRouteSettings& settings, RouterKind kind);

  bool Load() { return tried_ ? !roads_.graph.IsEmpty() : Reload(); }
  bool Reload(const jRouUpdate* makersUpdate);
  bool ReadRoads(Roads& roads) const;
  jNdxGraph::Places ReadPlaces();
  bool ReadYards();
  bool ReadUpdate(std::u16string_view kind, jRouUpdate& update) const;
  void CloseUnwanted(jNdxCache& cache) const;
  void Account();

  SizeBudget& budget_;
  const int chart_;
  const jRouteSettings& settings_;
  jRouteMapSource source_;
  Roads roads_;
  std::unique_ptr<jNdxYard> yard_;
  bool tried_ = false;
  uint32_t yardSpeedKmh_ = 10;
  uint32_t searches_ = 0;
  uint32_t makersUpdate_ = 0;  // the number of the one that is applied
  std::unique_ptr<jJamLayer> traffic_;
  std::unique_ptr<jJamLayer> usualSpeeds_;
  size_t accounted_ = 0;
  RouterTraffic jams_{*this};
};
