#include "View/JamStrokes.h"

#include <numeric>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapview/geo/TrCamera.h"

double JamSizeFactor(SizeMode mode, bool isLargeScale) {
  static constexpr double kFactors[] = {1.0, 0.85, 1.15, 0.7, 1.3};  // by SizeMode
  return kFactors[static_cast<int>(mode)] * (isLargeScale ? 0.9 : 1.0) * 0.95;
}

PlanePoint MapUnitsPerPixel(const TrCamera& camera) {
  constexpr int32_t kPixels = 1000;
  const MapRect plane = camera.ScreenRectToPlane({0, 0, kPixels, kPixels});
  return {(plane.right - plane.left) / kPixels, (plane.bottom - plane.top) / kPixels};
}

PlanePoint PerspectivePixelUnits(const MapRect& bounds, const TrCamera& camera, PlanePoint unitsPerPixel) {
  if (!camera.Perspective().IsOn()) return unitsPerPixel;
  const PlanePoint middle = {std::midpoint(bounds.left, bounds.right), std::midpoint(bounds.top, bounds.bottom)};
  const RowScale scale = camera.Perspective().DepthScale(camera.PlaneToScreen8(middle).y / 8);
  return {RoundCast<int32_t>(unitsPerPixel.x / scale.x), RoundCast<int32_t>(unitsPerPixel.y / scale.y)};
}

void StrokePolylineSegments(MapOutputDevice& device, UpdateLevel level, std::span<const PointD> line) {
  if (level == kRestoreFrame) return;
  jGraphics& graphics = device.Graphics();
  for (size_t i = 1; i < line.size(); ++i) {
    const PointD from = line[i - 1], to = line[i];
    if (level == kQuickFrame) graphics.DrawLineF(from.x, from.y, to.x, to.y, kCurrentWidth, kCurrentColor);
    device.DrawWideSegment(from.x, from.y, to.x, to.y);
  }
}
