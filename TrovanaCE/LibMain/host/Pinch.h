// Two fingers on the window. The core hears where they are, and by how much they zoom and turn what lies under them, always
// counted from where they came down. Host thread only.
#pragma once

#include "TrUtils/MapTypes.h"

class Pinch {
public:
  void Begin();
  void Move(ScreenPoint a, ScreenPoint b);
  void End();

private:
  double length_ = 0;  // This is the fingers' first distance, or 0 until the first move.
  double angle_ = 0;
};
