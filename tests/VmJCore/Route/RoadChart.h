// Charts with roads that can be driven: a road sheet, its graph and its cache, on a device of their own.
#pragma once

#include <memory>

#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "mapdata/ChartWriter.h"
#include "mapdata/MapFolder.h"
#include "tools/demo/charts/writers/GraphWriter.h"

class RoadChart {
public:
  using Road = demo::GraphWriter::Road;
  using Points = SheetWriter::Points;

  explicit RoadChart(GeoPoint centre = {60, 30}) : sheet_({.originX = -8'000'000, .originY = -8'000'000}) {
    sheet_.info.lon = centre.lon;
    sheet_.info.lat = sheet_.info.refLat = centre.lat;
    sheet_.info.extent = kNoBounds;
    sheet_.AddGeometry({{0, 0}, {0, 0}});  // element 0 is none
    sheet_.AddNothing();
  }

  // Answers the element. Roads that share a junction meet there.
  uint32_t Add(const Points& points, const Road& road = {}) {
    const uint32_t element = graph_.AddRoad(road, points);
    for (const PlanePoint& point : points) sheet_.info.extent.Extend(point.x, point.y);
    sheet_.AddAttribute(1651, SheetValueType::kUint8, uint8_t{1});
    sheet_.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{sheet_.AddGeometry(points), 0}});
    return element;
  }
  demo::GraphWriter& Graph() { return graph_; }

  Bytes Build() const {
    const jMapIdentity identity = {.mapId = 7, .version = 3};
    return Build(graph_.BuildGraph(identity), graph_.BuildCache(identity, 0.1));
  }
  Bytes Build(const Bytes& graph, const Bytes& cache) const {
    ChartWriter chart;
    chart.Set(ChartNumber::kMapId, 7);
    chart.Set(ChartNumber::kVersion, 3);
    chart.Set(ChartNumber::kLeftTraffic, leftTraffic);
    const GeoPoint centre = {sheet_.info.lat, sheet_.info.lon};
    const Box box = {centre.lon - 1, centre.lat - 1, centre.lon + 1, centre.lat + 1};
    const MapRect rect = box.Rect();
    chart.Set(ChartNumber::kWest, static_cast<uint32_t>(rect.left));
    chart.Set(ChartNumber::kSouth, static_cast<uint32_t>(rect.top));
    chart.Set(ChartNumber::kEast, static_cast<uint32_t>(rect.right));
    chart.Set(ChartNumber::kNorth, static_cast<uint32_t>(rect.bottom));
    chart.AddMember("coverage", CoverageSheet(box));
    chart.Set(ChartText::kCoverage, "coverage");
    chart.AddMember("roads", sheet_.Build());
    chart.AddMember("graph", graph);
    chart.AddMember("cache", cache);
    chart.Set(ChartText::kRoads, "roads");
    chart.Set(ChartText::kRoadGraph, "graph");
    chart.Set(ChartText::kRoadCache, "cache");
    if (!forecast.empty()) {
      chart.AddMember("forecast", forecast);
      chart.Set(ChartText::kJamStatistics, "forecast");
    }
    return chart.Build(1);
  }

  Bytes forecast;
  bool leftTraffic = false;

private:
  SheetWriter sheet_;
  demo::GraphWriter graph_;
};

// The only chart of a device, and its router.
class RoadDevice final : public SizeBudget {
public:
  explicit RoadDevice(const Bytes& chart) {
    folder_.Write("land.trmap", chart);
    start_ = std::make_unique<Start>();
    router = MapRouter::Create(start_->maps, *this, 0, settings);
  }
  ~RoadDevice() { router = nullptr; }

  void Add(int, size_t size) override { accounted += size; }
  void Release(size_t size) override { accounted -= size; }

  const MapFolder& Folder() const { return folder_; }

  jRouteSettings settings;
  size_t accounted = 0;
  std::shared_ptr<MapRouter> router;

private:
  MapFolder folder_;
  std::unique_ptr<Start> start_;
};
