// Writes the program's font files.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "fonts/Outline.h"

struct FontGlyph {
  Outline outline;  // the baseline at 0
  double advance = 0;
};

struct FontFace {
  std::u16string name;
  int ascent = 0;
  int descent = 0;
  std::u16string characters;                     // of the glyphs after the first, which stands for all others
  std::vector<std::vector<FontGlyph>> variants;  // each with as many glyphs
  std::array<uint8_t, 8> variantOfStyle{};       // by bold 1 + italic 2 + halo 4
};

std::vector<uint8_t> FontFileBytes(const std::vector<FontFace>& faces);
