#include "VmJCore/Graphics/raster/CornerCoverage.h"

#include <algorithm>

namespace {

// Finds the column at which a quarter disc begins in each row of a square of samples. Its centre is the far corner.
void TraceQuarterDisc(int size, int radius, std::vector<int>& begins) {
  begins.assign(static_cast<size_t>(size), size);
  const auto mark = [&](int row, int column) {
    if (row < size) begins[row] = std::min(begins[row], column);
  };
  int x = radius, y = 0, error = 1 - radius, dx = -2 * radius, dy = 1;
  while (y < x) {
    if (error >= 0) {
      dx += 2;
      --x;
      error += dx;
    }
    dy += 2;
    ++y;
    error += dy;
    mark(size - x, size - y);
    mark(size - y, size - x);
  }
}

}  // namespace

void CornerCoverage::Set(int radius, int ring) {
  if (radius == radius_ && ring == ring_) return;
  constexpr int kSamples = 4;  // Each pixel is sampled this many times in each direction.
  radius_ = radius;
  ring_ = ring;
  const int size = radius * kSamples;
  TraceQuarterDisc(size, size, outer_);
  TraceQuarterDisc(size, ring > 0 ? std::max((radius - ring) * kSamples + 1, 0) : 0, inner_);
  table_.assign(static_cast<size_t>(radius) * radius, 0);
  for (int row = 0; row < size; ++row) {
    uint16_t* out = &table_[static_cast<size_t>(row / kSamples) * radius];
    for (int column = outer_[row]; column < inner_[row]; ++column) out[column / kSamples] += 16;
  }
}
