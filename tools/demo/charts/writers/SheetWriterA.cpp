#include "charts/writers/SheetWriterA.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

namespace demo {

namespace {

// Throws when an index doesn't fit the field that the format has for it.
uint32_t Checked(size_t value, uint32_t end) {
  if (value >= end) throw std::length_error("A sheet of the demo country is too large.");
  return static_cast<uint32_t>(value);
}
Uint24 ToUint24(size_t value) { return Uint24(Checked(value, 1 << 24)); }

void AppendStep(std::vector<uint8_t>& stream, uint32_t from, uint32_t to) {
  const int32_t step = static_cast<int32_t>(to - from);
  if (step >= -64 && step < 64) {
    stream.push_back(step & 0x7F);
  } else if (step >= -8192 && step < 8192) {
    stream.push_back(static_cast<uint8_t>(0x80 | (step >> 8 & 0x3F)));
    stream.push_back(static_cast<uint8_t>(step));
  } else {
    stream.push_back(kFullStep);
    AppendRecord(stream, Uint24(to));
  }
}

// Assembles a sheet's block: the header, and then the tables one after another.
class Block {
public:
  explicit Block(const SheetBlockHeader& header) : bytes_(sizeof header + sizeof tables) {
    std::memcpy(bytes_.data(), &header, sizeof header);
  }
  template <class T>
  void Add(ArrayRecord& record, const std::vector<T>& table) {
    record = {static_cast<uint32_t>(bytes_.size()), static_cast<uint32_t>(table.size())};
    AppendRecords(bytes_, table);
  }
  std::vector<uint8_t> Finish() {
    std::memcpy(bytes_.data() + sizeof(SheetBlockHeader), &tables, sizeof tables);
    return std::move(bytes_);
  }

  SheetTables tables;

private:
  std::vector<uint8_t> bytes_;
};

// Stores points relative to the corner of the sheet's extent. Equal end points are stored once.
class PointTable {
public:
  explicit PointTable(const MapRect& extent) : extent_(extent) {}

  SheetPoint24 Stored(PlanePoint point) const {
    return {ToUint24(static_cast<uint32_t>(point.x - extent_.left)),
            ToUint24(static_cast<uint32_t>(point.y - extent_.top))};
  }
  uint32_t IndexOf(PlanePoint point) {
    const uint64_t key = uint64_t{static_cast<uint32_t>(point.x)} << 32 | static_cast<uint32_t>(point.y);
    const auto [place, isNew] = indices_.try_emplace(key, static_cast<uint32_t>(points_.size()));
    if (isNew) points_.push_back(Stored(point));
    return Checked(place->second, SheetGeometryRecord::kIndexMask);
  }
  const std::vector<SheetPoint24>& Points() const { return points_; }

private:
  const MapRect extent_;
  std::vector<SheetPoint24> points_;
  std::unordered_map<uint64_t, uint32_t> indices_;
};

// Appends the count of a line's inner points, in one byte or two, and then the step to each of them.
void AppendInnerPoints(std::vector<uint8_t>& stream, std::span<const PlanePoint> points, const PointTable& table) {
  const uint32_t count = Checked(points.size() - 2, 1 << 15);
  if (count <= INT8_MAX) {
    stream.push_back(static_cast<uint8_t>(count * 2));
  } else {
    AppendRecord(stream, Uint16(count * 2 + 1));
  }
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    const SheetPoint24 from = table.Stored(points[i - 1]), to = table.Stored(points[i]);
    AppendStep(stream, from.x.Get(), to.x.Get());
    AppendStep(stream, from.y.Get(), to.y.Get());
  }
}

}  // namespace

uint32_t SheetWriterA::AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values) {
  std::vector<uint8_t> list;
  AppendRecord(list, objectClass);
  list.push_back(static_cast<uint8_t>(values.size()));
  uint32_t textUnits = 0;
  for (const ObjectValue& value : values) {
    AppendRecord(list, value.code);
    list.push_back(static_cast<uint8_t>(value.type));
    switch (value.type) {
      case SheetValueType::kFloat:
        AppendRecord(list, value.real);
        break;
      case SheetValueType::kText:
        AppendRecord(list, ToUint24(AddText(value.text)));
        textUnits += static_cast<uint32_t>(value.text.size()) + 1;
        break;
      default:
        AppendRecord(list, value.number);
        break;
    }
  }
  textUnits_ = std::max(textUnits_, textUnits);
  const std::string key(list.begin(), list.end());
  const auto [place, isNew] = attributePlaces_.try_emplace(key, static_cast<uint32_t>(attributes_.size()));
  if (isNew) attributes_.insert(attributes_.end(), list.begin(), list.end());
  return place->second;
}

uint32_t SheetWriterA::AddText(std::u16string_view text) {
  const auto [place, isNew] = textPlaces_.try_emplace(std::u16string(text), static_cast<uint32_t>(texts_.size()));
  if (!isNew) return place->second;
  for (const char16_t c : text) {
    const auto [letter, isNewLetter] = letters_.try_emplace(c, static_cast<uint8_t>(alphabet_.size()));
    if (isNewLetter) {
      Checked(alphabet_.size(), kTextEnd);
      alphabet_.push_back(c);
    }
    texts_.push_back(letter->second);
  }
  texts_.push_back(kTextEnd);
  return place->second;
}

