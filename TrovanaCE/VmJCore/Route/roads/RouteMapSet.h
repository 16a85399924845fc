// The charts of the atlas as routes see them: which one answers for a place, and its routers.
//
// Charts are known by their place in the table of the maps document. One that is switched off or damaged is as if it weren't
// there. Routers can be had only while a route manager exists, since that makes them. Core thread only.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"
#include "mapdata/RouterFactory.h"

class MapRouter;
class MapsDocument;
struct ChartRecord;

class RouteMapSet {
public:
  explicit RouteMapSet(MapsDocument& maps) : maps_(maps) {}

  MapsDocument& Document() const { return maps_; }
  int GetMapCount() const;
  // Null for -1, and for a chart that can't be used.
  const ChartRecord* GetMap(int chart) const;
  bool Contains(int chart, GeoPoint point) const;
  // Of all charts that can be used, in the order of the table.
  std::vector<jMapIdentity> GetMapIdentities() const;

  // The first two answer the most detailed chart that fits, the third the one that holds most of the points; -1 for none.
  int FindMapAt(GeoPoint point) const;
  int FindMapForTwo(GeoPoint a, GeoPoint b) const;
  int FindCoveringMap(std::span<const GeoPoint> points) const;

  // Makes the router when there is none yet, reads its roads, and keeps its chart open for another while. A router that is
  // answered has a graph and a sheet.
  std::shared_ptr<MapRouter> GetRouter(int chart, RouterKind layer = RouterKind::kRoads) const;
  // Only a router that is there already.
  std::shared_ptr<MapRouter> FindRouter(int chart, RouterKind layer = RouterKind::kRoads) const;

private:
  MapsDocument& maps_;
};
