// Writes small charts and sheets for tests and benchmarks, by the layouts that the program reads.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "TrUtils/Strings.h"
#include "mapdata/chart/ChartFormat.h"
#include "mapdata/chart/SheetDecoderA.h"
#include "mapdata/chart/SheetFormat.h"

using Bytes = std::vector<uint8_t>;

// Answers where they lie now.
inline size_t AppendBytes(Bytes& bytes, const void* from, size_t size) {
  const size_t place = bytes.size();
  bytes.resize(place + size);
  if (size) std::memcpy(bytes.data() + place, from, size);
  return place;
}

template <class T>
void Append(Bytes& bytes, const T& value) {
  static_assert(std::is_trivially_copyable_v<T>);
  AppendBytes(bytes, &value, sizeof value);
}

template <class T>
ArrayRecord AppendTable(Bytes& file, const std::vector<T>& table) {
  const size_t place = AppendBytes(file, table.data(), table.size() * sizeof(T));
  return {static_cast<uint32_t>(place), static_cast<uint32_t>(table.size())};
}

class SheetWriter {
public:
  struct Options {
    int32_t originX = -100000;
    int32_t originY = -100000;
    uint32_t shift = 0;
    bool shortPoints = false;
    bool geometryRects = false;
    bool objectRects = true;
    bool shortRects = false;
  };
  using Points = std::vector<PlanePoint>;

  SheetWriter() : SheetWriter(Options()) {}
  explicit SheetWriter(const Options& options) : options_(options) {
    info.lon = 30;
    info.lat = info.refLat = 60;
    info.scale = 10000;
    info.unitsPerMetre = 100000;
    info.unitsPerMm = 100;
    info.shift = options.shift;
    info.shortPoints = options.shortPoints;
    info.originX = options.originX;
    info.originY = options.originY;
  }

  // Answers its number.
  uint32_t AddGeometry(const Points& points, const std::vector<int16_t>& heights = {}) {
    const uint32_t count = static_cast<uint32_t>(points.size());
    uint32_t start = AddPoint(points.front()), end = AddPoint(points.back());
    if (!heights.empty()) {
      const uint32_t place = static_cast<uint32_t>(geometryAttributes_.size() / 2);
      Append(geometryAttributes_, start);  // a Uint24 and a free byte
      for (const int16_t height : heights) Append(geometryAttributes_, height);
      start = place | SheetGeometryRecord::kHasHeights;
    }
    if (count > 2) {
      start |= SheetGeometryRecord::kHasStream;
      const uint32_t place = static_cast<uint32_t>(streams_.size());
      if (options_.geometryRects) {
        start |= SheetGeometryRecord::kHasRect | (options_.shortRects ? SheetGeometryRecord::kShortRect : 0);
        AppendRect(streams_, BoundsOf(points));
      }
      Append(streams_, Uint24(end));
      if (count - 2 <= 127) {
        streams_.push_back(static_cast<uint8_t>((count - 2) * 2));
      } else {
        Append(streams_, Uint16((count - 2) * 2 + 1));
      }
      for (uint32_t i = 1; i + 1 < count; ++i) {
        AppendStep(StoredX(points[i - 1].x), StoredX(points[i].x));
        AppendStep(StoredY(points[i - 1].y), StoredY(points[i].y));
      }
      end = place;
    }
    geometries_.push_back({Uint24(start), Uint24(end)});
    info.maxPoints = std::max(info.maxPoints, count);
    bounds_.push_back(BoundsOf(points));
    return static_cast<uint32_t>(geometries_.size()) - 1;
  }

  // Attributes go to the next object.
  template <class T>
  void AddAttribute(uint32_t code, SheetValueType type, const T& value) {
    Append(attributes_, Uint16(code));
    Append(attributes_, type);
    Append(attributes_, value);
    ++attributeCount_;
  }
  void AddText(uint32_t code, std::u16string_view text) {
    AddAttribute(code, SheetValueType::kText, Uint24(static_cast<uint32_t>(texts_.size())));
    for (const char16_t c : text) {
      const auto found = std::find(alphabet_.begin(), alphabet_.end(), c);
      texts_.push_back(static_cast<uint8_t>(found - alphabet_.begin()));
      if (found == alphabet_.end()) alphabet_.push_back(c);
    }
    texts_.push_back(kTextEnd);
    textUnits_ += static_cast<uint32_t>(text.size()) + 1;
  }

