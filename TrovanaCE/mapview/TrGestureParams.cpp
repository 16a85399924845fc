#include "mapview/TrGestureParams.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapview/TrView.h"
#include "platform/Clock.h"
#include "style/ParamXml.h"

namespace {

// Fingers report more often than they change speed.
constexpr uint32_t kSpeedOverMs = 30;
constexpr double kStandstill = 0.001;

double ReadFading(const ParamXml& catalog) {
  const double slowest = catalog.ReadParamDouble(u"inert_move", u"MinCoeffFading", 0.987, 0.97, 0.995);
  const double quickest = catalog.ReadParamDouble(u"inert_move", u"MaxCoeffFading", 0.997, 0.98, 0.999);
  return slowest + 0.9 * (quickest - slowest);
}

}  // namespace

TrGestureParams::TrGestureParams(TrView& view, const ParamXml& catalog)
    : view_(view),
      thresholdMm_(catalog.ReadParamDouble(u"mouse_move", u"MoveThresholdMm", 2, 1, 10)),
      strip_(catalog.ReadParamUInt(u"mouse_move", u"RotateStrip", 50, 20, 200)),
      speedFactor_(catalog.ReadParamDouble(u"inert_move", u"CoeffSpeed", 0.6, 0.1, 2)),
      maxSpeed_(catalog.ReadParamDouble(u"inert_move", u"MaxSpeed", 2, 0.5, 10)),
      minSpeed_(catalog.ReadParamDouble(u"inert_move", u"MinStartSpeed", 0.2, 0.05, 0.8)),
      minWay_(catalog.ReadParamUInt(u"inert_move", u"MinInertPics", 10, 5, 50)),
      fading_(ReadFading(catalog)),
      minPinch_(catalog.ReadParamDouble(u"gesture_params", u"MinPercentScale", 0.2, 0.1, 0.7)),
      maxPinch_(catalog.ReadParamDouble(u"gesture_params", u"MaxPercentScale", 5, 2, 20)) {}

void TrGestureParams::OnMouseDown(ScreenPoint at) {
  kind_ = kUndecided;
  moved_ = false;
  last_ = at;
  eventTick_ = platform::TickCount();
  std::ranges::fill(way_, Mark{at, eventTick_});
}

void TrGestureParams::OnMouseMove(ScreenPoint at) {
  // Without a press of its own, or after a pinch, a finger does nothing.
  if (kind_ == kPinching || kind_ == kOver || !view_.GetDevice()) return;
  eventTick_ = platform::TickCount();
  Follow(at);

  const int way = std::max(std::abs(at.x - last_.x), std::abs(at.y - last_.y));
  if (way <= (kind_ == kUndecided ? SaturateCast<int>(view_.GetDevice()->MmToPixels(thresholdMm_)) : 0)) return;
  moved_ = true;
  if (!Turn(at) && !Tilt(at) && !Pan(at)) return;
  last_ = at;
  view_.Update(kQuickFrame);
  eventTick_ = platform::TickCount();
}

// Along the upper edge the map goes with the finger, along the lower one too: the other way round.
bool TrGestureParams::Turn(ScreenPoint at) {
  if (kind_ != kUndecided && kind_ != kTurning) return false;
  const int width = view_.GetDevice()->GetWidth(), height = view_.GetDevice()->GetHeight();
  const int strip = std::max(strip_, height / 7);
  const int dx = last_.x - at.x, dy = last_.y - at.y;
  const bool across = std::abs(dx) > std::abs(dy);
  const int sense = !across ? 0 : at.y <= strip ? 1 : at.y >= height - strip ? -1 : 0;
  if (sense == 0) return kind_ == kTurning;
  kind_ = kTurning;
  TrCamera& camera = view_.GetCamera();
  camera.SetState({.rotationDeg = camera.GetState().rotationDeg + sense * 360.0 * dx / width});
  view_.OnUserMoved(TrView::kRotationMoved);
  return true;
}

bool TrGestureParams::Tilt(ScreenPoint at) {
  if (kind_ != kUndecided && kind_ != kTilting) return false;
  const int width = view_.GetDevice()->GetWidth(), height = view_.GetDevice()->GetHeight();
  const int strip = std::max(strip_, width / 7);
  const int dx = std::abs(last_.x - at.x), dy = last_.y - at.y;
  if (at.x > strip && at.x < width - strip) return false;
  // Equal is enough once the gesture is known.
  const int known = kind_ == kTilting;
  if (dx >= std::abs(dy) + known || dx >= strip / 2 + known) return false;
  kind_ = kTilting;
  TrCamera& camera = view_.GetCamera();
  const double range = view_.Scales().MaxPitch();
  const double pitch = camera.GetState().pitchDeg + (known ? 4 : 2) * range * dy / height;
  camera.SetState({.pitchDeg = std::clamp(pitch, 0.0, range)});
  view_.OnUserMoved(TrView::kPitchMoved);
  return true;
}

bool TrGestureParams::Pan(ScreenPoint at) {
  if (kind_ != kUndecided && kind_ != kPanning) return false;
  const TrCamera& camera = view_.GetCamera();
  if (at.y < camera.Perspective().HorizonY() || !view_.GetViewRect().HasInside(at)) return false;
  if (kind_ == kUndecided && !camera.ScreenToMap3D(last_, grabbed_)) return false;
  kind_ = kPanning;
  DragTo(at);
  return true;
}

