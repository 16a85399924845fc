// Tracks how long the map's frames take on this device, in ms, so that animations use as many frames as it can draw.
#pragma once

#include <algorithm>
#include <cstdint>

#include "View/MapLayer.h"
#include "platform/Clock.h"

// The shortest time between frames. Drawing more often would only cost power.
constexpr uint32_t kPictureMs = 16;
// A device counts as fast when a full frame takes less than this.
constexpr uint32_t kFastFrameMs = 10;

// Waits until so much time has passed since the tick.
inline void WaitSince(uint32_t tick, uint32_t ms) {
  const uint32_t passed = platform::TickCount() - tick;
  if (passed < ms) platform::Sleep(ms - passed);
}

class FrameTimes {
public:
  // Records a frame's duration. The style scale is 0 when the frame used the camera's own.
  void Add(UpdateLevel level, uint32_t ms, uint32_t styleScale) {
    if (level == kQuickFrame) {
      quick_ = Follow(quick_, ms, 50);
      if (middle_ == kUnknown) {
        middle_ = quick_;
      } else if (styleScale >= 300'000 && styleScale <= 1'000'000) {
        middle_ = middle_ / 2 + quick_ / 2;
      }
    } else if (level >= kFullFrame) {
      fullBefore_ = full_;
      full_ = Follow(full_, ms, 80);
      quick_ = full_ / 2 + 1;
      if (IsFast()) middle_ = quick_;  // such a device draws no quick pictures that could tell it
    }
  }

  // True when full frames are fast enough to make quick frames needless. A single slow frame doesn't change the answer,
  // since names must not flicker while the map moves.
  bool IsFast() const { return std::min(full_, fullBefore_) < kFastFrameMs; }
  // Returns the duration of a quick frame at the scales where a long zoom spends most of its time.
  uint32_t MiddleMs() const { return middle_; }
  // Returns how many frames an animation of this duration gets.
  uint32_t StepsIn(uint32_t ms) const { return std::min(ms / std::max(quick_ / 2 + 1, kPictureMs), 30u); }

private:
  static constexpr uint32_t kUnknown = 500;

  // Smooths the estimate, so that one slow frame counts only in part.
  static uint32_t Follow(uint32_t known, uint32_t ms, uint32_t floor) {
    const uint32_t limit = std::max(known + known / 2, floor);
    return ms <= limit ? ms + 1 : limit;
  }

  uint32_t quick_ = kUnknown;
  uint32_t full_ = kUnknown;
  uint32_t fullBefore_ = kUnknown;
  uint32_t middle_ = kUnknown;
};
