#include "platform/machine/Frame.h"

#include <algorithm>

namespace platform {

namespace {

bool IsEmpty(PixelRect rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

PixelRect Cut(PixelRect rect, Size size) {
  return {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, size.width),
          std::min(rect.bottom, size.height)};
}

void CopyRect(const uint16_t* from, int fromStride, uint16_t* to, int toStride, PixelRect rect) {
  for (int y = rect.top; y < rect.bottom; ++y) {
    const uint16_t* row = from + static_cast<ptrdiff_t>(y) * fromStride;
    std::copy(row + rect.left, row + rect.right, to + static_cast<ptrdiff_t>(y) * toStride + rect.left);
  }
}

}  // namespace

void FrameBuffer::Resize(Size size) {
  Picture resized{size, std::vector<uint16_t>(static_cast<size_t>(size.width) * size.height)};
  std::lock_guard lock(mutex_);
  const auto [width, height] = picture_.size;
  const int kept = std::min(width, size.width);
  // The new area is filled with the old picture's border pixels until the next picture arrives.
  for (int y = 0; y < size.height && kept > 0; ++y) {
    const uint16_t* from = &picture_.pixels[static_cast<size_t>(std::min(y, height - 1)) * width];
    uint16_t* to = &resized.pixels[static_cast<size_t>(y) * size.width];
    std::fill(std::copy(from, from + kept, to), to + size.width, from[kept - 1]);
  }
  picture_ = std::move(resized);
  changed_ = {0, 0, size.width, size.height};
}

void FrameBuffer::Put(const uint16_t* pixels, int stride, PixelRect rect) {
  std::lock_guard lock(mutex_);
  rect = Cut(rect, picture_.size);
  if (IsEmpty(rect)) return;
  CopyRect(pixels, stride, picture_.pixels.data(), picture_.size.width, rect);
  Grow(rect);
}

void FrameBuffer::Touch() {
  std::lock_guard lock(mutex_);
  changed_ = {0, 0, picture_.size.width, picture_.size.height};
}

bool FrameBuffer::Take(Picture& shown, PixelRect& changed) {
  std::lock_guard lock(mutex_);
  if (IsEmpty(changed_)) return false;
  if (shown.size != picture_.size) {
    shown = picture_;
    changed_ = {0, 0, picture_.size.width, picture_.size.height};
  } else {
    CopyRect(picture_.pixels.data(), picture_.size.width, shown.pixels.data(), shown.size.width, changed_);
  }
  changed = changed_;
  changed_ = {};
  return true;
}

void FrameBuffer::Grow(PixelRect rect) {
  if (IsEmpty(changed_)) {
    changed_ = rect;
    return;
  }
  changed_ = {std::min(changed_.left, rect.left), std::min(changed_.top, rect.top),
              std::max(changed_.right, rect.right), std::max(changed_.bottom, rect.bottom)};
}

}  // namespace platform
