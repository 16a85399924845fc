// What the map's painters share while a frame is drawn.
#pragma once

#include "View/MapLayer.h"
#include "View/NightColors.h"
#include "View/ObjectWalk.h"

class TrScene3D;

struct DrawPass {
  MapOutputDevice& device;
  const TrDrawParams& params;
  const TrCamera& camera;
  TrDeclutterGrid& grid;
  const TrDeclutterGrid* placeRoom;  // Names along lines keep off these. It may be null.
  TrPolylineBatch& walk;             // at the object that is to be drawn
  NightColors& nightColors;
  TrScene3D& scene;
  bool raisesBuildings = false;

  uint32_t ColorOf(ColorFamily family, uint32_t color) const {
    return params.night ? nightColors.Of(family, color) : color;
  }
};
