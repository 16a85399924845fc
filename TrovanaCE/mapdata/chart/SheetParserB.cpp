// How SheetDecoderB opens a sheet. Counts are checked against the bytes that are left before anything is reserved.
#include <algorithm>
#include <cstring>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "mapdata/chart/ListedPoints.h"
#include "mapdata/chart/SheetDecoderB.h"

namespace {

constexpr uint16_t kFirstVoidClass = 1659, kLastVoidClass = 1664;  // objects of these classes are none
constexpr uint32_t kMaxReferences = 0xFFFFF;
constexpr int kHeightStep = 5;  // the range of the heights is told in such steps
constexpr uint32_t kByteTextUnits = 256;

// Reads zeroes behind the end, and remembers that it had to.
class Reader {
public:
  explicit Reader(std::span<const uint8_t> bytes) : left_(bytes) {}

  bool IsGood() const { return isGood_; }
  bool Holds(uint64_t count, size_t size) { return isGood_ = isGood_ && count * size <= left_.size(); }
  void Skip(uint64_t size) { left_ = left_.subspan(Holds(size, 1) ? size : 0); }

  template <class T>
  T Get() {
    T value = {};
    if (Holds(1, sizeof value)) std::memcpy(&value, left_.data(), sizeof value);
    Skip(sizeof value);
    return value;
  }
  uint32_t Get24() { return Get<Uint24>().Get(); }
  template <class T>
  bool Append(std::vector<T>& values, uint32_t count) {
    if (!Holds(count, sizeof(T)) || count == 0) return isGood_;
    values.resize(values.size() + count);
    std::memcpy(&values[values.size() - count], left_.data(), count * sizeof(T));
    Skip(count * sizeof(T));
    return true;
  }

private:
  std::span<const uint8_t> left_;
  bool isGood_ = true;
};

}  // namespace

class SheetDecoderB::Parser {
public:
  Parser(SheetDecoderB& sheet, std::span<const uint8_t> bytes)
      : sheet_(sheet), info_(sheet.info_), in_(bytes), size_(bytes.size()) {}

  bool Run() {
    const auto header = in_.Get<sheetb::Header>();
    if (!ReadMask(header) || !ReadPools() || !ReadPlane() || !ReadSharedPoints() || !ReadGeometries() ||
        !ReadCollections() || !ReadMultiparts() || !ReadRecords() || !ReadObjects()) {
      return false;
    }
    if (ListsTooManyPoints()) return false;
    if (header.extensions == sheetb::Header::kWithExtensions && !ReadExtensions()) return false;
    if (!sheet_.heights_.empty()) NoteHeights();
    return in_.IsGood();
  }

private:
  struct Multipart {
    uint32_t first = 0;
    uint32_t count = 0;
  };

  uint32_t Count() { return in_.Get24() ^ mask_; }
  // Of a section that is numbered from 1: how many entries are stored, each of so many bytes at least.
  bool ReadCount(uint32_t& count, size_t leastSize) {
    count = std::max(Count(), 1u) - 1;
    return in_.Holds(count, leastSize);
  }
  double Double() { return std::bit_cast<double>(in_.Get<uint64_t>() ^ (uint64_t{mask_} << 32 | mask_)); }

  bool ReadMask(const sheetb::Header& header) {
    const bool isKeyed = header.version == sheetb::Header::kKeyedVersion && sheet_.key_ != 0;
    mask_ = in_.Get24() ^ (isKeyed ? sheet_.key_ & 0xFFFFFF : sheetb::kPlainMask);
    return header.magic == sheetb::Header::kMagic && (isKeyed || header.version == sheetb::Header::kPlainVersion);
  }

  bool ReadPools() {
    in_.Append(sheet_.doubles_, Count());
    in_.Append(sheet_.wideTexts_, in_.Get<uint32_t>() ^ mask_);
    sheet_.wideTexts_.push_back(0);
    return in_.Append(sheet_.byteTexts_, Count());
  }

