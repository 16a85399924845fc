// A chart as its roads are routed on: what it is, the points of its road elements, and the data that belong to them.
//
// It keeps what it has read of the chart, also when that is closed or moves to another place in the table. Positions are
// units of the road sheet: x east, y south. Core thread only.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Route/RouteTypes.h"
#include "geo/Polylines.h"
#include "mapdata/chart/ChartSheet.h"

class ChartDescriptor;
class MapsDocument;
class jStream;

class jRouteMapSource {
public:
  // Opens the chart. Without success the source is empty: it has no elements.
  jRouteMapSource(MapsDocument& maps, int chart);
  bool IsOpen() const { return chart_ != nullptr; }

  const jMapIdentity& Identity() const { return identity_; }
  const std::u16string& ChartPath() const { return path_; }
  bool IsLeftTraffic() const { return leftTraffic_; }
  // A country's own chart, or a map of everything: its roads are coarse.
  bool IsTopLevel() const { return topLevel_; }

  // Bytes in memory once the road sheet is read.
  size_t GetDataSize() const;

  // Null when the chart has no road sheet.
  ChartSheet* Sheet();
  // Of elements; 0 among them.
  uint32_t ElementCount();
  // Without points there is no such element. What was handed out before is gone.
  std::span<const PlanePoint> ReadPoints(uint32_t element);
  bool ReadElement(uint32_t element, SheetElement& geometry);

  // Both answer zeros without a sheet.
  PointD GeoToSheet(GeoPoint point);
  GeoPoint SheetToGeo(PointD point);
  double MetresPerUnit();

  // Part of the road graph. Null when the chart lacks it. Ends before the source does.
  std::unique_ptr<jStream> OpenStream(ChartText name) const;

private:
  std::shared_ptr<ChartDescriptor> chart_;
  std::u16string path_;
  std::u16string mapsFolder_;
  jMapIdentity identity_;
  bool leftTraffic_ = false;
  bool topLevel_ = false;
  ChartSheet sheet_;
};
