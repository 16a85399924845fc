// Follows a path over the map and tells where it enters and leaves a chart. Core thread only.
#pragma once

#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "mapdata/ChartTable.h"

class CoverageTrace {
public:
  // False when the chart is disabled or has no outline: then no path crosses it.
  bool Begin(const ChartTable& charts, int chart, GeoPoint start);
  // Moves on to the point and returns where that step crosses the outline, in the order of travel.
  std::span<const GeoPoint> GoTo(GeoPoint point);

private:
  std::vector<MapPoint> outline_;
  std::vector<GeoPoint> crossings_;
  MapPoint last_;
};
