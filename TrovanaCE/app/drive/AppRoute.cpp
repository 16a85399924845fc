#include "app/drive/AppRoute.h"

#include <algorithm>
#include <utility>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/logs/ErrorLog.h"
#include "app/Shared.h"
#include "controls/keyboard/TrInputDialog.h"
#include "geo/Directions.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/follow/CarTracker.h"
#include "skin/TrResources.h"
#include "style/TrResCatalog.h"

namespace {

SavedRoutes* Points() { return View() ? &View()->Route().Points() : nullptr; }
jRouteManager* Manager() { return View() ? View()->GetRouteManager() : nullptr; }

// What couldn't be saved stays in memory, and the next save tries again.
void SaveOrLog(auto& list, const char* what) {
  if (!list.Save()) LogPrintf("The %s could not be saved.", what);
}

}  // namespace

// ---- The points

SavedRoutes* AppRoute::GetRoutePoints() { return Points(); }

bool AppRoute::HasRouteManager() const { return Manager(); }

bool AppRoute::IsRoute() const { return Manager() && Manager()->IsRoute(); }

bool AppRoute::HasRoutePoints() const { return Points() && Points()->HasPoints(); }

void AppRoute::OnPointsChanged() {
  SaveOrLog(*Points(), "route points");
  RebuildRoute();
}

void AppRoute::RebuildRoute() {
  if (Manager()) Manager()->MakeRoute();
  awaitsOutcome_ = HasRoutePoints();
  RedrawMap(true);
}

void AppRoute::TickNoWayMessage() {
  if (!awaitsOutcome_ || !Manager()) return;
  const RouteOutcome outcome = Manager()->GetOutcome();
  if (outcome == RouteOutcome::kWhole) awaitsOutcome_ = false;
  // Where the car is beyond the maps, it would be in vain to wait for a position that a route can begin at.
  const bool waits = outcome == RouteOutcome::kNotTried && (View()->Car().IsOnMaps() || !Points()->GetFinish().IsSet());
  if (!awaitsOutcome_ || waits || IsMapCovered()) return;
  awaitsOutcome_ = false;
  ShowMessage(outcome == RouteOutcome::kPartial
                  ? Localize(u"@say_route_incomplete", u"The route is incomplete: part of the way could not be found.")
                  : Localize(u"@say_no_route", u"No route was found."));
}

void AppRoute::SetRouteStart(GeoPoint point) {
  if (!Points()) return;
  if (GetReplayState()) StopReplay();  // The route would go on beginning at the simulated car.
  Points()->SetStart(point);
  OnPointsChanged();
  RequestRouteMapUpdates();
}

void AppRoute::SetRouteFinish(GeoPoint point) {
  if (!Points()) return;
  if (Points()->CountVias() != 0 &&
      ShowMessage(u"@ask_delete_route_points", MessageButtons::kYesNo) == MessageAnswer::kYes) {
    Points()->ClearVias();
  }
  Points()->SetFinish(point);
  OnPointsChanged();
  RequestRouteMapUpdates();
}

void AppRoute::AddRouteVia(GeoPoint point) {
  if (Points() && Points()->AddVia(point)) OnPointsChanged();
}

// The route keeps the start that the user has set.
void AppRoute::SetRouteFromPoints(std::span<const GeoPoint> points) {
  if (!Points() || points.empty()) return;
  Points()->ClearVias();
  for (const GeoPoint via : points.first(points.size() - 1)) Points()->AddVia(via);
  Points()->SetFinish(points.back());
  OnPointsChanged();
  RequestRouteMapUpdates();
}

void AppRoute::DeletePointAtCursor() {
  ScreenPoint cursor;
  if (!Points() || !GetSelectedPoint().IsSet() || !View()->GetCamera().GeoToScreenEx(GetSelectedPoint(), cursor))
    return;
  if (Points()->RemoveViaAt(cursor, View()->GetDevice())) OnPointsChanged();
}

void AppRoute::DeleteRouteStop() {
  if (Points() && Points()->RemoveVia(0)) OnPointsChanged();
}

bool AppRoute::DeleteRoute() {
  if (!HasRoutePoints()) return false;
  if (View()->Car().IsSimulatingRoute()) StopReplay();
  Points()->ClearCurrent();
  OnPointsChanged();
  ShowPopup(0);
  return true;
}

bool AppRoute::SaveRouteAs(TrDialog* owner) {
  if (!HasRoutePoints()) return false;
  TrInputDialog dialog(u"EditKbd_Dlg", owner, u"@EditRouteName_title");
  if (dialog.DoModal() != kDialogOk) return false;
  if (GetReplayState()) {
    View()->Route().Plan().SaveAs(dialog.text);
  } else {
    Points()->SaveRouteAs(dialog.text);
    SaveOrLog(*Points(), "routes");
  }
  return true;
}

bool AppRoute::SaveRouteData() {
  const bool areRoutesSaved = !Points() || Points()->Save();
  return (!GetHistoryLayer() || GetHistoryLayer()->Save()) && areRoutesSaved;
}

