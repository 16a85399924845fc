// Decodes sheets of format A (SheetFormat.h) in place: the bytes are read once and stay as they are in the file.
//
// Views are served by an index that is built when the sheet opens. It holds the bounds and the range of levels of each
// group of consecutive objects, and of each block of groups. It is faster than the rows that some sheets store, and
// works for every sheet.
#pragma once

#include <array>

#include "mapdata/chart/SheetDecoder.h"

class SheetDecoderA final : public SheetDecoder {
public:
  bool Open(ChartSource& source, const SourceMember& member) override;
  size_t GetDataSize() const override { return block_.size(); }

  void Prepare(SheetBuffers& buffers) const override;
  bool GetObject(uint32_t index, SheetObject& object) const override;
  bool SelectPart(SheetObject&, uint32_t number) const override { return number == 0; }
  bool ReadElement(const SheetPartRange& part, uint32_t i, SheetElement& element, SheetBuffers* buffers) const override;
  bool ReadGeometry(uint32_t geometry, SheetElement& element, SheetBuffers* buffers) const override;
  bool ReadAttributes(uint32_t object, uint16_t& objectClass, std::span<const SheetAttribute>& attributes,
                      SheetBuffers& buffers) const override;
  bool ReadTriangles(uint32_t object, std::vector<uint16_t>& corners) const override;

  void BeginScan(SheetScan& scan) const override;
  bool NextVisible(SheetScan& scan, SheetObject& object) const override;

private:
  struct Table {
    const uint8_t* data = nullptr;
    uint32_t count = 0;
  };
  struct Object;
  struct Geometry;
  // The range of levels at which something is shown.
  struct Levels {
    uint32_t from = 0;
    uint32_t upTo = SheetInfo::kNoLevel;
  };
  struct Group {
    MapRect bounds = kNoBounds;
    Levels levels = {SheetInfo::kNoLevel, 0};

    void Extend(const MapRect& bounds, const Levels& levels);
    bool IsIn(const SheetScan& scan) const;
  };

  static uint32_t Entry(const Table& list, uint32_t i);  // of Uint24s
  PlanePoint ToPlane(uint32_t x, uint32_t y) const;
  MapRect RectAt(const uint8_t* place, bool isShort) const;
  uint32_t MaxPoints() const;

  Object ObjectAt(uint32_t index) const;
  bool FindGeometry(uint32_t number, Geometry& geometry) const;
  bool FindPoint(uint32_t index, uint32_t& x, uint32_t& y) const;
  // Pass the geometry's rectangle if it is known already.
  bool Read(uint32_t number, SheetElement& element, SheetBuffers* buffers, const MapRect* rect) const;
  bool ReadPoints(const Geometry& geometry, std::span<PlanePoint> points) const;
  bool ReadHeights(const Geometry& geometry, SheetElement& element, SheetBuffers& buffers) const;
  bool ReadText(uint32_t offset, SheetAttribute& attribute, std::span<char16_t>& room) const;

  // Scans follow the sheet's own order of the objects, if it has one.
  uint32_t ScannedCount() const;
  uint32_t ScannedObject(uint32_t i) const;
  bool ListsTooManyPoints() const;
  void GroupObjects();
  bool SkipToGroup(SheetScan& scan) const;
  Levels LevelsOf(uint32_t object) const;

  std::vector<uint8_t> block_;
  Table objects_, parts_, geometries_, points_, streams_, attributes_, geometryAttributes_, texts_, coarse_, order_;
  std::array<char16_t, 256> alphabet_;

  std::vector<Group> groups_;
  std::vector<Group> blocks_;

  mutable std::vector<PlanePoint> scratch_;  // for geometries whose bounds alone are asked for
};
