// How much of each pixel a round corner covers, in 256ths: by rows and columns from the outer corner of the shape. The
// last table is kept, since the corners of a screen are mostly alike.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class CornerCoverage {
public:
  // Prepares a solid corner or, when `ring` is not 0, a band of that thickness along its edge.
  void Set(int radius, int ring);

  int Radius() const { return radius_; }
  uint32_t At(int row, int column) const { return table_[static_cast<size_t>(row) * radius_ + column]; }

private:
  int radius_ = 0;
  int ring_ = 0;
  std::vector<uint16_t> table_;
  std::vector<int> outer_;  // where the disc begins in each sample row, and the disc inside the ring
  std::vector<int> inner_;
};
