// Provides seeded random numbers and noise. The demo country is generated on each machine and must come out the same on
// all, which the standard library's distributions don't promise.
#pragma once

#include <cmath>
#include <cstdint>

namespace demo {

// Mixes the bits of a number (SplitMix64).
constexpr uint64_t MixBits(uint64_t x) {
  x += 0x9E3779B97F4A7C15;
  x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9;
  x = (x ^ x >> 27) * 0x94D049BB133111EB;
  return x ^ x >> 31;
}

class Random {
public:
  explicit Random(uint64_t seed) : state_(MixBits(seed)) {}

  uint64_t Next() { return MixBits(state_++); }
  double Unit() { return static_cast<double>(Next() >> 11) * 0x1p-53; }  // The result lies in [0, 1).
  double Between(double low, double high) { return low + (high - low) * Unit(); }
  uint32_t Below(uint32_t end) { return static_cast<uint32_t>((Next() >> 32) * end >> 32); }
  bool OneIn(uint32_t n) { return Below(n) == 0; }

private:
  uint64_t state_;
};

// Returns smooth one-dimensional value noise between -1 and 1, with one random value at each whole x.
inline double Noise(uint64_t seed, double x) {
  const auto at = [&](double i) {
    return static_cast<double>(MixBits(seed ^ static_cast<uint64_t>(static_cast<int64_t>(i)) * 0x9E37) >> 11) *
               0x1p-52 -
           1;
  };
  const double cell = std::floor(x), t = x - cell, smooth = t * t * (3 - 2 * t);
  return at(cell) + (at(cell + 1) - at(cell)) * smooth;
}
// Sums octaves of that noise, each at twice the frequency and half the amplitude of the one before.
inline double FractalNoise(uint64_t seed, double x, int octaves) {
  double sum = 0, size = 1;
  for (int i = 0; i < octaves; ++i, size /= 2) sum += Noise(seed + i, x / size) * size;
  return sum;
}

}  // namespace demo
