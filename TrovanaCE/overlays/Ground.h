// Limits the part of the ground on which a layer draws.
#pragma once

#include "View/MapLayer.h"

// Returns the visible part of the flat picture. In a tilted view that is at most this many rows, from the bottom up.
inline MapRect GroundWithin(const TrDrawParams& params, int32_t rows) {
  MapRect ground = params.flatRect;
  if (params.tilted && int64_t{ground.bottom} - ground.top > rows) ground.top = ground.bottom - rows;
  return ground;
}
