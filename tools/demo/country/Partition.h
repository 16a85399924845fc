// The land cut up by lines: roads, banks, hedges. Whatever lies in the country later is one of its borders or faces, so
// roads meet exactly where they meet, and no house stands in a street.
//
// It begins with long lines that cross anyhow. After that only single faces are cut in two, from border to border.
#pragma once

#include "country/Plane.h"

namespace demo {

// The first seven are roads, numbered as charts number their classes.
enum class LineKind : uint8_t {
  kMotorway,
  kTrunkRoad,
  kMainRoad,
  kSecondaryRoad,
  kStreet,
  kLane,
  kTrack,
  kFerry,
  kRailway,
  kCoast,
  kBank,
  kHedge,
  kRegionEdge,
};

inline bool IsRoad(LineKind kind) { return kind >= LineKind::kTrunkRoad && kind <= LineKind::kTrack; }

struct DrawnLine {
  LineKind kind = LineKind::kHedge;
  uint16_t route = 0;  // the number of a road that has one
  Line points;
};

constexpr uint32_t kNone = 0xFFFFFFFF;

class Partition {
public:
  // A border seen from one of its two faces, which lies to its left. The other view of it is Twin.
  struct Side {
    uint32_t start = 0;  // a point
    uint32_t next = 0;   // the sides of a face follow one another counter-clockwise
    uint32_t previous = 0;
    uint32_t face = 0;
  };
  struct Border {
    LineKind kind = LineKind::kHedge;
    uint16_t route = 0;
    int8_t level = 0;  // of a road: 1 on a bridge, -1 in a tunnel
    bool operator==(const Border&) const = default;
  };

  // Lines that don't hang together with the first one are left out, and loose ends that are shorter than so many metres
  // cut off.
  Partition(std::span<const DrawnLine> lines, double looseEnds);

  static uint32_t Twin(uint32_t side) { return side ^ 1; }
  uint32_t End(uint32_t side) const { return sides_[Twin(side)].start; }
  const Side& operator[](uint32_t side) const { return sides_[side]; }
  const Border& BorderOf(uint32_t side) const { return borders_[side / 2]; }
  Border& BorderOf(uint32_t side) { return borders_[side / 2]; }
  Vec At(uint32_t point) const { return points_[point]; }
  Vec StartOf(uint32_t side) const { return points_[sides_[side].start]; }
  Vec EndOf(uint32_t side) const { return points_[End(side)]; }

  uint32_t PointCount() const { return static_cast<uint32_t>(points_.size()); }
  // How many roads meet where the side starts.
  uint32_t RoadsAt(uint32_t side) const;
  uint32_t SideCount() const { return static_cast<uint32_t>(sides_.size()); }
  uint32_t FaceCount() const { return static_cast<uint32_t>(faces_.size()); }
  // In their order.
  void SidesOf(uint32_t face, std::vector<uint32_t>& sides) const;
  Line Outline(uint32_t face) const;

  // A new point on the border: the side ends there and a new one follows it.
  uint32_t Cut(uint32_t side, Vec at);
  // A new border through a face, from the start of one of its sides to that of another. What lies to its right becomes a
  // new face.
  uint32_t Split(uint32_t from, uint32_t to, std::span<const Vec> between, Border border);

private:
  uint32_t AddPair(uint32_t start, uint32_t end, Border border);
  void Join(uint32_t side, uint32_t next) {
    sides_[side].next = next;
    sides_[next].previous = side;
  }

  std::vector<Vec> points_;
  std::vector<Side> sides_;
  std::vector<Border> borders_;
  std::vector<uint32_t> faces_;
};

}  // namespace demo
