// Draws bitmaps on the surface: cut to the clip, stretched if asked, and blended by their transparency.
#include <algorithm>
#include <cstring>

#include "VmJCore/Graphics/BitmapPixels.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"
#include "VmJCore/Graphics/raster/RatioWalk.h"

namespace {

constexpr int kOpaque = 256;

bool HasSurfacePixels(const jBitmap& bitmap) {
  return bitmap.GetBits() == 16 && bitmap.GetChannels() == kSurfaceChannels;
}

// Converts a row of the bitmap to surface pixels. Each call of `column` returns the source column of the next pixel.
template <class Column>
void ReadPixels(const jBitmap& bitmap, int y, int count, Column& column, uint16_t* out) {
  if (HasSurfacePixels(bitmap)) {
    const uint8_t* row = bitmap.GetRow(y);
    for (int i = 0; i < count; ++i) out[i] = WordAt(row, column());
  } else {
    ReadColors(bitmap, y, count, column, [out](int i, uint32_t color) { out[i] = ColorToPixel(color); });
  }
}

// Works out the opacity of each pixel, 0 to 256.
template <class Column>
void ReadShares(const jBitmap& bitmap, int y, int count, Column column, int opacity, uint16_t* out) {
  if (!bitmap.HasAlpha()) {
    std::fill_n(out, count, static_cast<uint16_t>(255 * opacity >> 8));
    return;
  }
  const uint8_t* alpha = bitmap.GetAlphaRow(y);
  if (opacity == kOpaque) {
    for (int i = 0; i < count; ++i) {
      const uint8_t a = alpha[column()];
      out[i] = static_cast<uint16_t>(a + (a == 255));
    }
  } else {
    for (int i = 0; i < count; ++i) out[i] = static_cast<uint16_t>(alpha[column()] * opacity >> 8);
  }
}

template <class Column>
void PaintRow(uint16_t* surface, int count, const jBitmap& bitmap, int y, Column column, int opacity) {
  if (!bitmap.HasAlpha() && opacity == kOpaque) return ReadPixels(bitmap, y, count, column, surface);
  constexpr int kChunk = 64;
  uint16_t pixels[kChunk], shares[kChunk];
  for (int done = 0; done < count; done += kChunk) {
    const int n = std::min(kChunk, count - done);
    ReadShares(bitmap, y, n, column, opacity, shares);
    ReadPixels(bitmap, y, n, column, pixels);
    BlendPixels(surface + done, pixels, shares, n);
  }
}

// The map's icons come this way: pixels of the surface under a mask, neither stretched nor faint. They are read in place.
void PaintIconRow(uint16_t* surface, int count, const uint8_t* pixels, const uint8_t* alpha) {
  int i = 0;
  for (; i + kBlock <= count; i += kBlock) {
    uint64_t alphas;
    std::memcpy(&alphas, alpha + i, sizeof alphas);
    if (alphas == UINT64_MAX) {
      StoreBlock(surface + i, LoadBlock(pixels + 2 * i));
    } else if (alphas != 0) {
      const Lanes shares = LoadByteBlock(alpha + i);
      BlendBlock(surface + i, LoadBlock(pixels + 2 * i), shares + ((shares + 1) >> 8));
    }
  }
  for (; i < count; ++i) surface[i] = BlendPixel(WordAt(pixels, i), surface[i], alpha[i] + (alpha[i] == 255));
}

// Returns the part of a box that may be painted.
MapRect VisiblePart(const jGraphics& g, int x, int y, int64_t width, int64_t height, int opacity) {
  MapRect part = opacity == kOpaque ? g.GetClip() : MapRect{0, 0, g.GetWidth(), g.GetHeight()};
  part.left = std::max(part.left, x);
  part.top = std::max(part.top, y);
  part.right = static_cast<int>(std::min<int64_t>(part.right, x + width));
  part.bottom = static_cast<int>(std::min<int64_t>(part.bottom, y + height));
  return part;
}

// Cuts out the part that begins at a point of the bitmap. Returns false when the part is empty or out of sight.
bool CutPart(const jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint& from,
             int opacity, MapRect& part) {
  if (from.x < 0 || from.y < 0 || from.x >= bitmap.GetWidth() || from.y >= bitmap.GetHeight()) return false;
  width = std::min(width < 0 ? bitmap.GetWidth() : width, bitmap.GetWidth() - from.x);
  height = std::min(height < 0 ? bitmap.GetHeight() : height, bitmap.GetHeight() - from.y);
  part = VisiblePart(g, x, y, width, height, opacity);
  if (part.IsEmpty()) return false;
  from = {from.x + (part.left - x), from.y + (part.top - y)};
  return true;
}

}  // namespace

