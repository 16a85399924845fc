// The picture between two threads: one hands over finished parts of it, the other takes what has changed and shows it.
// For the platform's own use.
#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "platform/Window.h"

namespace platform {

struct Picture {
  Size size;
  std::vector<uint16_t> pixels;  // 5-6-5, rows without gaps
};

// A thread that finds the buffer locked waits only for a copy in memory, never for the display.
class FrameBuffer {
public:
  // Keeps the part of the picture that still fits. New areas repeat the old border's colours, or are black at first.
  void Resize(Size size);
  // Copies the rectangle to the same place in the buffer, cut to the buffer's size.
  void Put(const uint16_t* pixels, int stride, PixelRect rect);
  // Marks the whole picture as changed for the next Take.
  void Touch();
  // Brings `shown`, which has seen every Take so far, up to date. False when nothing has changed.
  bool Take(Picture& shown, PixelRect& changed);

private:
  void Grow(PixelRect rect);

  std::mutex mutex_;
  Picture picture_;
  PixelRect changed_;  // empty when nothing is new
};

}  // namespace platform
