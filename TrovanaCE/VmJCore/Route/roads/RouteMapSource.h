// A chart as routing sees it: its identity, the points of its road elements, and the streams of its road data.
//
// It keeps what it has read of the chart, also when that is closed or moves to another place in the table. Positions are
// units of the road sheet: x east, y south. Core thread only.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Route/RouteTypes.h"
#include "geo/lines/Polylines.h"
#include "mapdata/RouterFactory.h"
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

  // Returns the index that the chart had in the chart table when the source was made.
  int GetMapIndex() const { return index_; }
  RouterKind Kind() const { return kind_; }
  // True when the elements are the ways through the chart's yards, not its roads.
  bool IsSubRouter() const { return kind_ == RouterKind::kYards; }

  const jMapIdentity& Identity() const { return identity_; }
  const std::u16string& ChartPath() const { return path_; }
  bool IsLeftTraffic() const { return leftTraffic_; }
  // True for a country's overview chart and for a general map, whose roads are coarse.
  bool IsTopLevel() const { return topLevel_; }

  // Returns how many bytes the road sheet takes in memory once it is read.
  size_t GetDataSize() const;

  // Null when the chart has no road sheet.
  ChartSheet* Sheet();
  // Returns the number of elements, including the unused element 0.
  uint32_t ElementCount();
  // Returns the element's points, or none when there is no such element. The call invalidates the previous result.
  std::span<const PlanePoint> ReadPoints(uint32_t element);
  bool ReadElement(uint32_t element, SheetElement& geometry);

  // Both conversions return zeros when the chart has no road sheet.
  PointD GeoToSheet(GeoPoint point);
  GeoPoint SheetToGeo(PointD point);
  double MetresPerUnit();

  // The name of a street by its number in the road cache: "name", or "name (town)" where street signs tell the town. It
  // is empty for unnamed roads and in yards.
  std::u16string GetObjectName(uint32_t street);

  // Opens a member of the road graph, or returns null when the chart lacks it. The stream must not outlive the source.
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
