// Finds sheets whose objects list the same parts over and over. Charts do share parts, but in a chart of a few megabytes
// each object could list the parts of all others, and every frame would then take minutes.
#pragma once

#include <cstddef>
#include <cstdint>

class ListedPoints {
public:
  // Takes the size of the sheet, which spends at least two bytes on each point.
  explicit ListedPoints(size_t sheetBytes) : left_(kAlwaysFine + kMostShared * sheetBytes / 2) {}

  // Takes the points of one more part that an object lists, and returns false when the objects list too many. The caller
  // stops there, so the count of a malicious sheet soon ends too. For that, a part without points counts as well.
  bool Add(uint32_t points) {
    const uint64_t added = uint64_t{points} + 1;
    if (added > left_) return false;
    left_ -= added;
    return true;
  }

private:
  static constexpr uint64_t kAlwaysFine = 1'000'000, kMostShared = 16;

  uint64_t left_;
};
