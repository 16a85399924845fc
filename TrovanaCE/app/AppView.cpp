// The application's view of the map. Without a map view nothing happens, and nothing is known.
#include <algorithm>

#include "TrUtils/Format.h"
#include "TrUtils/Geo.h"
#include "TrUtils/Paths.h"
#include "TrUtils/TimeUtils.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "app/Application.h"
#include "core/CoreUtils.h"
#include "mapdata/MapsDocument.h"
#include "navi/TrNaviView.h"
#include "platform/Clock.h"
#include "platform/Messages.h"

void TrApplication::SetMapActive(bool active) {
  mapActive_ = active;
  if (View()) View()->SetIdleValue(!active);
}

void TrApplication::RedrawMap(bool showAtOnce) {
  if (View() && !IsMapCovered()) View()->Update(kKeptFrame, showAtOnce);
}

void TrApplication::RedrawMapLight() {
  if (View()) View()->Update(kQuickFrame, false);
}

// The camera

TrCamera* TrApplication::GetCamera() { return View() ? &View()->GetCamera() : nullptr; }

GeoPoint TrApplication::GetCameraState() const { return View() ? View()->GetCameraState().centre : GeoPoint{}; }

uint32_t TrApplication::GetScaleDenominator() const {
  return View() ? View()->GetCameraState().scale : TrApp::GetScaleDenominator();
}

double TrApplication::GetRotation() const { return View() ? View()->GetCameraState().rotationDeg : 0; }

double TrApplication::GetScreenDistance(ScreenPoint a, ScreenPoint b) const {
  if (!View()) return 0;
  const TrCamera& camera = View()->GetCamera();
  const GeoPoint from = camera.ScreenToGeoPoint(a), to = camera.ScreenToGeoPoint(b);
  return from.IsSet() && to.IsSet() ? GeoDistanceM(from, to) : 0;
}

bool TrApplication::ShowPointAt(GeoPoint point) {
  SetFollowCar(false);
  return View() && point.IsSet() && View()->SetCamera({.centre = point});
}

bool TrApplication::ShowRect(GeoPoint a, GeoPoint b) {
  constexpr uint32_t kClosest = 10000;
  if (!View() || !a.IsSet() || !b.IsSet()) return false;
  const GeoPoint northWest = {std::max(a.lat, b.lat), std::min(a.lon, b.lon)};
  const GeoPoint southEast = {std::min(a.lat, b.lat), std::max(a.lon, b.lon)};
  const uint32_t scale = View()->GetCamera().ScaleToFit(northWest, southEast, View()->GetViewRect());
  return View()->SetCamera({.scale = std::max(scale, kClosest), .centre = {(a.lat + b.lat) / 2, (a.lon + b.lon) / 2}});
}

void TrApplication::ResetRotation() {
  constexpr uint32_t kTurnMs = 1500;
  if (View() && IsRotated()) View()->MoveCamera({.rotationDeg = 0}, {.durationMs = kTurnMs});
}

bool TrApplication::IsViewAtScreenResolution() const {
  const GraphicsDevice screen = GetGraphicsDevice();
  const MapOutputDevice* device = View() ? View()->GetDevice() : nullptr;
  return device && device->GetWidth() == screen.width && device->GetHeight() == screen.height;
}

bool TrApplication::IsNightPalette() const { return View() && View()->Params().night; }

void TrApplication::SetNightPalette(bool night) {
  if (View()) View()->Params().night = night;
}

// Zoom and tilt

bool TrApplication::CanZoomIn() const { return View() && View()->CanZoomIn(); }
bool TrApplication::CanZoomOut() const { return View() && View()->CanZoomOut(); }
bool TrApplication::CanInclineIn() const { return View() && View()->CanPitchUp(); }
bool TrApplication::CanInclineOut() const { return View() && View()->CanPitchDown(); }

void TrApplication::InclineIn() {
  if (View()) View()->PitchUp();
}

void TrApplication::InclineOut() {
  if (View()) View()->PitchDown();
}

void TrApplication::ZoomInPressed() {
  if (!zoomInSince_) zoomInSince_ = platform::TickCount();
}

void TrApplication::ZoomOutPressed() {
  if (!zoomOutSince_) zoomOutSince_ = platform::TickCount();
}

void TrApplication::ZoomIn() {
  zoomInSince_.reset();
  if (!std::exchange(zoomRepeated_, false) && View()) View()->ZoomIn();
}

void TrApplication::ZoomOut() {
  zoomOutSince_.reset();
  if (!std::exchange(zoomRepeated_, false) && View()) View()->ZoomOut();
}

void TrApplication::StopZoomRepeat() {
  zoomInSince_.reset();
  zoomOutSince_.reset();
}

void TrApplication::CancelZoomKeys() {
  if (!zoomInSince_ && !zoomOutSince_) return;
  StopZoomRepeat();
  zoomRepeated_ = false;
}

// A button that is held zooms on until it is let go.
void TrApplication::RepeatZoom() {
  constexpr uint32_t kHeldMs = 500;
  for (std::optional<uint32_t>* since : {&zoomInSince_, &zoomOutSince_}) {
    if (!*since || platform::TickCount() - **since <= kHeldMs) continue;
    since->reset();
    if (!View()) return;
    zoomRepeated_ = true;
    return View()->LongZoom(since == &zoomInSince_);
  }
}

bool TrApplication::OnNavKey(int key) {
  if (key == platform::kKeyPageUp) return ZoomIn(), true;
  if (key == platform::kKeyPageDown) return ZoomOut(), true;
  return false;
}

// From one start to the next

void TrApplication::AddStartViewItems(SettingsList& list) const {
  const TrNaviView::StartState state = View() ? View()->GetStartState() : TrNaviView::StartState{};
  list.AddDouble(u"StartLat", state.centre.lat, true);
  list.AddDouble(u"StartLon", state.centre.lon, true);
  list.AddDouble(u"StartAngle", state.rotationDeg, true);
  list.AddDouble(u"StartPitch", state.userPitchDeg, true);
  list.AddDouble(u"AutoscalePitch", state.autoscalePitchDeg, true);
  list.AddInt(u"StartScale", static_cast<int32_t>(state.scale), true);
}

void TrApplication::ApplyStartView(const SettingsList& list) {
  if (!View()) return;
  const auto number = [&list](std::u16string_view key, double absent) {
    const SettingsNode* item = list.FindByKey(key);
    return item ? item->Double() : absent;
  };
  const SettingsNode* scale = list.FindByKey(u"StartScale");
  View()->SetStartState({.centre = {number(u"StartLat", DBL_MAX), number(u"StartLon", DBL_MAX)},
                         .scale = static_cast<uint32_t>(scale ? scale->Int() : -1),
                         .rotationDeg = number(u"StartAngle", 0),
                         .userPitchDeg = number(u"StartPitch", 0),
                         .autoscalePitchDeg = number(u"AutoscalePitch", 0)});
}

// A picture of the map alone, named after the moment.
void TrApplication::SaveScreenshot() {
  if (!View() || !View()->GetDevice()) return;
  SetMapActive(true);
  View()->Update(kKeptFrame);
  const MapOutputDevice& device = *View()->GetDevice();
  const TimeParts now = NowLocal();
  jBitmap picture;
  if (picture.GrabFromContext(View()->GetDevice()->Graphics(), 0, 0, device.GetWidth(), device.GetHeight())) {
    picture.SaveToFile(ScreenshotsPath(FormatWide(u"%04d-%02d-%02d_(%02d-%02d-%02d).bmp", now.year, now.month, now.day,
                                                  now.hour, now.minute, now.second)));
  }
}
