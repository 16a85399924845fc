#include "TrFind/Layout/SmoothImage.h"

#include <algorithm>
#include <cassert>
#include <vector>

#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"

namespace {

constexpr int kShift = 4;  // Positions in the image are in sixteenths of a pixel.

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

struct Mean {
  uint16_t pixel = 0;
  uint16_t share = 0;  // It covers this much of the screen's pixel, from 0 to 256.
};

Mean MeanOf(const jBitmap& image, const Span& columns, const Span& rows) {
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
  if (cover == 0) return {};
  const auto color = static_cast<uint32_t>(red / cover | green / cover << 8 | blue / cover << 16);
  return {ColorToPixel(color), static_cast<uint16_t>(cover * 256 / (255 * columns.Length() * rows.Length()))};
}

// Pixels and shares lie apart, row by row, as the blending takes them.
struct Shrunk {
  std::weak_ptr<jBitmap> image;
  int width = 0;
  int height = 0;
  int opacity = 0;
  std::vector<uint16_t> pixels = {};
  std::vector<uint16_t> shares = {};
};

void Shrink(const jBitmap& image, Shrunk& shrunk) {
  shrunk.pixels.reserve(static_cast<size_t>(shrunk.width) * static_cast<size_t>(shrunk.height));
  shrunk.shares.reserve(shrunk.pixels.capacity());
  for (int y = 0; y < shrunk.height; ++y) {
    const Span rows(y, shrunk.height, image.GetHeight());
    for (int x = 0; x < shrunk.width; ++x) {
      const Mean mean = MeanOf(image, Span(x, shrunk.width, image.GetWidth()), rows);
      shrunk.pixels.push_back(mean.pixel);
      shrunk.shares.push_back(static_cast<uint16_t>(mean.share * shrunk.opacity >> 8));
    }
  }
}

const Shrunk& FindOrShrink(const std::shared_ptr<jBitmap>& image, int width, int height, int opacity) {
  constexpr size_t kMostKept = 128;  // It is more than any one screen shows.
  static std::vector<Shrunk> kept;
  for (const Shrunk& known : kept) {
    if (known.width == width && known.height == height && known.opacity == opacity && known.image.lock() == image)
      return known;
  }
  std::erase_if(kept, [](const Shrunk& known) { return known.image.expired(); });
  if (kept.size() == kMostKept) kept.erase(kept.begin());
  Shrink(*image, kept.emplace_back(Shrunk{image, width, height, opacity}));
  return kept.back();
}

}  // namespace

void DrawImageShrunk(jGraphics& g, const MapRect& rect, const std::shared_ptr<jBitmap>& image, int opacity) {
  const int width = rect.right - rect.left, height = rect.bottom - rect.top;
  assert(width <= image->GetWidth() && height <= image->GetHeight());
  MapRect shown = rect;
  shown.Intersect(g.GetClip());
  if (shown.IsEmpty()) return;
  const Shrunk& shrunk = FindOrShrink(image, width, height, opacity);
  for (int y = shown.top; y < shown.bottom; ++y) {
    const size_t first = static_cast<size_t>(y - rect.top) * width + (shown.left - rect.left);
    BlendPixels(g.GetRow(y) + shown.left, &shrunk.pixels[first], &shrunk.shares[first], shown.right - shown.left);
  }
}
