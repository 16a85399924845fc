#include "navi/TrNaviView.h"

#include <algorithm>

#include "TrUtils/logs/ErrorLog.h"
#include "View/MapRenderer.h"
#include "View/places/OnlinePoiLayer.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/JamStore.h"
#include "controls/dialogs/TrMessageBox.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/NaviRoute.h"
#include "navi/NaviWarnings.h"
#include "navi/TrAppExchange.h"
#include "navi/follow/CarTracker.h"
#include "navi/follow/TrAutoScale.h"
#include "navi/screen/TrMapScreen.h"
#include "navi/screen/TrNavPanels.h"
#include "platform/Clock.h"
#include "platform/Messages.h"
#include "style/TrResCatalog.h"

namespace {

struct KeyCommand {
  int key;
  ViewCommand command;
};
constexpr int kStopSimulationKey = 'F';
constexpr KeyCommand kKeyCommands[] = {
    {platform::kKeyRight, ViewCommand::kRight},
    {platform::kKeyLeft, ViewCommand::kLeft},
    {platform::kKeyUp, ViewCommand::kUp},
    {platform::kKeyDown, ViewCommand::kDown},
    {platform::kKeyPlus, ViewCommand::kZoomIn},
    {platform::kKeyMinus, ViewCommand::kZoomOut},
    {'R', ViewCommand::kTurnRight},
    {'L', ViewCommand::kTurnLeft},
    {'W', ViewCommand::kTiltDown},
    {'V', ViewCommand::kTiltUp},
};

uint32_t ReadIdleMs(const WorkSpace& workSpace, std::u16string_view key, uint32_t byDefault, uint32_t minimum,
                    uint32_t maximum) {
  const TrResCatalog* catalog = workSpace.GetResCatalog();
  return catalog ? catalog->ReadParamUInt(u"navi_view_params", key, byDefault, minimum, maximum) : byDefault;
}

}  // namespace

TrNaviView::TrNaviView(WorkSpace& workSpace)
    : TrView(workSpace),
      idleMs_(ReadIdleMs(workSpace, u"MaxIdleIntervalMs", 3000, 1000, 10000)),
      idleNoGpsMs_(ReadIdleMs(workSpace, u"MaxNoGpsIdleIntervalMs", 20000, 5000, 100000)),
      online_(std::make_unique<NaviOnlineLayers>(workSpace.GetResCatalog())),
      route_(std::make_unique<NaviRoute>(workSpace, GetCamera(), &Scene())),
      warnings_(std::make_unique<NaviWarnings>(workSpace, online_->Reports())),
      car_(std::make_unique<CarTracker>(*this, workSpace.GetGpsState())),
      follower_(std::make_unique<TrAutoScale>(*this, workSpace.GetResCatalog())),
      exchange_(std::make_unique<TrAppExchange>(*this, workSpace)),
      screen_(std::make_unique<TrMapScreen>()),
      panels_(std::make_unique<TrNavPanels>(*screen_)) {}

TrNaviView::~TrNaviView() = default;

void TrNaviView::InitRouting() {
  if (GetMaps()) route_->InitRouting(*GetMaps());
  if (route_->Jams()) route_->Jams()->SetRendererView(Renderer().RoadWidths());
}

jRouteManager* TrNaviView::GetRouteManager() { return route_->Manager(); }

void TrNaviView::MakeRoute() {
  if (GetRouteManager() && GetRouteManager()->MakeRoute()) Update(kKeptFrame);
}

void TrNaviView::DrawRoute() { route_->DrawRoute({*GetDevice(), Params(), GetCamera(), GetGrid()}, IsUserMove()); }

void TrNaviView::DrawRouteManager() {
  if (!IsUserMove()) route_->DrawRouteManager({*GetDevice(), Params(), GetCamera(), GetGrid()});
}

void TrNaviView::DrawOverlays() {
  if (IsUserMove()) return;
  const NaviRoute::Frame frame = {*GetDevice(), Params(), GetCamera(), GetGrid()};
  if (Params().dynamicLayers) frame.Draw(*online_);
  frame.Draw(*warnings_);
  route_->DrawOverlays(frame);
}

// A name under a panel couldn't be read.
TrDeclutterGrid* TrNaviView::FindPlaceRoom() {
  TrDeclutterGrid* const room = TrView::FindPlaceRoom();
  if (!room) return nullptr;
  for (const MapRect& panel : screen_->Covered()) room->MarkRect(panel);
  if (const MapRect panel = warnings_->Covered(); !panel.IsEmpty()) room->MarkRect(panel);
  return room;
}