bool AppRoute::ShowWholeRoute() {
  constexpr uint32_t kClosestScale = 10000, kMoveMs = 1500;
  const GeoRect box = HasRoutePoints() && Manager() ? Manager()->GetRouteAccess().GetBounds() : GeoRect();
  if (!box.IsValid()) return false;
  const GeoPoint centre = {(box.north + box.south) / 2,
                           NormalizeDeg180(box.west + NormalizeDeg360(box.east - box.west) / 2)};
  // The route's ends keep clear of the buttons along the edges.
  const MapRect& view = View()->GetViewRect();
  const int margin = std::min(view.right - view.left, view.bottom - view.top) / 6;
  const MapRect room = {view.left + margin, view.top + margin, view.right - margin, view.bottom - margin};
  TrCamera camera = View()->GetCamera();
  const uint32_t scale = camera.ScaleToFit({box.north, box.west}, {box.south, box.east}, room);
  // The scale fits the box only on a flat map with north up.
  CameraChange target = {.scale = std::max(scale, kClosestScale), .centre = centre, .rotationDeg = 0, .pitchDeg = 0};
  // During a drive the camera's centre shows low on the screen, but the box belongs in the middle.
  camera.SetState(target);
  const ScreenPoint anchor = camera.GetScreenAnchor();
  target.centre = camera.ScreenToGeoPoint({anchor.x, 2 * anchor.y - (view.top + view.bottom) / 2});
  SetFollowCar(false);
  View()->MoveCamera(target, {.durationMs = kMoveMs});
  SetRouteMode(FollowPause::kNormal);
  return true;
}

// ---- For the online services

// Finding an address is slow, so a point that the report has already keeps its name.
RouteReport::Waypoint AppRoute::MakeWaypoint(GeoPoint point, double arrival, const RouteReport& known) {
  constexpr size_t kMaxName = 127;
  const auto same = std::ranges::find(known.waypoints, point, &RouteReport::Waypoint::point);
  return {point, arrival,
          same != known.waypoints.end() ? same->name : FormatPoint(point, kWholeAddress).substr(0, kMaxName)};
}

bool AppRoute::GetRouteWaypoints(RouteReport& report) {
  constexpr double kSecondsPerDay = 86400;
  const SavedRoutes* points = Points();
  if (!points) return false;
  const CarPosition car = GetCarPosition();
  report.isFix = car.point.IsSet();
  report.speedKmh = car.speedKmh;
  report.hasRoute = points->GetStart().IsSet();
  report.position = report.isFix ? car.point : report.hasRoute ? points->GetStart() : GetCameraState();

  std::vector<RouteReport::Waypoint> waypoints;
  if (report.hasRoute) {
    for (size_t i = 0; i < points->CountVias(); ++i) waypoints.push_back(MakeWaypoint(points->GetVia(i), 0, report));
    const double seconds = IsRoute() ? Manager()->GetRouteView().GetTimeToEnd() : -1;
    const double arrival = seconds >= 0 ? OleNow() + seconds / kSecondsPerDay : 0;
    if (points->GetFinish().IsSet()) waypoints.push_back(MakeWaypoint(points->GetFinish(), arrival, report));
  }
  return std::exchange(report.waypoints, waypoints) != waypoints;
}

// ---- Markers and recent places

void AppRoute::AddMarker(GeoPoint point, std::u16string_view name) {
  if (View()) View()->Route().Markers().Add({point, std::u16string(name)});
}

void AppRoute::ClearMarkers() {
  if (View()) View()->Route().Markers().Clear();
}

TrMarkersLayer* AppRoute::GetHistoryLayer() { return Work() ? Work()->GetHistoryLayer() : nullptr; }

void AppRoute::AddHistoryPoint(GeoPoint point, std::u16string_view title, std::u16string_view detail) {
  TrMarkersLayer* history = GetHistoryLayer();
  if (history && history->AddRecent({point, std::u16string(title), std::u16string(detail)})) {
    SaveOrLog(*history, "recent places");
  }
}

// ---- Colours

RouteColors AppRoute::GetRouteColors() const {
  static const RoutePresentation kBuiltIn;
  const size_t chosen = static_cast<size_t>(GetRouteColor());
  const RoutePresentation& colors =
      presentations_.empty() ? kBuiltIn : presentations_[chosen < presentations_.size() ? chosen : 0];
  return IsNightPalette() ? colors.night : colors.day;
}

std::vector<std::u16string> AppRoute::GetRouteColorNames() const {
  std::vector<std::u16string> names;
  for (const RoutePresentation& presentation : presentations_) names.push_back(presentation.name);
  return names;
}

void AppRoute::LoadRoutePresentations() {
  presentations_.clear();
  if (const TrResCatalog* catalog = GetResCatalog()) presentations_ = ReadRoutePresentations(catalog->GetTree());
  if (static_cast<size_t>(GetRouteColor()) >= presentations_.size()) SetRouteColor(0);
}

// ---- Options

std::optional<RouteSettingsRecord> AppRoute::GetOptions() {
  return Manager() ? std::optional(Manager()->GetRouteSettings()) : std::nullopt;
}

void AppRoute::BeginApplySettings() { pending_ = GetOptions(); }

void AppRoute::EndApplySettings() {
  const std::optional<Options> options = std::exchange(pending_, std::nullopt);
  if (options && Manager() && options != GetOptions()) Manager()->SetRouteSettings(*options);
}
