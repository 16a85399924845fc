#include "geo/earth/Mercator.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "geo/FastMath.h"

namespace {

constexpr double kPi = 3.141592653589793;
constexpr double kMaxTrueScaleLat = 82 * kRadPerDeg;  // beyond it the scale would grow without end
constexpr double kNoLongitude = 1.8444492273895866e19;

// What an ellipsoid adds to the sphere's tangent.
double Flattening(double lat, double e) {
  const double s = e * std::sin(lat);
  return std::pow((1 - s) / (1 + s), e / 2);
}

}  // namespace

jMercator::jMercator(double axisM, double eccentricity, double unitsPerMm)
    : axisM_(axisM), eccentricity_(eccentricity), unitsPerMm_(unitsPerMm) {}

void jMercator::UpdateFactor() {
  const double s = eccentricity_ * std::sin(trueScaleLat_);
  mmPerRadian_ = axisM_ / scale_ / std::sqrt(1 - s * s) * std::cos(trueScaleLat_) * 1000;
}

double jMercator::Ordinate(double lat) const {
  return mmPerRadian_ * std::log(std::tan(kPi / 4 + lat / 2) * Flattening(lat, eccentricity_));
}

double jMercator::Latitude(double ordinate) const {
  const double distance = std::fabs(ordinate);
  const double wanted = std::exp(distance / mmPerRadian_);
  const double tolerance = 0.1 / (mmPerRadian_ * unitsPerMm_);
  // Starts between the sphere's latitude and one that lies beyond the answer.
  double base = 2 * (std::atan(wanted) - kPi / 4);
  const double beyond = 2 * (std::atan(std::exp(distance / (mmPerRadian_ * std::sqrt(1 - eccentricity_)))) - kPi / 4);
  double lat = (base + beyond) / 2;
  for (int round = 0; round < 30; ++round) {
    const double error = std::tan(lat / 2 + kPi / 4) * Flattening(lat, eccentricity_) - wanted;
    if (std::fabs(error) < tolerance) break;
    lat = base - (1 - std::sin(lat)) * error;
    base = lat;
  }
  return ordinate < 0 ? -lat : lat;
}

bool jMercator::SetScale(double scale) {
  if (!(scale >= 1 && scale <= 1e10) || scale == scale_) return false;
  scale_ = scale;
  UpdateFactor();
  return true;
}

bool jMercator::SetOrigin(PointD plane, GeoRadians point) {
  if (!(std::fabs(point.lat) < kPi / 2)) return false;
  const double x = mmPerRadian_ * point.lon - plane.x / unitsPerMm_;
  const double y = plane.y / unitsPerMm_ + Ordinate(point.lat);
  const bool changed = x != offsetX_ || y != offsetY_;
  offsetX_ = x;
  offsetY_ = y;
  return changed;
}

void jMercator::FitExtent(PointD corner, PointD opposite) {
  PointD centre = {std::round((corner.x + opposite.x) / 2), std::round((corner.y + opposite.y) / 2)};
  const GeoRadians point = Inverse(centre);
  trueScaleLat_ = std::clamp(point.lat, -kMaxTrueScaleLat, kMaxTrueScaleLat);
  UpdateFactor();
  RotateDeg(centre.x, centre.y, rotation_);
  SetOrigin(centre, point);
}

bool jMercator::Forward(GeoRadians point, PointD& plane) const {
  plane = {(mmPerRadian_ * point.lon - offsetX_) * unitsPerMm_, (offsetY_ - Ordinate(point.lat)) * unitsPerMm_};
  RotateDeg(plane.x, plane.y, 360 - rotation_);
  const auto fits = [](double value) { return value >= -2147483648.0 && value <= 2147483647.0; };
  return fits(plane.x) && fits(plane.y);
}

GeoRadians jMercator::Inverse(PointD plane) const {
  RotateDeg(plane.x, plane.y, rotation_);
  return {Latitude(offsetY_ - plane.y / unitsPerMm_),
          mmPerRadian_ == 0 ? kNoLongitude : (plane.x / unitsPerMm_ + offsetX_) / mmPerRadian_};
}
