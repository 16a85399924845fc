// The two ways to read the route. jRouteResult is the record that is being driven, with the car on it; jRouteAccess is the
// whole route, record by record.
//
// Both live as long as the route manager and always show its present route. What they hand out by pointer or view holds
// until the next fix or make. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "VmJCore/Route/result/GuidanceTypes.h"

class ChartSheet;
class RouteKeeper;

class jRouteResult {
public:
  explicit jRouteResult(const RouteGuidance& guidance) : guidance_(guidance), state_(guidance.state) {}

  // The last fix, and its place on the road. Both answer false when the position isn't set.
  bool GetPosition(RouteEndpoint& fix) const;
  bool GetRoutePosition(RouteEndpoint& position) const;
  const EdgeProjection& GetMatchDetail() const { return guidance_.matchDetail; }

  // Metres and seconds, or -1 when not known. Without a route the first two are 0.
  double GetDistanceToEnd() const;
  double GetTimeToEnd() const;
  double GetDistanceToManeuver() const;
  double GetDistanceNextToAfter() const;
  const RouteTotals& GetRouteTotals() const { return state_.totals; }

  PanelKind GetNextKind() const { return state_.nextKind; }
  PanelKind GetAfterKind() const { return state_.afterKind; }
  std::u16string_view GetCurrentRoad() const { return state_.currentRoad; }
  std::u16string_view GetNextRoad() const { return state_.nextRoad; }
  bool IsDriveOnLeft() const { return guidance_.maneuvers && guidance_.maneuvers->route.leftTraffic; }

  // The nodes of the car, of the next maneuver and of the one after it; kNoIndex16 for none.
  uint32_t GetCurrentNode() const { return state_.currentNode; }
  uint32_t GetNextNode() const { return state_.nextNode; }
  uint32_t GetAfterNode() const { return state_.afterNode; }
  // Nodes and items have the same numbers. Null when there is no such one.
  uint32_t GetItemCount() const { return static_cast<uint32_t>(guidance_.items.size()); }
  const RouteItem* GetRouteItem(uint32_t node) const;
  const ManeuverNode* GetManeuverNode(uint32_t node) const;

  // The record that is being driven: null, -1 and kRoads without a route.
  const ManeuverList* GetManeuvers() const { return guidance_.maneuvers.get(); }
  int GetMapIndex() const { return guidance_.maneuvers ? guidance_.maneuvers->route.chart : -1; }
  RouterKind GetLayer() const { return guidance_.maneuvers ? guidance_.maneuvers->route.layer : RouterKind::kRoads; }

  // Where the car is on the route; each is kNoIndex while that isn't known.
  uint32_t GetRecordIndex() const { return state_.fix.position.IsSet() ? guidance_.recordIndex : kNoIndex; }
  uint32_t GetManeuverAhead() const { return guidance_.maneuverNode; }
  uint32_t GetPolylinePosition() const { return guidance_.polylinePoint; }  // a segment of the record's points
  double GetSegmentFraction() const { return guidance_.segmentFraction; }

private:
  const RouteGuidance& guidance_;
  const GuidanceState& state_;
};

class jRouteAccess {
public:
  explicit jRouteAccess(RouteKeeper& keeper) : keeper_(keeper) {}

  // Around the route and its points; not valid without any points.
  GeoRect GetBounds() const;

  // In driving order, with those that the car has passed. None of them is empty.
  std::span<const jRouteRecord> Records() const;
  uint32_t GetRecordCount() const { return static_cast<uint32_t>(Records().size()); }
  // Null when there is no such record.
  const jRouteRecord* GetRecord(uint32_t index) const { return index < GetRecordCount() ? &Records()[index] : nullptr; }
  // The sheet whose geometries the record's ways are. Null when its chart is gone.
  std::shared_ptr<ChartSheet> GetRecordSheet(uint32_t index) const;

private:
  RouteKeeper& keeper_;
};
