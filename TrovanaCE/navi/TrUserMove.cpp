#include "navi/TrUserMove.h"

#include <utility>

#include "navi/TrNaviView.h"
#include "navi/follow/TrAutoScale.h"

namespace {

TrUserMove* current = nullptr;

}  // namespace

TrUserMove::TrUserMove(TrNaviView& view)
    : view_(view), saved_(view.GetCameraState()), outer_(std::exchange(current, this)) {
  view_.SetCamera({.rotationDeg = 0, .pitchDeg = 0}, false);
  view_.SetUserMove(true);
}

TrUserMove::~TrUserMove() {
  if (moved_) {
    view_.Follower().RestartFollowDelay();
    view_.Follower().SetFollowCar(false);
  } else {
    view_.GetCamera().SetState({saved_.scale, saved_.centre, saved_.rotationDeg, saved_.pitchDeg});
  }
  current = outer_;
  if (outer_ && moved_) outer_->SetMoved();
  view_.SetUserMove(outer_ != nullptr);
}

TrUserMove* GetSearchMapMove() { return current; }
