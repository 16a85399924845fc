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

  virtual SavedRoutes* GetRoutePoints() { return nullptr; }
  virtual bool IsRoute() const { return false; }
  virtual bool HasRoutePoints() const { return false; }
  virtual void SetRouteStart(GeoPoint) {}
  virtual void SetRouteFinish(GeoPoint) {}  // asks whether the points between go
  virtual void AddRouteVia(GeoPoint) {}
  virtual void DeletePointAtCursor() {}
  virtual void DeleteRouteStop() {}             // the next via point
  virtual bool DeleteRoute() { return false; }  // whether there was one
  virtual void RebuildRoute() {}
  virtual void RouteBypass() {}  // around the road ahead
  virtual bool SaveRouteAs(TrDialog* /*owner*/) { return false; }
  virtual bool ShowWholeRoute() { return false; }
  // Brings the report up to date. True when its waypoints are others than before.
  virtual bool GetRouteWaypoints(RouteReport&) { return false; }
  virtual void SetRouteFromPoints(std::span<const GeoPoint>) {}  // another user's

  // Markers on the map, and the recent places.
  virtual void AddMarker(GeoPoint, std::u16string_view /*name*/) {}
  virtual void ClearMarkers() {}
  virtual TrMarkersLayer* GetHistoryLayer() { return nullptr; }
  virtual void AddHistoryPoint(GeoPoint, std::u16string_view /*title*/, std::u16string_view /*detail*/) {}

  // How the route is shown.
  virtual RouteColors GetRouteColors() const { return {}; }  // for the present palette
  virtual std::vector<std::u16string> GetRouteColorNames() const { return {}; }
  virtual void LoadRoutePresentations() {}
  virtual bool IsRouteColorType() const { return false; }
  virtual void SetRouteColorType(bool) {}

  // The route's options. Between these two their setters only gather the values, which then take effect together.
  // Around setters of the route's options, which take effect together at the end.
  virtual void BeginApplySettings() {}
  virtual void EndApplySettings() {}
  virtual int GetRouteType() const { return 0; }  // fastest, shortest, on foot
  virtual void SetRouteType(int) {}
  virtual int GetSmoothRoute() const { return 1; }
  virtual void SetSmoothRoute(int) {}
  virtual int GetRouteRecalcDist() const { return 50; }  // metres off the route
  virtual void SetRouteRecalcDist(int) {}
  virtual bool IsUseInnerPassages() const { return false; }
  virtual void SetUseInnerPassages(bool) {}
  virtual bool IsUseTollRoads() const { return false; }
  virtual void SetUseTollRoads(bool) {}
  virtual bool IsUseGroundRoads() const { return false; }
  virtual void SetUseGroundRoads(bool) {}
  virtual bool IsUseSideways() const { return false; }
  virtual void SetUseSideways(bool) {}
  virtual bool IsCalcDetailedRoute() const { return false; }
  virtual void SetCalcDetailedRoute(bool) {}
  virtual bool IsCheckTwoWay() const { return false; }
  virtual void SetCheckTwoWay(bool) {}
  virtual bool IsAllowUturn() const { return false; }
  virtual void SetAllowUturn(bool) {}
  virtual bool IsLimitsUpdate() const { return false; }
  virtual void SetLimitsUpdate(bool) {}
  virtual int GetWarnTurn() const { return 0; }  // seconds ahead
  virtual void SetWarnTurn(int) {}
  virtual bool IsWarnRoute() const { return false; }
  virtual void SetWarnRoute(bool) {}
  virtual bool IsWarnInternet() const { return false; }
  virtual void SetWarnInternet(bool) {}
  virtual bool IsWarnShortDist() const { return false; }
  virtual void SetWarnShortDist(bool) {}
  virtual bool IsWarnLongDist() const { return false; }
  virtual void SetWarnLongDist(bool) {}
  virtual bool IsWarnLongDistPeriodic() const { return false; }
  virtual void SetWarnLongDistPeriodic(bool) {}
};
