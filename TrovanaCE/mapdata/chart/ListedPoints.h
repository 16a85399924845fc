// Finds sheets whose objects list the same parts over and over. Charts do share parts, but in a chart of a few megabytes
// each object could list the parts of all others, and every frame would then take minutes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

// The number of points in any run of a list, at once.
class RunningPoints {
public:
  void Add(uint64_t points) { sums_.push_back(sums_.back() + std::min(points, kMost)); }
  // A run that leaves the list has none.
  uint64_t In(uint64_t first, uint64_t count) const {
    return first + count < sums_.size() ? sums_[first + count] - sums_[first] : 0;
  }

private:
  static constexpr uint64_t kMost = uint64_t{1} << 38;  // The sums of any list in memory then fit into 64 bits.

  std::vector<uint64_t> sums_ = {0};
};

class ListedPoints {
public:
  // Takes the size of the sheet, which spends at least two bytes on each point.
  explicit ListedPoints(size_t sheetBytes) : left_(kAlwaysFine + kMostShared * sheetBytes / 2) {}

  // Takes the points of one more object, and returns false when the objects list too many.
  bool Add(uint64_t points) {
    if (points > left_) return false;
    left_ -= points;
    return true;
  }

private:
  static constexpr uint64_t kAlwaysFine = 1'000'000, kMostShared = 16;

  uint64_t left_;
};