  void AddPointObject(uint32_t objectClass, PlanePoint point) {
    AddObject(SheetObjectRecord::kPoint, 1, AddPoint(point), objectClass);
  }
  // Of a geometry number and its flags each.
  void AddLineOrArea(uint8_t kind, uint32_t objectClass, const std::vector<std::pair<uint32_t, uint32_t>>& elements) {
    const uint32_t place = static_cast<uint32_t>(parts_.size() / 3);
    if (options_.objectRects) {
      MapRect rect = kNoBounds;
      for (const auto& [geometry, flags] : elements) {
        rect.Extend(bounds_[geometry].left, bounds_[geometry].top);
        rect.Extend(bounds_[geometry].right, bounds_[geometry].bottom);
      }
      AppendRect(parts_, rect);
      parts_.resize((parts_.size() + 2) / 3 * 3);
      kind |= SheetObjectRecord::kHasRect | (options_.shortRects ? SheetObjectRecord::kShortRect : 0);
    }
    for (const auto& [geometry, flags] : elements) Append(parts_, SheetPart::Make(geometry, flags));
    AddObject(kind, static_cast<uint32_t>(elements.size()), place, objectClass);
  }
  void AddNothing() { AddObject(SheetObjectRecord::kNone, 0, 0, 0); }
  // Units behind the parts of the area added last.
  void AddTriangles(const Bytes& list) {
    parts_.insert(parts_.end(), list.begin(), list.end());
    parts_.resize((parts_.size() + 2) / 3 * 3);
    info.flags |= SheetInfo::kHasTriangles;
  }
  void SetOrder(std::vector<Uint24> order) {
    order_ = std::move(order);
    info.flags |= SheetInfo::kOrderedObjects;
  }
  void SetCoarse(uint32_t above, std::vector<Uint24> objects) {
    coarse_ = std::move(objects);
    info.coarseAbove = above;
  }

  Bytes Build() const {
    SheetBlockHeader header;
    header.info = info;
    header.info.objectCount = static_cast<uint32_t>(objects_.size());
    header.info.geometryCount = static_cast<uint32_t>(geometries_.size());
    SheetTables tables;
    Bytes block(sizeof header + sizeof tables);
    tables.objects = AppendTable(block, objects_);
    tables.parts = AppendTable(block, parts_);
    tables.parts.count /= 3;
    tables.geometries = AppendTable(block, geometries_);
    tables.streams = AppendTable(block, streams_);
    tables.points = AppendTable(block, points_);
    tables.points.count /= options_.shortPoints ? 4 : 6;
    tables.attributes = AppendTable(block, allAttributes_);
    tables.geometryAttributes = AppendTable(block, geometryAttributes_);
    tables.geometryAttributes.count /= 2;
    tables.alphabet = AppendTable(block, alphabet_);
    tables.texts = AppendTable(block, texts_);
    tables.coarseObjects = AppendTable(block, coarse_);
    tables.objectOrder = AppendTable(block, order_);
    std::memcpy(block.data(), &header, sizeof header);
    std::memcpy(block.data() + sizeof header, &tables, sizeof tables);
    return block;
  }

  SheetInfo info;

private:
  static MapRect BoundsOf(const Points& points) {
    MapRect rect = kNoBounds;
    for (const PlanePoint& point : points) rect.Extend(point.x, point.y);
    return rect;
  }
  uint32_t StoredX(int32_t x) const { return static_cast<uint32_t>((x >> options_.shift) - options_.originX); }
  uint32_t StoredY(int32_t y) const { return static_cast<uint32_t>((y >> options_.shift) - options_.originY); }

  uint32_t AddPoint(PlanePoint point) {
    const uint32_t x = StoredX(point.x), y = StoredY(point.y);
    const uint32_t size = options_.shortPoints ? 4 : 6;
    const auto [known, isNew] = known_.emplace(uint64_t{x} << 32 | y, points_.size() / size);
    if (isNew && options_.shortPoints) Append(points_, SheetPoint16{Uint16(x), Uint16(y)});
    if (isNew && !options_.shortPoints) Append(points_, SheetPoint24{Uint24(x), Uint24(y)});
    return known->second;
  }

  void AppendRect(Bytes& out, const MapRect& rect) const {
    for (const uint32_t side : {StoredX(rect.left), StoredY(rect.top), StoredX(rect.right), StoredY(rect.bottom)}) {
      if (options_.shortRects) {
        Append(out, Uint16(side));
      } else {
        Append(out, Uint24(side));
      }
    }
  }

  void AppendStep(uint32_t from, uint32_t to) {
    const int32_t step = static_cast<int32_t>(to - from);
    if (step >= -64 && step < 64) {
      streams_.push_back(step & 0x7F);
    } else if (step >= -8192 && step < 8192) {
      streams_.push_back(static_cast<uint8_t>(0x80 | (step >> 8 & 0x3F)));
      streams_.push_back(static_cast<uint8_t>(step));
    } else {
      streams_.push_back(kFullStep);
      Append(streams_, Uint24(to));
    }
  }

  void AddObject(uint8_t kind, uint32_t partCount, uint32_t place, uint32_t objectClass) {
    const uint32_t offset = static_cast<uint32_t>(allAttributes_.size());
    objects_.push_back({kind, Uint16(partCount), Uint24(place), Uint24(offset)});
    Append(allAttributes_, Uint16(objectClass));
    Append(allAttributes_, attributeCount_);
    allAttributes_.insert(allAttributes_.end(), attributes_.begin(), attributes_.end());
    attributes_.clear();
    attributeCount_ = 0;
    info.textUnits = std::max(info.textUnits, textUnits_);
    textUnits_ = 0;
  }

