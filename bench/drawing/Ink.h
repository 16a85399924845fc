// What two pictures of the same drawing have in common, though no pixel need be equal: the sum of their green.
#pragma once

#include <cairo.h>

#include <cstdint>

#include "VmJCore/Graphics/jGraphics.h"

constexpr int kWidth = 800, kHeight = 480;

// Every eighth row is enough, and costs next to nothing beside the drawing.
template <class Row>
uint64_t InkOfRows(Row row) {
  uint64_t sum = 0;
  for (int y = 0; y < kHeight; y += 8) {
    const uint16_t* pixels = row(y);
    for (int x = 0; x < kWidth; ++x) sum += pixels[x] >> 5 & 63;
  }
  return sum;
}

inline uint64_t Ink(jGraphics& graphics) {
  return InkOfRows([&](int y) { return graphics.GetRow(y); });
}

inline uint64_t Ink(cairo_surface_t* surface) {
  cairo_surface_flush(surface);
  const unsigned char* const data = cairo_image_surface_get_data(surface);
  const int stride = cairo_image_surface_get_stride(surface);
  return InkOfRows([=](int y) { return reinterpret_cast<const uint16_t*>(data + y * stride); });
}

// The two smooth their edges in different ways, and our thinnest lines have one pixel of ink a step also where they slant.
constexpr double kInkTolerance = 0.08;
