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
#include "mapdata/MapRouter.h"
#include "mapdata/chart/ChartSheet.h"

class ChartDescriptor;
class MapObjectSet;
class MapsDocument;
class jStream;

class jRouteMapSource {
public:
  // Opens the chart. Without success the source is empty: it has no elements.
  jRouteMapSource(MapsDocument& maps, int chart, RouterKind kind = RouterKind::kRoads);
  ~jRouteMapSource();
  bool IsOpen() const { return chart_ != nullptr; }

  // The chart's place in the table when the source was made.
  int GetMapIndex() const { return index_; }
  RouterKind Kind() const { return kind_; }
  // True when the elements are the ways through the chart's yards, not its roads.
  bool IsSubRouter() const { return kind_ == RouterKind::kYards; }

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

  // The name of a street by its number in the road cache: "name", or "name (town)" where street signs tell the town. It
  // is empty for unnamed roads and in yards.
  std::u16string GetObjectName(uint32_t street);

  // Part of the road graph. Null when the chart lacks it. Ends before the source does.
  std::unique_ptr<jStream> OpenStream(ChartText name) const;
  std::unique_ptr<jStream> OpenSeekableStream(ChartText name) const;

private:
  ChartText SheetName() const { return IsSubRouter() ? ChartText::kYards : ChartText::kRoads; }

  const int index_;
  const RouterKind kind_;
  std::shared_ptr<ChartDescriptor> chart_;
  std::u16string path_;
  std::u16string mapsFolder_;
  jMapIdentity identity_;
  bool leftTraffic_ = false;
  bool topLevel_ = false;
  bool namesTellTown_ = false;
  ChartSheet sheet_;
  std::unique_ptr<MapObjectSet> streets_;  // opened for the first name
};
