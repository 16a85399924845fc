#include "geo/earth/GeoPath.h"

#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "geo/Directions.h"
#include "geo/earth/PlaneTransform.h"

void GeoBounds::Reset() {
  const GeoPoint position = position_;
  *this = GeoBounds();
  position_ = position;
}

void GeoBounds::Add(GeoPoint point) {
  if (!elements_.empty()) lengthM_ += GeoDistanceM(elements_.back().point, point);
  const MapPoint map = GeoToMap(point);
  bounds_.Extend(map.x, map.y);
  Element& element = elements_.emplace_back();
  element.point = point;
  element.distanceM = SaturateCast<int32_t>(lengthM_);
  element.inverseCosLat16 = SaturateCast<int32_t>(65536 / std::cos(point.lat * kRadPerDeg));
}

bool GeoBounds::GetBounds(MapRect& bounds) const {
  bounds = bounds_;
  return !bounds.IsEmpty();
}

void GeoBounds::AimAt(GeoPoint point) {
  constexpr double kCmPerDeg = kMetersPerDeg * 100;
  const double north = (point.lat - position_.lat) * kCmPerDeg;
  const double east = (point.lon - position_.lon) * kCmPerDeg * std::cos(position_.lat * kRadPerDeg);
  const DirectionD direction(SaturateCast<int32_t>(east), SaturateCast<int32_t>(north));
  if (direction.IsSet()) headingDeg_ = direction.angleDeg;
}

bool GeoBounds::Advance(double distanceM, Step& step) {
  const int32_t last = static_cast<int32_t>(elements_.size()) - 1;
  if (cursor_ >= last) return false;
  const bool moved = leftM_ > distanceM;
  if (moved) {
    AimAt(elements_[cursor_ + 1].point);
    position_ = OffsetPoint(position_, distanceM, headingDeg_);
    leftM_ -= distanceM;
  } else {
    position_ = elements_[++cursor_].point;
    // Points within a metre are passed at once.
    for (; cursor_ < last; ++cursor_) {
      leftM_ = GeoDistanceM(position_, elements_[cursor_ + 1].point);
      if (leftM_ > 1.0) break;
    }
  }
  step = {position_, headingDeg_, moved};
  return true;
}
