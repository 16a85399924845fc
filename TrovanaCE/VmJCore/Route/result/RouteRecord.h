// A route is a list of records in driving order. Each holds the way between two places on the roads, or through the yards,
// of one chart. The stretch between two consecutive route points is a leg: one record, or several where it crosses the
// border of a chart or begins or ends in a yard.
//
// Records are plain values that point into no chart, so they stay whole whatever happens to it. In a record that isn't
// empty, ways, items, firstPoints and itemNames are equally long, and so are points and heights.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/GeoRect.h"
#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/result/ElementChain.h"
#include "VmJCore/Route/result/OptionalValues.h"
#include "mapdata/RouterFactory.h"
#include "mapdata/chart/SheetFormat.h"

class TrCamera;

// What is left of a route. The three lengths add up to the whole way, and so do the three times.
struct RouteTotals {
  double offRouteM = 0;   // from the start, or from the car, to the road
  double distToEndM = 0;  // of the record that is being driven
  double timeToEndSec = 0;
  double restOfLegM = 0;  // of the further records up to the next route point
  double restOfLegSec = 0;
  double laterLegsM = 0;
  double laterLegsSec = 0;
  double finishGapM = 0;  // from the road to the finish
};

// Where a record of a route begins or ends.
enum class RouteEndKind : uint32_t {
  kRouteEnd,  // the start or the finish of the whole route
  kVia,
  kBorder,  // of a chart
  kYardExit,
};

// How an end of a record was put on the road.
struct RouteEndMatch {
  GeoPoint point;  // that was asked for
  double courseDeg = kUnset;
  GeoPoint matched;  // on the road
  uint32_t element = 0;
  PlaceOnElement place;  // counted along the element's own points
  uint32_t along = 0;    // sheet units from the element's first point
};

struct jRouteRecord {
  static constexpr uint16_t kNoName = 0xFFFF;

  std::vector<PlanePoint> points;     // where two elements meet, the point stands twice
  std::vector<int16_t> heights;       // tenths of a metre
  std::vector<int32_t> ways;          // from the start to the finish
  std::vector<jPathItem> items;       // one for each way
  std::vector<uint32_t> firstPoints;  // of each way, its place in points
  std::vector<std::u16string> names;  // of the roads; unnamed ones have an empty name
  std::vector<uint16_t> itemNames;    // of each way, its place in names, or kNoName
  double lengthM = kUnset;
  double timeSec = kUnset;
  MapRect bounds;  // of the points
  GeoRect geoBounds;

  int chart = -1;
  RouterKind layer = RouterKind::kRoads;
  bool leftTraffic = false;
  SheetInfo sheet;                         // tells the plane of the points
  std::shared_ptr<const TrCamera> camera;  // set up for that plane; null in a new record

  RouteEndMatch start;
  RouteEndMatch finish;
  RouteEndKind startKind = RouteEndKind::kRouteEnd;
  RouteEndKind finishKind = RouteEndKind::kRouteEnd;
  int leg = -1;
  int ordinal = -1;  // among the records of its leg

  bool IsEmpty() const { return items.empty(); }
  // Empty for an unnamed road.
  std::u16string_view NameOf(size_t item) const;

  // Stores the sheet's plane and makes the camera for it.
  void SetCameraParameters(const SheetInfo& info);
  // Without a camera these answer kUnset and an unset point.
  double MetresPerUnit() const;
  GeoPoint ToGeo(PlanePoint point) const;

  // Sums the time up from the items, after they got new speeds.
  void RecalcTime();
};
