// The root of every window object: screens, dialogs, panels. It keeps the list of those that live, so that each of them
// hears of a new screen size. Core thread only.
#pragma once

#include "core/Listeners.h"

class TrWnd {
public:
  TrWnd();
  virtual ~TrWnd() = default;
  TrWnd(const TrWnd&) = delete;
  TrWnd& operator=(const TrWnd&) = delete;

  // Takes the screen's present size.
  virtual void FitToScreen() = 0;

private:
  Subscription subscription_;
};

// Fits every window, the oldest first. Windows may come and go meanwhile.
void BroadcastScreenResize();
