#include "overlays/RouteLook.h"

#include <algorithm>
#include <cmath>

#include "View/MapLayer.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/TrApp.h"
#include "geo/camera/TrCamera.h"

RouteLook::RouteLook(const MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera)
    : colors(GetApp().GetRouteColors()) {
  constexpr double kBaseMm = 0.3, kSteepestDeg = 70;
  baseWidth = params.sizes.route * params.resolutionFactor * device.MmToPixels(kBaseMm);
  const double tilt = params.tilted ? std::min(std::abs(camera.GetState().pitchDeg) / kSteepestDeg, 1.0) : 0;
  lineWidth = baseWidth * (2 + tilt);
}
