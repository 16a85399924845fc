// A town of half a million pieces of road.
#pragma once

#include <random>

#include "VmJCore/Route/RoadChart.h"

constexpr int32_t kSide = 500;    // crossings in a row
constexpr int32_t kBlock = 1000;  // sheet units between them: 100 m

// From every crossing a road east and a road south, each with a bend. Neighbours have neighbouring numbers.
inline RoadChart HugeTown() {
  RoadChart chart;
  std::minstd_rand random(1);
  for (uint32_t number = 0; number < 512 * 512; ++number) {
    int32_t x = 0, y = 0;
    for (int bit = 0; bit < 9; ++bit) {
      x |= static_cast<int32_t>(number >> (2 * bit) & 1) << bit;
      y |= static_cast<int32_t>(number >> (2 * bit + 1) & 1) << bit;
    }
    if (x >= kSide || y >= kSide) continue;
    const PlanePoint from = {x * kBlock, y * kBlock};
    const auto junction = static_cast<uint32_t>(y * (kSide + 1) + x);
    const int32_t aside = static_cast<int32_t>(random() % 100);
    chart.Add({from, {from.x + kBlock / 2, from.y + aside}, {from.x + kBlock, from.y}},
              {.from = junction, .to = junction + 1});
    chart.Add({from, {from.x + aside, from.y + kBlock / 2}, {from.x, from.y + kBlock}},
              {.from = junction, .to = junction + kSide + 1});
  }
  return chart;
}
