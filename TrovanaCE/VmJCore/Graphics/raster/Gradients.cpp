// Gradients and rectangles with round corners: one shape, filled with one colour or with two.
#include <algorithm>
#include <cstring>

#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"

namespace {

constexpr int kOpaque = 256;

// Limits the radius so that the corners don't overlap.
int FittingRadius(const MapRect& rect, int radius) {
  const int64_t side = std::min(int64_t{rect.right} - rect.left, int64_t{rect.bottom} - rect.top) + 1;
  return static_cast<int>(std::clamp<int64_t>(side / 2, 0, std::max(radius, 0)));
}

// Corners of one colour, at least a block wide and wholly inside the clip, as the cards of a panel have them.
void PaintPlainCorners(jGraphics& g, const MapRect& rect, const CornerCoverage& corner, uint16_t pixel,
                       uint16_t opacity) {
  const BlockMixer mixer(pixel);
  const int radius = corner.Radius();
  for (int i = 0; i < radius; ++i) {
    uint16_t *const top = g.GetRow(rect.top + i), *const bottom = g.GetRow(rect.bottom - i);
    for (int j = 0; j < radius; j += kBlock) {
      Lanes left{};
#pragma GCC unroll 8
      for (int k = 0; k < kBlock; ++k) left[k] = j + k < radius ? corner.At(i, j + k) * opacity >> 8 : 0;
      const Lanes right = __builtin_shufflevector(left, left, 7, 6, 5, 4, 3, 2, 1, 0);
      for (uint16_t* row : {top, bottom}) {
        mixer.Mix<8>(row + rect.left + j, left);
        mixer.Mix<8>(row + rect.right - j - (kBlock - 1), right);
      }
    }
  }
}

}  // namespace

// Two colours with their opacities, and the rows or columns between which they change.
struct jGraphics::Paint {
  uint16_t first;  // pixels
  uint16_t second;
  int firstOpacity = kOpaque;
  int secondOpacity = kOpaque;
  bool byColumns = false;
  int64_t begin = 0;
  int64_t length = 0;  // With a length of 0 the first colour is used everywhere.

  // The result is rounded up, so that the last row or column has the second colour.
  int64_t Part(int at, int64_t whole) const { return ((at - begin) * whole + length - 1) / length; }
  uint16_t PixelAt(int at) const {
    if (length == 0) return first;
    return BlendPixel(second, first, static_cast<uint32_t>(std::min<int64_t>(Part(at, 256), 256)));
  }
  uint16_t OpacityAt(int at) const {
    const int first = std::clamp(firstOpacity, 0, 0xFFFF), second = std::clamp(secondOpacity, 0, 0xFFFF);
    const int64_t opacity = length == 0 ? first : first + Part(at, second - first);
    return static_cast<uint16_t>(std::clamp<int64_t>(opacity, 0, kOpaque));
  }
  bool IsOpaque() const { return firstOpacity >= kOpaque && secondOpacity >= kOpaque; }
};

void jGraphics::PaintGradient(const MapRect& rect, int radius, Paint paint) {
  paint.begin = paint.byColumns ? rect.left : rect.top;
  paint.length = (paint.byColumns ? rect.right : rect.bottom) - paint.begin;
  if (paint.length > 0) PaintArea(rect, radius, paint);
}

void jGraphics::PaintArea(const MapRect& rect, int radius, const Paint& paint) {
  const int left = std::max(rect.left, clip_.left), right = std::min(rect.right, clip_.right - 1);
  const int top = std::max(rect.top, clip_.top), bottom = std::min(rect.bottom, clip_.bottom - 1);
  if (left > right || top > bottom) return;
  radius = FittingRadius(rect, radius);
  if (paint.byColumns) {
    columnPixels_.resize(static_cast<size_t>(width_));
    for (int x = left; x <= right; ++x) columnPixels_[x] = paint.PixelAt(x);
  }
  for (int y = top; y <= bottom; ++y) {
    const bool besideCorners = y - int64_t{rect.top} < radius || rect.bottom - int64_t{y} < radius;
    const int from = besideCorners ? std::max(left, rect.left + radius) : left;
    const int to = besideCorners ? std::min(right, rect.right - radius) : right;
    if (from > to) continue;
    uint16_t* row = GetRow(y);
    if (!paint.byColumns && paint.IsOpaque()) {
      FillSpan(row + from, to - from + 1, paint.PixelAt(y));
    } else if (!paint.byColumns) {
      BlendSpan(row + from, to - from + 1, paint.PixelAt(y), paint.OpacityAt(y));
    } else if (paint.IsOpaque()) {
      std::memcpy(row + from, &columnPixels_[from], sizeof(uint16_t) * static_cast<size_t>(to - from + 1));
    } else {
      for (int x = from; x <= to; ++x) row[x] = BlendPixel(columnPixels_[x], row[x], paint.OpacityAt(x));
    }
  }
  if (radius > 0) PaintCorners(rect, radius, 0, paint);
}

