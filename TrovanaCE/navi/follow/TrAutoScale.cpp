#include "navi/follow/TrAutoScale.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "TrUtils/NumCast.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "geo/Directions.h"
#include "navi/TrNaviView.h"
#include "navi/follow/CarTracker.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kJumpMs = 2000;
constexpr uint32_t kFlattenMs = 400;
// This close to a maneuver, a turn or a tilt isn't worth an animation.
constexpr double kNoTurnAnimationM = 20, kNoTiltM = 10;
constexpr double kMinTiltChangeDeg = 10;

bool HasCourse(const NaviState& car) { return std::abs(car.courseDeg) <= 360; }
bool IsManeuverBeyond(const NaviState& car, double metres) { return car.toManeuverM > metres || car.toManeuverM == 0; }

}  // namespace

TrAutoScale::TrAutoScale(TrNaviView& view, const TrResCatalog* catalog) : view_(view), params_(catalog) {
  TrDrawParams& drawing = view.Params();
  drawing.followCar = true;
  drawing.scaleDrawRouteManeuver = params_.scaleDrawRouteManeuver;
  drawing.minScaleDraw3dBuildings = params_.minScaleDraw3dBuildings;
  drawing.maxScaleDraw3dBuildings = params_.maxScaleDraw3dBuildings;
}

void TrAutoScale::TimerStep(uint32_t now) {
  if (lastStep_ && now - *lastStep_ < params_.stepIntervalMs) return;
  lastStep_ = now;
  const bool stateChanged = view_.Car().Step(now);
  ResumeWhenDue(now);
  if (stateChanged) return view_.Update(kKeptFrame);
  if (view_.Params().navi.HasFix()) FollowStep(now);
}

// Following

bool TrAutoScale::IsFollowCar() const { return view_.Params().followCar; }

void TrAutoScale::SetFollowCar(bool on) {
  if (on == IsFollowCar()) return;
  if (on) {
    JumpToCar();
    view_.Params().followCar = true;
    return;
  }
  view_.Params().followCar = false;
  if (!view_.Params().overview && view_.GetCameraState().pitchDeg > 0) {
    view_.MoveCamera({.pitchDeg = 0}, {.durationMs = kFlattenMs});
  }
  RestartFollowDelay();
}

void TrAutoScale::SetDelayKind(FollowPause kind) {
  delayKind_ = kind;
  RestartFollowDelay();
}

void TrAutoScale::RestartFollowDelay() {
  const uint32_t delays[] = {params_.normalDelayMs, params_.shortDelayMs, params_.longDelayMs, params_.shortDelayMs,
                             params_.longDelayMs};
  delayMs_ = delays[static_cast<int>(delayKind_)];
  delayStart_ = platform::TickCount();
}

// Following resumes when the delay is over, or else when the car has been found again. The changes of its state are
// counted, since a frame or a dialog's tick may be the first to see one. The user can switch this off.
void TrAutoScale::ResumeWhenDue(uint32_t now) {
  if (!GetApp().IsGpsAutoFix() && !IsFollowCar()) {
    delayMs_ = 0;
    userChanges_ = 0;
    seenStateChanges_ = view_.Car().CountStateChanges() - 1;  // Whoever switches it on wants to see the car.
    return;
  }
  if (IsDelayPending()) {
    if (static_cast<int32_t>(now - delayStart_) <= static_cast<int32_t>(delayMs_)) return;
    delayMs_ = 0;
    userChanges_ = 0;
  } else if (seenStateChanges_ == view_.Car().CountStateChanges()) {
    return;
  }
  seenStateChanges_ = view_.Car().CountStateChanges();
  if (view_.Params().navi.HasFix() && view_.Car().LeadsView()) SetFollowCar(true);
}

void TrAutoScale::OnUserChange(unsigned what) {
  const jRouteManager* routes = view_.GetRouteManager();
  delayKind_ = routes && routes->IsRoute() ? FollowPause::kNormal : FollowPause::kLong;
  userChanges_ |= what;
  const auto isOnly = [this](unsigned allowed) { return (userChanges_ & ~allowed) == 0; };

  if (mode_ == AutoScale::kNone && isOnly(TrView::kScaleMoved | TrView::kPitchMoved)) return;
  if (mode_ == AutoScale::kFixed) {
    if (IsFollowCar() && what == TrView::kPitchMoved) pitchDeg_ = view_.GetCameraState().pitchDeg;
    if (isOnly(TrView::kPitchMoved)) return;
  }
  RestartFollowDelay();
  if (mode_ == AutoScale::kNone || (userChanges_ & TrView::kCentreMoved)) SetFollowCar(false);
}

void TrAutoScale::SetScaleMode(AutoScale mode) {
  if (std::exchange(mode_, mode) != mode) userChanges_ = 0;  // They were made for the other mode.
  if (mode == AutoScale::kFixed) view_.SetCamera({.pitchDeg = pitchDeg_}, false);
}

// The camera

void TrAutoScale::JumpToCar() {
  userChanges_ = 0;
  const NaviState& car = view_.Params().navi;
  if (!car.HasFix()) return;
  CameraChange to = {.centre = car.shown};
  if (mode_ == AutoScale::kNone) {
    to.pitchDeg = view_.GetUserPitch();
  } else {
    to.pitchDeg = mode_ == AutoScale::kFixed ? pitchDeg_ : ChoosePitch();
    to.scale = ComputeScale(*to.pitchDeg).scale;
  }
  if (courseUp_ && HasCourse(car)) to.rotationDeg = car.courseDeg;
  view_.FlyTo(to, view_.IsAsleep() ? 0 : kJumpMs);
}