  bool ReadPlane() {
    in_.Skip(6);
    info_.lat = Double() * kDegPerRad;
    info_.lon = Double() * kDegPerRad;
    info_.scale = SaturateCast<uint32_t>(Double());
    if (in_.Get<uint8_t>() != 1) return false;
    info_.refLat = Double() * kDegPerRad;
    info_.unitsPerMm = Double();
    info_.unitsPerMetre = SaturateCast<uint32_t>(info_.unitsPerMm) * 1000;
    MapRect& extent = info_.extent;
    for (int32_t* side : {&extent.left, &extent.top, &extent.right, &extent.bottom}) {
      *side = SaturateCast<int32_t>(Double());
    }
    if (extent.right < extent.left || extent.bottom < extent.top) return false;

    SheetPoints& points = sheet_.points_;
    points.SetExtent(extent);
    const uint32_t shift = info_.shift = points.Shift();
    info_.unit = 1u << shift;
    info_.unitMask = ~0u << shift;
    info_.originX = points.Origin().x;
    info_.originY = points.Origin().y;
    if (points.IsShort()) {
      extent = {extent.left >> shift, extent.top >> shift, extent.right >> shift, extent.bottom >> shift};
      info_.unitsPerMetre >>= shift;
      info_.unitsPerMm /= info_.unit;
    }
    return true;
  }

  bool ReadSharedPoints() {
    uint32_t count;
    sharedPoints_.resize(1);
    if (!ReadCount(count, sizeof(PlanePoint)) || !in_.Append(sharedPoints_, count)) return false;
    for (PlanePoint& point : sharedPoints_) point = sheet_.points_.Rounded(point);
    return true;
  }

  // Calls take(count, bytes after each point) in front of the points of each geometry; it has to move past them.
  template <class Take>
  static bool WalkGeometries(Reader& in, uint32_t geometries, Take take) {
    for (uint32_t i = 0; i < geometries; ++i) {
      const uint32_t head = in.Get24(), count = head & ~sheetb::kLongPoints;
      const size_t extra = head & sheetb::kLongPoints ? 4 : 0;
      if (count > sheetb::kMaxPoints || !in.Holds(count, sizeof(PlanePoint) + extra)) return false;
      take(count, extra);
      if (count > 2) in.Skip(sheetb::OutermostSize(count));
    }
    return in.IsGood();
  }

  // Every point passes by here, so rectangles are made from the points and don't rely on the outermost ones of the file.
  bool ReadGeometries() {
    uint32_t geometries;
    if (!ReadCount(geometries, sizeof(Uint24))) return false;
    Reader ahead = in_;
    size_t total = 0;
    const auto countPoints = [&](uint32_t count, size_t extra) {
      total += count;
      info_.maxPoints = std::max(info_.maxPoints, count);
      ahead.Skip(count * (sizeof(PlanePoint) + extra));
    };
    if (!WalkGeometries(ahead, geometries, countPoints)) return false;
    sheet_.points_.Expect(total);
    info_.geometryCount = geometries + 1;
    sheet_.geometries_.reserve(info_.geometryCount);
    sheet_.geometries_.resize(1);

    std::vector<PlanePoint> points;
    return WalkGeometries(in_, geometries, [&](uint32_t count, size_t extra) {
      MapRect rect = count > 0 ? kNoBounds : MapRect();
      points.resize(count);
      for (PlanePoint& point : points) {
        point = sheet_.points_.Rounded(in_.Get<PlanePoint>());
        rect.Extend(point.x, point.y);
        in_.Skip(extra);
      }
      sheet_.geometries_.push_back({.rect = rect, .points = sheet_.points_.Add(points), .count = count});
    });
  }

  // The part that the references from the first to the last one make. It has no elements when none of them is good.
  SheetPartRange PartFrom(size_t first) const {
    SheetPartRange part = {.rect = kNoBounds, .first = static_cast<uint32_t>(first)};
    for (const uint32_t reference : std::span(sheet_.references_).subspan(first)) {
      const uint32_t geometry = reference >> 8;
      if (geometry == 0 || geometry >= sheet_.geometries_.size()) continue;
      const MapRect& rect = sheet_.geometries_[geometry].rect;
      part.rect.Extend(rect.left, rect.top);
      part.rect.Extend(rect.right, rect.bottom);
      part.count = static_cast<uint32_t>(sheet_.references_.size() - first);
    }
    return part;
  }
  SheetPartRange GeometryPart(uint32_t reference) {
    sheet_.references_.push_back(reference);
    return PartFrom(sheet_.references_.size() - 1);
  }
  SheetPartRange CollectionPart(uint32_t reference) const {
    return reference >> 8 < collections_.size() ? collections_[reference >> 8] : SheetPartRange();
  }

