// The route: its points, its options and its colours.
//
// Every change of the points is saved at once, makes the route again and redraws the map. A group of the application object
// (app/Application.h). Core thread only.
#pragma once

#include <optional>

#include "VmJCore/Route/settings/RouteSettings.h"
#include "app/drive/RoutePresentations.h"
#include "core/TrApp.h"

class AppRoute : public virtual TrApp {
public:
  SavedRoutes* GetRoutePoints() override;
  bool IsRoute() const override;
  bool HasRoutePoints() const override;
  void SetRouteStart(GeoPoint point) override;
  void SetRouteFinish(GeoPoint point) override;
  void AddRouteVia(GeoPoint point) override;
  void DeletePointAtCursor() override;
  void DeleteRouteStop() override;
  bool DeleteRoute() override;
  void RebuildRoute() override;
  bool SaveRouteAs(TrDialog* owner) override;
  bool ShowWholeRoute() override;
  bool GetRouteWaypoints(RouteReport& report) override;
  void SetRouteFromPoints(std::span<const GeoPoint> points) override;

  void AddMarker(GeoPoint point, std::u16string_view name) override;
  void ClearMarkers() override;
  TrMarkersLayer* GetHistoryLayer() override;
  void AddHistoryPoint(GeoPoint point, std::u16string_view title, std::u16string_view detail) override;

  RouteColors GetRouteColors() const override;
  std::vector<std::u16string> GetRouteColorNames() const override;
  void LoadRoutePresentations() override;
  bool IsRouteColorType() const override { return routeColorType_; }
  void SetRouteColorType(bool on) override { routeColorType_ = on; }

  // Options that are set between these two calls take effect together at the end. Otherwise each takes effect at once.
  void BeginApplySettings() override;
  void EndApplySettings() override;
  int GetRouteType() const override { return Option(&Options::routeType); }
  void SetRouteType(int type) override { SetOption(&Options::routeType, type); }
  int GetSmoothRoute() const override { return Option(&Options::smoothRoute, 1); }
  void SetSmoothRoute(int level) override { SetOption(&Options::smoothRoute, level); }
  int GetRouteRecalcDist() const override { return Option(&Options::offRouteM, 50); }
  void SetRouteRecalcDist(int metres) override { SetOption(&Options::offRouteM, metres); }
  bool IsUseInnerPassages() const override { return Option(&Options::useYards); }
  void SetUseInnerPassages(bool on) override { SetOption(&Options::useYards, on); }
  bool IsUseTollRoads() const override { return Option(&Options::usePaidRoads); }
  void SetUseTollRoads(bool on) override { SetOption(&Options::usePaidRoads, on); }
  bool IsUseGroundRoads() const override { return Option(&Options::useGroundRoads); }
  void SetUseGroundRoads(bool on) override { SetOption(&Options::useGroundRoads, on); }
  bool IsUseSideways() const override { return Option(&Options::useSideWays); }
  void SetUseSideways(bool on) override { SetOption(&Options::useSideWays, on); }
  bool IsCalcDetailedRoute() const override { return Option(&Options::detailedRoute); }
  void SetCalcDetailedRoute(bool on) override { SetOption(&Options::detailedRoute, on); }
  bool IsCheckTwoWay() const override { return Option(&Options::checkTwoWay); }
  void SetCheckTwoWay(bool on) override { SetOption(&Options::checkTwoWay, on); }
  bool IsAllowUturn() const override { return Option(&Options::allowUturn); }
  void SetAllowUturn(bool on) override { SetOption(&Options::allowUturn, on); }
  bool IsLimitsUpdate() const override { return Option(&Options::useLimits); }
  void SetLimitsUpdate(bool on) override { SetOption(&Options::useLimits, on); }
  int GetWarnTurn() const override { return Option(&Options::warnSec); }
  void SetWarnTurn(int seconds) override { SetOption(&Options::warnSec, seconds); }
  bool IsWarnRoute() const override { return Option(&Options::sayNewRoute); }
  void SetWarnRoute(bool on) override { SetOption(&Options::sayNewRoute, on); }
  bool IsWarnInternet() const override { return Option(&Options::sayJamUpdateError); }
  void SetWarnInternet(bool on) override { SetOption(&Options::sayJamUpdateError, on); }
  bool IsWarnShortDist() const override { return Option(&Options::warnShortDist); }
  void SetWarnShortDist(bool on) override { SetOption(&Options::warnShortDist, on); }
  bool IsWarnLongDist() const override { return Option(&Options::warnLongDist); }
  void SetWarnLongDist(bool on) override { SetOption(&Options::warnLongDist, on); }
  bool IsWarnLongDistPeriodic() const override { return Option(&Options::warnLongDistPeriodic); }
  void SetWarnLongDistPeriodic(bool on) override { SetOption(&Options::warnLongDistPeriodic, on); }

protected:
  bool HasRouteManager() const;
  // Tells the user, once for each change of the points, when there is no way through them. The message waits until the map
  // is in sight and there is a place to start from.
  void TickNoWayMessage();
  // Writes the saved routes and the recent places.
  [[nodiscard]] bool SaveRouteData();

private:
  using Options = RouteSettingsRecord;

  // Empty without a route manager.
  static std::optional<Options> GetOptions();
  template <class Field>
  static int Option(Field Options::*field, int withoutManager = 0) {
    const std::optional<Options> options = GetOptions();
    return options ? static_cast<int>((*options).*field) : withoutManager;
  }
  template <class Field>
  void SetOption(Field Options::*field, int value) {
    const bool isAlone = !pending_;
    if (isAlone) BeginApplySettings();
    if (pending_) (*pending_).*field = static_cast<Field>(value);
    if (isAlone) EndApplySettings();
  }

  void OnPointsChanged();
  RouteReport::Waypoint MakeWaypoint(GeoPoint point, double arrival, const RouteReport& known);

  std::optional<Options> pending_;
  std::vector<RoutePresentation> presentations_;
  bool routeColorType_ = false;
  bool awaitsOutcome_ = false;
};
