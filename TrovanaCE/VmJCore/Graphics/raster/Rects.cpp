// Plain rectangles, frames and straight lines.
#include <algorithm>

#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"

namespace {

uint32_t Opacity(int opacity) { return static_cast<uint32_t>(std::clamp(opacity, 0, 256)); }

}  // namespace

// Blends the part of the area that lies in the clip. All four bounds are inclusive.
void jGraphics::BlendArea(const MapRect& area, uint16_t pixel, uint32_t opacity) {
  const int left = std::max(area.left, clip_.left), right = std::min(area.right, clip_.right - 1);
  const int top = std::max(area.top, clip_.top), bottom = std::min(area.bottom, clip_.bottom - 1);
  if (left > right) return;
  for (int y = top; y <= bottom; ++y) {
    if (opacity == 256) {
      FillSpan(GetRow(y) + left, right - left + 1, pixel);
    } else {
      BlendSpan(GetRow(y) + left, right - left + 1, pixel, opacity);
    }
  }
}

void jGraphics::FillRect(const MapRect& rect, uint32_t color) {
  const auto [left, right] = std::minmax(rect.left, rect.right);
  const auto [top, bottom] = std::minmax(rect.top, rect.bottom);
  if (top < bottom) BlendArea({left, top, right, bottom - 1}, PixelOf(color), 256);
}

void jGraphics::FillRectAlpha(const MapRect& rect, uint32_t color, int opacity) {
  if (opacity >= 256) return FillRect(rect, color);
  BlendArea(rect, PixelOf(color), Opacity(opacity));
}

void jGraphics::DrawRect(const MapRect& rect, uint32_t color) { DrawRectAlpha(rect, color, 256); }

void jGraphics::DrawRectAlpha(const MapRect& rect, uint32_t color, int opacity) {
  const auto [left, top, right, bottom] = rect;
  const uint16_t pixel = PixelOf(color);
  const uint32_t share = Opacity(opacity);
  BlendArea({left, top, left, bottom}, pixel, share);
  if (right != left) BlendArea({right, top, right, bottom}, pixel, share);
  // The vertical sides include the corners, so the horizontal ones leave them out and no pixel is blended twice.
  const int inset = share < 256 ? 1 : 0;
  const int first = std::clamp(left, -1, width_) + inset, last = std::clamp(right, -1, width_) - inset;
  BlendArea({first, top, last, top}, pixel, share);
  if (bottom != top) BlendArea({first, bottom, last, bottom}, pixel, share);
}

void jGraphics::DrawHLine(int x0, int x1, int y, uint32_t color) {
  const int left = std::max(std::min(x0, x1), 0), right = std::min(std::max(x0, x1), width_ - 1);
  if (y >= 0 && y < height_ && left <= right) FillSpan(GetRow(y) + left, right - left + 1, PixelOf(color));
}

void jGraphics::DrawVLine(int x, int y0, int y1, uint32_t color) {
  const int top = std::max(std::min(y0, y1), 0), bottom = std::min(std::max(y0, y1), height_ - 1);
  if (x < 0 || x >= width_) return;
  const uint16_t pixel = PixelOf(color);
  for (int y = top; y <= bottom; ++y) GetRow(y)[x] = pixel;
}
