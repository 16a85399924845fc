#include "navi/screen/TrNavPanels.h"

#include <algorithm>
#include <utility>

#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/result/RouteResult.h"
#include "controls/dialogs/TrMessageBox.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "gpsrx/BaudRate.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
#include "skin/TrResources.h"
#include "skin/cells/MapIndicators.h"

namespace {

constexpr std::u16string_view kMapCell = u"Map";

PanelManeuver ManeuverAt(const jRouteResult& route, PanelKind kind, uint32_t node) {
  const RouteItem* item = route.GetRouteItem(node);
  return {kind, {item, item ? route.GetItemCount() - node : 0}, route.IsDriveOnLeft()};
}

int Whole(double value) { return SaturateCast<int>(value); }

// The icon of a new report lies under the car.
bool HasJustReported() {
  constexpr double kToldForDays = 5.0 / 86400;
  TrNaviView* const view = GetCoreContext().view;
  const double now = OleNow();
  return view && std::ranges::any_of(view->OnlineLayers().Reports().Own(), [now](const OnlinePoint& report) {
           return report.time <= now && now - report.time < kToldForDays;
         });
}

}  // namespace

void TrNavPanels::OnRouteUpdate(const jRouteResult* route, double speedKmh) {
  screen_.ApplyRoutePanels();
  NavDrivePanel& panel = screen_.DrivePanel();
  if (!GetApp().IsShowSpeed()) speedKmh = -1;
  panel.SetStreets(FirstLine(route), route ? route->GetNextRoad() : u"");
  if (!route || !GetApp().IsRoute()) {
    panel.SetTrip({.speedKmh = speedKmh});
    panel.SetFirstManeuver({}, -1);
    return panel.SetSecondManeuver({}, -1);
  }
  panel.SetTrip({Whole(route->GetDistanceToEnd()), Whole(route->GetTimeToEnd()), speedKmh});
  panel.SetFirstManeuver(ManeuverAt(*route, route->GetNextKind(), route->GetNextNode()),
                         Whole(route->GetDistanceToManeuver()));
  panel.SetSecondManeuver(ManeuverAt(*route, route->GetAfterKind(), route->GetAfterNode()),
                          Whole(route->GetDistanceNextToAfter()));
}

std::u16string_view TrNavPanels::FirstLine(const jRouteResult* route) {
  const TrApp& app = GetApp();
  message_ = app.GetExitMessage();
  if (message_.empty() && app.IsGpsScanning()) {
    message_ = FormatWide(u"%s: COM%d %d", Localize(u"@mess_search_gps"), app.GetComPort(), BaudOf(app.GetComSpeed()));
  }
  if (!message_.empty()) return message_;
  if (HasJustReported()) return message_ = Localize(u"@say_report_taken", u"Your report is on the map");
  const double state = app.GetGpsState();
  if (state < -1) return app.IsGpsOn() ? u"@txt_GPS_none" : u"@txt_GPS_off";
  if (state < 0) return u"@txt_GPS_nofix";
  return route ? route->GetCurrentRoad() : u"";
}

void TrNavPanels::Draw(MapOutputDevice& device) {
  const TrApp& app = GetApp();
  TrMessageBox* const box = TrMessageBox::OverMap();
  if ((app.IsMapCovered() && !box) || !app.IsMenusLoaded()) return;
  PublishCarMenu();
  UpdateSharedIcons();
  screen_.ButtonsPanel().Update(screen_.IsPointMenuOpen() || screen_.IsTapMarkerShown());
  screen_.DrivePanel().SetStatus(DeviceStatus::Current(), !app.IsRotated(), app.IsShowDateTime());
  screen_.DrivePanel().Publish();

  screen_.DrawTapMarker(device);
  MapIndicators::StateAt(kMapCell) = {};
  const bool buttonsLieBelow = screen_.GetMode() == u"panels_classic";
  if (buttonsLieBelow) screen_.DrawPanels(device);
  screen_.DrawDrivePanel(device, app.IsFollowCar() && !screen_.IsPointMenuOpen() && !screen_.IsCurrentPanel() &&
                                     app.GetGpsStatus() == GpsStatus::kFix);
  if (!buttonsLieBelow) screen_.DrawPanels(device);
  screen_.DrawMenuPanel(device);
  if (box) box->DrawOnMap(device.Graphics());
  TakeMapRect();
}

// The room for the map and its names is known only once the panels have been drawn, so a change needs another frame.
void TrNavPanels::TakeMapRect() {
  const MapRect& rect = MapIndicators::StateAt(kMapCell);
  const bool isMoved = std::exchange(mapRect_, rect) != rect;
  if (screen_.UpdateCovered() || isMoved) AddSystemMessage(SystemMessageId::kRedraw);
}

void TrNavPanels::OnResize() {
  mapRect_ = {};
  TrPanel::SetAllPanelsLoaded(false);
}

void TrNavPanels::UpdateSharedIcons() {
  sharedIcons_.Update(DeviceStatus::Current());
  sharedIcons_.Publish(u"pan_");
}

// While the car has a fix the route starts at the car, so the point's menu offers to switch the receiver off instead.
void TrNavPanels::PublishCarMenu() {
  const TrApp& app = GetApp();
  TrResources& skin = GetSkinResources();
  const bool offersGpsOff = app.IsGpsReceiving() && !app.GetReplayState();
  skin.SetString(u"cm_first", offersGpsOff ? u"gps_cmd" : u"cm_start");
  skin.SetString(u"cm_first_txt", offersGpsOff ? u"@GPSOff_txt" : u"@cm_start_txt");
  skin.SetString(u"cm_first_img", offersGpsOff ? u"GPS_OFF" : u"cm_start");
  const bool isFullScreen = app.IsViewAtScreenResolution();
  skin.SetString(u"carmani_invoke", isFullScreen ? u"carmani_QM" : u"carmani_Fullscreen");
  skin.SetString(u"carmani_text", isFullScreen ? u"@carmani_QM_txt" : u"@carmani_menu_txt");
  skin.SetString(u"carmani_icon", isFullScreen ? u"@QM_icon" : u"@menu_icon");
}
