#include "charts/writers/SheetBuilder.h"

#include <array>

namespace demo {

SheetBuilder::SheetBuilder(GeoPoint centre, uint32_t coarseness) {
  constexpr double kScale = 10000;
  camera_.Setup({.lon = centre.lon,
                 .lat = centre.lat,
                 .refLat = centre.lat,
                 .scale = kScale * coarseness,
                 .unitsPerMetre = kUnitsPerMm * 1000});
}

PlanePoint SheetBuilder::ToPlane(GeoPoint point) const {
  const PlanePoint exact = camera_.GeoToPlane(point);
  return {exact.x & unitMask_, exact.y & unitMask_};
}

void SheetBuilder::AddPlaceholder() {
  if (!objects_.empty()) return;
  const GeoPoint centre = {camera_.Plane().lat, camera_.Plane().lon};
  AddGeometry(std::array{centre, centre}, {}, false);
  objects_.push_back({SheetObjectRecord::kNone, 0, 0, AddAttributes(0, {})});
}

void SheetBuilder::AddPoint(uint16_t objectClass, std::span<const ObjectValue> values, GeoPoint point) {
  points_.push_back(ToPlane(point));
  AddObject(SheetObjectRecord::kPoint, static_cast<uint32_t>(points_.size() - 1), objectClass, values);
}

void SheetBuilder::AddLine(uint16_t objectClass, std::span<const ObjectValue> values, std::span<const GeoPoint> line,
                           std::span<const int16_t> heights) {
  const auto first = static_cast<uint32_t>(geometries_.size());
  AddGeometry(line, heights, false);
  AddObject(SheetObjectRecord::kLine, first, objectClass, values);
}

void SheetBuilder::AddArea(uint16_t objectClass, std::span<const ObjectValue> values,
                           std::span<const std::vector<GeoPoint>> rings) {
  const auto first = static_cast<uint32_t>(geometries_.size());
  for (const std::vector<GeoPoint>& ring : rings) AddGeometry(ring, {}, true);
  AddObject(SheetObjectRecord::kArea, first, objectClass, values);
}

void SheetBuilder::AddObject(uint8_t kind, uint32_t first, uint16_t objectClass, std::span<const ObjectValue> values) {
  const auto count = kind == SheetObjectRecord::kPoint ? 1 : static_cast<uint32_t>(geometries_.size()) - first;
  objects_.push_back({kind, first, count, AddAttributes(objectClass, values)});
}

void SheetBuilder::AddGeometry(std::span<const GeoPoint> line, std::span<const int16_t> heights, bool isRing) {
  Geometry geometry = {static_cast<uint32_t>(points_.size()), 0, {}};
  for (size_t i = 0; i < line.size(); ++i) {
    const PlanePoint p = ToPlane(line[i]);
    // Consecutive points that round to the same coordinates are merged, but a line keeps at least two.
    if (i >= 2 && points_.back() == p) continue;
    points_.push_back(p);
    if (!heights.empty()) geometry.heights.push_back(heights[i]);
  }
  if (isRing && points_.back() != points_[geometry.first]) points_.push_back(points_[geometry.first]);
  geometry.count = static_cast<uint32_t>(points_.size()) - geometry.first;
  geometries_.push_back(std::move(geometry));
}

std::span<const PlanePoint> SheetBuilder::PointsOf(uint32_t geometry) const {
  return std::span(points_).subspan(geometries_[geometry].first, geometries_[geometry].count);
}

MapRect SheetBuilder::Extent() const {
  MapRect extent = kNoBounds;
  for (const PlanePoint point : points_) extent.Extend(point.x, point.y);
  return extent;
}

}  // namespace demo
