// A sheet of map objects in memory, and what is read from it: objects, their parts, points and attributes.
//
// A decoder doesn't change once it is open, and any number of readers may share it; each brings buffers of its own. Read
// through a ChartSheet, which does. Core thread only.
//
// Coordinates are units of the sheet's plane. Rectangles hold their edges; y grows down. What a damaged sheet holds fails
// where it is read: that object, part or text, not the sheet.
#pragma once

#include <bit>
#include <cstdint>
#include <numeric>
#include <span>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "TrUtils/files/ChartSource.h"
#include "mapdata/chart/SheetFormat.h"

enum class SheetObjectKind : uint8_t { kNone, kPoint, kLine, kArea };

// A part of an object: a run of elements. An area in one part has the elements of all its rings one after another.
struct SheetPartRange {
  MapRect rect;
  uint32_t first = 0;
  uint32_t count = 0;
};

struct SheetObject {
  uint32_t index = 0;
  SheetObjectKind kind = SheetObjectKind::kNone;
  bool hasHeights = false;
  uint32_t partCount = 1;
  SheetPartRange part;  // the selected one: at first part 0, with the object's rectangle

  // Returns the centre of the object's bounds, which for a point object is its position.
  PlanePoint Centre() const {
    return {std::midpoint(part.rect.left, part.rect.right), std::midpoint(part.rect.top, part.rect.bottom)};
  }
};

// A geometry, as one part of an object uses it. Elements of the road sheet are numbered as those of the road graph.
struct SheetElement {
  uint32_t geometry = 0;
  uint32_t flags = 0;  // SheetPart's
  MapRect rect;
  std::span<const PlanePoint> points;
  std::span<const int16_t> heights;  // one for each point, or none
};

struct SheetAttribute {
  enum Kind : uint8_t { kNumber, kFloat, kDouble, kText };

  uint16_t code = 0;
  Kind kind = kNumber;
  uint32_t length = 0;  // of a text
  union {
    uint64_t bits = 0;
    const char16_t* text;  // ended by a zero
  };

  // Each accessor is meant for attributes of the kind that it is named after.
  uint32_t Number() const { return static_cast<uint32_t>(bits); }  // negative ones wrap
  float Float() const { return std::bit_cast<float>(Number()); }
  double Double() const { return std::bit_cast<double>(bits); }
  // Returns an empty text for attributes of other kinds.
  std::u16string_view Text() const { return kind == kText ? std::u16string_view(text, length) : std::u16string_view(); }
};
static_assert(sizeof(SheetAttribute) == 16);

// The buffers that a reader reuses, so that reading allocates nothing. The last results point into them.
struct SheetBuffers {
  std::vector<PlanePoint> points;
  std::vector<int16_t> heights;
  std::vector<SheetAttribute> attributes;
  std::vector<char16_t> text;
};

// A search for the objects in a view.
struct SheetScan {
  static constexpr uint32_t kAllLevels = 0xFFFFFFFF;

  MapRect view;
  uint32_t level = kAllLevels;
  uint32_t next = 0;
  uint32_t end = 0;
  bool coarse = false;
};

class SheetDecoder {
public:
  SheetDecoder() = default;
  SheetDecoder(const SheetDecoder&) = delete;
  SheetDecoder& operator=(const SheetDecoder&) = delete;
  virtual ~SheetDecoder() = default;

  // Reads the member into memory; the source isn't needed afterwards.
  virtual bool Open(ChartSource& source, const SourceMember& member) = 0;
  // Returns how many bytes the sheet takes in memory.
  virtual size_t GetDataSize() const = 0;
  const SheetInfo& Info() const { return info_; }

  // Makes a reader's buffers large enough for this sheet.
  virtual void Prepare(SheetBuffers& buffers) const = 0;
  // False for a number that names no object.
  virtual bool GetObject(uint32_t index, SheetObject& object) const = 0;
  virtual bool SelectPart(SheetObject& object, uint32_t number) const = 0;
  // Reads element i of the part. Its points are read only when they are asked for.
  virtual bool ReadElement(const SheetPartRange& part, uint32_t i, SheetElement& element,
                           SheetBuffers* points) const = 0;
  virtual bool ReadGeometry(uint32_t geometry, SheetElement& element, SheetBuffers* points) const = 0;
  virtual bool ReadAttributes(uint32_t object, uint16_t& objectClass, std::span<const SheetAttribute>& attributes,
                              SheetBuffers& buffers) const = 0;
  // Reads the area's triangulation, which few sheets have: three indexes into all the area's points for each triangle.
  virtual bool ReadTriangles(uint32_t object, std::vector<uint16_t>& corners) const = 0;

  // Rewinds the scan. Its view and level must be set.
  virtual void BeginScan(SheetScan& scan) const = 0;
  virtual bool NextVisible(SheetScan& scan, SheetObject& object) const = 0;

protected:
  SheetInfo info_;
};
