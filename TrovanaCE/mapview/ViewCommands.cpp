// What buttons and keys do to a map view's camera.
#include <algorithm>

#include "TrUtils/NumCast.h"
#include "mapdata/MapsDocument.h"
#include "mapview/TrView.h"
#include "platform/Clock.h"

bool TrView::CanZoomIn() const { return scales_.NextSmaller(GetCameraState().scale).has_value(); }

bool TrView::CanZoomOut() const { return scales_.NextLarger(GetCameraState().scale, LargestChartScale()).has_value(); }

void TrView::ZoomIn() { ZoomTo(scales_.NextSmaller(GetCameraState().scale)); }
void TrView::ZoomOut() { ZoomTo(scales_.NextLarger(GetCameraState().scale, LargestChartScale())); }

void TrView::ZoomTo(std::optional<uint32_t> scale) {
  if (!scale) return;
  const CameraState from = GetCameraState();
  if (from.scale < scales_.zeroPitch) userPitch_ = from.pitchDeg;
  // What shows at the larger of the two scales shows all the way.
  MoveCamera({.scale = scale}, {.durationMs = tuning_.zoomMs, .styleScale = std::max(from.scale, *scale)});
  OnUserMoved(kScaleMoved);
}

// A view that lies flat shows less land, so the first tilt goes a scale down, and the last one back up.
void TrView::PitchUp() {
  const CameraState from = GetCameraState();
  const auto pitch = scales_.NextPitchUp(from.pitchDeg);
  if (pitch) PitchTo(*pitch, from.pitchDeg < 1 ? scales_.NextSmaller(from.scale) : std::nullopt);
}

void TrView::PitchDown() {
  const CameraState from = GetCameraState();
  const auto pitch = scales_.NextPitchDown(from.pitchDeg);
  if (pitch) PitchTo(*pitch, *pitch == 0 ? scales_.NextLarger(from.scale, LargestChartScale()) : std::nullopt);
}

void TrView::PitchTo(uint32_t pitchDeg, std::optional<uint32_t> scale) {
  const uint32_t end = scale.value_or(GetCameraState().scale);
  MoveCamera({.scale = end, .pitchDeg = pitchDeg}, {.durationMs = tuning_.leanMs});
  OnUserMoved(kPitchMoved);
  if (end < scales_.zeroPitch) userPitch_ = pitchDeg;
}

// Keys

bool TrView::HandleKey(ViewCommand command) {
  constexpr double kTurnDeg = 10, kTiltDeg = 2, kMostTiltDeg = 75;
  const CameraState from = GetCameraState();
  const int quarterWidth = (viewRect_.right - viewRect_.left) / 4,
            quarterHeight = (viewRect_.bottom - viewRect_.top) / 4;
  switch (command) {
    case ViewCommand::kRight:
      Shift(quarterWidth, 0);
      return true;
    case ViewCommand::kLeft:
      Shift(-quarterWidth, 0);
      return true;
    case ViewCommand::kUp:
      Shift(0, -quarterHeight);
      return true;
    case ViewCommand::kDown:
      Shift(0, quarterHeight);
      return true;
    case ViewCommand::kZoomIn:
      ZoomFlat(scales_.NextSmaller(from.scale));
      return true;
    case ViewCommand::kZoomOut:
      ZoomFlat(scales_.NextLarger(from.scale, LargestChartScale()));
      return true;
    case ViewCommand::kTurnRight:
      Change({.rotationDeg = from.rotationDeg + kTurnDeg});
      return true;
    case ViewCommand::kTurnLeft:
      Change({.rotationDeg = from.rotationDeg - kTurnDeg});
      return true;
    case ViewCommand::kTiltDown:
      Change({.pitchDeg = std::max(from.pitchDeg - kTiltDeg, 0.0)});
      return true;
    case ViewCommand::kTiltUp:
      Change({.pitchDeg = std::min(from.pitchDeg + kTiltDeg, kMostTiltDeg)});
      return true;
  }
  return false;
}

void TrView::Shift(int right, int down) {
  const ScreenPoint anchor = camera_.GetScreenAnchor();
  CameraChange target{.centre = camera_.ScreenToGeoPoint({anchor.x + right, anchor.y + down})};
  if (!target.centre.IsSet()) return;  // the sky
  if (!params_.overview) target.pitchDeg = 0;
  OnUserMoved(kCentreMoved);  // Every frame of a map that follows the car would put it back.
  MoveCamera(target, {.durationMs = tuning_.shiftMs});
}

void TrView::ZoomFlat(std::optional<uint32_t> scale) {
  if (!scale) return;
  MoveCamera({.scale = scale, .pitchDeg = 0}, {.durationMs = tuning_.zoomMs});
  OnUserMoved(kScaleMoved);
}

void TrView::Change(const CameraChange& change) {
  camera_.SetState(change);
  Update(kKeptFrame);
}

// The long zoom

// By how much each picture's scale differs from the one before.
double TrView::LongZoomFactor() const {
  const double range = 1.0 * tuning_.longZoomMaxMs - tuning_.longZoomMinMs;
  const double part = std::clamp((1.0 * times_.MiddleMs() - tuning_.longZoomMinMs) / range, 0.0, 1.0);
  return tuning_.longZoomMinStep + part * (tuning_.longZoomMaxStep - tuning_.longZoomMinStep);
}

void TrView::LongZoom(bool in) {
  constexpr uint32_t kPauseMs = 40, kSlowPictureMs = 500;
  constexpr uint32_t kFlatAfter = 200'000;  // scale units in which the view lies down
  constexpr double kAlmostFlatDeg = 3;

  const std::atomic<bool>& stop = GetCoreContext().events.BeginAnimation();
  params_.dynamicLayers = false;
  const CameraState start = GetCameraState();
  if (maps_) maps_->OpenChartsAtPoint(start.centre);
  if (start.rotationDeg != 0) MoveCamera({.rotationDeg = 0}, {.durationMs = tuning_.northUpMs, .steps = kFullFrame});

  const double factor = in ? 1 / LongZoomFactor() : LongZoomFactor();
  const uint32_t nearest = scales_.MinScale(), furthest = scales_.MaxZoomOut(LargestChartScale());
  while (!stop) {
    if (times_.MiddleMs() < kSlowPictureMs) platform::Sleep(kPauseMs);
    const auto [scale, centre, rotation, pitch] = GetCameraState();
    if (scale < scales_.zeroPitch) userPitch_ = pitch;
    if (in ? scale <= nearest : scale >= furthest) break;

    const uint32_t next = std::clamp(SaturateCast<uint32_t>(scale * factor), nearest, furthest);
    CameraChange change{.scale = next};
    if (!in && scale > scales_.zeroPitch) {
      const uint32_t past = scale - scales_.zeroPitch;
      const double less = past < kFlatAfter ? (scale * factor - scale) * pitch / (kFlatAfter - past) : pitch;
      change.pitchDeg = pitch - less < kAlmostFlatDeg ? 0 : pitch - less;
    }
    camera_.SetState(change);
    Update(kQuickFrame, true, scales_.NextLarger(next, LargestChartScale()).value_or(0));
    OnUserMoved(kScaleMoved | kRotationMoved | kPitchMoved);
  }
  params_.dynamicLayers = true;
}
