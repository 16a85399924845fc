// The shadows of raised roads. They are marked first and darkened together, so that where two overlap the ground is no
// darker than under one. Core thread only.
#pragma once

#include <span>

#include "View/scene/CoverageMask.h"
#include "View/scene/ScanFill.h"

class jGraphics;

class TrShadowMask {
public:
  void BeginFrame(int width, int height);
  void AddPolygon(std::span<const ScreenPoint> points);
  // Within the rectangle, but for a few columns at its sides, and within the clip.
  void Draw(jGraphics& graphics, MapRect rect);

private:
  MapRect picture_;
  CoverageMask mask_;
  PolygonScanner scanner_;
};
