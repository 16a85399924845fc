// Where a path crosses the lines of a raster: the first half of every path fill.
//
// A path is any number of rings; each segment crosses the lines below its upper end down to its lower end, so that a
// vertex between two segments counts once. The buffers stay from fill to fill, so that filling allocates only while
// they still grow.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Path coordinates are clamped to this, so that their differences and products can't overflow.
constexpr int32_t kPathLimit = 2000000000;

enum class PathStep : uint32_t { kMoveTo = 1, kLineTo = 2 };

struct PathPoint {
  int32_t x;
  int32_t y;
  PathStep step;

  bool operator==(const PathPoint&) const = default;
};

class Crossings {
public:
  // Finds the crossings with lines first..last of a raster whose unit is 1 << shift path units, and returns false when
  // there are none. Very large paths come in batches of a multiple of four lines: call again from Last() + 1 on.
  bool Build(std::span<const PathPoint> path, int shift, int first, int last);

  // The lines that are crossed, widened to whole groups of four.
  int First() const { return first_; }
  int Last() const { return last_; }
  // Whether all crossings lie between the columns left and right, right excluded.
  bool IsWithin(int left, int right) const { return minX_ >= left && maxX_ < right; }
  // Returns a line's crossings unsorted. Once sorted, each pair is a span inside the path; an odd last one is ignored.
  std::span<int32_t> Line(int line) {
    return {xs_.data() + start_[line - first_], xs_.data() + start_[line - first_ + 1]};
  }

private:
  int first_ = 0;
  int last_ = -1;
  int32_t minX_ = 0;
  int32_t maxX_ = 0;
  std::vector<uint32_t> start_;
  std::vector<int32_t> xs_;
};
