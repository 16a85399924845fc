// The layout of a chart sheet of format A, for the decoder that reads it in place and the tools that write it. Little
// endian, without padding.
//
//   SheetBlockHeader, SheetTables, and the tables in any order. Offsets count from the start of the block.
//
// Points are units of the sheet's plane: the map at SheetInfo's scale, x right, y down, the origin at its centre. A
// stored coordinate v means (v + origin) << shift. The ends of lines are points of a table that lines share, what lies
// between them is stored as steps.
//
//   object     ->  parts table: [its rectangle] and one SheetPart for each geometry that it is made of
//              ->  attributes: u16 class, u8 count, and for each u16 code, u8 SheetValueType, the value
//   geometry   ->  first and last point; the stream, when there are points between them:
//                  [its rectangle] Uint24 last point, the count, the steps to each point from the one before
//   the count  =   of the points between the ends: count * 2 in one byte; above 127, count * 2 + 1 in two
//   a step     =   x, then y: -64..63 in one byte without its highest bit; -8192..8191 in two, the higher six bits
//                  first, with 0x80 in it; or kFullStep and the new coordinate as Uint24
//   a text     =   one byte for each character, its place in the alphabet table, and kTextEnd
//
// The road sheet's objects and geometries are numbered as the elements of the road graph: 0 is an object of no kind.
// Objects that lie side by side and are shown at the same scales should have neighbouring numbers, and lines and areas
// their rectangle: views find them faster.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "TrUtils/files/jStream.h"

struct Uint16 {
  uint8_t bytes[2] = {};

  Uint16() = default;
  constexpr explicit Uint16(uint32_t v) : bytes{uint8_t(v), uint8_t(v >> 8)} {}
  constexpr uint32_t Get() const { return uint32_t(bytes[0] | bytes[1] << 8); }
};
struct Uint24 {
  uint8_t bytes[3] = {};

  Uint24() = default;
  constexpr explicit Uint24(uint32_t v) : bytes{uint8_t(v), uint8_t(v >> 8), uint8_t(v >> 16)} {}
  constexpr uint32_t Get() const { return uint32_t(bytes[0] | bytes[1] << 8 | bytes[2] << 16); }
};

// What a sheet tells about itself, also in format B, which fills in the fields that it has.
struct SheetInfo {
  static constexpr uint32_t kNoLevel = 0xFFFFFFFF;
  // Flags.
  static constexpr uint32_t kOrderedObjects = 1;  // scans follow SheetTables::objectOrder
  static constexpr uint32_t kHasTriangles = 2;

  double lon = 0;  // of the plane's origin, degrees
  double lat = 0;
  uint32_t scale = 0;
  uint32_t unitsPerMetre = 0;  // plane units on a metre of paper: a unit is scale / unitsPerMetre metres on the ground
  double refLat = 0;           // where that is true
  MapRect extent;              // plane units
  uint32_t objectCount = 0;
  uint32_t geometryCount = 0;
  double unitsPerMm = 0;
  uint32_t unit = 0;  // this and the next only in format B
  uint32_t unitMask = 0;
  uint32_t shift = 0;
  uint32_t shortPoints = 0;  // not 0: points are SheetPoint16
  int32_t originX = 0;
  int32_t originY = 0;
  int16_t lowest = 0;  // heights
  int16_t highest = 0;
  uint32_t textUnits = 0;  // that the texts of one object need at most, each with its end
  uint32_t maxPoints = 0;  // of one geometry
  uint32_t rowCount = 0;
  uint32_t coarseAbove = kNoLevel;  // at levels above it only the objects of SheetTables::coarseObjects are shown
  uint32_t flags = 0;
  uint32_t highestLevel = 0x7FFFFFFF;  // the sheet is empty at other levels
  uint32_t lowestLevel = 0;
};
static_assert(sizeof(SheetInfo) == 120);

struct SheetBlockHeader {
  static constexpr char kMagic[4] = {'S', 'M', 'C', 'B'};
  static constexpr uint16_t kVersion = 3;

  char magic[4] = {'S', 'M', 'C', 'B'};
  uint16_t version = kVersion;
  uint8_t free[18] = {};
  SheetInfo info;
};
static_assert(sizeof(SheetBlockHeader) == 144);