// Where the camera's centre has to go for the finger to be on the point that it holds; unset when it is there already, or
// not on the map. On small scales a degree isn't equally high everywhere in the view, so this only comes close.
GeoPoint TrGestureParams::CentreFor(ScreenPoint at) const {
  constexpr int kClose = 4;  // a few centimetres
  const TrCamera& camera = view_.GetCamera();
  MapPoint under;
  if (!camera.ScreenToMap3D(at, under)) return {};
  const int32_t x = static_cast<int32_t>(static_cast<uint32_t>(under.x) - static_cast<uint32_t>(grabbed_.x));
  const int64_t y = int64_t{under.y} - grabbed_.y;
  if (std::abs(1.0 * x) <= kClose && std::abs(y) <= kClose) return {};
  const GeoPoint centre = camera.GetState().centre;
  return {centre.lat - y * kDegPerMapUnit, centre.lon - x * kDegPerMapUnit};
}

void TrGestureParams::DragTo(ScreenPoint at) {
  constexpr int kMostSteps = 4;
  GeoPoint centre = CentreFor(at);
  if (!centre.IsSet()) return;
  if (!view_.Params().overview && view_.GetCamera().GetState().pitchDeg != 0) return Flatten(at, centre);
  for (int step = 0; step < kMostSteps && centre.IsSet() && view_.SetCamera({.centre = centre}); ++step) {
    centre = CentreFor(at);
  }
  view_.OnUserMoved(TrView::kCentreMoved);
}

// Lying flat, the map shows less land: two scales make up for it.
void TrGestureParams::Flatten(ScreenPoint at, GeoPoint centre) {
  const TrScaleTable& table = view_.Scales();
  const uint32_t largestChart = view_.LargestChartScale();
  uint32_t scale = view_.GetCameraState().scale;
  for (int step = 0; step < 2; ++step) scale = table.NextLarger(scale, largestChart).value_or(scale);
  view_.SetCamera({.scale = scale, .centre = centre, .pitchDeg = 0});
  view_.GetCamera().ScreenToMap3D(at, grabbed_);
  view_.OnUserMoved(TrView::kCentreMoved | TrView::kPitchMoved);
}

void TrGestureParams::OnMouseUp(ScreenPoint at) {
  const Kind kind = kind_;
  if (kind == kPinching) return;
  kind_ = kOver;
  if (kind == kPanning) return Glide();
  if (kind != kUndecided || !view_.GetDevice()) return;
  const int width = view_.GetDevice()->GetWidth(), height = view_.GetDevice()->GetHeight();
  const int strip = std::max(strip_, height / 7);
  if (at.y >= height - strip && at.x > width / 3 && at.x < width / 3 * 2) {
    view_.OnBottomTap();
    moved_ = true;
  }
}

// Gliding

void TrGestureParams::Follow(ScreenPoint at) {
  way_[0] = {at, eventTick_};
  if (eventTick_ - way_[1].tick < kSpeedOverMs) return;
  way_[2] = way_[1];
  way_[1] = way_[0];
}

// The way is measured from where the finger let go, so it doesn't depend on how many pictures there are.
void TrGestureParams::Glide() {
  const Mark &end = way_[0], &begin = way_[2];
  const double x = begin.at.x - end.at.x, y = begin.at.y - end.at.y, length = std::hypot(x, y);
  const uint32_t ms = end.tick - begin.tick, start = platform::TickCount();
  if (length <= minWay_ || ms == 0) return;
  // A finger that rests before it lets go has no swing left.
  const double speed = std::min(length / ms * speedFactor_, maxSpeed_) * std::pow(fading_, start - end.tick);
  if (speed < minSpeed_) return;

  const std::atomic<bool>& stop = GetCoreContext().events.BeginAnimation();
  const TrCamera camera = view_.GetCamera();
  const ScreenPoint anchor = camera.GetScreenAnchor();
  while (!stop) {
    const uint32_t tick = platform::TickCount();
    const double left = speed * std::pow(fading_, tick - start);
    const double way = (left - speed) / std::log(fading_) / length;
    const ScreenPoint to = {anchor.x + RoundCast<int>(x * way), anchor.y + RoundCast<int>(y * way)};
    view_.SetCamera({.centre = MapToGeo(camera.ScreenToMap(to))});
    if (left < kStandstill) return view_.Update(kKeptFrame);
    view_.Update(kQuickFrame);
    WaitSince(tick, kPictureMs);
  }
}

// Two fingers

void TrGestureParams::BeginPinch() {
  const CameraState state = view_.GetCameraState();
  kind_ = kPinching;
  moved_ = true;
  pinchScale_ = state.scale;
  pinchRotationDeg_ = state.rotationDeg;
}

void TrGestureParams::Pinch(ScreenPoint at, double scaleFactor, double turnDeg) {
  if (kind_ != kPinching || !view_.GetViewRect().HasInside(at)) return;
  const double factor = std::clamp(scaleFactor, minPinch_, maxPinch_);
  const uint32_t scale = std::clamp(SaturateCast<uint32_t>(pinchScale_ * factor), view_.Scales().MinScale(),
                                    view_.Scales().MaxZoomOut(view_.LargestChartScale()));
  view_.GetCamera().SetState({.scale = scale, .rotationDeg = pinchRotationDeg_ + turnDeg});
  view_.OnUserMoved(TrView::kScaleMoved | TrView::kRotationMoved);
}
