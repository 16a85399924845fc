#include "mapview/TrView.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <exception>

#include "TrUtils/CoreThread.h"
#include "TrUtils/logs/ErrorLog.h"
#include "View/MapRenderer.h"
#include "View/places/OnlinePoiLayer.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapdata/MapsDocument.h"
#include "platform/Clock.h"
#include "style/TrResCatalog.h"

namespace {

constexpr unsigned kGridShift = 3;  // cells of 8 pixels
constexpr uint32_t kStillMs = 600;

TrResCatalog& CatalogOf(const WorkSpace& workSpace) {
  static TrResCatalog none;
  return workSpace.GetResCatalog() ? *workSpace.GetResCatalog() : none;
}

// How long the processor takes for some sines.
uint32_t TrialMs() {
  const uint32_t start = platform::TickCount();
  volatile double sum = 0;
  for (int i = 0; i < 200'000; ++i) sum = sum + std::sin(i * 0.01);
  return platform::TickCount() - start;
}

}  // namespace

TrView::TrView(WorkSpace& workSpace)
    : workSpace_(workSpace),
      tuning_(CatalogOf(workSpace)),
      scales_(CatalogOf(workSpace)),
      gestures_(*this, CatalogOf(workSpace)),
      grid_(kGridShift),
      scene_(std::make_unique<TrScene3D>()),
      renderer_(std::make_unique<TrMapRenderer>(CatalogOf(workSpace), *this, *scene_)),
      places_(std::make_unique<TrOnlinePoiLayer>(CatalogOf(workSpace))) {
  camera_.Perspective().SetWidthGain(tuning_.roadWidthGain);
  params_.resolutionFactor = tuning_.resolutionFactor;
  params_.labelMargin = tuning_.labelMargin;
  params_.nightLum = tuning_.nightLum;
  params_.nightSat = tuning_.nightSat;
  params_.minJamDepthScale = tuning_.minJamDepthScale;
  if (TrialMs() > tuning_.slowDeviceMs) params_.minDepthScale = tuning_.slowDeviceDepthScale;
  lastUpdateTick_ = platform::TickCount();
  ticks_ = workSpace_.AddTickListener(*this);
}

TrView::~TrView() = default;

void TrView::SetMapContext(MapsDocument* maps) {
  maps_ = maps;
  renderer_->SetMapsDocument(maps);
}

// The screen

void TrView::OnResize(MapOutputDevice& device) {
  // Wide screens see more to the sides, high ones more ahead.
  constexpr double kHigh = 0.525, kWide = 5.0 / 3, kNarrowDeg = 20, kWideDeg = 60;
  device_ = &device;
  copies_ = nullptr;
  const int width = device.GetWidth(), height = device.GetHeight();
  const double part = (1.0 * width / height - kHigh) / (kWide - kHigh);
  TrPerspective& perspective = camera_.Perspective();
  perspective.SetFieldOfView(kNarrowDeg + (kWideDeg - kNarrowDeg) * std::clamp(part, 0.0, 1.0));
  camera_.SetPixelsPerMm(device.GetPixelsPerMm() * tuning_.resolutionFactor);
  perspective.SetHorizonMinPixels(height * tuning_.horizonScreenHeights);
  perspective.SetHorizonMeters(tuning_.horizonMetres);
  viewRect_ = {};
  SetViewRect({0, 0, width, height}, mapScreen_);
  UpdateScreenAnchor();
}

bool TrView::SetDevice(MapOutputDevice& copies) {
  const bool fits = device_ && copies.GetWidth() == device_->GetWidth() && copies.GetHeight() == device_->GetHeight();
  copies_ = fits ? &copies : nullptr;
  copyValid_ = false;
  return fits;
}

void TrView::SetViewRect(const MapRect& rect, bool mapScreen) {
  if (!device_) return;
  MapRect visible = rect;
  visible.Intersect({0, 0, device_->GetWidth(), device_->GetHeight()});
  mapScreen_ = mapScreen;
  if (visible == viewRect_) return;
  viewRect_ = visible;
  copyValid_ = false;
}

bool TrView::SetScreenDiagonal(double inches) {
  if (!device_ || !device_->SetScreenDiagonal(inches)) return false;
  camera_.SetPixelsPerMm(device_->GetPixelsPerMm() * tuning_.resolutionFactor);
  copyValid_ = false;
  return true;
}

ScreenPoint TrView::FindScreenAnchor() const {
  return {viewRect_.left + (viewRect_.right - viewRect_.left) / 2,
          viewRect_.top + (viewRect_.bottom - viewRect_.top) / 2};
}

// The centre goes with the anchor: the map slides.
void TrView::UpdateScreenAnchor() {
  const ScreenPoint to = FindScreenAnchor();
  if (!viewRect_.HasInside(to) || to == camera_.GetScreenAnchor()) return;
  const GeoPoint centre = camera_.GetState().centre;
  camera_.SetScreenAnchor(to);
  camera_.SetState({.centre = centre});
  copyValid_ = false;
}

// Pictures

void TrView::Update(UpdateLevel level, bool repaint, uint32_t styleScale) {
  assert(IsCoreThread());
  if (!device_) return;
  try {
    if (!BeginUpdate(level)) return;
    DrawLevel(level == kQuickFrame && times_.IsFast() ? kFullFrame : level, styleScale);
    EndUpdate();
  } catch (const std::exception& error) {
    LogPrintf("A picture of the map was left unfinished: %s", error.what());
    scene_->Clear();
    device_->ResetClip();
    copyValid_ = false;
  }
  if (repaint) workSpace_.RequestRepaint(device_->Graphics());
  if (maps_) maps_->RescanIfAsked();
}

void TrView::DrawLevel(UpdateLevel level, uint32_t styleScale) {
  const uint32_t start = platform::TickCount();
  isRough_ = level == kQuickFrame || level == kFullFrame;
  if (level == kRestoreFrame && copyValid_) {
    device_->CopyFrom(*copies_, viewRect_);
  } else {
    params_.level = level == kRestoreFrame ? kKeptFrame : level;
    copyValid_ = false;
    Draw(styleScale);
    if (!isRough_ && copies_) {
      copies_->CopyFrom(*device_);
      copyValid_ = true;
    }
  }
  params_.level = level;
  DrawOverlays();
  device_->ResetClip();
  lastUpdateTick_ = platform::TickCount();
  times_.Add(level, lastUpdateTick_ - start, styleScale);
}

void TrView::Draw(uint32_t styleScale) {
  if (viewRect_.IsEmpty() || !SetUpFrame(styleScale)) return;
  device_->SetClip(viewRect_);
  device_->Graphics().FillRect(viewRect_, params_.background);
  if (!userMove_) scene_->BeginFrame(*device_, params_, camera_);
  sky_.Draw(*device_, params_, camera_, grid_);
  if (const auto color = sky_.GetBottomColour(*device_)) params_.skyColor = *color;
  renderer_->Draw(*device_, params_, camera_, grid_);
  params_.currentChart = renderer_->FirstChart();
  scene_->Clear();  // where there are no charts, it was never drawn
  if (ShowsPlaces()) places_->Draw(*device_, params_, camera_, grid_);
}

TrDeclutterGrid* TrView::FindPlaceRoom() {
  return ShowsPlaces() ? &places_->FindRoom(*device_, params_, camera_) : nullptr;
}

void TrView::DrawScene() {
  DrawRoute();
  if (!userMove_) horizon_.Draw(*device_, params_, camera_, grid_);
  scene_->Draw();
}

void TrView::OnTick(uint32_t /*tick*/) {
  if (isRough_ && platform::TickCount() - gestures_.LastEventTick() > kStillMs) Update(kKeptFrame);
}
