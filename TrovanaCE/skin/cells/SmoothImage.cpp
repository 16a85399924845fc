#include "skin/cells/SmoothImage.h"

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

// Pixels side by side, and how much of each shows. Those past the end of a row have no share.
struct Block {
  int x, y;
  bool isSolid = false;
  uint16_t pixels[kBlock] = {};
  uint16_t shares[kBlock] = {};
};

struct Shrunk {
  std::weak_ptr<jBitmap> image;
  int width = 0;
  int height = 0;
  int opacity = 0;
  std::vector<Block> blocks = {};  // Those that show nothing are left out.
};

void Shrink(const jBitmap& image, Shrunk& shrunk) {
  for (int y = 0; y < shrunk.height; ++y) {
    const Span rows(y, shrunk.height, image.GetHeight());
    for (int x = 0; x < shrunk.width; x += kBlock) {
      Block block = {x, y};
      for (int i = 0; i < kBlock && x + i < shrunk.width; ++i) {
        const Mean mean = MeanOf(image, Span(x + i, shrunk.width, image.GetWidth()), rows);
        block.pixels[i] = mean.pixel;
        block.shares[i] = static_cast<uint16_t>(mean.share * shrunk.opacity >> 8);
      }
      block.isSolid = std::ranges::all_of(block.shares, [](uint16_t share) { return share == 256; });
      if (!IsZeroBlock(block.shares)) shrunk.blocks.push_back(block);
    }
  }
  // With the solid blocks together, the processor foresees which are copied and which are blended.
  std::ranges::stable_partition(shrunk.blocks, &Block::isSolid);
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
  const MapRect clip = g.GetClip();
  for (const Block& block : FindOrShrink(image, width, height, opacity).blocks) {
    const int x = rect.left + block.x, y = rect.top + block.y;
    if (y < clip.top || y >= clip.bottom) continue;
    uint16_t* const row = g.GetRow(y);
    if (x < clip.left || x + kBlock > clip.right) {
      for (int i = std::max(clip.left - x, 0); i < std::min(clip.right - x, kBlock); ++i) {
        row[x + i] = BlendPixel(block.pixels[i], row[x + i], block.shares[i]);
      }
    } else if (block.isSolid) {
      StoreBlock(row + x, LoadBlock(block.pixels));
    } else {
      BlendBlock(row + x, LoadBlock(block.pixels), LoadBlock(block.shares));
    }
  }
}
