// What the map's painters share while a frame is drawn.
#pragma once

#include "View/MapLayer.h"
#include "View/NightColors.h"
#include "View/ObjectWalk.h"

struct DrawPass {
  MapOutputDevice& device;
  const TrDrawParams& params;
  const TrCamera& camera;
  TrDeclutterGrid& grid;
  TrPolylineBatch& walk;  // at the object that is to be drawn
  NightColors& nightColors;

  uint32_t ColorOf(ColorFamily family, uint32_t color) const {
    return params.night ? nightColors.Of(family, color) : color;
  }
};
