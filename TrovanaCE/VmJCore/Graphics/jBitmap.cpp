#include "VmJCore/Graphics/jBitmap.h"

#include <algorithm>
#include <cstring>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/BitmapPixels.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/RatioWalk.h"

namespace {

constexpr uint64_t kMaxBytes = 0x0FFFFFFF;  // A bitmap that claims more is taken for damaged.

uint8_t Grey(uint32_t color) {
  return static_cast<uint8_t>(((color & 0xFF) + (color >> 8 & 0xFF) + (color >> 16)) / 3);
}

}  // namespace

bool jBitmap::SetFormat(int width, int height, int bits) {
  const bool known = bits == 1 || bits == 2 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
  if (!known || width <= 0 || height <= 0) return false;
  const uint64_t rowBytes = (static_cast<uint64_t>(width) * static_cast<uint64_t>(bits) + 31) / 32 * 4;
  if (rowBytes * static_cast<uint64_t>(height) > kMaxBytes) return false;
  width_ = width;
  height_ = height;
  bits_ = bits;
  rowBytes_ = static_cast<uint32_t>(rowBytes);
  if (bits == 16) channels_ = kChannels555;
  palette_.assign(bits <= 8 ? size_t{1} << bits : 0, 0);
  return true;
}

bool jBitmap::CreateAlpha() {
  alpha_.Free();
  const uint64_t size = static_cast<uint64_t>(width_) * static_cast<uint64_t>(height_);
  return size <= kMaxBytes && alpha_.Extend(static_cast<uint32_t>(size));
}

// A bitmap without an alpha plane is drawn faster, so one that is opaque everywhere loses it.
void jBitmap::DropOpaqueAlpha() {
  if (std::all_of(alpha_.begin(), alpha_.end(), [](uint8_t alpha) { return alpha == 255; })) alpha_.Free();
}

bool jBitmap::GrabFromContext(const jGraphics& g, int x, int y, int width, int height) {
  *this = {};
  if (x >= g.GetWidth() || y >= g.GetHeight() || int64_t{x} + width < 0 || int64_t{y} + height < 0) return false;
  x = std::max(x, 0);
  y = std::max(y, 0);
  width = std::min(width, g.GetWidth() - x);
  height = std::min(height, g.GetHeight() - y);
  jBitmap grabbed;
  if (!grabbed.SetFormat(width, height, 16) || !grabbed.CreatePixels()) return false;
  grabbed.channels_ = kSurfaceChannels;
  for (int row = 0; row < height; ++row) {
    std::memcpy(grabbed.pixels_.Data() + size_t{grabbed.rowBytes_} * static_cast<size_t>(row), g.GetRow(y + row) + x,
                static_cast<size_t>(width) * 2);
  }
  *this = std::move(grabbed);
  return true;
}

void jBitmap::SetColorKey(uint32_t color) {
  if (IsEmpty() || !CreateAlpha()) return;
  // A bitmap of 16 bits is compared only in the bits that its pixels have.
  const uint32_t told = bits_ == 16 ? ColorBits(channels_) : 0xFFFFFF;
  for (int y = 0; y < height_; ++y) {
    uint8_t* alpha = alpha_.Data() + static_cast<size_t>(y) * static_cast<size_t>(width_);
    ReadColors(*this, y, width_, FromColumn(0),
               [=](int x, uint32_t pixel) { alpha[x] = (pixel ^ color) & told ? 255 : 0; });
  }
  DropOpaqueAlpha();
}

bool jBitmap::SetAlphaMask(const jBitmap& mask, MaskFlip flip) {
  if (IsEmpty() || mask.bits_ != 8 || !CreateAlpha()) return false;
  const auto step = [](int from, int to) {
    return RatioWalk(static_cast<uint64_t>(from), static_cast<uint64_t>(to), 0, 0);
  };
  RatioWalk row = step(mask.height_, height_);
  for (int i = 0; i < height_; ++i, row.Next()) {
    const int y = flip == kRowsReversed ? height_ - 1 - i : i;
    uint8_t* alpha = alpha_.Data() + static_cast<size_t>(y) * static_cast<size_t>(width_);
    const uint8_t* indices = mask.GetRow(static_cast<int>(row.Value()));
    RatioWalk column = step(mask.width_, width_);
    for (int x = 0; x < width_; ++x, column.Next()) alpha[x] = Grey(mask.palette_[indices[column.Value()]]);
    if (flip == kColumnsReversed) std::reverse(alpha, alpha + width_);
  }
  DropOpaqueAlpha();
  return true;
}

bool jBitmap::SetAlpha(std::span<const uint8_t> alpha) {
  if (IsEmpty() || alpha.size() != static_cast<size_t>(width_) * height_ || !CreateAlpha()) return false;
  std::ranges::copy(alpha, alpha_.Data());
  DropOpaqueAlpha();
  return true;
}

void jBitmap::ScalePalette(double factor) {
  if (bits_ != 8) return;
  const auto scaled = [factor](uint32_t channel) { return uint32_t{SaturateCast<uint8_t>((channel & 0xFF) * factor)}; };
  for (uint32_t& color : palette_) color = scaled(color) | scaled(color >> 8) << 8 | scaled(color >> 16) << 16;
}

uint32_t jBitmap::ColorAt(int x, int y) const {
  uint32_t color = 0;
  ReadColors(*this, y, 1, FromColumn(x), [&color](int, uint32_t read) { color = read; });
  return color;
}

uint16_t jBitmap::PixelAt(int x, int y) const {
  return bits_ == 16 ? WordAt(GetRow(y), x) : ColorToPixel(ColorAt(x, y));
}