TrNaviView::StartState TrNaviView::GetStartState() const {
  const CameraState camera = GetCameraState();
  const double pitch = camera.scale < Scales().zeroPitch ? camera.pitchDeg : GetUserPitch().value_or(0);
  return {camera.centre, camera.scale, camera.rotationDeg, pitch, follower_->GetPitch()};
}

void TrNaviView::SetStartState(const StartState& state) {
  follower_->SetPitch(state.autoscalePitchDeg);
  const double pitch = std::clamp<double>(state.userPitchDeg, 0, Scales().MaxPitch());
  SetUserPitch(pitch);
  const bool hasCharts = GetMaps() && GetMaps()->GetChart(0);
  if (state.centre.IsSet() && state.scale != 0xFFFFFFFF && (IsInAtlas(state.centre) || !hasCharts)) {
    GetCamera().SetState({.scale = state.scale, .centre = state.centre});
  } else {
    ShowFirstChart();
  }
  GetCamera().SetState({.pitchDeg = GetCameraState().scale > Scales().zeroPitch ? 0 : pitch});
  route_->ShowJamsAt(GetCameraState().centre);
}

void TrNaviView::ShowFirstChart() {
  const ChartRecord* chart = GetMaps() ? GetMaps()->GetChart(0) : nullptr;
  if (!chart) return;
  const uint32_t scale = std::min(chart->displayScale, Scales().MaxZoomOut(LargestChartScale()));
  GetCamera().SetState({.scale = scale, .centre = MapToGeo(chart->centre)});
}

bool TrNaviView::OnKey(int key) {
  // Without a touch screen the map's panels take all other keys, and nothing else would end a recorded drive.
  if (key == kStopSimulationKey) {
    car_->StopSimulation();
    Update(kKeptFrame);  // A silent receiver brings no other frame.
    return true;
  }
  // Enter taps the place that the arrow keys have brought under the marker.
  if (key == platform::kKeyEnter && screen_->IsTapMarkerShown() && !screen_->IsPointMenuOpen()) {
    GetApp().SetSelectedPoint(GetCamera().ScreenToGeoPoint(screen_->GetTapPoint()));
  }
  if (IsMapScreen() && screen_->OnKey(key)) {
    Update(kRestoreFrame);
    return true;
  }
  const KeyCommand* known = std::ranges::find(kKeyCommands, key, &KeyCommand::key);
  return known != std::end(kKeyCommands) && HandleKey(known->command);
}

void TrNaviView::OnResize(MapOutputDevice& device) {
  TrView::OnResize(device);
  panels_->OnResize();
  listeners_.CallEach([&](ViewListener& listener) { listener.OnViewResize(device.GetWidth(), device.GetHeight()); });
}

void TrNaviView::OnBottomTap() {
  listeners_.CallEach(
      [&](ViewListener& listener) { listener.OnBottomTap(GetDevice()->GetWidth(), GetDevice()->GetHeight()); });
}

// Pointer input, which the panels get first

void TrNaviView::OnMouseDown(int x, int y) {
  TrView::OnMouseDown(x, y);
  if (IsMapScreen() && screen_->OnPointerDown({x, y}, GetDevice())) {
    if (GetDevice()) GetWorkSpace().RequestRepaint(GetDevice()->Graphics());
    return;
  }
  GetApp().SetSelectedPoint(GetCamera().ScreenToGeoPoint({x, y}));
}

void TrNaviView::OnMouseMove(int x, int y) {
  if (!IsMapScreen() || !screen_->OnPointerMove({x, y})) TrView::OnMouseMove(x, y);
}

void TrNaviView::OnMouseUp(int x, int y) {
  TrView::OnMouseUp(x, y);
  if (!IsMapScreen()) return;
  GetApp().CancelZoomKeys();
  screen_->OnPointerUp({x, y}, Gestures().HasMoved());
  Update(kRestoreFrame);
}

void TrNaviView::OnUserMoved(unsigned what) {
  if (IsUserMove()) return;
  if (Params().navi.position == NaviState::kNone) return follower_->SetDelayKind(FollowPause::kNormal);
  follower_->OnUserChange(what);
}

// Ticks

void TrNaviView::OnTick(uint32_t tick) {
  if (IsUserMove()) return;
  try {
    Tick(tick);
  } catch (const std::exception&) { LogText("catched: TrNaviView::OnClientTimer"); }
}

