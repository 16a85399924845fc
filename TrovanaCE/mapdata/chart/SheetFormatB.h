// The layout of a chart sheet of format B, for its decoder and the tools that write it. It is read once, from front to
// back. Little endian, without padding.
//
//   Header
//   u24 N            masked with the version's mask. N is the mask of the counts and doubles that are marked * below.
//   u24* doubles     the values of attributes of type kDouble
//   u32* char16_t    texts, each ended by a zero
//   u24* bytes       texts, each after a byte with its length
//   6 free bytes, latitude*, longitude*, scale*, u8 1, reference latitude*, units in a millimetre*, the extent's four sides*
//   u24* points      i32 x, i32 y: those of point objects
//   u24* geometries  u24 count, the points, and for more than two of them the numbers of the four outermost
//   u24* collections u24 count, references to geometries, and for more than one the numbers of the four outermost
//   u24* multiparts  u24 count, references to geometries and collections: the first is an area, the others its holes
//   u24* attribute records: u16 class, u16 count, the Attributes
//   u24* objects     Object
//   u16 extensions, if the header announces them: u32 size of the data, u32 type, the data
//
// Points, geometries, collections, multiparts and objects are numbered from 1, and their counts include a number 0 that
// is not stored. Angles are radians, points are units of the sheet's plane as in format A.
#pragma once

#include <cstddef>
#include <cstdint>

namespace sheetb {

struct Header {
  static constexpr uint32_t kMagic = 0x01006274;
  static constexpr uint16_t kPlainVersion = 0x151;  // masked with kPlainMask
  static constexpr uint16_t kKeyedVersion = 0x153;  // masked with the low 24 bits of the chart's key
  static constexpr uint16_t kWithExtensions = 2;

  uint32_t magic = kMagic;
  uint8_t free1[36] = {};
  uint16_t version = kPlainVersion;
  uint16_t extensions = 0;
  uint8_t free2[16] = {};
};
static_assert(sizeof(Header) == 60);

// Every sheet ever written relies on it.
constexpr uint32_t kPlainMask = 0x5A3C96;

constexpr uint32_t kLongPoints = 1 << 23;  // beside a geometry's count: each point has four more bytes
constexpr uint32_t kMaxPoints = 65534;
constexpr uint32_t kMaxParts = 0xFFF;
constexpr uint32_t kMaxAttributes = 255;

// The bytes that the numbers of the four outermost of so many points or parts take.
constexpr size_t OutermostSize(uint32_t count) { return count < 16 ? 2 : count < 256 ? 4 : count <= 0xFFFF ? 8 : 16; }

// References and the shapes of objects are a number << 8, with these bits.
constexpr uint32_t kIsGeometry = 2;  // in a multipart; without it the reference names a collection
constexpr uint32_t kReversed = 0x10;

struct Object {
  enum Code : uint8_t {
    kOldLineCollection = 0,
    kPoint = 1,
    kLine = 2,
    kLineCollection = 4,
    kMultipartArea = 8,
    kArea = 10,
    kAreaCollection = 12,
  };

  uint32_t attributes = 0;  // the number of their record, from 1
  uint32_t shape = 0;       // the Code in its lowest four bits
};
static_assert(sizeof(Object) == 8);

enum class ValueType : int8_t {
  kUint32Too = -6,
  kUint16 = -5,
  kUint8Too = -4,
  kUint8 = 1,
  kByteText = 2,  // the value is a place in its pool, as for the next and kWideText
  kDouble = 3,
  kInt8 = 4,
  kInt16 = 5,
  kInt32 = 6,
  kUint32 = 7,
  kWideText = 8,
  kCode = 9,
  kFloat = 21,
  kByteTextToo = 102,
};

#pragma pack(push, 1)
struct Attribute {
  uint16_t code = 0;
  ValueType type = ValueType::kUint32;
  uint32_t value = 0;
};
static_assert(sizeof(Attribute) == 7);
#pragma pack(pop)

// The extension with heights: u32 geometries, u32 heights in all, and for each u24 geometry, u16 count, i16 heights.
constexpr uint32_t kHeightsExtension = 1;

}  // namespace sheetb
