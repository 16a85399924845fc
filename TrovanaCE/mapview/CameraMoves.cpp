// How a map view's camera gets from here to there.
#include <algorithm>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/Directions.h"
#include "mapdata/MapsDocument.h"
#include "mapview/TrView.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kHighestFlight = 20'000'000;
constexpr uint32_t kLastWayMs = 60;

// A part of the way. What the target leaves out, and the centre if it is unset, stays as it is.
CameraChange Between(const CameraState& from, const CameraChange& target, double part) {
  const auto between = [part](double a, double b) { return a + (b - a) * part; };
  CameraChange change;
  if (target.scale) change.scale = SaturateCast<uint32_t>(between(from.scale, *target.scale));
  if (target.centre.IsSet()) {
    change.centre = {between(from.centre.lat, target.centre.lat), between(from.centre.lon, target.centre.lon)};
  }
  if (target.rotationDeg) {
    change.rotationDeg = from.rotationDeg + part * NormalizeDeg180(*target.rotationDeg - from.rotationDeg);
  }
  if (target.pitchDeg) change.pitchDeg = between(from.pitchDeg, *target.pitchDeg);
  return change;
}

}  // namespace

uint32_t TrView::LargestChartScale() const { return maps_ ? maps_->GetMaxChartScale() : 0; }

bool TrView::IsInAtlas(GeoPoint centre) const { return maps_ && maps_->GetAtlasBounds().HasInside(GeoToMap(centre)); }

bool TrView::CanMoveTo(GeoPoint centre) const {
  return !maps_ || maps_->GetAtlasBounds().IsEmpty() || IsInAtlas(centre);
}

bool TrView::SetCamera(const CameraChange& change, bool check) {
  if (change.centre.IsSet()) {
    if (!maps_ || maps_->GetAtlasBounds().IsEmpty()) return false;
    if (change.pitchDeg && !(*change.pitchDeg >= 0 && *change.pitchDeg <= scales_.MaxPitch())) return false;
    if (check && !IsInAtlas(change.centre)) return false;
    const uint32_t scale = change.scale.value_or(scales_.MinScale());
    if (check && (scale < scales_.MinScale() || scale > scales_.MaxZoomOut(LargestChartScale()))) return false;
  }
  camera_.SetState(change);
  return true;
}

bool TrView::MoveCamera(const CameraChange& wanted, const CameraMove& move) {
  if (wanted.centre.IsSet() && !CanMoveTo(wanted.centre)) return false;
  CameraChange target = wanted;
  const CameraState from = camera_.GetState();
  if (from.scale >= scales_.zeroPitch && target.scale > from.scale) target.pitchDeg = 0;

  const std::atomic<bool>& stop = GetCoreContext().events.BeginAnimation();
  const uint32_t steps = move.stepCount > 0 ? move.stepCount : times_.StepsIn(move.durationMs);
  if (move.stepCount > 0 || steps >= 3) {
    // Each picture shows where the camera is when the next one is due, however long they take.
    const uint32_t start = platform::TickCount(), stepMs = std::max(move.durationMs / steps, 1u);
    for (uint32_t due = stepMs; due < move.durationMs && !stop; due = platform::TickCount() - start + stepMs) {
      camera_.SetState(Between(from, target, 1.0 * due / move.durationMs));
      Update(move.steps, true, move.styleScale);
      WaitSince(start, due);
    }
    // Cut short, it still gets there in a few pictures: in one leap, the eye loses its way.
    for (uint32_t left = stop ? times_.StepsIn(kLastWayMs) : 0; left > 0; --left) {
      const uint32_t tick = platform::TickCount();
      camera_.SetState(Between(camera_.GetState(), target, 1.0 / (left + 1)));
      Update(move.steps, true, move.styleScale);
      WaitSince(tick, kPictureMs);
    }
  }
  const bool finished = !stop;
  camera_.SetState(target);
  Update(move.end);
  return finished;
}

void TrView::FlyTo(const CameraChange& wanted, uint32_t durationMs) {
  if (!device_ || !wanted.centre.IsSet() || !CanMoveTo(wanted.centre)) return;
  CameraChange target = wanted;
  const uint32_t scale = camera_.GetState().scale;
  if (!target.scale) target.scale = scale;

  const ScreenPoint from = camera_.GetScreenAnchor(), to = camera_.GeoToScreenPoint(target.centre);
  const double screens =
      std::hypot(1.0 * to.x - from.x, 1.0 * to.y - from.y) / std::hypot(device_->GetWidth(), device_->GetHeight());
  if (screens < 1) {
    MoveCamera(target, {.durationMs = durationMs / 2});
    return;
  }
  const CameraMove leg{.durationMs = durationMs / 3, .end = kQuickFrame};
  CameraChange high = target;
  high.scale = SaturateCast<uint32_t>(std::min<double>(scale * screens, kHighestFlight));
  high.pitchDeg = 0;
  high.centre = {};
  bool flying = MoveCamera(high, leg);
  high.centre = target.centre;
  flying = flying && MoveCamera(high, leg);
  MoveCamera(target, {.durationMs = flying ? leg.durationMs : 0});
}
