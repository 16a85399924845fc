// The map layer that shows the traffic: beside each road, on the side where it is driven, a line in the colour of its
// speed. Closed roads get a grey line in their middle, and one-way roads can be given arrows. It doesn't end at a chart's
// border: each place in view shows the traffic of the chart that answers for it.
//
// Once its buffers have grown, it allocates nothing in a frame. Core thread only.
#pragma once

#include "View/MapLayer.h"
#include "View/lines/CoveredLand.h"
#include "mapdata/chart/ChartSheet.h"
#include "netsvc/traffic/JamPainter.h"

class JamRouteQuery;
class MapRouter;
class MapsDocument;

class TrJamRenderer final : public TrMapLayer {
public:
  explicit TrJamRenderer(MapsDocument& maps) : maps_(maps) {}

  // The chart that the traffic is wanted for; without one, -1, nothing is drawn.
  void SetChart(int chart);
  int GetChart() const { return chart_; }
  void SetSource(JamRouteQuery* source) { source_ = source; }
  // The widths are indexed by road class, and are in the units of the map's line styles.
  void SetRoadWidths(std::span<const uint32_t> widths) { roadWidths_.assign(widths.begin(), widths.end()); }
  void SetMode(JamMode mode) { mode_ = mode; }
  JamMode GetMode() const { return mode_; }
  void SetOneWayArrows(bool on) { oneWayArrows_ = on; }
  bool HasOneWayArrows() const { return oneWayArrows_; }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  class Pass;

  void DrawChart(int chart, MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);
  bool OpenRoads(int chart);

  MapsDocument& maps_;
  int chart_ = -1;
  ChartSheet roads_;
  JamRouteQuery* source_ = nullptr;
  std::vector<uint32_t> roadWidths_;
  JamMode mode_ = JamMode::kLinesWithSpeeds;
  bool oneWayArrows_ = false;

  CoveredLand covered_;  // by the charts that have been drawn
  // Their roads, until all are drawn. On a small device two charts would otherwise push each other out in every frame.
  std::vector<std::shared_ptr<MapRouter>> inUse_;
  std::vector<bool> onRoute_;
  std::vector<JamSpeed> speeds_[2];  // along and against the element
  std::vector<PointD> centreLine_, sideLine_, piece_;
};