void TrNaviView::Tick(uint32_t tick) {
  TrView::OnTick(tick);
  if (GetRouteManager()) GetRouteManager()->SetTick(tick);
  follower_->TimerStep(tick);
  if (IsMapScreen()) screen_->OnTimer(tick);
  const int32_t idle = static_cast<int32_t>(tick - LastUpdateTick());
  const uint32_t limit = Params().navi.position == NaviState::kNone ? idleNoGpsMs_ : idleMs_;
  if (asleep_) return;
  if (route_->TakeRedrawWish() || warnings_->TakeRedrawWish() || idle > static_cast<int32_t>(limit)) Update(kKeptFrame);
}

// A driver who looks for a place needs the next turn all the same.
void TrNaviView::OnModalTick(uint32_t tick) {
  if (TrMessageBox::OverMap() && !IsUserMove()) return OnTick(tick);
  if (GetRouteManager()) GetRouteManager()->SetTick(tick);
  car_->Step(tick);
}

void TrNaviView::CheckWarnings(GeoPoint position, double courseDeg, double speedKmh) {
  warnings_->Check(position, courseDeg, speedKmh, GetRouteManager());
  ShowWarnedObject();
}

void TrNaviView::ForgetWarnings() {
  if (warnings_->Forget()) ShowWarnedObject();
}

void TrNaviView::ShowWarnedObject() {
  Places().CommitSelection();
  if (const std::optional<ObjectRef> object = warnings_->Warner().GetWarnedObject()) Places().Highlight(*object);
}

// Frames

bool TrNaviView::BeginUpdate(UpdateLevel) {
  if (IsUserMove()) {
    LeaveOutForDriver();
    return true;
  }
  if (asleep_) return false;
  // Only a car may lead the camera off the maps.
  const bool followsCar = Params().followCar && Params().navi.HasFix();
  if (!followsCar && GetMaps() && !GetMaps()->GetAtlasBounds().IsEmpty() && !IsInAtlas(GetCameraState().centre))
    ShowFirstChart();
  const MapRect screen = {0, 0, GetDevice()->GetWidth(), GetDevice()->GetHeight()};
  SetViewRect(panels_->GetMapRect().IsEmpty() ? screen : panels_->GetMapRect(), true);
  // Every frame shows the car where it is at this moment, also in the middle of an animation.
  if (Params().followCar && !car_->Step(platform::TickCount()) && Params().navi.HasFix()) { KeepCarAtAnchor(); }
  UpdateScreenAnchor();
  if (!Params().navi.HasFix()) ForgetWarnings();
  LeaveOutForDriver();
  return true;
}

// A driver needs neither the signs of other directions nor the names of this street and the next, which the panel tells.
// Whoever browses the map gets them all.
void TrNaviView::LeaveOutForDriver() {
  const bool isFollowing = Params().followCar && !IsUserMove();
  const NaviState& car = Params().navi;
  Places().SetDriverCourse(isFollowing && car.HasFix() ? std::optional(car.courseDeg) : std::nullopt);
  if (!isFollowing || !car.HasFix() || !GetRouteManager()) return Renderer().SuppressNames({}, {});
  const jRouteResult& route = GetRouteManager()->GetRouteView();
  Renderer().SuppressNames(route.GetCurrentRoad(), route.GetNextRoad());
}

void TrNaviView::KeepCarAtAnchor() {
  const MapPoint before = GeoToMap(GetCameraState().centre);
  SetCamera({.centre = Params().navi.shown}, false);
  if (GeoToMap(GetCameraState().centre) != before) ForgetCopy();
}

// With the map turned by the course, the car stands low, so that more of the road ahead shows.
ScreenPoint TrNaviView::FindScreenAnchor() const {
  ScreenPoint anchor = TrView::FindScreenAnchor();
  const MapRect& rect = GetViewRect();
  if (!IsUserMove() && Params().navi.HasFix() && follower_->IsCourseUp())
    anchor.y = rect.top + (rect.bottom - rect.top) * 3 / 4;
  return anchor;
}

void TrNaviView::EndUpdate() {
  if (IsUserMove() || !IsMapScreen()) return;
  const jRouteResult* route = GetRouteManager() ? &GetRouteManager()->GetRouteView() : nullptr;
  panels_->OnRouteUpdate(route, car_->GetSpeedKmh());
  screen_->DrivePanel().SetLanes(warnings_->FindLanes(route).value_or(LaneRecord()).Lanes());
  warnings_->Publish();
  panels_->Draw(*GetDevice());
}
