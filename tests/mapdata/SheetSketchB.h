// Lays out a small sheet of format B by hand, with everything that the demo's writer never writes.
#pragma once

#include <bit>

#include "mapdata/ChartWriter.h"
#include "mapdata/chart/SheetDecoderB.h"

struct SheetSketchB {
  struct Record {
    uint16_t objectClass;
    std::vector<sheetb::Attribute> attributes;
  };
  using Points = std::vector<PlanePoint>;
  using References = std::vector<uint32_t>;

  uint16_t version = sheetb::Header::kPlainVersion;
  uint32_t versionMask = sheetb::kPlainMask;
  MapRect extent = {-1000000, -1000000, 1000000, 1000000};
  bool longPoints = false;
  std::vector<double> doubles = {};
  std::u16string wideTexts = {};
  std::string byteTexts = {};
  Points points = {};
  std::vector<Points> geometries = {};
  std::vector<References> collections = {}, multiparts = {};
  std::vector<Record> records = {};
  std::vector<sheetb::Object> objects = {};
  std::vector<std::pair<uint32_t, std::vector<int16_t>>> heights = {};

  Bytes Build() const {
    constexpr uint32_t kMask = 200001;
    Bytes out;
    const auto count = [&](size_t n) { Append(out, Uint24(static_cast<uint32_t>(n) ^ kMask)); };
    const auto real = [&](double v) { Append(out, std::bit_cast<uint64_t>(v) ^ (uint64_t{kMask} << 32 | kMask)); };
    const auto skipOutermost = [&](size_t n) { out.resize(out.size() + (n < 16 ? 2 : n < 256 ? 4 : 8)); };
    Append(out, sheetb::Header{.version = version, .extensions = static_cast<uint16_t>(heights.empty() ? 0 : 2)});
    Append(out, Uint24(kMask ^ versionMask));
    count(doubles.size());
    AppendTable(out, doubles);
    Append(out, static_cast<uint32_t>(wideTexts.size()) ^ kMask);
    AppendBytes(out, wideTexts.data(), 2 * wideTexts.size());
    count(byteTexts.size());
    AppendBytes(out, byteTexts.data(), byteTexts.size());
    out.resize(out.size() + 6);
    for (const double v : {1.0, 0.5, 10000.0}) real(v);
    out.push_back(1);
    for (const double v : {0.9, 100.0}) real(v);
    for (const int32_t side : {extent.left, extent.top, extent.right, extent.bottom}) real(side);
    count(points.size() + 1);
    AppendTable(out, points);
    count(geometries.size() + 1);
    for (const Points& line : geometries) {
      Append(out, Uint24(static_cast<uint32_t>(line.size()) | (longPoints ? 1 << 23 : 0)));
      for (const PlanePoint point : line) {
        Append(out, point);
        if (longPoints) Append(out, -1);
      }
      if (line.size() > 2) skipOutermost(line.size());
    }
    for (const auto* section : {&collections, &multiparts}) {
      count(section->size() + 1);
      for (const References& references : *section) {
        Append(out, Uint24(static_cast<uint32_t>(references.size())));
        AppendTable(out, references);
        if (section == &collections && references.size() > 1) skipOutermost(references.size());
      }
    }
    count(records.size());
    for (const Record& record : records) {
      Append(out, record.objectClass);
      Append(out, static_cast<uint16_t>(record.attributes.size()));
      AppendTable(out, record.attributes);
    }
    count(objects.size() + 1);
    AppendTable(out, objects);
    if (heights.empty()) return out;
    Append(out, uint16_t{2});
    // An extension that nobody knows comes first.
    for (const uint32_t word : {4u, 77u, 0u, 0u, 1u, static_cast<uint32_t>(heights.size()), 0u}) Append(out, word);
    for (const auto& [geometry, values] : heights) {
      Append(out, Uint24(geometry));
      Append(out, static_cast<uint16_t>(values.size()));
      AppendTable(out, values);
    }
    return out;
  }

  // Every object lists the same 4000 parts.
  static SheetSketchB OfSharedParts(size_t objects, sheetb::Object::Code code) {
    return {.geometries = {{{0, 0}, {100, 0}, {100, 100}}},
            .collections = {References(4000, 1 << 8)},
            .multiparts = {{1 << 8}},
            .records = {{1652, {}}},
            .objects = std::vector<sheetb::Object>(objects, {1, 1u << 8 | code})};
  }

  // An object of every code, with attributes of every type.
  static SheetSketchB OfEverything() {
    using enum sheetb::ValueType;
    return {
        .doubles = {1, -0.125},
        .wideTexts = {u"x\0Мост\0", 7},
        .byteTexts = "-\3Ab\xE9",
        .points = {{-7, 9}},
        .geometries = {{{0, 0}, {100, 0}, {100, 100}}, {{0, 0}, {100, 100}}, {{60, 20}, {80, 40}, {80, 20}, {60, 20}}},
        .collections = {{1 << 8, 2 << 8 | 0x10}},
        .multiparts = {{1 << 8, 3 << 8 | 2 | 0x10}},
        .records = {{1652,
                     {{1, kUint8, 0x1C8},
                      {2, kInt8, 0xFD},
                      {3, kUint16, 0x1FFFF},
                      {4, kInt16, 0xFFFE},
                      {5, kUint32Too, 4000000000},
                      {6, kFloat, std::bit_cast<uint32_t>(2.5f)},
                      {7, kDouble, 1},
                      {8, kDouble, 2},
                      {9, kWideText, 2},
                      {10, kByteText, 1},
                      {11, kByteTextToo, 1}}},
                    {1660, {}},
                    {1653, {{kShownAbove, kUint8, 5}, {kShownUpTo, kUint32, 10}}}},
        .objects = {{1, 1 << 8 | 1},
                    {1, 2 << 8 | 0x10 | 2},
                    {1, 1 << 8 | 4},
                    {3, 1 << 8 | 8},
                    {1, 3 << 8 | 10},
                    {1, 1 << 8 | 12},
                    {2, 1 << 8 | 2},
                    {0xFFFFFFFF, 1 << 8 | 2},
                    {1, 2},
                    {1, 9 << 8 | 2}},
        .heights = {{2, {-4, 37}}}};
  }
};

inline std::shared_ptr<const SheetDecoder> DecodeSheetB(const Bytes& block, uint32_t key = 0) {
  MemorySource source(block);
  const auto decoder = std::make_shared<SheetDecoderB>(key);
  return decoder->Open(source, {}) ? decoder : nullptr;
}