  Options options_;
  std::vector<SheetObjectRecord> objects_;
  std::vector<SheetGeometryRecord> geometries_;
  std::vector<MapRect> bounds_;  // of the geometries
  Bytes parts_, points_, streams_, allAttributes_, geometryAttributes_, texts_;
  std::vector<char16_t> alphabet_;
  std::vector<Uint24> coarse_, order_;
  std::unordered_map<uint64_t, uint32_t> known_;

  Bytes attributes_;  // of the next object
  uint8_t attributeCount_ = 0;
  uint32_t textUnits_ = 0;
};

// A chart of one layer. Sheets that are drawn come before other members.
class ChartWriter {
public:
  ChartWriter() : values_(kChartValueCount, kNoValue) {
    Set(ChartNumber::kSheetFormat, kSheetFormatA);
    Set(ChartNumber::kCodePage, 65001);
  }
  void Set(ChartNumber number, uint32_t value) { values_[static_cast<size_t>(number)] = value; }
  void Set(ChartText text, std::string_view value) { values_[static_cast<size_t>(text)] = AddText(value); }
  void AddSubMap(std::string_view name) { subMaps_.push_back(AddText(name)); }

  void AddMember(std::string_view name, Bytes bytes, bool packed = false) {
    ChartSheetRecord sheet;
    sheet.name = AddText(name);
    sheet.rect = {-1000, -1000, 1000, 1000};
    sheet.flags = packed ? ChartSheetRecord::kPacked : 0;
    sheet.size = static_cast<uint32_t>(bytes.size());
    sheets_.push_back(sheet);
    names_.emplace_back(name);
    members_.push_back(std::move(bytes));
  }

  // Drawn as a group of its own, which tells where, in what order and at which scales.
  void AddSheet(std::string_view name, Bytes bytes, ChartGroup group, uint32_t areaHeight) {
    group.firstSheet = static_cast<uint16_t>(sheets_.size());
    group.sheetCount = 1;
    groups_.push_back(group);
    AddMember(name, std::move(bytes));
    sheets_.back().rect = group.rect;
    sheets_.back().areaHeight = areaHeight;
  }

  // Without such groups the first members are drawn, as one.
  Bytes Build(uint32_t drawnMembers = 0) const {
    ChartFileHeader header;
    Bytes file(sizeof header);
    std::vector<ChartSheetRecord> sheets = sheets_;
    for (size_t i = 0; i < sheets.size(); ++i) sheets[i].offset = AppendTable(file, members_[i]).offset;
    std::vector<uint32_t> order(sheets.size());
    for (uint32_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::sort(order, [this](uint32_t a, uint32_t b) { return StrCmpFold(names_[a], names_[b]) < 0; });

    std::vector<ChartGroup> groups = groups_;
    if (groups.empty()) {
      groups.push_back({.rect = {-1000, -1000, 1000, 1000}, .sheetCount = static_cast<uint16_t>(drawnMembers)});
    }
    ChartLayer layer;
    layer.rect = kNoBounds;
    for (const ChartGroup& group : groups) {
      layer.rect.Extend(group.rect.left, group.rect.top);
      layer.rect.Extend(group.rect.right, group.rect.bottom);
    }
    layer.groupCount = static_cast<uint16_t>(groups.size());
    header.layers = AppendTable(file, std::vector{layer});
    header.groups = AppendTable(file, groups);
    header.sheets = AppendTable(file, sheets);
    header.sheetOrder = AppendTable(file, order);
    header.bytePool = AppendTable(file, bytePool_);
    header.widePool = AppendTable(file, std::vector<char16_t>{u'R', u'\0'});
    header.values = AppendTable(file, values_);
    header.subMaps = AppendTable(file, subMaps_);
    std::memcpy(file.data(), &header, sizeof header);
    return file;
  }

private:
  uint32_t AddText(std::string_view text) {
    const uint32_t offset = static_cast<uint32_t>(bytePool_.size());
    bytePool_.insert(bytePool_.end(), text.begin(), text.end());
    bytePool_.push_back(0);
    return offset;
  }

  std::vector<uint32_t> values_, subMaps_;
  std::vector<ChartGroup> groups_;
  std::vector<ChartSheetRecord> sheets_;
  std::vector<std::string> names_;
  std::vector<Bytes> members_;
  std::vector<char> bytePool_;
};

// A source with one member.
class MemorySource final : public ChartSource {
public:
  explicit MemorySource(Bytes bytes) : bytes_(std::move(bytes)) {}
  bool Open(std::u16string_view) override { return true; }
  void Close() override {}
  const std::u16string& GetPath() const override { return path_; }
  std::unique_ptr<jStream> OpenStream(const SourceMember&) override {
    return std::make_unique<jMemStream>(std::span<const uint8_t>(bytes_));
  }

private:
  Bytes bytes_;
  std::u16string path_;
};

inline std::shared_ptr<const SheetDecoder> DecodeSheet(const Bytes& block) {
  MemorySource source(block);
  const auto decoder = std::make_shared<SheetDecoderA>();
  return decoder->Open(source, {}) ? decoder : nullptr;
}
