// Colours and pixels. A colour is 0x00BBGGRR; a pixel is the surface's 16 bits: 5 of red on top, 6 of green, 5 of blue.
// Every blend rounds down in each channel, so that a picture comes out the same whichever way it was drawn.
#pragma once

#include <algorithm>
#include <cstdint>

constexpr uint16_t kRedMask = 0xF800;
constexpr uint16_t kGreenMask = 0x07E0;
constexpr uint16_t kBlueMask = 0x001F;

constexpr uint16_t ColorToPixel(uint32_t color) {
  return static_cast<uint16_t>(((color & 0xF8) << 8) | ((color >> 5) & kGreenMask) | ((color >> 19) & kBlueMask));
}

// The bits that a pixel doesn't have stay 0.
constexpr uint32_t PixelToColor(uint16_t pixel) {
  return ((pixel & kRedMask) >> 8) | ((pixel & kGreenMask) << 5) | ((pixel & kBlueMask) << 19);
}

// Moves a surface pixel towards another by share / 64, share 0..64.
constexpr uint16_t MixPixel(uint16_t surface, uint16_t pixel, uint32_t share) {
  constexpr uint32_t kRedBlue = kRedMask | kBlueMask;
  const uint32_t rest = 64 - share;
  const uint32_t redBlue = ((surface & kRedBlue) * rest + (pixel & kRedBlue) * share) >> 6;
  const uint32_t green = ((surface & kGreenMask) * rest + (pixel & kGreenMask) * share) >> 6;
  return static_cast<uint16_t>((redBlue & kRedBlue) | (green & kGreenMask));
}

// The blend of anti-aliased shapes: opacity 0..255, more counts as 255. At 255 a 64th of the surface still shows.
constexpr uint16_t BlendRgb565(uint16_t surface, uint16_t pixel, uint32_t opacity) {
  return MixPixel(surface, pixel, std::min(opacity, 255u) >> 2);
}

// The blend of rectangles, gradients and bitmaps: opacity 0..256, where 256 is the pixel itself.
constexpr uint16_t BlendPixel(uint16_t pixel, uint16_t surface, uint32_t opacity) {
  const uint32_t rest = 256 - opacity;
  const uint32_t red = ((pixel & kRedMask) * opacity + (surface & kRedMask) * rest) >> 8;
  const uint32_t green = ((pixel & kGreenMask) * opacity + (surface & kGreenMask) * rest) >> 8;
  const uint32_t blue = ((pixel & kBlueMask) * opacity + (surface & kBlueMask) * rest) >> 8;
  return static_cast<uint16_t>((red & kRedMask) | (green & kGreenMask) | (blue & kBlueMask));
}
