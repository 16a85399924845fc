// A planar subdivision of the land by roads, banks and hedges, stored as half-edges ("sides"). Every later road or plot
// is one of its borders or faces, so roads meet exactly and no house stands in a street.
//
// It is built from long lines that may cross anywhere. After that it changes only by splitting one face in two.
#pragma once

#include "country/Plane.h"

namespace demo {

// The first seven are roads. Their numbers are the road classes of the charts.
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
  uint16_t route = 0;  // This is the road's number, or 0.
  Line points;
};

constexpr uint32_t kNone = 0xFFFFFFFF;

class Partition {
public:
  // A half-edge: a border as seen from the face to its left. Twin gives the opposite half-edge.
  struct Side {
    uint32_t start = 0;  // This is the index of a point.
    uint32_t next = 0;   // The sides of a face follow one another counter-clockwise.
    uint32_t previous = 0;
    uint32_t face = 0;
  };
  struct Border {
    LineKind kind = LineKind::kHedge;
    uint16_t route = 0;
    int8_t level = 0;  // It is 1 for a road on a bridge and -1 for one in a tunnel.
    bool operator==(const Border&) const = default;
  };

  // Lines that aren't connected to the first one are dropped, and so are dead ends shorter than `looseEnds` metres.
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
  // Counts the roads that meet at the start of the side.
  uint32_t RoadsAt(uint32_t side) const;
  uint32_t SideCount() const { return static_cast<uint32_t>(sides_.size()); }
  uint32_t FaceCount() const { return static_cast<uint32_t>(faces_.size()); }
  // Lists the sides of a face in their order.
  void SidesOf(uint32_t face, std::vector<uint32_t>& sides) const;
  Line Outline(uint32_t face) const;

  // Inserts a point into a border. The side then ends there, and the returned new side follows it.
  uint32_t Cut(uint32_t side, Vec at);
  // Adds a border through a face, from the start of one of its sides to the start of another. Returns the new face,
  // which lies to the right of the border.
  uint32_t Split(uint32_t from, uint32_t to, std::span<const Vec> between, Border border);

private:
  void JoinSidesAroundPoints();
  void FindFaces();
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