// Paints all four corners by mirroring the coverage table of one.
void jGraphics::PaintCorners(const MapRect& rect, int radius, int ring, const Paint& paint) {
  corner_.Set(radius, ring);
  const bool isUncut =
      rect.left >= clip_.left && rect.right < clip_.right && rect.top >= clip_.top && rect.bottom < clip_.bottom;
  if (isUncut && paint.length == 0 && radius >= kBlock) {
    return PaintPlainCorners(*this, rect, corner_, paint.PixelAt(0), paint.OpacityAt(0));
  }
  const auto paintRow = [&, clip = clip_](int i, int y) {
    if (y < clip.top || y >= clip.bottom) return;
    uint16_t* const row = GetRow(y);
    const uint16_t rowPixel = paint.byColumns ? 0 : paint.PixelAt(y);
    const uint16_t rowOpacity = paint.byColumns ? 0 : paint.OpacityAt(y);
    const auto blend = [&](int x, uint32_t coverage) {
      if (x < clip.left || x >= clip.right) return;
      const uint16_t pixel = paint.byColumns ? paint.PixelAt(x) : rowPixel;
      const uint32_t share = coverage * (paint.byColumns ? paint.OpacityAt(x) : rowOpacity) >> 8;
      row[x] = share == kOpaque ? pixel : BlendPixel(pixel, row[x], share);
    };
    for (int j = 0; j < radius; ++j) {
      const uint32_t coverage = corner_.At(i, j);
      if (coverage == 0) continue;
      blend(rect.left + j, coverage);
      blend(rect.right - j, coverage);
    }
  };
  for (int i = 0; i < radius; ++i) {
    paintRow(i, rect.top + i);
    paintRow(i, rect.bottom - i);
  }
}

void jGraphics::FillGradientV(const MapRect& rect, uint32_t first, uint32_t second) {
  if (first == second) return FillRect(rect, first);
  PaintGradient(rect, 0, {PixelOf(first), PixelOf(second)});
}

void jGraphics::FillGradientH(const MapRect& rect, uint32_t first, uint32_t second) {
  if (first == second) return FillRect(rect, first);
  PaintGradient(rect, 0, {.first = PixelOf(first), .second = PixelOf(second), .byColumns = true});
}

void jGraphics::FillGradientVAlpha(const MapRect& rect, uint32_t first, uint32_t second, int firstOpacity,
                                   int secondOpacity) {
  FillRoundGradientVAlpha(rect, 0, first, second, firstOpacity, secondOpacity);
}

void jGraphics::FillGradientHAlpha(const MapRect& rect, uint32_t first, uint32_t second, int firstOpacity,
                                   int secondOpacity) {
  FillRoundGradientHAlpha(rect, 0, first, second, firstOpacity, secondOpacity);
}

void jGraphics::FillRoundRect(const MapRect& rect, int radius, uint32_t color) {
  if (radius < 1) return FillRect(rect, color);
  PaintArea(rect, radius, {PixelOf(color), PixelOf(color)});
}

void jGraphics::FillRoundRectAlpha(const MapRect& rect, int radius, uint32_t color, int opacity) {
  if (radius < 1) return FillRectAlpha(rect, color, opacity);
  PaintArea(rect, radius, {PixelOf(color), PixelOf(color), opacity, opacity});
}

void jGraphics::FillRoundGradientV(const MapRect& rect, int radius, uint32_t first, uint32_t second) {
  if (first == second) return FillRoundRect(rect, radius, first);
  PaintGradient(rect, radius, {PixelOf(first), PixelOf(second)});
}

void jGraphics::FillRoundGradientH(const MapRect& rect, int radius, uint32_t first, uint32_t second) {
  if (first == second) return FillRoundRect(rect, radius, first);
  PaintGradient(rect, radius, {.first = PixelOf(first), .second = PixelOf(second), .byColumns = true});
}

void jGraphics::FillRoundGradientVAlpha(const MapRect& rect, int radius, uint32_t first, uint32_t second,
                                        int firstOpacity, int secondOpacity) {
  PaintGradient(rect, radius, {PixelOf(first), PixelOf(second), firstOpacity, secondOpacity});
}

void jGraphics::FillRoundGradientHAlpha(const MapRect& rect, int radius, uint32_t first, uint32_t second,
                                        int firstOpacity, int secondOpacity) {
  PaintGradient(rect, radius, {PixelOf(first), PixelOf(second), firstOpacity, secondOpacity, true});
}

void jGraphics::DrawRoundRect(const MapRect& rect, int radius, uint32_t color) {
  DrawRoundRectAlpha(rect, radius, color, kOpaque);
}

void jGraphics::DrawRoundRectAlpha(const MapRect& rect, int radius, uint32_t color, int opacity) {
  radius = FittingRadius(rect, radius);
  if (radius == 0) return DrawRectAlpha(rect, color, opacity);
  const uint16_t pixel = PixelOf(color);
  const uint32_t share = static_cast<uint32_t>(std::clamp(opacity, 0, kOpaque));
  const auto [left, top, right, bottom] = rect;
  BlendArea({left + radius, top, right - radius, top}, pixel, share);
  BlendArea({left + radius, bottom, right - radius, bottom}, pixel, share);
  BlendArea({left, top + radius, left, bottom - radius}, pixel, share);
  BlendArea({right, top + radius, right, bottom - radius}, pixel, share);
  PaintCorners(rect, radius, 1, {pixel, pixel, opacity, opacity});
}
