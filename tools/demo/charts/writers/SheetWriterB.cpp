#include "charts/writers/SheetWriterB.h"

#include <algorithm>
#include <bit>

#include "TrUtils/Geo.h"
#include "mapdata/chart/SheetFormatB.h"

namespace demo {

SheetWriterB::SheetWriterB(GeoPoint centre, uint32_t coarseness) : SheetBuilder(centre, coarseness) {
  unitMask_ = ~1;  // The reader drops the lowest bit of every coordinate.
  AddPlaceholder();
}

// The reader keeps a small sheet in 16 bits without the lowest one, and hands its points out as it keeps them.
int32_t SheetWriterB::ReadersUnit() const {
  constexpr int32_t kUnit = 2, kShortSide = 65534;
  const MapRect extent = Extent();
  return std::max(extent.right - extent.left, extent.bottom - extent.top) / kUnit < kShortSide ? kUnit : 1;
}

uint32_t SheetWriterB::AddText(std::u16string_view text) {
  const auto [place, isNew] = textPlaces_.try_emplace(std::u16string(text), static_cast<uint32_t>(texts_.size()));
  if (isNew) {
    texts_.insert(texts_.end(), text.begin(), text.end());
    texts_.push_back(0);
  }
  return place->second;
}

uint32_t SheetWriterB::AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values) {
  std::vector<uint8_t> record;
  AppendRecord(record, objectClass);
  AppendRecord(record, static_cast<uint16_t>(values.size()));
  for (const ObjectValue& value : values) {
    using enum sheetb::ValueType;
    sheetb::Attribute attribute = {value.code, kUint32, value.number};
    if (value.type == SheetValueType::kFloat) attribute = {value.code, kFloat, std::bit_cast<uint32_t>(value.real)};
    if (value.type == SheetValueType::kText) attribute = {value.code, kWideText, AddText(value.text)};
    AppendRecord(record, attribute);
  }
  const auto next = static_cast<uint32_t>(recordNumbers_.size()) + 1;
  const auto [number, isNew] = recordNumbers_.try_emplace(std::string(record.begin(), record.end()), next);
  if (isNew) AppendRecords(records_, record);
  return number->second;
}

void SheetWriterB::PutCount(size_t count) { AppendRecord(bytes_, Uint24(static_cast<uint32_t>(count) ^ mask_)); }

void SheetWriterB::PutDouble(double value) {
  AppendRecord(bytes_, std::bit_cast<uint64_t>(value) ^ (uint64_t{mask_} << 32 | mask_));
}

void SheetWriterB::PutPlane() {
  const SheetPlane& plane = camera_.Plane();
  bytes_.resize(bytes_.size() + 6);
  for (const double value : {plane.lat * kRadPerDeg, plane.lon * kRadPerDeg, plane.scale}) PutDouble(value);
  bytes_.push_back(1);
  PutDouble(plane.refLat * kRadPerDeg);
  PutDouble(kUnitsPerMm);
  const MapRect extent = Extent();
  for (const int32_t side : {extent.left, extent.top, extent.right, extent.bottom}) PutDouble(side);
}

void SheetWriterB::PutGeometry(uint32_t geometry) {
  const std::span<const PlanePoint> points = PointsOf(geometry);
  const auto count = static_cast<uint32_t>(points.size());
  AppendRecord(bytes_, Uint24(count));
  for (const PlanePoint point : points) AppendRecord(bytes_, point);
  if (count <= 2) return;

  // A longer line is followed by the indices of its four outermost points, in 4, 8 or 16 bits each.
  const auto [left, right] = std::ranges::minmax_element(points, {}, &PlanePoint::x);
  const auto [top, bottom] = std::ranges::minmax_element(points, {}, &PlanePoint::y);
  const size_t size = sheetb::OutermostSize(count);
  bool isHigh = true;
  for (const auto outermost : {left, top, right, bottom}) {
    const auto number = static_cast<uint16_t>(outermost - points.begin());
    if (size == 8) {
      AppendRecord(bytes_, number);
    } else if (size == 4 || isHigh) {
      bytes_.push_back(static_cast<uint8_t>(size == 4 ? number : number << 4));
    } else {
      bytes_.back() |= static_cast<uint8_t>(number);
    }
    isHigh = !isHigh;
  }
}

void SheetWriterB::PutHeights() {
  std::vector<uint8_t> entries;
  uint32_t geometries = 0, heights = 0;
  for (uint32_t i = 1; i < geometries_.size(); ++i) {
    const Geometry& geometry = geometries_[i];
    if (geometry.heights.empty()) continue;
    AppendRecord(entries, Uint24(i));
    AppendRecord(entries, static_cast<uint16_t>(geometry.count));
    AppendRecords(entries, geometry.heights);
    ++geometries;
    heights += geometry.count;
  }
  AppendRecord(bytes_, uint16_t{1});
  const auto size = static_cast<uint32_t>(2 * sizeof(uint32_t) + entries.size());
  for (const uint32_t word : {size, sheetb::kHeightsExtension, geometries, heights}) AppendRecord(bytes_, word);
  AppendRecords(bytes_, entries);
}

std::vector<uint8_t> SheetWriterB::Finish() {
  std::vector<PlanePoint> sharedPoints;
  std::vector<uint8_t> multiparts;
  uint32_t multipartCount = 1;
  std::vector<sheetb::Object> objects;
  for (const Object& object : std::span(objects_).subspan(1)) {
    uint32_t shape = object.first << 8;
    if (object.kind == SheetObjectRecord::kPoint) {
      sharedPoints.push_back(points_[object.first]);
      shape = static_cast<uint32_t>(sharedPoints.size()) << 8 | sheetb::Object::kPoint;
    } else if (object.count == 1) {
      shape |= object.kind == SheetObjectRecord::kLine ? sheetb::Object::kLine : sheetb::Object::kArea;
    } else {
      shape = multipartCount++ << 8 | sheetb::Object::kMultipartArea;
      AppendRecord(multiparts, Uint24(object.count));
      for (uint32_t i = 0; i < object.count; ++i)
        AppendRecord(multiparts, (object.first + i) << 8 | sheetb::kIsGeometry);
    }
    objects.push_back({object.attributes, shape});
  }

  const bool hasHeights = std::ranges::any_of(geometries_, [](const Geometry& g) { return !g.heights.empty(); });
  AppendRecord(bytes_, sheetb::Header{.extensions = hasHeights ? sheetb::Header::kWithExtensions : uint16_t{0}});
  mask_ = static_cast<uint32_t>(points_.size()) & 0xFFFFFF;
  AppendRecord(bytes_, Uint24(mask_ ^ sheetb::kPlainMask));
  PutCount(0);  // There are no doubles.
  AppendRecord(bytes_, static_cast<uint32_t>(texts_.size()) ^ mask_);
  AppendRecords(bytes_, texts_);
  PutCount(0);  // There are no 8-bit texts.
  PutPlane();
  PutCount(sharedPoints.size() + 1);
  AppendRecords(bytes_, sharedPoints);
  PutCount(geometries_.size());
  for (uint32_t i = 1; i < geometries_.size(); ++i) PutGeometry(i);
  PutCount(1);  // There are no collections.
  PutCount(multipartCount);
  AppendRecords(bytes_, multiparts);
  PutCount(recordNumbers_.size());
  AppendRecords(bytes_, records_);
  PutCount(objects_.size());
  AppendRecords(bytes_, objects);
  if (hasHeights) PutHeights();
  return std::move(bytes_);
}

}  // namespace demo
