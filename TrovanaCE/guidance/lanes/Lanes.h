// Describes the lanes before a junction, and the interface of their sources. Core thread only.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

// These bits tell the directions in which a lane leads.
namespace lane {
constexpr uint32_t kUturnLeft = 0x002, kSharpLeft = 0x004, kLeft = 0x008, kSlightLeft = 0x010;
constexpr uint32_t kUturnRight = 0x020, kSharpRight = 0x040, kRight = 0x080, kSlightRight = 0x100;
constexpr uint32_t kStraight = 0x200;
}  // namespace lane

struct LaneEntry {
  uint32_t allowed = 0;
  uint32_t recommended = 0;  // This is the direction that the route takes from this lane, or 0.

  bool operator==(const LaneEntry&) const = default;
};

// It is made for every frame, so it holds its lanes without the heap.
struct LaneRecord {
  // A higher kind is the more reliable one.
  enum Kind { kFromRoute = 1, kFromSign };
  static constexpr size_t kMaxLanes = 16;

  // The lanes are listed from left to right.
  std::span<LaneEntry> Lanes() { return {lanes.data(), count}; }
  std::span<const LaneEntry> Lanes() const { return {lanes.data(), count}; }
  // Lanes for which there is no room are left out.
  void Add(LaneEntry entry) {
    if (count < kMaxLanes) lanes[count++] = entry;
  }

  Kind kind = kFromRoute;
  double distanceM = 0;  // This is the distance from the car to the junction.
  double turnedDeg = 0;  // The sign faces so far away from those who drive along the route.
  std::array<LaneEntry, kMaxLanes> lanes = {};
  size_t count = 0;
};

class LaneSource {
public:
  virtual ~LaneSource() = default;
  // Appends what it knows of the junctions ahead, in any order.
  virtual void AddLanes(std::vector<LaneRecord>& records) = 0;
};
