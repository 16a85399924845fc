#include "geo/camera/TrCamera.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/GeoRect.h"
#include "TrUtils/NumCast.h"
#include "geo/earth/MercatorOrdinate.h"

namespace {

constexpr double kOne16 = 65536;
constexpr double kOne28 = 268435456;
constexpr int32_t kUnknownDensity = 5000;  // pixels per metre

int32_t Clamp32(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)); }
int64_t Fixed28(double value) { return SaturateCast<int64_t>(value * kOne28); }
ScreenPoint Truncate(PointD p) { return {SaturateCast<int32_t>(p.x), SaturateCast<int32_t>(p.y)}; }

template <class Convert>
MapRect BoundsOfCorners(const MapRect& rect, Convert convert) {
  MapRect bounds = kNoBounds;
  for (const int32_t x : {rect.left, rect.right}) {
    for (const int32_t y : {rect.top, rect.bottom}) {
      const ScreenPoint corner = convert(x, y);
      bounds.Extend(corner.x, corner.y);
    }
  }
  return bounds;
}

}  // namespace

TrCamera::TrCamera(bool equatorScale) : transform_(equatorScale) { Rebuild(); }

CameraState TrCamera::GetState() const {
  // Set again, the centre has to be the same map point in spite of the truncation.
  const auto degrees = [](int32_t units) { return (units + (units < 0 ? -0.9 : 0.9)) * kDegPerMapUnit; };
  const MapPoint centre = transform_.Centre();
  return {SaturateCast<uint32_t>(transform_.Scale()), {degrees(centre.y), degrees(centre.x)}, rotationDeg_, pitchDeg_};
}

void TrCamera::SetState(const CameraChange& change) {
  if (change.rotationDeg) rotationDeg_ = NormalizeDeg360(*change.rotationDeg);
  if (change.pitchDeg) pitchDeg_ = *change.pitchDeg;
  SetTransform(change.scale ? *change.scale : transform_.Scale(),
               change.centre.IsSet() ? GeoToMap(change.centre) : transform_.Centre());
}

void TrCamera::SetPixelsPerMm(double density) {
  pixelsPerMm_ = density;
  SetTransform(transform_.Scale(), transform_.Centre());
}

void TrCamera::SetScreenAnchor(ScreenPoint point) {
  const MapPoint centre = ScreenToMap(point);
  anchor_ = point;
  SetTransform(transform_.Scale(), centre);
}

void TrCamera::SetTransform(double scale, MapPoint centre) {
  // A tilted map is drawn larger, since most of it lies further away.
  const double zoom = pitchDeg_ / 60 * 0.4 + 1;
  const int32_t density = pixelsPerMm_ > 0 ? SaturateCast<int32_t>(zoom * pixelsPerMm_ * 1000) : kUnknownDensity;
  // There is no map beyond the table of ordinates, and no way back from there either.
  centre.y = std::clamp(centre.y, 1 - kMaxTableLat, kMaxTableLat - 1);
  transform_.Setup(scale, centre, density, density);
  Rebuild();
}

void TrCamera::Rebuild() {
  const double turn = rotationDeg_ * kRadPerDeg;
  cos16_ = SaturateCast<int64_t>(kOne16 * std::cos(turn));
  sin16_ = SaturateCast<int64_t>(kOne16 * std::sin(turn));
  const int64_t x = anchor_.x, y = anchor_.y;
  turnX16_ = x * 65536 - cos16_ * x - sin16_ * y;
  turnY16_ = y * 65536 + sin16_ * x - cos16_ * y;
  unturnX16_ = x * 65536 - cos16_ * x + sin16_ * y;
  unturnY16_ = y * 65536 - sin16_ * x - cos16_ * y;
  perspective_.Update({anchor_, rotationDeg_, pitchDeg_, transform_.PixelsPerGroundX()});
  UpdatePlane();
}

void TrCamera::Setup(const SheetPlane& plane) {
  const MapPoint origin = GeoToMap({plane.lat, plane.lon});
  const int32_t density = SaturateCast<int32_t>(plane.unitsPerMetre);
  planeTransform_.Setup(std::trunc(plane.scale), GeoToMap({plane.refLat, plane.lon}), density, density);
  planeOrigin_ = planeTransform_.MapToPlane(origin);
  SetPlane(plane);
}

void TrCamera::SetPlane(const SheetPlane& plane) {
  plane_ = plane;
  UpdatePlane();
}

