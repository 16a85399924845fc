#include "charts/SheetWriterA.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

namespace demo {

namespace {

constexpr uint32_t kScale = 10000;
constexpr uint32_t kUnitsPerMm = 100;

template <class T>
void Append(std::vector<uint8_t>& bytes, const T& value) {
  const auto* first = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

// Sheets name places in their tables with so many bits.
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
    Append(stream, Uint24(to));
  }
}

// The tables, one after another behind the header.
class Block {
public:
  explicit Block(const SheetBlockHeader& header) : bytes_(sizeof header + sizeof tables) {
    std::memcpy(bytes_.data(), &header, sizeof header);
  }
  template <class T>
  void Add(ArrayRecord& record, const std::vector<T>& table) {
    record = {static_cast<uint32_t>(bytes_.size()), static_cast<uint32_t>(table.size())};
    const auto* first = reinterpret_cast<const uint8_t*>(table.data());
    bytes_.insert(bytes_.end(), first, first + table.size() * sizeof(T));
  }
  std::vector<uint8_t> Finish() {
    std::memcpy(bytes_.data() + sizeof(SheetBlockHeader), &tables, sizeof tables);
    return std::move(bytes_);
  }

  SheetTables tables;

private:
  std::vector<uint8_t> bytes_;
};

}  // namespace

SheetWriterA::SheetWriterA(GeoPoint centre, uint32_t coarseness) {
  camera_.Setup({.lon = centre.lon,
                 .lat = centre.lat,
                 .refLat = centre.lat,
                 .scale = static_cast<double>(kScale * coarseness),
                 .unitsPerMetre = kUnitsPerMm * 1000});
}

void SheetWriterA::AddPlaceholder() {
  const GeoPoint centre = {camera_.Plane().lat, camera_.Plane().lon};
  AddGeometry(std::array{centre, centre}, false);
  objects_.push_back({SheetObjectRecord::kNone, 0, 0, AddAttributes(0, {})});
}

void SheetWriterA::AddPoint(uint16_t objectClass, std::span<const ObjectValue> values, GeoPoint point) {
  points_.push_back(camera_.GeoToPlane(point));
  AddObject(SheetObjectRecord::kPoint, static_cast<uint32_t>(points_.size() - 1), objectClass, values);
}

void SheetWriterA::AddLine(uint16_t objectClass, std::span<const ObjectValue> values, std::span<const GeoPoint> line) {
  const auto first = static_cast<uint32_t>(geometries_.size());
  AddGeometry(line, false);
  AddObject(SheetObjectRecord::kLine, first, objectClass, values);
}

void SheetWriterA::AddArea(uint16_t objectClass, std::span<const ObjectValue> values,
                           std::span<const std::vector<GeoPoint>> rings) {
  const auto first = static_cast<uint32_t>(geometries_.size());
  for (const std::vector<GeoPoint>& ring : rings) AddGeometry(ring, true);
  AddObject(SheetObjectRecord::kArea, first, objectClass, values);
}

void SheetWriterA::AddObject(uint8_t kind, uint32_t first, uint16_t objectClass, std::span<const ObjectValue> values) {
  const auto count = kind == SheetObjectRecord::kPoint ? 1 : static_cast<uint32_t>(geometries_.size()) - first;
  objects_.push_back({kind, first, count, AddAttributes(objectClass, values)});
}

void SheetWriterA::AddGeometry(std::span<const GeoPoint> line, bool isRing) {
  const auto first = static_cast<uint32_t>(points_.size());
  for (const GeoPoint point : line) {
    const PlanePoint p = camera_.GeoToPlane(point);
    // Points that the sheet can't tell apart are one, but a line has two ends.
    if (points_.size() < first + 2 || points_.back() != p) points_.push_back(p);
  }
  if (isRing && points_.back() != points_[first]) points_.push_back(points_[first]);
  geometries_.push_back({first, static_cast<uint32_t>(points_.size()) - first});
}

