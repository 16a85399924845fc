// Lends the map view to a screen, such as a search page, for this object's lifetime. Meanwhile the map is flat with
// north up, is drawn even while the view is asleep, and omits the car and the other overlays. Core thread only.
#pragma once

#include "geo/camera/TrCamera.h"

class TrNaviView;

class TrUserMove {
public:
  explicit TrUserMove(TrNaviView& view);
  ~TrUserMove();
  TrUserMove(const TrUserMove&) = delete;
  TrUserMove& operator=(const TrUserMove&) = delete;

  // The user has picked a place, and the map is to stay there. Otherwise it goes back to what it showed before.
  void SetMoved() { moved_ = true; }

private:
  TrNaviView& view_;
  const CameraState saved_;
  TrUserMove* const outer_;
  bool moved_ = false;
};

// The innermost move; null while no search screen runs.
TrUserMove* GetSearchMapMove();