void DrawBitmap(jGraphics& g, int x, int y, const jBitmap& bitmap, int opacity) {
  DrawBitmapPart(g, x, y, -1, -1, bitmap, {}, opacity);
}

void DrawBitmapPart(jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint from,
                    int opacity) {
  opacity = std::min(opacity, kOpaque);
  MapRect part;
  if (opacity < 0 || !CutPart(g, x, y, width, height, bitmap, from, opacity, part)) return;
  const bool isReady = opacity == kOpaque && HasSurfacePixels(bitmap);
  const int count = part.right - part.left;
  for (int row = part.top; row < part.bottom; ++row, ++from.y) {
    uint16_t* surface = g.GetRow(row) + part.left;
    if (isReady && !bitmap.HasAlpha()) {
      std::memcpy(surface, bitmap.GetRow(from.y) + 2 * from.x, sizeof(uint16_t) * static_cast<size_t>(count));
    } else if (isReady) {
      PaintIconRow(surface, count, bitmap.GetRow(from.y) + 2 * from.x, bitmap.GetAlphaRow(from.y) + from.x);
    } else {
      PaintRow(surface, count, bitmap, from.y, FromColumn(from.x), opacity);
    }
  }
}

void DrawBitmapInRect(jGraphics& g, const MapRect& rect, const jBitmap& bitmap, int opacity) {
  const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
  if (width == bitmap.GetWidth() && height == bitmap.GetHeight()) {
    return DrawBitmap(g, rect.left, rect.top, bitmap, opacity);
  }
  opacity = std::min(opacity, kOpaque);
  if (opacity < 0 || bitmap.IsEmpty() || width <= 0 || height <= 0) return;
  const MapRect part = VisiblePart(g, rect.left, rect.top, width, height, opacity);
  if (part.IsEmpty()) return;
  const auto walk = [](int pixels, int64_t size, int64_t first) {
    return [at = RatioWalk(pixels, size, first, 0)]() mutable {
      const int place = static_cast<int>(at.Value());
      at.Next();
      return place;
    };
  };
  const auto firstColumn = walk(bitmap.GetWidth(), width, int64_t{part.left} - rect.left);
  auto fromRow = walk(bitmap.GetHeight(), height, int64_t{part.top} - rect.top);
  for (int y = part.top; y < part.bottom; ++y) {
    PaintRow(g.GetRow(y) + part.left, part.right - part.left, bitmap, fromRow(), firstColumn, opacity);
  }
}

void DrawBitmap16(jGraphics& g, int x, int y, const jBitmap& bitmap) { DrawBitmap16Part(g, x, y, -1, -1, bitmap, {}); }

void DrawBitmap16Part(jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint from) {
  MapRect part;
  if (bitmap.GetBits() != 16 || !CutPart(g, x, y, width, height, bitmap, from, kOpaque, part)) return;
  const size_t size = static_cast<size_t>(part.right - part.left) * 2;
  for (int row = part.top; row < part.bottom; ++row, ++from.y) {
    std::memcpy(g.GetRow(row) + part.left, bitmap.GetRow(from.y) + size_t{2} * static_cast<size_t>(from.x), size);
  }
}
