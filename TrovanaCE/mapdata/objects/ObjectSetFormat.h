// The layout of an object set, for the program that reads it and whoever writes one (ObjectSetWriter.h). Little endian.
//
// A set is a member of a chart, or a layer of the user's own. It begins with its header, and every table lies at an offset
// from there. Its objects are records of different lengths, one after another. Positions are map units, latitude first
// unless said otherwise; texts are UTF-16 and end with a zero.
//
// Every word of an object's name has an entry in the word index, which is sorted by what follows from that word on
// (ObjectWords.h), so that a search is a range of it. The objects of a layer are stored by cells of a grid, from the south
// and from the west on, and those of a cell by class.
#pragma once

#include <cstdint>

#include "TrUtils/files/jStream.h"

enum class ObjectSetKind : uint32_t {
  kTowns = 2,
  kStreets = 3,
  kLayer = 4,  // what can be shown on a map: places, traffic signs, speed cameras
  kMoreStreets = 5,
};

struct SizedArrayRecord {
  uint32_t offset = 0;
  uint32_t count = 0;
  uint32_t elementSize = 0;
};

struct ObjectSetHeader {
  static constexpr uint32_t kMagic = 0x54725345;  // "ESrT"
  static constexpr uint16_t kVersion = 10;
  static constexpr uint32_t kScrambled = 1;  // flag: the records of a layer are, with the key of map data

  uint32_t magic = kMagic;
  uint16_t version = kVersion;
  uint8_t free1[6] = {};
  uint32_t one = 1;
  uint32_t free2 = 0;
  uint32_t headerSize = 224;
  ObjectSetKind kind = ObjectSetKind::kLayer;
  uint32_t largestRecord = 0;  // of a layer: and two bytes
  double south = 0;            // the area of the grid, in degrees
  double west = 0;
  double north = 0;
  double east = 0;
  uint16_t columns = 0;
  uint16_t rows = 0;
  uint32_t flags = 0;
  ArrayRecord categories;  // ObjectCategoryRecord
  ArrayRecord classes;     // u16: the codes of the layer's classes, sorted; version 7
  ArrayRecord bytes;       // nobody reads them
  ArrayRecord textPool;    // UTF-16
  ArrayRecord letters;     // ObjectLetter, by the first letter of a word as a capital
  ArrayRecord words;       // ObjectWord
  ArrayRecord oldCells;    // the first 20 bytes of each ObjectCell, before version 10
  ArrayRecord topic;       // UTF-16: "topic:" and the name of a dictionary; version 6
  ArrayRecord records;     // bytes
  ArrayRecord streets;     // bytes: a StreetBlock for each street
  uint32_t largestStreet = 0;
  ArrayRecord roads;        // u32: the word entry of a road's street, by the road's number; ObjectWord::kNone
  SizedArrayRecord cells;   // ObjectCell; version 10
  SizedArrayRecord groups;  // ObjectGroup; version 10
  uint32_t free3 = 0;
  SizedArrayRecord extra;  // nobody reads it; version 11
  uint8_t free4[20] = {};
};
static_assert(sizeof(ObjectSetHeader) == 224);

// A category that objects belong to, such as the town of a street.
struct ObjectCategoryRecord {
  static constexpr uint16_t kFree = 2;   // may get a name
  static constexpr uint16_t kGroup = 4;  // switched together with those that have it as their parent

  uint32_t key = 0;  // these are texts in the pool
  uint16_t flags = 0;
  uint16_t parent = 0;  // its number and 1, or 0
  uint32_t name = 0;
};
static_assert(sizeof(ObjectCategoryRecord) == 12);

struct ObjectLetter {
  uint32_t first = 0xFFFFFFFF;  // the first of its words
  uint32_t count = 0;
};
static_assert(sizeof(ObjectLetter) == 8);

// An entry of the word index. Layers store all of it since version 7; other sets store only the first nine bytes.
struct ObjectWord {
  static constexpr uint32_t kNone = 0xFFFFFFFF;
  static constexpr size_t kShortSize = 9;
  // The category.
  static constexpr uint16_t kCategoryMask = 0x0FFF;
  static constexpr uint16_t kNoCategory = 0x0FFF;
  static constexpr uint16_t kMinor = 0x4000;  // comes after others
  static constexpr uint16_t kMajor = 0x8000;  // comes before others, and is always found

  uint32_t record = 0;
  uint16_t category = kNoCategory;
  uint16_t secondLetter = 0;
  uint16_t offset = 0;  // of the word from the start of the record, in bytes
  uint16_t code = 0;    // of the object's class

  uint16_t Category() const { return category & kCategoryMask; }
};
static_assert(sizeof(ObjectWord) == 12);

struct ObjectCell {
  uint32_t offset = 0;  // of its records
  uint32_t size = 0;
  uint32_t count = 0;
  uint32_t free1 = 0xFFFFFFFF;
  uint32_t free2 = 0;
  uint32_t firstGroup = 0;
  uint32_t groupCount = 0;
  uint32_t free3 = 0;
  uint32_t free4 = 0;
};
static_assert(sizeof(ObjectCell) == 36);
constexpr size_t kOldObjectCellSize = 20;

// The objects of one class in a cell.
struct ObjectGroup {
  uint16_t code = 0;
  uint16_t free1 = 0;
  uint32_t offset = 0;  // of its records, from the start of all
  uint32_t free2 = 0;
  uint32_t first = 0;  // of its objects, by their place in the cell
  uint32_t count = 0;
};
static_assert(sizeof(ObjectGroup) == 20);

// A town or a street; its name follows.
struct NamedRecord {
  int32_t lat = 0;
  int32_t lon = 0;
  uint32_t detail = 0;  // a town's size in the low 16 bits; the offset of a street's StreetBlock
};
static_assert(sizeof(NamedRecord) == 12);

// An object of a layer: this, its name, LayerRecordTail, and its attributes. An attribute is a code and a type, two bytes
// each (before version 8 the type has one), and its value: see AttributeValue.
struct LayerRecord {
  static constexpr uint16_t kDeleted = 0x8000;
  static constexpr uint16_t kNameMask = 0x3FFF;

  int32_t lat = 0;
  int32_t lon = 0;
  uint16_t size = 0;  // of the whole record
  uint16_t name = 1;  // its length with the zero at the end
};
static_assert(sizeof(LayerRecord) == 12);

struct LayerRecordTail {
  uint16_t free1 = 0xFFFF;
  uint16_t free2 = 0xFFFF;
  uint16_t code = 0;           // of its class
  uint16_t nameAttribute = 0;  // the attribute that the name is; 0 without a name
  uint16_t attributes = 0;     // how many follow
};
static_assert(sizeof(LayerRecordTail) == 10);

// What is known of a street. Its crossings follow, and its houses: longitude, latitude, and the number as an 8-bit text.
// "12->20", followed by a house 20, are all even numbers between, evenly spaced.
struct StreetBlock {
  int32_t west = 0;
  int32_t north = 0;
  int32_t east = 0;
  int32_t south = 0;
  uint16_t crossings = 0;
  uint16_t houses = 0;
};
static_assert(sizeof(StreetBlock) == 20);

struct StreetCrossing {
  static constexpr uint32_t kIsRecord = 0x80000000;  // else the number of a word entry

  uint32_t street = 0;  // the other one
  int32_t lat = 0;
  int32_t lon = 0;
};
static_assert(sizeof(StreetCrossing) == 12);
