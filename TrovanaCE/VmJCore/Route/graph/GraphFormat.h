// The layout of a chart's two members that make its roads drivable, for the program that reads them and the tools that
// write them. Little endian, without padding.
//
//   road graph:  GraphHeader, Uint24 length of each element, u32 of each state, u32 of each link
//   road cache:  CacheHeader, RoadSpeeds of each element, u32 record of each element, LongRoadRecords, free bytes
//
// With n elements, 0 among them, way w is state n + w: its states are 1..2n-1, state 0 is not used. The links of a state
// lead to the states that can be driven next. Lengths are units of the road sheet, and 255 / scale of them where the
// graph is large.
#pragma once

#include <cstdint>

#include "VmJCore/Route/RouteTypes.h"
#include "mapdata/chart/SheetFormat.h"

constexpr uint32_t kMaxElements = 0xFFFFF;

#pragma pack(push, 1)
struct GraphHeader {
  static constexpr char kMagic[4] = {'N', 'D', 'X', 'I'};
  static constexpr uint16_t kMarker = 0x7FFF;
  static constexpr uint8_t kVersion = 2;
  static constexpr uint32_t kMaxLinks = 0xFFFFFF;

  uint16_t marker = kMarker;
  char magic[4] = {'N', 'D', 'X', 'I'};
  uint8_t version = kVersion;
  jMapIdentity identity = {};  // The braces avoid a constructor call at an unaligned address.
  uint32_t elementCount = 0;
  uint32_t linkCount = 0;
  uint8_t scale = 255;  // 1..255
};
static_assert(sizeof(GraphHeader) == 28);

struct CacheHeader {
  static constexpr char kMagic[4] = {'N', 'C', 'A', 'A'};
  static constexpr uint16_t kVersion = 4;
  static constexpr uint32_t kMaxCount = 0xFFFFFF;
  static constexpr uint32_t kMaxTurnUnit = 0x0FFFFFFF;

  char magic[4] = {'N', 'C', 'A', 'A'};
  uint16_t version = kVersion;
  jMapIdentity identity = {};  // The braces avoid a constructor call at an unaligned address.
  uint32_t elementCount = 0;
  uint32_t longRecordCount = 0;
  uint32_t freeBytes = 0;
  uint32_t turnUnit =
      1;  // what a turn costs: 6 / metres in a unit of the road sheet makes a right angle some 4 seconds
  uint32_t free = 0;
};
static_assert(sizeof(CacheHeader) == 38);
#pragma pack(pop)

// The word that the graph stores for a state. It tells which links leave the state.
struct StateWord {
  static constexpr uint32_t kMaxLinks = 15;  // of one state
  static constexpr uint32_t kMaxFirstLink = 0x3FFFFF;
  static constexpr uint32_t kUturnBlocked = 1 << 4;

  static constexpr uint32_t Make(uint32_t firstLink, uint32_t count) { return firstLink << 10 | count; }
};

// A turn from one state to the next.
struct RoadLink {
  static constexpr uint32_t kBlocked = 1 << 23;  // a forbidden turn
  static constexpr uint32_t kWholeFactor = 64;

  uint32_t word = 0;

  static constexpr RoadLink Make(uint32_t target, uint32_t turnClass, uint32_t factor = kWholeFactor) {
    return {target | turnClass << 21 | factor << 24};
  }
  uint32_t Target() const { return word & 0x1FFFFF; }
  uint32_t TurnClass() const { return word >> 21 & 3; }  // 45 degrees each
  bool IsBlocked() const { return (word & kBlocked) != 0; }
  uint32_t Factor() const { return word >> 24; }  // of the turn's cost, in 64ths
};
static_assert(sizeof(RoadLink) == 4);

// How fast an element is driven. Each direction has its speed in km/h << 1, with kOpen; 0 where it can't be driven.
struct RoadSpeeds {
  static constexpr uint8_t kOpen = 1;
  static constexpr uint32_t kMaxSpeed = 127;
  // Flags.
  static constexpr uint8_t kToll = 0x10;
  static constexpr uint8_t kAvoided = 0x20;  // never used by cars

  uint8_t along = 0;
  uint8_t against = 0;
  uint8_t flags = 0;
};
static_assert(sizeof(RoadSpeeds) == 3);

enum class RoadKind : uint8_t {
  kUsual = 0,
  kRoundabout = 1,
  kSideWay = 2,
  kRamp = 3,
  kBridge = 5,
  kTunnel = 6,
  kClosed1 = 16,  // these two are never driven
  kClosed2 = 22,
};

// The categories 9, 16 and 18 are motorways. A drive never starts on the categories 6, 7 and 14.
constexpr uint32_t kGroundRoad = 12;

// The packed attributes of a road element.
struct RoadRecord {
  static constexpr uint32_t kMaxStreet = 0x7FFFF;
  static constexpr uint32_t kIsLong = 0x80000000;  // the rest is the place of a LongRoadRecord

  static constexpr uint32_t Make(uint32_t street, uint32_t kind, uint32_t category) {
    return street | kind << 19 | category << 24;
  }
  static constexpr uint32_t Street(uint32_t record) { return record & kMaxStreet; }
  static constexpr uint32_t Kind(uint32_t record) { return record >> 19 & 31; }
  static constexpr uint32_t Category(uint32_t record) { return record >> 24 & 31; }
};

struct LongRoadRecord {
  uint8_t record[4] = {};
  uint8_t free[3] = {};
};
static_assert(sizeof(LongRoadRecord) == 7);