uint32_t SheetWriterA::AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values) {
  std::vector<uint8_t> list;
  Append(list, objectClass);
  list.push_back(static_cast<uint8_t>(values.size()));
  uint32_t textUnits = 0;
  for (const ObjectValue& value : values) {
    Append(list, value.code);
    list.push_back(static_cast<uint8_t>(value.type));
    switch (value.type) {
      case SheetValueType::kFloat:
        Append(list, value.real);
        break;
      case SheetValueType::kText:
        Append(list, ToUint24(AddText(value.text)));
        textUnits += static_cast<uint32_t>(value.text.size()) + 1;
        break;
      default:
        Append(list, value.number);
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

std::vector<uint8_t> SheetWriterA::Finish() {
  MapRect extent = kNoBounds;
  for (const PlanePoint point : points_) extent.Extend(point.x, point.y);
  const auto stored = [&](PlanePoint point) {
    return SheetPoint24{ToUint24(static_cast<uint32_t>(point.x - extent.left)),
                        ToUint24(static_cast<uint32_t>(point.y - extent.top))};
  };

  std::vector<SheetPoint24> ends;
  std::unordered_map<uint64_t, uint32_t> endPlaces;
  const auto endAt = [&](PlanePoint point) {
    const uint64_t key = uint64_t{static_cast<uint32_t>(point.x)} << 32 | static_cast<uint32_t>(point.y);
    const auto [place, isNew] = endPlaces.try_emplace(key, static_cast<uint32_t>(ends.size()));
    if (isNew) ends.push_back(stored(point));
    return Checked(place->second, SheetGeometryRecord::kIndexMask);
  };

  std::vector<uint8_t> streams;
  std::vector<SheetGeometryRecord> geometries;
  uint32_t maxPoints = 2;
  for (const Geometry& geometry : geometries_) {
    const std::span<const PlanePoint> points(points_.data() + geometry.first, geometry.count);
    const uint32_t start = endAt(points.front()), end = endAt(points.back());
    maxPoints = std::max(maxPoints, geometry.count);
    if (geometry.count == 2) {
      geometries.push_back({Uint24(start), Uint24(end)});
      continue;
    }
    geometries.push_back({Uint24(start | SheetGeometryRecord::kHasStream), ToUint24(streams.size())});
    Append(streams, Uint24(end));
    const uint32_t between = Checked(geometry.count - 2, 0x8000);
    if (between <= 127) {
      streams.push_back(static_cast<uint8_t>(between * 2));
    } else {
      Append(streams, Uint16(between * 2 + 1));
    }
    for (uint32_t i = 1; i + 1 < geometry.count; ++i) {
      const SheetPoint24 from = stored(points[i - 1]), to = stored(points[i]);
      AppendStep(streams, from.x.Get(), to.x.Get());
      AppendStep(streams, from.y.Get(), to.y.Get());
    }
  }

  std::vector<SheetObjectRecord> objects;
  std::vector<Uint24> parts;
  for (const Object& object : objects_) {
    SheetObjectRecord record;
    record.kind = object.kind;
    record.attributes = ToUint24(object.attributes);
    if (object.kind == SheetObjectRecord::kPoint) {
      record.place = Uint24(endAt(points_[object.first]));
    } else if (object.kind != SheetObjectRecord::kNone) {
      record.kind |= SheetObjectRecord::kHasRect;
      record.partCount = Uint16(Checked(object.count, 0x10000));
      record.place = ToUint24(parts.size());
      const MapRect bounds = BoundsOf(object);
      for (const PlanePoint corner : {PlanePoint{bounds.left, bounds.top}, {bounds.right, bounds.bottom}}) {
        parts.push_back(stored(corner).x);
        parts.push_back(stored(corner).y);
      }
      for (uint32_t i = 0; i < object.count; ++i) {
        parts.push_back(SheetPart::Make(Checked(object.first + i, SheetPart::kMaxGeometries), SheetPart::kBeginsRing));
      }
    }
    objects.push_back(record);
  }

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
  header.info.objectCount = static_cast<uint32_t>(objects.size());
  header.info.geometryCount = static_cast<uint32_t>(geometries.size());
  header.info.textUnits = textUnits_ + 1;
  header.info.maxPoints = maxPoints;

  Block block(header);
  block.Add(block.tables.objects, objects);
  block.Add(block.tables.parts, parts);
  block.Add(block.tables.geometries, geometries);
  block.Add(block.tables.points, ends);
  block.Add(block.tables.streams, streams);
  block.Add(block.tables.attributes, attributes_);
  block.Add(block.tables.alphabet, alphabet_);
  block.Add(block.tables.texts, texts_);
  return block.Finish();
}

}  // namespace demo
