#include "View/places/DirectionSectors.h"

#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrCamera.h"
#include "geo/lines/BoxClip.h"

namespace {

constexpr double kDegreesPerMetre = 9e-6;
constexpr double kWidthM = 40;
constexpr double kOpeningDeg = 30;
constexpr int kArcSteps = 10;
constexpr uint32_t kRed = 0x0000FF, kGreen = 0x00FF00;
constexpr uint8_t kTranslucent = 10;  // The road below must stay in sight.

// These cameras watch a stretch of road unless they say otherwise.
bool WatchesStretch(uint16_t code) { return code == 18059 || code == 18950 || code == 18952; }

GeoPoint Moved(GeoPoint from, double bearingDeg, double metres) {
  const double degrees = metres * kDegreesPerMetre;
  return {from.lat + degrees * std::cos(bearingDeg * kRadPerDeg),
          from.lon + degrees * std::sin(bearingDeg * kRadPerDeg) / std::cos(from.lat * kRadPerDeg)};
}

}  // namespace

void DirectionSectors::Add(const MapObjectSet& set, ObjectHandle object, MapPoint at, uint16_t code, bool isCamera) {
  Shape shape = Shape::kWedge;
  if (isCamera) {
    const int32_t type = set.GetObjectNumber(object, kSectorType, 0);
    shape = type == 2 || (type != 1 && WatchesStretch(code)) ? Shape::kCorridor : Shape::kWedgeWithBase;
  }
  const auto add = [&](uint16_t direction, uint16_t length, uint32_t color) {
    const Sector sector = {MapToGeo(at), shape, set.GetObjectNumber(object, direction, kNoSectorDirection),
                           set.GetObjectNumber(object, length, 0), color};
    if (sector.directionDeg != kNoSectorDirection && sector.lengthM != 0) sectors_.push_back(sector);
  };
  add(kSectorDirectionA, kSectorLengthA, kRed);
  add(kSectorDirectionB, kSectorLengthB, kGreen);
}

// The polygon becomes the sector in the flat picture.
void DirectionSectors::Outline(const Sector& sector, const TrCamera& camera) {
  polygon_.clear();
  const auto add = [&](GeoPoint point) { polygon_.push_back(camera.GeoToScreenPoint(point)); };
  const double ahead = sector.directionDeg;
  GeoPoint centre = sector.at;
  double radiusM = sector.lengthM;
  if (sector.shape == Shape::kWedge) {
    add(sector.at);
  } else {
    add(Moved(sector.at, ahead + 90, kWidthM / 2));
    add(Moved(sector.at, ahead - 90, kWidthM / 2));
  }
  if (sector.shape == Shape::kCorridor) {
    const GeoPoint end = Moved(sector.at, ahead, sector.lengthM);
    add(Moved(end, ahead - 90, kWidthM / 2));
    add(Moved(end, ahead + 90, kWidthM / 2));
    return;
  }
  if (sector.shape == Shape::kWedgeWithBase) {
    const double behindM = kWidthM / 2 / std::tan(kOpeningDeg / 2 * kRadPerDeg);
    centre = Moved(sector.at, ahead, -behindM);
    radiusM += std::trunc(behindM);
  }
  for (int step = 0; step <= kArcSteps; ++step) {
    add(Moved(centre, ahead - kOpeningDeg / 2 + kOpeningDeg * step / kArcSteps, radiusM));
  }
}

void DirectionSectors::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera) {
  for (const Sector& sector : sectors_) {
    Outline(sector, camera);
    bool isInView = ClipPolygonToRect(polygon_, params.flatRect, spare_);
    for (ScreenPoint& point : polygon_) isInView = isInView && camera.Perspective().ProjectPointInt(point, point);
    if (isInView) device.FillPolygon({.points = polygon_, .color = sector.color, .fillLevel = kTranslucent});
  }
}
