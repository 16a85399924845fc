// A plain picture of 400 x 300 pixels for layers to draw on, with the camera and the parameters that a view would give them.
#pragma once

#include "View/MapLayer.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "geo/camera/DeclutterGrid.h"
#include "geo/camera/TrCamera.h"

class LayerPicture {
public:
  LayerPicture() {
    device.Init(workSpace_, 400, 300, 4);
    params.resolutionFactor = 4;
    params.viewRect = {0, 0, 400, 300};
    params.drawRect = {-30, -30, 430, 330};
    camera.SetPixelsPerMm(4);
    camera.SetScreenAnchor({200, 150});
  }

  // At 1:4000 a pixel is a metre.
  void Look(GeoPoint centre, uint32_t scale = 4000, double pitchDeg = 0) {
    camera.SetState({.scale = scale, .centre = centre, .pitchDeg = pitchDeg});
    params.tilted = pitchDeg > 0;
    params.flatRect = params.drawRect;
    if (params.tilted) camera.Perspective().SetupForView(params.viewRect, params.drawRect, params.flatRect);
  }
  void Draw(TrMapLayer& layer) {
    device.Graphics().Clear(kGround);
    layer.Draw(device, params, camera, grid_);
  }

  bool Has(ScreenPoint at, uint32_t color) { return device.Graphics().GetRow(at.y)[at.x] == ColorToPixel(color); }
  bool Has(GeoPoint place, uint32_t color) {
    ScreenPoint at;
    return camera.GeoToScreenEx(place, at) && at.x >= 0 && at.x < 400 && at.y >= 0 && at.y < 300 && Has(at, color);
  }
  int Count(uint32_t color, const MapRect& box = {0, 0, 400, 300}) {
    int count = 0;
    for (int y = box.top; y < box.bottom; ++y) {
      for (int x = box.left; x < box.right; ++x) count += Has(ScreenPoint{x, y}, color);
    }
    return count;
  }
  bool IsBlank() { return Count(kGround) == 400 * 300; }

  static constexpr uint32_t kGround = 0xC0FFC0;
  MapOutputDevice device;
  TrDrawParams params;
  TrCamera camera;

private:
  WorkSpace workSpace_;
  TrDeclutterGrid grid_{3};
};
