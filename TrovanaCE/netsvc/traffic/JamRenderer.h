// The map layer that shows the traffic of one chart: beside each road, on the side where it is driven, a line in the
// colour of its speed. Closed roads get a grey line in their middle, and one-way roads can be given arrows.
//
// Once its buffers have grown, it allocates nothing in a frame. Core thread only.
#pragma once

#include "View/MapLayer.h"
#include "mapdata/chart/ChartSheet.h"
#include "netsvc/traffic/JamPainter.h"

class JamRouteQuery;
class MapsDocument;

class TrJamRenderer final : public TrMapLayer {
public:
  explicit TrJamRenderer(MapsDocument& maps) : maps_(maps) {}

  void SetChart(int chart);  // -1 for none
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

  bool OpenRoads();

  MapsDocument& maps_;
  int chart_ = -1;
  ChartSheet roads_;
  JamRouteQuery* source_ = nullptr;
  std::vector<uint32_t> roadWidths_;
  JamMode mode_ = JamMode::kLinesWithSpeeds;
  bool oneWayArrows_ = false;

  std::vector<bool> onRoute_;
  std::vector<JamSpeed> speeds_[2];  // along and against the element
  std::vector<PointD> centreLine_, sideLine_, piece_;
};
