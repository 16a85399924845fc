// How wide the route is drawn in a frame, and in which colours. The line and the arrows on it share this.
#pragma once

#include "core/AppTypes.h"

class MapOutputDevice;
class TrCamera;
struct TrDrawParams;

struct RouteLook {
  RouteLook(const MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);

  double CasingWidth() const { return lineWidth + baseWidth; }

  double baseWidth;  // pixels; all other sizes are multiples of it
  double lineWidth;  // wider in a tilted view
  RouteColors colors;
};
