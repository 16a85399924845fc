#include "overlays/RouteOverlay.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrCamera.h"
#include "geo/lines/BoxClip.h"

namespace {

struct Palette {
  uint32_t body;
  uint32_t searchingBody;
  int shadowLevel;
  uint32_t ring;
  uint32_t dot;
  uint32_t otherFix;  // It colours the dot and all facets for the second kind of fix.
};
constexpr Palette kDay = {0xFFFFFF, 0xFFFFFF, 4, 0xFFFFFF, 0x0000C0, 0x286FFF};
constexpr Palette kNight = {0x000080, 0x808080, 0, 0x000080, 0x0000C0, 0x003DB9};

const Palette& PaletteOf(const TrDrawParams& params) { return params.night ? kNight : kDay; }

// Projects a point from the flat picture to the screen, at the height of the road that the car is on.
bool ProjectOnRoad(const TrDrawParams& params, const TrCamera& camera, PointD& point) {
  const double heightM = params.junctions3D ? params.navi.routeHeight / 10 : 0;
  return camera.Perspective().ProjectPointHeight(point, camera.ScaleLength(heightM), point);
}

void Fill(jGraphics& graphics, std::initializer_list<PointD> ring, uint32_t color, int level = 0, double down = 0) {
  graphics.BeginPath();
  for (const PointD& point : ring) {
    graphics.PathAddPointF(point.x, point.y + down, &point == ring.begin() ? PathStep::kMoveTo : PathStep::kLineTo);
  }
  graphics.PathClose();
  graphics.FillPath(color, level);
}

// The zone narrows as the car gets faster.
double ZoneHalfWidthM(double speedKmh) { return speedKmh > 90 ? 25 : speedKmh > 60 ? 50 : 100; }

// Returns the pixels in one unit of the marker's outline. The unit grows with the depth, to offset the perspective.
double MarkerUnit(const MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, double depth) {
  constexpr double kUnitMm = 0.02, kMostGrowth = 5;
  const double growth = std::clamp(depth / camera.Perspective().EyeDistance(), 1.0, kMostGrowth);
  return device.MmToPixels(kUnitMm) * params.sizes.car * params.resolutionFactor * growth;
}

void DrawFixDot(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera) {
  constexpr int kRingRadius = 5, kDotRadius = 3;
  if (!params.navi.fix.IsSet()) return;
  PointD at = camera.GeoToScreen(params.navi.fix);
  if (!params.flatRect.HasInside(at) || !ProjectOnRoad(params, camera, at) || !params.viewRect.HasInside(at)) return;
  const Palette& palette = PaletteOf(params);
  const ScreenPoint centre = {RoundCast<int32_t>(at.x), RoundCast<int32_t>(at.y)};
  device.FillCircle(centre, kRingRadius, palette.ring);
  device.FillCircle(centre, kDotRadius, params.navi.position == NaviState::kOtherFix ? palette.otherFix : palette.dot);
}

}  // namespace

void TrRouteOverlay::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                          TrDeclutterGrid&) {
  if (params.navi.position == NaviState::kNone || !params.navi.shown.IsSet()) return;
  if (params.navi.position == NaviState::kFix) facets_ = kFixFacets;
  if (params.navi.position == NaviState::kOtherFix) facets_.fill(PaletteOf(params).otherFix);
  const AntiAliasGuard restore(device.Graphics());
  if (approachM_ != 0) DrawApproachZone(device, params, camera);
  device.Graphics().SetAntiAlias(params.level == kKeptFrame || params.level == kRestoreFrame);
  DrawVehicleMarker(device, params, camera);
  DrawFixDot(device, params, camera);
}

// The zone is a funnel that widens with the square root of the distance ahead.
void TrRouteOverlay::DrawApproachZone(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera) {
  constexpr int kSteps = 20;
  constexpr uint32_t kColor = 0xFF0000;
  constexpr uint8_t kLevel = 4;
  const NaviState& car = params.navi;
  const auto add = [&](int step) {
    const double part = 1.0 * step / kSteps;
    const GeoPoint ahead = OffsetPoint(car.shown, approachM_ * part * part, car.courseDeg);
    zone_.push_back(
        camera.GeoToScreenPoint(OffsetPoint(ahead, ZoneHalfWidthM(car.speedKmh) * part, car.courseDeg + 90)));
  };
  zone_.clear();
  for (int step = -kSteps; step <= kSteps; ++step) add(step);
  if (!ClipPolygonToRect(zone_, params.flatRect, spare_)) return;
  for (ScreenPoint& point : zone_) {
    PointD projected = {1.0 * point.x, 1.0 * point.y};
    if (!ProjectOnRoad(params, camera, projected)) return;
    point = {RoundCast<int32_t>(projected.x), RoundCast<int32_t>(projected.y)};
  }
  device.FillPolygon({.points = zone_, .color = kColor, .fillLevel = kLevel});
}

void TrRouteOverlay::DrawVehicleMarker(MapOutputDevice& device, const TrDrawParams& params,
                                       const TrCamera& camera) const {
  constexpr double kInnerPart = 0.7, kShadowDown = 10;
  constexpr uint32_t kShadowColor = 0x606060;
  const PointD flat = camera.GeoToScreen(params.navi.shown);
  PointD shown;
  double depth = 0;
  if (!camera.Perspective().ProjectPoint(flat, shown, &depth) || !params.drawRect.HasInside(shown)) return;
  if (params.tilted && shown.y < camera.Perspective().HorizonY()) return;

  const CameraState view = camera.GetState();
  const double angle = (params.navi.courseDeg - view.rotationDeg) * kRadPerDeg;
  const double unit = MarkerUnit(device, params, camera, depth);
  // The tip, the left wing, the notch and the right wing. Tilting would deepen the notch, so it moves back.
  const PointD outline[] = {{0, -70}, {-60, 70}, {0, 40 + view.pitchDeg / 3}, {60, 70}};
  PointD centre = flat, outer[4], inner[4];
  if (!ProjectOnRoad(params, camera, centre)) return;
  for (size_t i = 0; i < 4; ++i) {
    const PointD turned = RotateVector(outline[i], std::cos(angle) * unit, std::sin(angle) * unit);
    outer[i] = {flat.x + turned.x, flat.y + turned.y};
    inner[i] = Lerp(flat, outer[i], kInnerPart);
    if (!ProjectOnRoad(params, camera, outer[i]) || !ProjectOnRoad(params, camera, inner[i])) return;
  }

  jGraphics& graphics = device.Graphics();
  const Palette& palette = PaletteOf(params);
  const std::initializer_list<PointD> body = {outer[0], outer[1], outer[2], outer[3]};
  if (params.tilted) Fill(graphics, body, kShadowColor, palette.shadowLevel, kShadowDown);
  Fill(graphics, body, params.navi.position == NaviState::kSearching ? palette.searchingBody : palette.body);
  // The facets overlap, because anti-aliased edges that only touch would leave seams of the body's colour.
  Fill(graphics, {inner[0], inner[1], inner[2], inner[3]}, facets_[0]);
  for (size_t i = 1; i < 4; ++i) Fill(graphics, {centre, inner[i], inner[(i + 1) % 4]}, facets_[i]);
}
