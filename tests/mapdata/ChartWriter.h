// Writes small charts and sheets for tests and benchmarks, by the layouts that the program reads.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "TrUtils/text/Strings.h"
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
  explicit SheetWriter(const Options& options);

  // Answers its number.
  uint32_t AddGeometry(const Points& points, const std::vector<int16_t>& heights = {});

  // Attributes go to the next object.
  template <class T>
  void AddAttribute(uint32_t code, SheetValueType type, const T& value) {
    Append(attributes_, Uint16(code));
    Append(attributes_, type);
    Append(attributes_, value);
    ++attributeCount_;
  }
  void AddText(uint32_t code, std::u16string_view text);

  void AddPointObject(uint32_t objectClass, PlanePoint point);
  // Of a geometry number and its flags each.
  void AddLineOrArea(uint8_t kind, uint32_t objectClass, const std::vector<std::pair<uint32_t, uint32_t>>& elements);
  void AddNothing() { AddObject(SheetObjectRecord::kNone, 0, 0, 0); }
  // Units behind the parts of the area added last.
  void AddTriangles(const Bytes& list);
  void SetOrder(std::vector<Uint24> order);
  void SetCoarse(uint32_t above, std::vector<Uint24> objects);

  Bytes Build() const;

  SheetInfo info;

private:
  static MapRect BoundsOf(const Points& points);
  uint32_t StoredX(int32_t x) const { return static_cast<uint32_t>((x >> options_.shift) - options_.originX); }
  uint32_t StoredY(int32_t y) const { return static_cast<uint32_t>((y >> options_.shift) - options_.originY); }

  uint32_t AddPoint(PlanePoint point);

  void AppendRect(Bytes& out, const MapRect& rect) const;

  void AppendStep(uint32_t from, uint32_t to);

  void AddObject(uint8_t kind, uint32_t partCount, uint32_t place, uint32_t objectClass);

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
  ChartWriter();
  void Set(ChartNumber number, uint32_t value) { values_[static_cast<size_t>(number)] = value; }
  void Set(ChartText text, std::string_view value) { values_[static_cast<size_t>(text)] = AddText(value); }
  void AddSubMap(std::string_view name) { subMaps_.push_back(AddText(name)); }

  void AddMember(std::string_view name, Bytes bytes, bool packed = false);

  // Drawn as a group of its own, which tells where, in what order and at which scales.
  void AddSheet(std::string_view name, Bytes bytes, ChartGroup group, uint32_t areaHeight, uint32_t largestScale = 0);

  // Without such groups the first members are drawn, as one.
  Bytes Build(uint32_t drawnMembers = 0) const;

private:
  uint32_t AddText(std::string_view text);

  std::vector<uint32_t> values_, subMaps_;
  std::vector<ChartGroup> groups_;
  std::vector<ChartSheetRecord> sheets_;
  std::vector<std::string> names_;
  std::vector<Bytes> members_;
  std::vector<char> bytePool_;
};

// A sheet in which every object lists the same 4000 parts.
inline Bytes SheetOfSharedParts(size_t objects) {
  SheetWriter writer;
  const uint32_t line = writer.AddGeometry({{0, 0}, {5, 5}, {10, 10}});
  writer.AddLineOrArea(SheetObjectRecord::kLine, 1652, std::vector(4000, std::pair(line, 0u)));
  for (size_t i = 1; i < objects; ++i) writer.AddNothing();
  Bytes sheet = writer.Build();
  SheetTables tables;
  std::memcpy(&tables, sheet.data() + sizeof(SheetBlockHeader), sizeof tables);
  uint8_t* const first = sheet.data() + tables.objects.offset;
  for (size_t i = 1; i < objects; ++i)
    std::copy_n(first, sizeof(SheetObjectRecord), first + i * sizeof(SheetObjectRecord));
  return sheet;
}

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
