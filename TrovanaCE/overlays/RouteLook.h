// The widths and colours of the route in one frame, which the line and the arrows on it share.
#pragma once

#include "core/AppTypes.h"

class MapOutputDevice;
class TrCamera;
struct TrDrawParams;

struct RouteLook {
  RouteLook(const MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);

  double CasingWidth() const { return lineWidth + baseWidth; }

  double baseWidth;  // It is in pixels, and all other sizes are multiples of it.
  double lineWidth;  // It grows with the tilt of the view.
  RouteColors colors;
};