  bool ReadCollections() {
    uint32_t collections;
    if (!ReadCount(collections, sizeof(Uint24))) return false;
    collections_.resize(1);
    for (uint32_t i = 0; i < collections; ++i) {
      const uint32_t count = in_.Get24() & ~sheetb::kLongPoints;
      const size_t first = sheet_.references_.size();
      if (count > sheetb::kMaxParts || first > kMaxReferences || !in_.Append(sheet_.references_, count)) return false;
      if (count > 1) in_.Skip(sheetb::OutermostSize(count));
      collections_.push_back(PartFrom(first));
    }
    return true;
  }

  bool ReadMultiparts() {
    uint32_t multiparts;
    if (!ReadCount(multiparts, sizeof(Uint24))) return false;
    multiparts_.resize(1);
    for (uint32_t i = 0; i < multiparts; ++i) {
      const uint32_t count = in_.Get24(), first = static_cast<uint32_t>(sheet_.parts_.size());
      if (count > sheetb::kMaxParts || first > kMaxReferences || !in_.Holds(count, sizeof(uint32_t))) return false;
      multiparts_.push_back({first, count});
      for (uint32_t k = 0; k < count; ++k) {
        const auto reference = in_.Get<uint32_t>();
        sheet_.parts_.push_back(reference & sheetb::kIsGeometry ? GeometryPart(reference) : CollectionPart(reference));
        if (k > 0) sheet_.parts_.back().first |= kHolePart;
      }
    }
    return true;
  }

  bool ReadRecords() {
    const uint32_t records = Count();
    if (!in_.Holds(records, 2 * sizeof(uint16_t))) return false;
    for (uint32_t i = 0; i < records; ++i) {
      const Record record = {.objectClass = in_.Get<uint16_t>(),
                             .count = static_cast<uint16_t>(in_.Get<uint16_t>() & 0x3FFF),
                             .first = static_cast<uint32_t>(sheet_.attributes_.size())};
      if (record.count > sheetb::kMaxAttributes || !in_.Append(sheet_.attributes_, record.count)) return false;
      sheet_.records_.push_back(record);
      const auto byteTexts = std::ranges::count_if(sheet_.AttributesOf(record), [](const sheetb::Attribute& attribute) {
        return attribute.type == sheetb::ValueType::kByteText || attribute.type == sheetb::ValueType::kByteTextToo;
      });
      info_.textUnits = std::max(info_.textUnits, static_cast<uint32_t>(byteTexts) * kByteTextUnits);
    }
    return true;
  }

  bool ReadObjects() {
    uint32_t objects;
    if (!ReadCount(objects, sizeof(sheetb::Object))) return false;
    info_.objectCount = objects + 1;
    sheet_.objects_.resize(info_.objectCount);
    for (Object& object : std::span(sheet_.objects_).subspan(1)) {
      const auto stored = in_.Get<sheetb::Object>();
      if (stored.attributes == kAbsent || stored.shape >> 8 == 0) continue;
      if (stored.attributes - 1 < sheet_.records_.size()) {
        object.record = stored.attributes - 1;
        const uint16_t objectClass = sheet_.records_[object.record].objectClass;
        if (objectClass >= kFirstVoidClass && objectClass <= kLastVoidClass) continue;
      }
      SetShape(object, stored.shape);
      if (object.kind != SheetObjectKind::kPoint && object.part.count == 0) object.kind = SheetObjectKind::kNone;
    }
    return true;
  }

  void SetShape(Object& object, uint32_t shape) {
    using enum sheetb::Object::Code;
    const uint32_t code = shape & 0xF, index = shape >> 8;
    object.kind = code < kMultipartArea ? SheetObjectKind::kLine : SheetObjectKind::kArea;
    if (code == kPoint && index < sharedPoints_.size()) {
      const PlanePoint point = sharedPoints_[index];
      object.kind = SheetObjectKind::kPoint;
      object.part.rect = {point.x, point.y, point.x, point.y};
    } else if (code == kLine || code == kArea) {
      object.part = GeometryPart(shape);
    } else if (code == kOldLineCollection || code == kLineCollection || code == kAreaCollection) {
      object.part = CollectionPart(shape);
    } else if (code == kMultipartArea && index < multiparts_.size() && multiparts_[index].count > 0) {
      object.firstPart = multiparts_[index].first;
      object.partCount = static_cast<uint16_t>(multiparts_[index].count);
      object.part = sheet_.parts_[object.firstPart];
    }
    mayHaveHeights_.resize(&object - sheet_.objects_.data() + 1);
    mayHaveHeights_.back() = code != kLineCollection;
  }

