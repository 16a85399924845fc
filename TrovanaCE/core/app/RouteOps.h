// The route: its points, its options and its colours.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class SavedRoutes;
class TrDialog;
class TrMarkersLayer;

class RouteOps {
public:
  virtual ~RouteOps() = default;

  virtual SavedRoutes* GetRoutePoints() = 0;
  virtual bool IsRoute() const = 0;
  virtual bool HasRoutePoints() const = 0;
  virtual void SetRouteStart(GeoPoint) = 0;
  virtual void SetRouteFinish(GeoPoint) = 0;  // asks whether the points between go
  virtual void AddRouteVia(GeoPoint) = 0;
  virtual void DeletePointAtCursor() = 0;
  virtual void DeleteRouteStop() = 0;  // the next via point
  virtual bool DeleteRoute() = 0;      // whether there was one
  virtual void RebuildRoute() = 0;
  virtual void RouteBypass() = 0;  // around the road ahead
  virtual bool SaveRouteAs(TrDialog* owner) = 0;
  virtual bool ShowWholeRoute() = 0;
  // Brings the report up to date. Returns true when its waypoints have changed.
  virtual bool GetRouteWaypoints(RouteReport&) = 0;
  virtual void SetRouteFromPoints(std::span<const GeoPoint>) = 0;  // another user's

  // Markers on the map, and the recent places.
  virtual void AddMarker(GeoPoint, std::u16string_view name) = 0;
  virtual void ClearMarkers() = 0;
  virtual TrMarkersLayer* GetHistoryLayer() = 0;
  virtual void AddHistoryPoint(GeoPoint, std::u16string_view title, std::u16string_view detail) = 0;

  // How the route is shown.
  virtual RouteColors GetRouteColors() const = 0;  // for the present palette
  virtual std::vector<std::u16string> GetRouteColorNames() const = 0;
  virtual void LoadRoutePresentations() = 0;
  virtual bool IsRouteColorType() const = 0;
  virtual void SetRouteColorType(bool) = 0;

  // Between these two calls the setters of the route's options only collect values, which take effect together at the
  // end.
  virtual void BeginApplySettings() = 0;
  virtual void EndApplySettings() = 0;
  virtual int GetRouteType() const = 0;  // fastest, shortest, on foot
  virtual void SetRouteType(int) = 0;
  virtual int GetSmoothRoute() const = 0;
  virtual void SetSmoothRoute(int) = 0;
  virtual int GetRouteRecalcDist() const = 0;  // metres off the route
  virtual void SetRouteRecalcDist(int) = 0;
  virtual bool IsUseInnerPassages() const = 0;
  virtual void SetUseInnerPassages(bool) = 0;
  virtual bool IsUseTollRoads() const = 0;
  virtual void SetUseTollRoads(bool) = 0;
  virtual bool IsUseGroundRoads() const = 0;
  virtual void SetUseGroundRoads(bool) = 0;
  virtual bool IsUseSideways() const = 0;
  virtual void SetUseSideways(bool) = 0;
  virtual bool IsCalcDetailedRoute() const = 0;
  virtual void SetCalcDetailedRoute(bool) = 0;
  virtual bool IsCheckTwoWay() const = 0;
  virtual void SetCheckTwoWay(bool) = 0;
  virtual bool IsAllowUturn() const = 0;
  virtual void SetAllowUturn(bool) = 0;
  virtual bool IsLimitsUpdate() const = 0;
  virtual void SetLimitsUpdate(bool) = 0;
  virtual int GetWarnTurn() const = 0;  // seconds ahead
  virtual void SetWarnTurn(int) = 0;
  virtual bool IsWarnRoute() const = 0;
  virtual void SetWarnRoute(bool) = 0;
  virtual bool IsWarnInternet() const = 0;
  virtual void SetWarnInternet(bool) = 0;
  virtual bool IsWarnShortDist() const = 0;
  virtual void SetWarnShortDist(bool) = 0;
  virtual bool IsWarnLongDist() const = 0;
  virtual void SetWarnLongDist(bool) = 0;
  virtual bool IsWarnLongDistPeriodic() const = 0;
  virtual void SetWarnLongDistPeriodic(bool) = 0;
};
