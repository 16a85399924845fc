#include "navi/TrNaviView.h"

#include <algorithm>

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviRoute.h"
#include "platform/Messages.h"
#include "style/TrResCatalog.h"

namespace {

struct KeyCommand {
  int key;
  ViewCommand command;
};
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
      route_(std::make_unique<NaviRoute>(workSpace, GetCamera(), &Scene())) {}

TrNaviView::~TrNaviView() = default;

void TrNaviView::InitRouting() {
  if (GetMaps()) route_->InitRouting(*GetMaps());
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
  if (!IsUserMove()) route_->DrawOverlays({*GetDevice(), Params(), GetCamera(), GetGrid()});
}

TrNaviView::StartState TrNaviView::GetStartState() const {
  const CameraState camera = GetCameraState();
  const double pitch = camera.scale < Scales().zeroPitch ? camera.pitchDeg : GetUserPitch().value_or(0);
  return {camera.centre, camera.scale, camera.rotationDeg, pitch, autoscalePitchDeg_};
}

void TrNaviView::SetStartState(const StartState& state) {
  autoscalePitchDeg_ = state.autoscalePitchDeg;
  const double pitch = std::clamp<double>(state.userPitchDeg, 0, Scales().MaxPitch());
  SetUserPitch(pitch);
  const bool hasCharts = GetMaps() && GetMaps()->GetChart(0);
  if (state.centre.IsSet() && state.scale != 0xFFFFFFFF && (IsInAtlas(state.centre) || !hasCharts)) {
    GetCamera().SetState({.scale = state.scale, .centre = state.centre});
  } else {
    ShowFirstChart();
  }
  GetCamera().SetState({.pitchDeg = GetCameraState().scale > Scales().zeroPitch ? 0 : pitch});
}

void TrNaviView::ShowFirstChart() {
  const ChartRecord* chart = GetMaps() ? GetMaps()->GetChart(0) : nullptr;
  if (!chart) return;
  const uint32_t scale = std::min(chart->displayScale, Scales().MaxZoomOut(LargestChartScale()));
  GetCamera().SetState({.scale = scale, .centre = MapToGeo(chart->centre)});
}

bool TrNaviView::OnKey(int key) {
  const KeyCommand* known = std::ranges::find(kKeyCommands, key, &KeyCommand::key);
  return known != std::end(kKeyCommands) && HandleKey(known->command);
}

void TrNaviView::OnResize(MapOutputDevice& device) {
  TrView::OnResize(device);
  listeners_.CallEach([&](ViewListener& listener) { listener.OnViewResize(device.GetWidth(), device.GetHeight()); });
}

void TrNaviView::OnBottomTap() {
  listeners_.CallEach(
      [&](ViewListener& listener) { listener.OnBottomTap(GetDevice()->GetWidth(), GetDevice()->GetHeight()); });
}

void TrNaviView::OnMouseDown(int x, int y) {
  TrView::OnMouseDown(x, y);
  GetApp().SetSelectedPoint(GetCamera().ScreenToGeoPoint({x, y}));
}

void TrNaviView::OnMouseUp(int x, int y) {
  TrView::OnMouseUp(x, y);
  GetApp().CancelZoomKeys();
}

void TrNaviView::OnTick(uint32_t tick) {
  if (IsUserMove()) return;
  TrView::OnTick(tick);
  const int32_t idle = static_cast<int32_t>(tick - LastUpdateTick());
  const uint32_t limit = Params().navi.position == NaviState::kNone ? idleNoGpsMs_ : idleMs_;
  if (!asleep_ && (route_->TakeRedrawWish() || idle > static_cast<int32_t>(limit))) Update(kKeptFrame);
}

bool TrNaviView::BeginUpdate(UpdateLevel) {
  if (IsUserMove()) return true;
  if (asleep_) return false;
  if (GetMaps() && !GetMaps()->GetAtlasBounds().IsEmpty() && !IsInAtlas(GetCameraState().centre)) ShowFirstChart();
  SetViewRect({0, 0, GetDevice()->GetWidth(), GetDevice()->GetHeight()}, true);
  UpdateScreenAnchor();
  return true;
}