  bool ListsTooManyPoints() const {
    ListedPoints listed(size_);
    const auto isFine = [&](const SheetPartRange& part) {
      if (part.count == 0) return listed.Add(0);
      const auto references = std::span(sheet_.references_).subspan(part.first & ~kHolePart, part.count);
      return std::ranges::all_of(references, [&](uint32_t reference) {
        const uint32_t geometry = reference >> 8;
        return listed.Add(geometry < sheet_.geometries_.size() ? sheet_.geometries_[geometry].count : 0);
      });
    };
    return !std::ranges::all_of(sheet_.objects_, [&](const Object& object) {
      if (object.partCount == 1) return isFine(object.part);
      return std::ranges::all_of(std::span(sheet_.parts_).subspan(object.firstPart, object.partCount), isFine);
    });
  }

  bool ReadExtensions() {
    for (uint32_t left = in_.Get<uint16_t>(); left > 0 && in_.IsGood(); --left) {
      const auto size = in_.Get<uint32_t>();
      if (in_.Get<uint32_t>() != sheetb::kHeightsExtension) {
        in_.Skip(size);
      } else if (!ReadHeights()) {
        return false;
      }
    }
    return true;
  }

  bool ReadHeights() {
    const auto geometries = in_.Get<uint32_t>();
    in_.Skip(sizeof(uint32_t));
    for (uint32_t i = 0; i < geometries; ++i) {
      const uint32_t index = in_.Get24(), count = in_.Get<uint16_t>();
      if (index >= sheet_.geometries_.size() || count != sheet_.geometries_[index].count) return false;
      sheet_.geometries_[index].heights = static_cast<uint32_t>(sheet_.heights_.size());
      if (!in_.Append(sheet_.heights_, count)) return false;
    }
    return true;
  }

  void NoteHeights() {
    for (int16_t& height : sheet_.heights_) height = std::max<int16_t>(height, 0);
    const auto [lowest, highest] = std::ranges::minmax(sheet_.heights_);
    info_.lowest = static_cast<int16_t>(lowest / kHeightStep * kHeightStep);
    info_.highest = static_cast<int16_t>(std::min((highest / kHeightStep + 1) * kHeightStep, INT16_MAX));

    // Running counts tell of any run of references or parts at once whether one of them has heights.
    std::vector<uint32_t> references = {0}, parts = {0};
    for (const uint32_t reference : sheet_.references_) {
      const uint32_t geometry = reference >> 8;
      const bool isRaised = geometry < sheet_.geometries_.size() && sheet_.geometries_[geometry].heights != kAbsent;
      references.push_back(references.back() + isRaised);
    }
    const auto isRaised = [&](const SheetPartRange& part) {
      const uint32_t first = part.first & ~kHolePart;
      return references[first + part.count] != references[first];
    };
    for (const SheetPartRange& part : sheet_.parts_) parts.push_back(parts.back() + isRaised(part));
    for (size_t i = 0; i < mayHaveHeights_.size(); ++i) {
      Object& object = sheet_.objects_[i];
      object.hasHeights = mayHaveHeights_[i] && (object.partCount == 1 ? isRaised(object.part)
                                                                       : parts[object.firstPart + object.partCount] !=
                                                                             parts[object.firstPart]);
    }
  }

  SheetDecoderB& sheet_;
  SheetInfo& info_;
  Reader in_;
  const size_t size_;
  uint32_t mask_ = 0;
  std::vector<PlanePoint> sharedPoints_;
  std::vector<SheetPartRange> collections_;
  std::vector<Multipart> multiparts_;
  std::vector<bool> mayHaveHeights_;  // for each object; lines that are collections stay on the ground
};

bool SheetDecoderB::Open(ChartSource& source, const SourceMember& member) {
  std::vector<uint8_t> bytes;
  return source.ReadMember(member, bytes) && Parser(*this, bytes).Run();
}
