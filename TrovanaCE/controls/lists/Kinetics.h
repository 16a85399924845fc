// The arithmetic of a fling: how fast the finger was when it left the screen, and how the list slows down afterwards.
//
// Positions are pixels down the screen, times are ticks in milliseconds, speeds are pixels per second.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

// Records the last straight run of a drag.
class DragRecord {
public:
  void Start(int32_t y, uint32_t tick);
  void RecordMove(int32_t y, uint32_t tick);

  // Returns the signed speed with which the list goes on after the release, or 0 when the drag was no flick. On a wider
  // screen the finger has to be faster and go farther.
  double EstimateFling(double screenWidthMm) const;

private:
  struct Sample {
    uint32_t timeMs = 0;   // It counts from the previous sample.
    int32_t distance = 0;  // It is never negative.
  };

  std::vector<Sample> samples_;
  int32_t lastY_ = 0;
  uint32_t lastTick_ = 0;
  int32_t direction_ = 0;  // It is 1 down the screen, -1 up, and 0 before the first move.
};

// The motion of a gliding list. It starts at twice the speed of the release, and its speed halves every 346 ms.
class Fling {
public:
  Fling(double releaseSpeed, uint32_t releaseTick, uint32_t startTick)
      : releaseSpeed_(releaseSpeed), startTick_(startTick), lastStepTick_(releaseTick) {}

  // Returns the pixels to move by now, which may be 0. Returns nothing when the fling is over.
  std::optional<int32_t> Step(uint32_t tick);
  double Speed() const { return speed_; }

private:
  double releaseSpeed_;
  double speed_ = releaseSpeed_;
  double lastMove_ = 0;
  uint32_t startTick_;
  uint32_t lastStepTick_;
};
