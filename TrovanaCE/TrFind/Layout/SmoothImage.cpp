#include "TrFind/Layout/SmoothImage.h"

#include <algorithm>
#include <cassert>

#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Graphics/jGraphics.h"

namespace {

constexpr int kShift = 4;  // Places in the image are sixteenths of a pixel.

// The stretch of the image that one pixel of the screen covers, along one axis.
struct Span {
  Span(int pixel, int screenLength, int imageLength)
      : from((int64_t{pixel} * imageLength << kShift) / screenLength),
        to((int64_t{pixel + 1} * imageLength << kShift) / screenLength) {}

  int First() const { return static_cast<int>(from >> kShift); }
  int Last() const { return static_cast<int>((to - 1) >> kShift); }
  uint64_t WeightOf(int64_t i) const {
    return static_cast<uint64_t>(std::min(to, (i + 1) << kShift) - std::max(from, i << kShift));
  }
  uint64_t Length() const { return static_cast<uint64_t>(to - from); }

  int64_t from, to;
};

void BlendMean(uint16_t& pixel, const jBitmap& image, const Span& columns, const Span& rows, int opacity) {
  uint64_t cover = 0, red = 0, green = 0, blue = 0;
  for (int y = rows.First(); y <= rows.Last(); ++y) {
    for (int x = columns.First(); x <= columns.Last(); ++x) {
      const uint8_t alpha = image.AlphaAt(x, y);
      if (alpha == 0) continue;
      const uint64_t weight = alpha * columns.WeightOf(x) * rows.WeightOf(y);
      const uint32_t color = image.ColorAt(x, y);
      cover += weight;
      red += weight * (color & 0xFF);
      green += weight * (color >> 8 & 0xFF);
      blue += weight * (color >> 16 & 0xFF);
    }
  }
  if (cover == 0) return;
  const auto mean = static_cast<uint32_t>(red / cover | green / cover << 8 | blue / cover << 16);
  const auto share =
      static_cast<uint32_t>(cover * static_cast<uint64_t>(opacity) / (255 * columns.Length() * rows.Length()));
  pixel = BlendPixel(ColorToPixel(mean), pixel, share);
}

}  // namespace

void DrawImageShrunk(jGraphics& g, const MapRect& rect, const jBitmap& image, int opacity) {
  const int width = rect.right - rect.left, height = rect.bottom - rect.top;
  assert(width <= image.GetWidth() && height <= image.GetHeight());
  MapRect shown = rect;
  shown.Intersect(g.GetClip());
  if (shown.IsEmpty()) return;
  for (int y = shown.top; y < shown.bottom; ++y) {
    const Span rows(y - rect.top, height, image.GetHeight());
    for (int x = shown.left; x < shown.right; ++x) {
      BlendMean(g.GetRow(y)[x], image, Span(x - rect.left, width, image.GetWidth()), rows, opacity);
    }
  }
}