MapRect SheetWriterA::BoundsOf(const Object& object) const {
  MapRect bounds = kNoBounds;
  for (uint32_t i = object.first; i < object.first + object.count; ++i) {
    const Geometry& geometry = geometries_[i];
    for (uint32_t k = 0; k < geometry.count; ++k) {
      bounds.Extend(points_[geometry.first + k].x, points_[geometry.first + k].y);
    }
  }
  return bounds;
}

struct SheetWriterA::Tables {
  PointTable ends;
  std::vector<uint8_t> streams = {};
  std::vector<SheetGeometryRecord> geometries = {};
  std::vector<Uint16> heights = {};
  std::vector<SheetObjectRecord> objects = {};
  std::vector<Uint24> parts = {};
  int16_t highest = 0;
  uint32_t maxPoints = 2;
};

void SheetWriterA::Encode(const Geometry& geometry, Tables& tables) const {
  const std::span<const PlanePoint> points(points_.data() + geometry.first, geometry.count);
  uint32_t start = tables.ends.IndexOf(points.front());
  const uint32_t end = tables.ends.IndexOf(points.back());
  if (!geometry.heights.empty()) {
    const uint32_t place = Checked(tables.heights.size(), SheetGeometryRecord::kIndexMask);
    tables.heights.insert(tables.heights.end(), {Uint16(start), Uint16(start >> 16)});
    for (const int16_t height : geometry.heights) tables.heights.emplace_back(height);
    tables.highest = std::max(tables.highest, std::ranges::max(geometry.heights));
    start = place | SheetGeometryRecord::kHasHeights;
  }
  tables.maxPoints = std::max(tables.maxPoints, geometry.count);
  if (geometry.count == 2) return tables.geometries.push_back({Uint24(start), Uint24(end)});
  tables.geometries.push_back({Uint24(start | SheetGeometryRecord::kHasStream), ToUint24(tables.streams.size())});
  AppendRecord(tables.streams, Uint24(end));
  AppendInnerPoints(tables.streams, points, tables.ends);
}

void SheetWriterA::Encode(const Object& object, Tables& tables) const {
  SheetObjectRecord record;
  record.kind = object.kind;
  record.attributes = ToUint24(object.attributes);
  if (object.kind == SheetObjectRecord::kPoint) {
    record.place = Uint24(tables.ends.IndexOf(points_[object.first]));
  } else if (object.kind != SheetObjectRecord::kNone) {
    record.kind |= SheetObjectRecord::kHasRect;
    if (!geometries_[object.first].heights.empty()) record.kind |= SheetObjectRecord::kHasHeights;
    record.partCount = Uint16(Checked(object.count, 1 << 16));
    record.place = ToUint24(tables.parts.size());
    const MapRect bounds = BoundsOf(object);
    for (const PlanePoint corner : {PlanePoint{bounds.left, bounds.top}, {bounds.right, bounds.bottom}}) {
      const SheetPoint24 stored = tables.ends.Stored(corner);
      tables.parts.insert(tables.parts.end(), {stored.x, stored.y});
    }
    for (uint32_t i = 0; i < object.count; ++i) {
      const uint32_t geometry = Checked(object.first + i, SheetPart::kMaxGeometries);
      tables.parts.push_back(SheetPart::Make(geometry, SheetPart::kBeginsRing));
    }
  }
  tables.objects.push_back(record);
}

SheetBlockHeader SheetWriterA::MakeHeader(const MapRect& extent, const Tables& tables) const {
  const SheetPlane& plane = camera_.Plane();
  SheetBlockHeader header;
  header.info.lon = plane.lon;
  header.info.lat = plane.lat;
  header.info.refLat = plane.refLat;
  header.info.scale = static_cast<uint32_t>(plane.scale);
  header.info.unitsPerMetre = static_cast<uint32_t>(plane.unitsPerMetre);
  header.info.unitsPerMm = kUnitsPerMm;
  header.info.extent = extent;
  header.info.originX = extent.left;
  header.info.originY = extent.top;
  header.info.objectCount = static_cast<uint32_t>(tables.objects.size());
  header.info.geometryCount = static_cast<uint32_t>(tables.geometries.size());
  header.info.highest = tables.highest;
  header.info.textUnits = textUnits_ + 1;
  header.info.maxPoints = tables.maxPoints;
  return header;
}

std::vector<uint8_t> SheetWriterA::Finish() {
  const MapRect extent = Extent();
  Tables tables{PointTable(extent)};
  for (const Geometry& geometry : geometries_) Encode(geometry, tables);
  for (const Object& object : objects_) Encode(object, tables);

  Block block(MakeHeader(extent, tables));
  block.Add(block.tables.objects, tables.objects);
  block.Add(block.tables.parts, tables.parts);
  block.Add(block.tables.geometries, tables.geometries);
  block.Add(block.tables.points, tables.ends.Points());
  block.Add(block.tables.streams, tables.streams);
  block.Add(block.tables.attributes, attributes_);
  block.Add(block.tables.geometryAttributes, tables.heights);
  block.Add(block.tables.alphabet, alphabet_);
  block.Add(block.tables.texts, texts_);
  return block.Finish();
}

}  // namespace demo
