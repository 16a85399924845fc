// Decodes sheets of format B (SheetFormatB.h). The bytes are parsed once, into tables of the decoder's own, and dropped.
//
// A sheet whose extent is small is handed out in units of two of the file's, and its Info tells a plane to match. Unlike
// format A this one knows no level that shows everything: SheetScan::kAllLevels is simply the highest.
#pragma once

#include "mapdata/chart/SheetDecoder.h"
#include "mapdata/chart/SheetFormatB.h"
#include "mapdata/chart/SheetPoints.h"

class SheetDecoderB final : public SheetDecoder {
public:
  // Without the chart's key only sheets of the plain version open.
  explicit SheetDecoderB(uint32_t key = 0) : key_(key) {}

  // Only once for each decoder.
  bool Open(ChartSource& source, const SourceMember& member) override;
  size_t GetDataSize() const override;

  void Prepare(SheetBuffers& buffers) const override;
  bool GetObject(uint32_t index, SheetObject& object) const override;
  bool SelectPart(SheetObject& object, uint32_t number) const override;
  bool ReadElement(const SheetPartRange& part, uint32_t i, SheetElement& element, SheetBuffers* buffers) const override;
  bool ReadGeometry(uint32_t geometry, SheetElement& element, SheetBuffers* buffers) const override;
  bool ReadAttributes(uint32_t object, uint16_t& objectClass, std::span<const SheetAttribute>& attributes,
                      SheetBuffers& buffers) const override;
  bool ReadTriangles(uint32_t object, std::vector<uint16_t>& corners) const override;

  void BeginScan(SheetScan& scan) const override;
  bool NextVisible(SheetScan& scan, SheetObject& object) const override;

private:
  class Parser;
  static constexpr uint32_t kAbsent = 0xFFFFFFFF;
  // Beside SheetPartRange::first: the part is a hole of its area.
  static constexpr uint32_t kHolePart = 1u << 31;

  struct Geometry {
    MapRect rect;
    uint32_t points = 0;  // their place
    uint32_t count = 0;
    uint32_t heights = kAbsent;
  };
  struct Record {
    uint16_t objectClass = 0;
    uint16_t count = 0;
    uint32_t first = 0;  // attribute
  };
  struct Object {
    SheetPartRange part;  // the first
    uint32_t record = kAbsent;
    uint32_t firstPart = 0;  // in parts_, for an object that has several
    uint16_t partCount = 1;
    SheetObjectKind kind = SheetObjectKind::kNone;
    bool hasHeights = false;
  };

  std::span<const sheetb::Attribute> AttributesOf(const Record& record) const;
  // False when it is a text that can't be read.
  bool ReadValue(const sheetb::Attribute& stored, SheetAttribute& attribute, std::span<char16_t>& room) const;
  bool IsShownAt(const Object& object, uint32_t level) const;

  const uint32_t key_;
  SheetPoints points_;
  std::vector<int16_t> heights_;
  std::vector<Geometry> geometries_;
  std::vector<uint32_t> references_;  // to geometries; the elements of a part follow one another
  std::vector<SheetPartRange> parts_;
  std::vector<Object> objects_;
  std::vector<Record> records_;
  std::vector<sheetb::Attribute> attributes_;
  std::vector<uint64_t> doubles_;
  std::vector<char16_t> wideTexts_;  // with a zero more at the end
  std::vector<uint8_t> byteTexts_;
};
