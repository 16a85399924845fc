// Chance that always falls the same: the demo country is made anew on each machine and must come out alike.
#pragma once

#include <cmath>
#include <cstdint>

namespace demo {

constexpr uint64_t Scatter(uint64_t x) {
  x += 0x9E3779B97F4A7C15;
  x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9;
  x = (x ^ x >> 27) * 0x94D049BB133111EB;
  return x ^ x >> 31;
}

class Chance {
public:
  explicit Chance(uint64_t seed) : state_(Scatter(seed)) {}

  uint64_t Next() { return Scatter(state_++); }
  double Unit() { return static_cast<double>(Next() >> 11) * 0x1p-53; }  // 0 up to 1
  double Between(double low, double high) { return low + (high - low) * Unit(); }
  uint32_t Below(uint32_t end) { return static_cast<uint32_t>((Next() >> 32) * end >> 32); }
  bool OneIn(uint32_t n) { return Below(n) == 0; }

private:
  uint64_t state_;
};

// Smooth ups and downs between -1 and 1 along a line, about one in each unit.
inline double Waves(uint64_t seed, double x) {
  const auto at = [&](double i) {
    return static_cast<double>(Scatter(seed ^ static_cast<uint64_t>(static_cast<int64_t>(i)) * 0x9E37) >> 11) *
               0x1p-52 -
           1;
  };
  const double cell = std::floor(x), t = x - cell, smooth = t * t * (3 - 2 * t);
  return at(cell) + (at(cell + 1) - at(cell)) * smooth;
}
// With finer ones on top.
inline double RoughWaves(uint64_t seed, double x, int octaves) {
  double sum = 0, size = 1;
  for (int i = 0; i < octaves; ++i, size /= 2) sum += Waves(seed + i, x / size) * size;
  return sum;
}

}  // namespace demo
