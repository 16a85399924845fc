#include "app/drive/AppDriving.h"

#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/Format.h"
#include "app/Shared.h"
#include "core/CoreUtils.h"
#include "core/InputGuard.h"
#include "gpsrx/TrackLog.h"
#include "navi/NaviRoute.h"
#include "navi/NaviWarnings.h"
#include "navi/TrNaviView.h"
#include "navi/follow/CarTracker.h"
#include "navi/follow/TrAutoScale.h"
#include "navi/screen/TrMapScreen.h"
#include "navi/screen/TrNavPanels.h"
#include "screens/drive/LegendDlg.h"
#include "screens/drive/RouteDlg.h"
#include "screens/drive/TracksDlg.h"
#include "screens/drive/TripComputer.h"

// Following the car

CarPosition AppDriving::GetCarPosition() const {
  if (!View()) return {};
  const NaviState& navi = View()->Params().navi;
  return navi.HasFix() ? CarPosition{navi.fix, navi.speedKmh} : CarPosition{};
}

bool AppDriving::IsFollowCar() const { return View() && View()->Follower().IsFollowCar(); }

void AppDriving::SetFollowCar(bool on) {
  if (View()) View()->Follower().SetFollowCar(on);
}

void AppDriving::SetRouteMode(FollowPause pause) {
  if (View()) View()->Follower().SetDelayKind(pause);
  SetFollowCar(false);
}

bool AppDriving::IsRotateMap() const { return View() && View()->Follower().IsCourseUp(); }

void AppDriving::SetRotateMap(bool on) {
  if (View()) View()->Follower().SetCourseUp(on);
  if (!on) ResetRotation();  // A parked car wouldn't turn the map.
}

AutoScale AppDriving::GetAutoScaleMode() const { return View() ? View()->Follower().GetScaleMode() : AutoScale::kNone; }

void AppDriving::SetAutoScaleMode(AutoScale mode) {
  if (View()) View()->Follower().SetScaleMode(mode);
}

// The panels

TrMapScreen* AppDriving::GetMapScreen() { return View() ? &View()->MapScreen() : nullptr; }

void AppDriving::InitPanels() {
  if (!GetMapScreen()) return;
  GetMapScreen()->SelectNavScreen();
  GetMapScreen()->SetMode(GetPanelType());
}

void AppDriving::UpdatePanelIcons() {
  if (View()) View()->Panels().UpdateSharedIcons();
}

void AppDriving::RefreshMapScreen() {
  if (GetMapScreen()) GetMapScreen()->HideMenuPanelUnlessKept();
}

void AppDriving::SetMapScreenFlag(bool keepMenuPanel) {
  if (GetMapScreen()) GetMapScreen()->SetKeepMenuPanel(keepMenuPanel);
}

void AppDriving::CloseJunctionView() {
  if (GetMapScreen()) GetMapScreen()->JunctionPanel().Close();
}

// The main button does what its icon shows.
void AppDriving::InvokeNavPanel() {
  TrMapScreen* screen = GetMapScreen();
  if (GetCmMode() == PointMenuMode::kButton && screen && screen->IsTapMarkerShown()) return screen->SetTapMode(true);
  if (IsGpsScanning()) return SetGpsOn(false);
  SetFollowCar(true);
  if (!IsGpsReceiving()) SetGpsOn(true);
}

bool AppDriving::RunPanelCommand(std::u16string_view command) {
  constexpr std::u16string_view kPrefix = u"showpanel_";
  // A button sends its action with "_MD" when it goes down, and the panel is to open only when it comes up.
  if (!command.starts_with(kPrefix) || command.find(u"_MD") != command.npos) return false;
  if (GetMapScreen()) GetMapScreen()->ShowMenuPanel(command.substr(kPrefix.size()));
  return true;
}

bool AppDriving::CloseMenuPanel() {
  if (!GetMapScreen() || !GetMapScreen()->IsCurrentPanel()) return false;
  GetMapScreen()->HideMenuPanel();
  RedrawMap(true);
  return true;
}

std::u16string AppDriving::GetPagingIcon(RoadEvent event) const {
  constexpr std::pair<RoadEvent, std::u16string_view> kNames[] = {
      {RoadEvent::kPolice, u"inspector"}, {RoadEvent::kBadRoad, u"badroad"}, {RoadEvent::kAccident, u"dtp"},
      {RoadEvent::kBlocked, u"blocked"},  {RoadEvent::kTowing, u"evac"},     {RoadEvent::kDanger, u"achtung"}};
  constexpr int kSmallScreenPixels = 296100;
  const GraphicsDevice screen = GetGraphicsDevice();
  for (const auto& [known, name] : kNames) {
    if (known == event)
      return FormatWide(u"paging/%s_%d.bmp", name, screen.width * screen.height > kSmallScreenPixels ? 48 : 24);
  }
  return {};
}

void AppDriving::ShowBottomPanel() {
  if (GetStatusBarItems() & kBarStatus) bottomPanelHidden_ = false;
}

// Simulated drives

bool AppDriving::GetReplayState() const { return View() && View()->Car().IsSimulating(); }

void AppDriving::ReplayRoute() {
  if (!View()) return;
  SetBacklight(true);
  View()->Warnings().Forget();
  View()->Car().SimulateRoute();
}

void AppDriving::StopReplay() {
  // The second half of a double tap would hit the map below the button, or start the drive again.
  GetInputGuard().OnNewScreen();
  if (View()) View()->Car().StopSimulation();
  SetBacklight(false);
}

void AppDriving::ReplayTrackLog() {
  StopReplay();
  if (!View() || !GetTrackLog()) return;
  SetBacklight(true);
  std::vector<GeoPoint> points;
  for (const TrackRecord& track : GetTrackLog()->GetTracks()) {
    for (const TrackPoint& point : track.points) points.push_back({point.latitude, point.longitude});
  }
  View()->Car().SimulateAlongPoints(points);
}

void AppDriving::StartDemo() {
  DeleteRoute();
  SetRouteStart({55.87003, 37.71142});
  SetRouteFinish({55.89169, 37.673446});
  ReplayRoute();
}

// Screens

bool AppDriving::ShowRouteList(TrDialog* owner, std::u16string* next) {
  return !GetRoutePoints() || ShowSavedRoutes(owner, *GetRoutePoints(), next);
}

bool AppDriving::ShowRouteListing(TrDialog* owner, bool automatic, std::u16string* next) {
  if (!HasRoutePoints()) return true;
  jRouteManager* routes = View()->GetRouteManager();
  return routes &&
         ShowRouteLegend(owner, routes->Legend(), automatic ? routes->GetRouteView().GetCurrentRoad() : u"", next);
}

bool AppDriving::ShowTracks(TrDialog* owner, std::u16string* next) {
  return !View() || !GetTrackLog() || ShowTracksScreen(owner, *GetTrackLog(), View()->Route().Track(), next);
}

bool AppDriving::ShowTripComputer(TrDialog*) {
  if (tripComputer) tripComputer->Fill();
  return true;
}

void AppDriving::SaveTripData() {
  if (tripComputer && !tripComputer->Save()) LogText("roadcomp.dat could not be written");
}