void TrAutoScale::FollowStep(uint32_t now) {
  if (view_.IsAsleep()) return;
  const NaviState& car = view_.Params().navi;
  const bool speedChanged = std::exchange(lastSpeedKmh_, car.speedKmh) != car.speedKmh;
  if (!HasCarMoved() && !speedChanged) return;
  if (!IsFollowCar()) {
    if (!view_.Gestures().IsTurningOrTilting()) view_.Update(kRestoreFrame);  // Only the car has moved.
    return;
  }
  Move move = {.to = {.centre = car.shown}};
  if (!(userChanges_ & TrView::kRotationMoved)) PlanTurn(move);
  if (mode_ != AutoScale::kNone) PlanScaleAndTilt(now, move);
  // The camera refuses to fly off the maps, where the car may be all the same.
  if (move.durationMs != 0 && view_.IsInAtlas(car.shown)) {
    view_.MoveCamera(move.to, {.durationMs = move.durationMs});
  } else {
    view_.GetCamera().SetState(move.to);
    view_.Update(kKeptFrame);
  }
}

// True when the car is far enough from where the last frame showed it.
bool TrAutoScale::HasCarMoved() {
  const TrCamera& camera = view_.GetCamera();
  ScreenPoint point = lastCarPoint_;
  const bool isInSight = camera.GeoToScreenEx(view_.Params().navi.shown, point);
  const ScreenPoint drawn = IsFollowCar() ? camera.GetScreenAnchor() : lastCarPoint_;
  const double shift = std::max(std::abs(1.0 * point.x - drawn.x), std::abs(1.0 * point.y - drawn.y));
  if (shift < params_.minShiftPixels && (isInSight || !IsFollowCar())) return false;
  lastCarPoint_ = point;
  return true;
}

void TrAutoScale::PlanTurn(Move& move) const {
  const NaviState& car = view_.Params().navi;
  if (!courseUp_) {
    move.to.rotationDeg = 0;
    return;
  }
  if (!IsManeuverBeyond(car, params_.noTurnWithinM) || !HasCourse(car)) return;
  move.to.rotationDeg = car.courseDeg;
  const double turnDeg = std::abs(NormalizeDeg180(car.courseDeg - view_.GetCameraState().rotationDeg));
  if (turnDeg > params_.minTurnDeg && IsManeuverBeyond(car, kNoTurnAnimationM)) {
    move.durationMs = SaturateCast<uint32_t>(params_.turnMsPerDeg * turnDeg + params_.turnMs);
  }
}

void TrAutoScale::PlanScaleAndTilt(uint32_t now, Move& move) {
  const CameraState camera = view_.GetCameraState();
  const double pitchDeg = ChoosePitch();
  if (std::abs(pitchDeg - camera.pitchDeg) > kMinTiltChangeDeg && IsManeuverBeyond(view_.Params().navi, kNoTiltM)) {
    move.to.pitchDeg = pitchDeg;
    move.durationMs = std::max(move.durationMs, params_.tiltMs);
  }

  // After a maneuver the map stays close for a while.
  const DrivingScale wanted = ComputeScale(pitchDeg);
  const bool isHeld = lastAtMinimum_ && now - *lastAtMinimum_ <= params_.holdAfterManeuverMs;
  if (wanted.atMinimum) lastAtMinimum_ = now;
  if (isHeld || wanted.scale == camera.scale) return;
  const double ratio = 1.0 * camera.scale / wanted.scale;
  if (ratio < params_.zoomInRatio || ratio > params_.zoomOutRatio || wanted.atMinimum || wanted.atMaximum) {
    move.to.scale = wanted.scale;
    move.durationMs = std::max(move.durationMs, params_.zoomMs);
  }
}

// Between the two speeds of a mode the tilt stays as the last switch left it.
double TrAutoScale::ChoosePitch() {
  const double speedKmh = view_.Params().navi.speedKmh;
  const bool isOurs = !(userChanges_ & TrView::kPitchMoved);
  if (isOurs && mode_ == AutoScale::k2DTo3D) {
    isFast_ = speedKmh > params_.tiltAboveSpeed || (isFast_ && speedKmh > params_.untiltAtSpeed);
    return isFast_ ? params_.tiltedPitchDeg : 0;
  }
  if (isOurs && mode_ == AutoScale::k3DTo2D) {
    isFast_ = speedKmh > params_.flattenAboveSpeed || (isFast_ && speedKmh >= params_.unflattenBelowSpeed);
    return isFast_ ? 0 : params_.tiltedPitchDeg;
  }
  return view_.GetCameraState().pitchDeg;
}

DrivingScale TrAutoScale::ComputeScale(double pitchDeg) const {
  const NaviState& car = view_.Params().navi;
  const TrCamera& camera = view_.GetCamera();
  const uint32_t scale = camera.GetState().scale;
  const int roomPixels =
      SaturateCast<int>((camera.GetScreenAnchor().y - view_.GetViewRect().top) * params_.maneuverShare);
  if ((userChanges_ & TrView::kScaleMoved) || roomPixels <= 0) return {scale};

  double toManeuverM = car.toManeuverM == DBL_MAX ? 0 : car.toManeuverM;
  if (car.toManeuverM != DBL_MAX && car.toNextManeuverM < params_.closeManeuversM) {
    toManeuverM = std::max(toManeuverM, car.toNextManeuverM);
  }
  return ComputeDrivingScale(
      params_, {toManeuverM, car.speedKmh, pitchDeg, courseUp_, scale * camera.ScaleLength(1) / roomPixels});
}