void TrCamera::UpdatePlane() {
  sheet_ = {};
  if (!(plane_.scale > 0)) return;
  const PointD origin = transform_.MapToPlaneD(GeoToMap({plane_.lat, plane_.lon}));
  const PointD units = transform_.LocalScaleRatio(plane_.refLat * kRadPerDeg, plane_.scale, plane_.unitsPerMetre);
  const double ax = anchor_.x, ay = anchor_.y;
  sheet_.fromUnturnedX = {Fixed28(units.x), Fixed28(-(ax * units.x) - units.x * origin.x)};
  sheet_.fromUnturnedY = {Fixed28(units.y), Fixed28(units.y * origin.y - ay * units.y)};

  const double perUnitX = 1 / units.x, perUnitY = 1 / units.y;
  const double x = origin.x + ax, y = ay - origin.y;  // the sheet's origin on the unturned screen
  sheet_.toUnturnedX = {Fixed28(perUnitX), Fixed28(x)};
  sheet_.toUnturnedY = {Fixed28(perUnitY), Fixed28(y)};

  const double turn = rotationDeg_ * kRadPerDeg;
  const double c = std::cos(turn), s = std::sin(turn);
  sheet_.toScreen8 = {Fixed28(c * perUnitX),  Fixed28(s * perUnitY), Fixed28(ax - ax * c - ay * s + x * c + y * s),
                      Fixed28(-s * perUnitX), Fixed28(c * perUnitY), Fixed28(ax * s + ay - ay * c - x * s + y * c)};
}

// Places and pixels

PointD TrCamera::MapToScreenF(MapPoint point) const {
  const PointD plane = transform_.MapToPlaneD(point);
  return TurnToScreen({anchor_.x + plane.x, anchor_.y - plane.y});
}

ScreenPoint TrCamera::GeoToScreenPoint(GeoPoint point) const { return Truncate(GeoToScreen(point)); }

bool TrCamera::MapToScreen3D(MapPoint point, PointD& screen, double* depth) const {
  return perspective_.ProjectPoint(MapToScreenF(point), screen, depth);
}

bool TrCamera::MapToScreenPoint(MapPoint point, ScreenPoint& screen, double* depth, RowScale* scale) const {
  PointD exact;
  const bool visible = perspective_.ProjectPoint(MapToScreenF(point), exact, depth, scale);
  screen = Truncate(exact);
  return visible;
}

MapPoint TrCamera::ScreenToMap(ScreenPoint point) const {
  const double turn = rotationDeg_ * kRadPerDeg;
  const double c = std::cos(turn), s = std::sin(turn);
  const double right = 1.0 * point.x - anchor_.x, up = 1.0 * anchor_.y - point.y;
  return transform_.PlaneToMap({SaturateCast<int32_t>(c * right + s * up), SaturateCast<int32_t>(c * up - s * right)});
}

MapRegion TrCamera::ScreenRectToMapRect(const MapRect& screen) const {
  const MapRect unturned = BoundsOfCorners(screen, [this](int32_t x, int32_t y) { return Unturn({x, y}); });
  const auto place = [this](int32_t x, int32_t y) {
    return transform_.PlaneToMap({Clamp32(int64_t{x} - anchor_.x), Clamp32(int64_t{anchor_.y} - y)});
  };
  const MapPoint a = place(unturned.left, unturned.top), b = place(unturned.right, unturned.bottom);
  return {a.x, std::min(a.y, b.y), a.x > b.x ? b.x + (int64_t{1} << 32) : b.x, std::max(a.y, b.y)};
}

bool TrCamera::ScreenToMap3D(ScreenPoint point, MapPoint& map) const {
  ScreenPoint flat;
  if (!perspective_.UnprojectPoint(point, flat)) return false;
  map = ScreenToMap(flat);
  return true;
}

GeoPoint TrCamera::ScreenToGeoPoint(ScreenPoint point) const {
  MapPoint map;
  return ScreenToMap3D(point, map) ? MapToGeo(map) : GeoPoint{};
}

// Sheets

PointD TrCamera::PlaneToScreen(PlanePoint point) const {
  const ScreenPoint eighths = PlaneToScreen8(point);
  return {eighths.x * 0.125, eighths.y * 0.125};
}

