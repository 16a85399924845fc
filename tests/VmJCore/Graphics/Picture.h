// Pictures as text, so that a test shows what it expects.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "VmJCore/Graphics/jGraphics.h"

using Picture = std::vector<std::string>;

constexpr uint32_t kWhite = 0xFFFFFF;

// One character a pixel of a white shape on black: '.' for none, a hexadecimal digit for 1 to 15 sixteenths, '#' for a
// full pixel, '?' for anything else. Sixteenths are told apart by their green.
inline char CoverageOf(uint16_t pixel) {
  if (pixel == 0) return '.';
  if (pixel == 0xFFFF) return '#';
  for (int c = 1; c < 16; ++c) {
    const int red = 31 * c / 16, green = 63 * c / 16;
    if (pixel == (red << 11 | green << 5 | red)) return "0123456789abcdef"[c];
  }
  return '?';
}

inline Picture PictureOf(const jGraphics& g, int left = 0, int top = 0, int right = -1, int bottom = -1) {
  if (right < 0) right = g.GetWidth();
  if (bottom < 0) bottom = g.GetHeight();
  Picture picture;
  for (int y = top; y < bottom; ++y) {
    std::string row;
    for (int x = left; x < right; ++x) row += CoverageOf(g.GetRow(y)[x]);
    picture.push_back(row);
  }
  return picture;
}

inline std::vector<uint16_t> PixelsOf(const jGraphics& g) {
  return {g.GetRow(0), g.GetRow(0) + static_cast<size_t>(g.GetWidth()) * g.GetHeight()};
}

inline std::unique_ptr<jGraphics> NewPicture(int width, int height) {
  return jGraphics::Create(nullptr, width, height);
}
