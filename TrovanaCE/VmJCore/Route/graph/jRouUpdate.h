// Road updates: small files that change a chart's roads in memory, until they are loaded again. They open and close
// roads, change speeds, and forbid or allow turns.
//
//   "CUPD", u32 version, u32 number, f64 time, u16 map       older ones, whose first word is 1..3, lack part of this
//   six arrays, each a u32 count and so many u32 words:
//     speeds    km/h, element << 8, and kAgainst or kAlong for one direction only
//     turns     pairs of elements. Behind the count stands how many words, at the front, allow their turns again; the
//               others forbid them. Version 1 lacks this: there each pair changes its turn
//     open      1 along + 2 against, element << 8. Behind this array stands a free u32, and the file may end
//     kinds     RoadKind, element << 8
//     classes   category, element << 8
//     avoided   0 or 1, element << 8
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"

class ByteStream;
class jNdxCache;
class jNdxGraph;

class jRouUpdate {
public:
  // This flag in the first word of a turn says that the turn begins on the element driven against its points.
  static constexpr uint32_t kFromAgainst = 1 << 24;
  static constexpr uint32_t kAgainst = 1 << 30;
  static constexpr uint32_t kAlong = 1u << 31;

  struct Header {
    uint32_t version = 0;
    uint32_t number = 0;  // tells one update from the next; 0 in files without one
    double time = 0;      // UTC, days since 1899-12-30; 0 when unknown
    uint16_t map = 0;     // the version of the chart that it is for; 0 for any
  };

  // Both return false for anything but a complete update. The second also rejects an update for another chart.
  static bool ReadHeader(std::span<const uint8_t> file, Header& header);
  // Makes an update for any chart one for this version of it, as it has to be once it is kept. Older files can't say that.
  static void BindTo(std::span<uint8_t> file, uint16_t chartVersion);
  bool Read(std::span<const uint8_t> file, const jMapIdentity& chart);
  const Header& GetHeader() const { return header_; }

  // Elements that the chart doesn't have are passed over. The graph needs a refresh afterwards.
  void Apply(jNdxCache& cache, jNdxGraph& graph) const;

  // Returns the path of a chart's update file. A chart may have one of each kind.
  static std::u16string PathFor(std::u16string_view chartPath, std::u16string_view kind);

private:
  enum Array { kSpeeds, kTurns, kOpen, kKinds, kCategories, kAvoidedRoads, kArrayCount };

  bool ReadArray(ByteStream& stream, Array array);
  void ApplySpeeds(jNdxCache& cache, uint32_t elementCount) const;
  void ApplyTurns(jNdxGraph& graph) const;

  Header header_;
  std::array<std::vector<uint32_t>, kArrayCount> arrays_;
  uint32_t allowedWords_ = 0;
};
