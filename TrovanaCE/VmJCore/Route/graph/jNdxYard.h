// The ways through the yards of a chart: small road networks beside its roads, each with exits onto them. All are driven
// slowly and in one file:
//
//   YardHeader, u16 length of each element, u32 of each state, u32 of each link
//
// States are numbered as in the road graph's file. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"

class jStream;

#pragma pack(push, 1)
struct YardHeader {
  char magic[4] = {'R', 'G', 'Y', 'A'};
  uint8_t version = 1;         // or 0
  jMapIdentity identity = {};  // The braces avoid a constructor call at an unaligned address.
  uint32_t elementCount = 0;
  uint32_t linkCount = 0;
  uint16_t unit = 1;  // an element is (length + 1) * unit - 1 sheet units long
};
static_assert(sizeof(YardHeader) == 27);
#pragma pack(pop)

struct YardState {
  static constexpr uint32_t kClosed = 1;
  static constexpr uint32_t kExit = 2;

  uint32_t word = 0;

  uint32_t FirstLink() const { return word >> 2 & 0x3FFFFF; }
  uint32_t LinkCount() const { return word >> 24 & 7; }
};

// The last link of an exit leads to an element of the road graph.
struct YardLink {
  static constexpr uint32_t kBlocked = 1 << 21;
  static constexpr uint32_t kNoEntry = 1 << 23;  // of an exit

  uint32_t word = 0;

  uint32_t Target() const { return word & 0x1FFFFF; }
  uint32_t Position() const { return (word >> 25) * 2; }  // of an exit, as a jRoadPoint's
};

class jNdxYard {
public:
  struct Exit {
    int32_t way = 0;          // that leads out of the yard
    int32_t roadElement = 0;  // of the chart's roads, where it meets them
    uint8_t position = 0;
    bool canLeave = true;
    bool canEnter = true;
  };

  // False for data that are damaged or not the chart's; the yards are then as they were before.
  bool Load(jStream& stream, const jMapIdentity& identity, uint32_t speedKmh = 10);

  // Returns the yards as a road graph. Paths end at an exit.
  const jNdxGraph& Graph() const { return graph_; }
  const jNdxCache& Cache() const { return cache_; }
  std::span<const Exit> Exits() const { return exits_; }

private:
  jNdxGraph graph_;
  jNdxCache cache_;
  std::vector<Exit> exits_;
};