struct SheetTables {
  ArrayRecord objects;             // SheetObjectRecord
  ArrayRecord rows;                // 164 bytes each; not needed
  ArrayRecord parts;               // Uint24
  ArrayRecord geometries;          // SheetGeometryRecord
  ArrayRecord points;              // SheetPoint24 or SheetPoint16
  ArrayRecord streams;             // bytes
  ArrayRecord attributes;          // bytes
  ArrayRecord geometryAttributes;  // Uint16
  ArrayRecord alphabet;            // char16_t, at most 255
  ArrayRecord free1;
  ArrayRecord texts;          // bytes
  ArrayRecord coarseObjects;  // Uint24
  uint32_t free2 = 0;
  ArrayRecord objectOrder;  // Uint24
  ArrayRecord orderedRows;  // 1028 bytes each; not needed
  uint32_t free3[2] = {};
};
static_assert(sizeof(SheetTables) == 124);

struct SheetPoint24 {
  Uint24 x, y;
};
struct SheetPoint16 {
  Uint16 x, y;
};
static_assert(sizeof(SheetPoint24) == 6 && sizeof(SheetPoint16) == 4);

struct SheetObjectRecord {
  // Kinds.
  static constexpr uint8_t kNone = 0;
  static constexpr uint8_t kPoint = 1;
  static constexpr uint8_t kLine = 2;
  static constexpr uint8_t kArea = 4;
  // Flags beside the kind.
  static constexpr uint8_t kHasRect = 0x20;
  static constexpr uint8_t kShortRect = 0x40;  // four Uint16, in three units of the table, instead of four Uint24
  static constexpr uint8_t kHasHeights = 0x80;

  uint8_t kind = kNone;
  Uint16 partCount;   // of lines and areas
  Uint24 place;       // a point: in the points table; else in the parts table
  Uint24 attributes;  // offset
};
static_assert(sizeof(SheetObjectRecord) == 9);

// The flags of a geometry as a part of an object, and its number.
struct SheetPart {
  static constexpr uint32_t kBeginsRing = 1;
  static constexpr uint32_t kBeginsHole = 2;  // only in format B, beside kBeginsRing
  static constexpr uint32_t kReversed = 8;    // its points are meant from the last to the first
  static constexpr uint32_t kMaxGeometries = 1 << 20;

  static constexpr Uint24 Make(uint32_t geometry, uint32_t flags) {
    return Uint24((geometry & 0x7FFFF) << 5 | (geometry >> 19 & 1) << 4 | flags);
  }
  static constexpr uint32_t Flags(uint32_t part) { return part & 0xF; }
  static constexpr uint32_t Geometry(uint32_t part) { return part >> 5 | (part >> 4 & 1) << 19; }
};

struct SheetGeometryRecord {
  // Flags of start.
  static constexpr uint32_t kHasStream = 1 << 20;  // without it the geometry has two points
  static constexpr uint32_t kHasRect = 1 << 21;
  static constexpr uint32_t kShortRect = 1 << 22;
  // start is the place, in the table of geometry attributes, of a Uint24 with the first point, a free byte, and the
  // height of each point as i16.
  static constexpr uint32_t kHasHeights = 1 << 23;
  static constexpr uint32_t kIndexMask = 0xFFFFF;

  Uint24 start;  // the first point's index, with the flags
  Uint24 end;    // the last point's index, or the offset of the stream
};
static_assert(sizeof(SheetGeometryRecord) == 6);

constexpr uint8_t kFullStep = 0xC0;
constexpr uint8_t kTextEnd = 0xFF;

enum class SheetValueType : uint8_t {
  kUint32 = 1,
  kFloat = 2,
  kDouble = 3,
  kText = 4,      // Uint24: offset in the texts table
  kWideText = 6,  // u16 number of units, and the units
  kUint32Too = 10,
  kUint16 = 11,
  kInt16 = 12,
  kUint8 = 13,
  kInt8 = 14,
};

// Attributes that set the scales at which an object is shown. They count only as the first or second of an object, and
// only with the types kUint32, kInt16 and kInt8.
constexpr uint16_t kShownAbove = 132;
constexpr uint16_t kShownUpTo = 133;