void TrCamera::PlaneToScreenBatch(std::span<const PlanePoint> points, PointD* screen, bool forward) const {
  const auto convert = [toScreen8 = sheet_.toScreen8](PlanePoint point) {  // a copy stays in registers
    const ScreenPoint eighths = toScreen8(point);
    return PointD{eighths.x * 0.125, eighths.y * 0.125};
  };
  if (forward) {
    std::transform(points.begin(), points.end(), screen, convert);
  } else {
    std::transform(points.rbegin(), points.rend(), screen, convert);
  }
}

MapRect TrCamera::ProjectBounds(const MapRect& plane) const {
  return BoundsOfCorners(plane, [this](int32_t x, int32_t y) { return PlaneToScreen8({x, y}); });
}

int32_t TrCamera::Axis::operator()(int32_t value) const {
  const __int128 wide = static_cast<__int128>(factor) * value + offset;
  return static_cast<int32_t>(std::clamp<__int128>(wide >> 28, INT32_MIN, INT32_MAX));
}

ScreenPoint TrCamera::MapToScreenFlat(PlanePoint point) const {
  return RotateToScreen({sheet_.toUnturnedX(point.x), sheet_.toUnturnedY(point.y)});
}

PlanePoint TrCamera::UnturnedToPlane(ScreenPoint unturned) const {
  return {sheet_.fromUnturnedX(unturned.x), sheet_.fromUnturnedY(unturned.y)};
}

MapRect TrCamera::UnturnedToPlane(const MapRect& unturned) const {
  return {sheet_.fromUnturnedX(unturned.left), sheet_.fromUnturnedY(unturned.top), sheet_.fromUnturnedX(unturned.right),
          sheet_.fromUnturnedY(unturned.bottom)};
}

MapRect TrCamera::ScreenRectToPlane(const MapRect& screen) const {
  return UnturnedToPlane(BoundsOfCorners(screen, [this](int32_t x, int32_t y) { return Unturn({x, y}); }));
}

MapPoint TrCamera::ScreenToMapFlat(PlanePoint point) const {
  return planeTransform_.PlaneToMap(
      {Clamp32(int64_t{point.x} - planeOrigin_.x), Clamp32(int64_t{planeOrigin_.y} - point.y)});
}

PlanePoint TrCamera::GeoToPlane(GeoPoint point) const {
  const PlaneOffset offset = planeTransform_.MapToPlane(GeoToMap(point));
  return {Clamp32(int64_t{planeOrigin_.x} + offset.x), Clamp32(int64_t{planeOrigin_.y} - offset.y)};
}

// Turns

PointD TrCamera::TurnToScreen(PointD p) const {
  return {(sin16_ * p.y + cos16_ * p.x + turnX16_) / kOne16, (cos16_ * p.y - sin16_ * p.x + turnY16_) / kOne16};
}

ScreenPoint TrCamera::RotateToScreen(ScreenPoint p) const {
  return {Clamp32((cos16_ * p.x + sin16_ * p.y + turnX16_) >> 16),
          Clamp32((cos16_ * p.y - sin16_ * p.x + turnY16_) >> 16)};
}

ScreenPoint TrCamera::Unturn(ScreenPoint p) const {
  return {Clamp32((cos16_ * p.x - sin16_ * p.y + unturnX16_) >> 16),
          Clamp32((sin16_ * p.x + cos16_ * p.y + unturnY16_) >> 16)};
}

// Lengths

double TrCamera::MetresToPlanePixels(double metres) const {
  return plane_.scale == 0 ? metres : metres * plane_.unitsPerMetre / plane_.scale;
}

double TrCamera::ZoomRatio(double units) const {
  return plane_.scale == 0 ? units : units * plane_.scale / plane_.unitsPerMetre;
}

uint32_t TrCamera::ScaleToFit(GeoPoint northWest, GeoPoint southEast, const MapRect& screen) const {
  // Where the scale holds at the equator, a pixel covers less ground up here; otherwise a degree of longitude is shorter.
  const double cosLat = std::cos((northWest.lat + southEast.lat) * (kRadPerDeg / 2));
  const double lonScale = transform_.HasEquatorScale() ? 1 : cosLat;
  const double pixelScale = transform_.HasEquatorScale() ? cosLat : 1;
  const double width = ScaleLengthAlt(1.0 * screen.right - screen.left);
  const double height = ScaleLengthAlt(1.0 * screen.bottom - screen.top) * pixelScale;
  const double across = (southEast.lon - northWest.lon) * lonScale * kMetersPerDeg / width;
  const double down = (northWest.lat - southEast.lat) * kMetersPerDeg / height;
  return SaturateCast<uint32_t>(std::max(across, down) * transform_.Scale());
}
