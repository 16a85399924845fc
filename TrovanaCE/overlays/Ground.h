// How much of the ground a layer draws on.
#pragma once

#include "View/MapLayer.h"

// The part of the flat picture that is in view; in a tilted view only so many rows of it, from the bottom up.
inline MapRect GroundWithin(const TrDrawParams& params, int32_t rows) {
  MapRect ground = params.flatRect;
  if (params.tilted && int64_t{ground.bottom} - ground.top > rows) ground.top = ground.bottom - rows;
  return ground;
}
