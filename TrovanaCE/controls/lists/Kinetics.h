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

  // The mean speed of the whole run, signed like its direction; 0 when no time has passed.
  double MeanSpeed() const;
  // The signed speed with which the list goes on after the release, or 0 when the drag was no flick. On a wider screen
  // the finger has to be faster and go farther.
  double EstimateFling(double screenWidthMm) const;

private:
  struct Sample {
    uint32_t timeMs = 0;   // Since the sample before.
    int32_t distance = 0;  // Never negative.
  };

  std::vector<Sample> samples_;
  int32_t startY_ = 0;
  uint32_t startTick_ = 0;
  int32_t lastY_ = 0;
  uint32_t lastTick_ = 0;
  int32_t direction_ = 0;  // 1 down the screen, -1 up, 0 before the first move.
};

// A list that glides. It starts at twice the speed of the release and loses half of that every 346 ms.
class Fling {
public:
  Fling(double releaseSpeed, uint32_t releaseTick, uint32_t startTick)
      : releaseSpeed_(releaseSpeed), startTick_(startTick), lastStepTick_(releaseTick) {}

  // The pixels to move by now, which may be 0. Empty when the fling is over.
  std::optional<int32_t> Step(uint32_t tick);
  double Speed() const { return speed_; }

private:
  double releaseSpeed_;
  double speed_ = releaseSpeed_;
  double lastMove_ = 0;
  uint32_t startTick_;
  uint32_t lastStepTick_;
};
