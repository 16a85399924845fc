// Moves the camera with the car: keeps the car at the anchor, turns the map with the course, and chooses scale and tilt by
// the speed and the next maneuver. It lets go when the user moves the map, and comes back after a delay.
//
// The car is what the view's NaviState says; whether it is followed stands in the view's drawing parameters. Core thread
// only.
#pragma once

#include <optional>

#include "core/AppOptions.h"
#include "geo/camera/TrCamera.h"
#include "navi/follow/AutoScaleParams.h"
#include "navi/follow/DrivingScale.h"

class TrNaviView;

class TrAutoScale {
public:
  // A new view follows the car.
  TrAutoScale(TrNaviView& view, const TrResCatalog* catalog);

  // Reads the car's position and moves the camera. Called at every tick of the view.
  void TimerStep(uint32_t now);

  // ---- Following
  bool IsFollowCar() const;
  // Switching it on flies to the car. Switching it off starts the delay after which following resumes by itself.
  void SetFollowCar(bool on);
  void SetDelayKind(FollowPause kind);
  void RestartFollowDelay();
  bool IsDelayPending() const { return delayMs_ != 0; }
  // The user has changed the camera; `what` is made of TrView::UserMove's bits.
  void OnUserChange(unsigned what);

  // ---- Settings
  bool IsCourseUp() const { return courseUp_; }
  void SetCourseUp(bool on) { courseUp_ = on; }
  AutoScale GetScaleMode() const { return mode_; }
  void SetScaleMode(AutoScale mode);
  // The tilt of AutoScale::kFixed.
  double GetPitch() const { return pitchDeg_; }
  void SetPitch(double pitchDeg) { pitchDeg_ = pitchDeg; }

private:
  // A change of the camera, and how long it is to take; 0 applies it at once.
  struct Move {
    CameraChange to;
    uint32_t durationMs = 0;
  };

  void ResumeWhenDue(uint32_t now);
  void JumpToCar();
  void FollowStep(uint32_t now);
  bool HasCarMoved();
  void PlanTurn(Move& move) const;
  void PlanScaleAndTilt(uint32_t now, Move& move);
  double ChoosePitch();
  DrivingScale ComputeScale(double pitchDeg) const;

  TrNaviView& view_;
  const AutoScaleParams params_;

  bool courseUp_ = true;
  AutoScale mode_ = AutoScale::kNone;
  double pitchDeg_ = 0;

  FollowPause delayKind_ = FollowPause::kNormal;
  uint32_t delayMs_ = 0;  // It is 0 when no delay is pending.
  uint32_t delayStart_ = 0;
  unsigned userChanges_ = 0;  // The user has changed these since following last resumed.

  std::optional<uint32_t> lastStep_;
  std::optional<uint32_t> lastAtMinimum_;  // At this tick the wanted scale was last the closest one.
  uint32_t seenStateChanges_ = 0;          // This was CarTracker's count when following could last have resumed.
  std::optional<double> lastSpeedKmh_;
  ScreenPoint lastCarPoint_;
  bool isFast_ = false;  // The speed has switched the tilt.
};
