// Writes the program's font files.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "fonts/Outline.h"

struct FontGlyph {
  Outline outline;  // The baseline is at y = 0.
  double advance = 0;
};

struct FontFace {
  std::u16string name;
  int ascent = 0;
  int descent = 0;
  std::u16string characters;  // These are the characters of glyph 1 and up. Glyph 0 stands in for all others.
  std::vector<std::vector<FontGlyph>> variants;  // Every variant has the same number of glyphs.
  std::array<uint8_t, 8> variantOfStyle{};       // The index is the sum of bold 1, italic 2 and halo 4.
};

std::vector<uint8_t> FontFileBytes(const std::vector<FontFace>& faces);
