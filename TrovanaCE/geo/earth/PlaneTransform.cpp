#include "geo/earth/PlaneTransform.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "geo/earth/MercatorOrdinate.h"

namespace {

constexpr double kMapUnitsPerDeg = 11930464.711111112;
constexpr double kRadPerUnit = 1.4629180792671596e-9;
constexpr double kUnitsPerRad = 683565275.5764316;
constexpr double kAxisM = 6378137.0;
constexpr double kEccentricitySq = 0.006694379990141317;
constexpr int32_t kPole = 1 << 30;
constexpr int32_t kMaxPixels = 32767;
constexpr int32_t kFrameMm = 1000;

// Metres on the ground for a radian of longitude, as part of the earth's axis.
double ParallelRatio(double latRad) {
  const double sine = std::sin(latRad);
  return std::cos(latRad) / std::sqrt(1 - kEccentricitySq * sine * sine);
}

int32_t RoundToIntWrapped(double value) { return WrapCast(value < 0 ? value - 0.5 : value + 0.5); }

// The shorter way round.
int32_t LonDifference(int32_t lon, int32_t from) {
  return static_cast<int32_t>(static_cast<uint32_t>(lon) - static_cast<uint32_t>(from));
}

}  // namespace

MapPoint GeoToMap(GeoPoint point) {
  const double x = point.lon * kMapUnitsPerDeg;
  const double y = point.lat * kMapUnitsPerDeg;
  // The eastern edge of the map stays in the east.
  return {x == 2147483648.0 ? INT32_MAX : WrapCast(x), std::clamp(SaturateCast<int32_t>(y), -kPole, kPole)};
}

GeoPoint MapToGeo(MapPoint point) { return {point.y * kDegPerMapUnit, point.x * kDegPerMapUnit}; }

TrPlaneTransform::TrPlaneTransform(bool equatorScale) : equatorScale_(equatorScale) {
  Setup(1000000, {0, 0}, 5000, 5000);
}

void TrPlaneTransform::Setup(double scale, MapPoint centre, int32_t pixelsPerMetreX, int32_t pixelsPerMetreY) {
  scale_ = scale > 0 ? scale : 1;
  centre_ = {centre.x, std::clamp(centre.y, -kPole, kPole)};
  const bool hasDensity = pixelsPerMetreX >= 1 && pixelsPerMetreY >= 1;
  pixelsPerMetreX_ = hasDensity ? pixelsPerMetreX : kMaxPixels;
  pixelsPerMetreY_ = hasDensity ? pixelsPerMetreY : kMaxPixels;

  const double latRad = centre_.y * kRadPerUnit;
  const double centreScale = equatorScale_ ? scale_ * std::cos(latRad) : scale_;
  const double ratio = ParallelRatio(latRad) / centreScale;
  refFactorX_ = pixelsPerMetreX_ * ratio;
  refFactorY_ = pixelsPerMetreY_ * ratio;
  paperPerRadian_ = kAxisM * ratio;
  factorX_ = pixelsPerMetreX_ * paperPerRadian_ * kRadPerUnit;
  factorY_ = pixelsPerMetreY_ * paperPerRadian_ * kRadPerUnit;
  centreOrdinate_ = MercatorOrdinate(centre_.y);
  centreOrdinateUnits_ = std::round(centreOrdinate_ * kUnitsPerRad);
}

PointD TrPlaneTransform::MapToPlaneD(MapPoint point) const {
  return {LonDifference(point.x, centre_.x) * factorX_, (TabulatedOrdinate(point.y) - centreOrdinateUnits_) * factorY_};
}

PlaneOffset TrPlaneTransform::MapToPlane(MapPoint point) const {
  const PointD plane = MapToPlaneD(point);
  return {SaturateCast<int32_t>(plane.x), SaturateCast<int32_t>(plane.y)};
}

MapPoint TrPlaneTransform::PlaneToMap(PlaneOffset offset) const {
  return {WrapCast(offset.x / factorX_ + centre_.x),
          InverseTabulatedOrdinate(SaturateCast<int32_t>(offset.y / factorY_ + centreOrdinateUnits_))};
}

PlaneOffset TrPlaneTransform::MapToPlaneRounded(MapPoint point) const {
  const int32_t x = RoundToIntWrapped(LonDifference(point.x, centre_.x) * factorX_);
  if (point.y >= kPole) return {x, INT32_MAX};
  if (point.y <= -kPole) return {x, -INT32_MAX};
  if (std::abs(point.y) < kMaxTableLat && std::abs(centre_.y) < kMaxTableLat) {
    return {x, RoundToIntWrapped((TabulatedOrdinate(point.y) - centreOrdinateUnits_) * factorY_)};
  }
  return {x, SaturateCast<int32_t>((MercatorOrdinate(point.y) - centreOrdinate_) * factorY_ * kUnitsPerRad)};
}

MapPoint TrPlaneTransform::PlaneToMapRounded(PlaneOffset offset) const {
  const int32_t lon = RoundToIntWrapped(offset.x / factorX_ + centre_.x);
  if (offset.y == INT32_MAX) return {lon, kPole};
  if (offset.y <= -INT32_MAX) return {lon, -kPole};
  return {lon, InverseMercatorOrdinate(offset.y / factorY_ * kRadPerUnit + centreOrdinate_)};
}

PointD TrPlaneTransform::LocalScaleRatio(double latRad, double scale, double pixelsPerMetre) const {
  const double factor = pixelsPerMetre * ParallelRatio(latRad) / scale;
  return {factor / refFactorX_, factor / refFactorY_};
}

PlaneFrame TrPlaneTransform::Frame() const {
  // Both ways from the centre: the same map units of longitude, the same ordinate.
  const auto around = [this](double lonUnits, double ordinate) {
    const int32_t half = SaturateCast<int32_t>(std::min(lonUnits, 2147483647.0));
    return MapRect{WrapCast(1.0 * centre_.x - half), InverseMercatorOrdinate(centreOrdinate_ - ordinate),
                   WrapCast(1.0 * centre_.x + half), InverseMercatorOrdinate(centreOrdinate_ + ordinate)};
  };
  const double half = kFrameMm / 2 * 0.001 / paperPerRadian_;

  PlaneFrame frame;
  frame.viewMap = around(half * kUnitsPerRad, half);
  const MapRect& view = frame.viewMap;
  const double west = LonDifference(view.left, centre_.x), east = LonDifference(view.right, centre_.x);
  const double south = (MercatorOrdinate(view.top) - centreOrdinate_) * kUnitsPerRad;
  const double north = (MercatorOrdinate(view.bottom) - centreOrdinate_) * kUnitsPerRad;
  frame.viewPixels = {
      SaturateCast<int32_t>(std::ceil(west * factorX_)), SaturateCast<int32_t>(std::ceil(south * factorY_)),
      SaturateCast<int32_t>(std::floor(east * factorX_)), SaturateCast<int32_t>(std::floor(north * factorY_))};
  const double mmPerUnit = paperPerRadian_ * kRadPerUnit * 1000;
  frame.viewMm = {RoundToIntWrapped(west * mmPerUnit), -kFrameMm / 2, RoundToIntWrapped(east * mmPerUnit),
                  kFrameMm / 2};

  frame.reachMap = around(kMaxPixels / factorX_, kMaxPixels / factorY_ * kRadPerUnit);
  frame.reachPixels[0] = MapToPlaneRounded({frame.reachMap.left, frame.reachMap.top});
  frame.reachPixels[1] = MapToPlaneRounded({frame.reachMap.right, frame.reachMap.bottom});
  return frame;
}
