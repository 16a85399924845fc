// Derives night colours for things that have only a day colour: chart objects, and styles without a night variant.
#pragma once

#include <array>
#include <cstdint>

#include "TrUtils/HlsColor.h"

class ParamXml;

enum class ColorFamily { kArea, kLine, kText, kTextBackground, kRoad, kRoute };

class NightColors {
public:
  explicit NightColors(const ParamXml& catalog);

  // Colours are 0x00BBGGRR. kNoColor is returned unchanged.
  uint32_t Of(ColorFamily family, uint32_t color);

private:
  struct Change {
    double hue, lum, sat;
  };
  struct Known {
    uint64_t key = ~uint64_t{0};
    uint32_t color = 0;
  };

  std::array<Change, 6> changes_;
  std::array<Known, 256> known_;  // charts draw everything in a few colours
};
