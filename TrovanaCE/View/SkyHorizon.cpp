#include "View/SkyHorizon.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/HlsColor.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrCamera.h"

namespace {

constexpr double kAroundPerRow = 18.85;  // pixels of a whole turn for each row from the top to the anchor
constexpr double kDimmed = 0.9;          // above the picture
constexpr uint32_t kDayHaze = 0xFFFFFF;
constexpr uint32_t kNightHaze = 0xA0A0A0;
constexpr uint16_t kOpaque = 256;

}  // namespace

void TrSkyLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) {
  const MapRect& clip = device.GetClip();
  const int32_t horizon = camera.Perspective().HorizonY();
  if (!params.tilted || horizon <= clip.top) return;
  const std::u16string_view name = params.night ? u"SKY_NIGHT.bmp" : u"SKY_DAY.bmp";
  if (picture_.name != name) picture_ = {.name = name};
  device.MeasureTextureIcon({}, picture_);
  if (picture_.width <= 0) return;

  const int32_t top = std::max(horizon - picture_.height, clip.top);
  DrawTiles(device, camera, top, horizon);
  if (top == clip.top) return;
  if (const std::optional<uint32_t> color = device.GetTextureColorTop(picture_)) {
    device.DrawShape({.rect = {clip.left, clip.top, clip.right, top},
                      .shape = ShapeStyle::kFill,
                      .firstColor = HlsColor(*color).ToRgbScaled(kDimmed, kDimmed)});
  }
}

// The picture repeats from side to side, a whole number of times for a whole turn. It stands on the horizon, and what
// doesn't fit is cut off above.
void TrSkyLayer::DrawTiles(MapOutputDevice& device, const TrCamera& camera, int32_t top, int32_t horizon) {
  const MapRect clip = device.GetClip();
  const ScreenPoint anchor = camera.GetScreenAnchor();
  const int32_t width = picture_.width;
  const double repeats = std::max(std::round(anchor.y * kAroundPerRow / width), 1.0);
  const double turned = camera.GetState().rotationDeg / 360 * repeats * width;
  int32_t x = (anchor.x - clip.left - SaturateCast<int32_t>(turned)) % width;
  if (x > 0) x -= width;
  picture_.partHeight = horizon - top;
  picture_.partOrigin.y = picture_.height - picture_.partHeight;
  for (int32_t left = clip.left; left < clip.right; x = 0) {
    picture_.partOrigin.x = -x;
    picture_.partWidth = std::min(width + x, clip.right - left);
    picture_.placed.anchor = {left, top};
    device.DrawTexture(picture_);
    left += picture_.partWidth;
  }
}

std::optional<uint32_t> TrSkyLayer::GetBottomColour(const MapOutputDevice& device) {
  return device.GetTextureColorBottom(picture_);
}

void TrHorizonLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                          TrDeclutterGrid&) {
  constexpr int32_t kAbove = 3, kBelow = 21;
  const MapRect& view = params.viewRect;
  const int32_t horizon = camera.Perspective().HorizonY();
  if (!params.tilted || horizon < 0 || horizon + kBelow <= view.top) return;
  device.DrawShape({.rect = {view.left, horizon - kAbove, view.right, horizon + kBelow},
                    .shape = ShapeStyle::kGradientVAlpha,
                    .firstColor = params.skyColor,
                    .secondColor = params.night ? kNightHaze : kDayHaze,
                    .firstOpacity = kOpaque,
                    .secondOpacity = 0});
}
