#include "VmJCore/Graphics/jGraphics.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "VmJCore/Graphics/raster/PixelBlock.h"
#include "core/CoreContext.h"

namespace {

constexpr int kMaxSide = 16384;  // This limit keeps a surface's coordinates in sixteenths far from overflow.

}  // namespace

std::unique_ptr<jGraphics> jGraphics::Create(const jFontSet* fonts, int width, int height) {
  if (width <= 0 || height <= 0 || width > kMaxSide || height > kMaxSide) return nullptr;
  const int stride = (width + 1) & ~1;
  // The last block of a row may reach into the next one, and that of the spare row past the end.
  const size_t size = static_cast<size_t>(stride) * static_cast<size_t>(height + 1) + kBlock;
  Pixels pixels(static_cast<uint16_t*>(jMemCalloc(size, sizeof(uint16_t), "jGraphics", __LINE__)));
  if (!pixels) return nullptr;
  try {
    return std::unique_ptr<jGraphics>(new jGraphics(fonts, stride, height, std::move(pixels)));
  } catch (const std::bad_alloc&) { return nullptr; }
}

jGraphics::jGraphics(const jFontSet* fonts, int width, int height, Pixels pixels)
    : width_(width),
      height_(height),
      pixels_(std::move(pixels)),
      clip_{0, 0, width, height},
      fonts_(fonts),
      maskStride_((width + 7) / 8),
      mask_(static_cast<size_t>(maskStride_) * static_cast<size_t>(height + 1)),
      coverage_(width) {}

void jGraphics::SetClip(const MapRect& clip) {
  clip_ = {std::max(clip.left, 0), std::max(clip.top, 0), std::clamp(clip.right, 0, width_),
           std::clamp(clip.bottom, 0, height_)};
}

void jGraphics::Clear(uint32_t color) { FillSpan(GetRow(0), width_ * height_, ColorToPixel(color)); }

void jGraphics::CopySurface(const jGraphics& source) {
  const int rows = std::min(height_, source.height_);
  const size_t width = static_cast<size_t>(std::min(width_, source.width_));
  for (int y = 0; y < rows; ++y) std::memmove(GetRow(y), source.GetRow(y), width * sizeof(uint16_t));
}

bool jGraphics::Blit(const jGraphics& source, const MapRect& from, int x, int y, const uint32_t* transparentColor) {
  const int left = std::max(from.left, 0), top = std::max(from.top, 0);
  const int right = std::min(from.right, source.width_), bottom = std::min(from.bottom, source.height_);
  if (right <= left || bottom <= top) return false;
  const int columns = right - left;
  if (x < 0 || x > width_ - columns) return false;
  const int rows = static_cast<int>(std::min<int64_t>(bottom - top, int64_t{height_} - y));
  const uint16_t transparent = transparentColor ? ColorToPixel(*transparentColor) : 0;
  for (int row = std::max(0, -std::max(y, -rows)); row < rows; ++row) {
    const uint16_t* in = source.GetRow(top + row) + left;
    uint16_t* out = GetRow(y + row) + x;
    if (!transparentColor) {
      std::memmove(out, in, static_cast<size_t>(columns) * sizeof(uint16_t));
      continue;
    }
    for (int i = 0; i < columns; ++i) out[i] = in[i] == transparent ? out[i] : in[i];
  }
  return true;
}

bool jGraphics::ScrollRows(const MapRect& block, int dy) {
  const int left = std::max(block.left, 0), top = std::max(block.top, 0);
  const int right = std::min(block.right, width_ - 1), bottom = std::min(block.bottom, height_ - 1);
  if (right < left || bottom < top) return false;
  const size_t size = static_cast<size_t>(right - left + 1) * sizeof(uint16_t);
  const auto move = [&](int y) {
    const int64_t to = int64_t{y} + dy;
    if (dy < 0 ? to < clip_.top : to >= clip_.bottom) return;
    std::memmove(GetRow(static_cast<int>(to)) + left, GetRow(y) + left, size);
  };
  // The rows are moved in the order that reads each one before it is overwritten.
  if (dy < 0) {
    for (int y = top; y <= bottom; ++y) move(y);
  } else {
    for (int y = bottom; y >= top; --y) move(y);
  }
  return true;
}

bool jGraphics::Present() {
  FrameSink* sink = GetCoreContext().frameSink;
  return sink && sink->Present(*this, clip_);
}

void jGraphics::ClearMask(bool on) { std::fill(mask_.begin(), mask_.end(), static_cast<uint8_t>(on ? 0xFF : 0)); }
