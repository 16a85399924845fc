// Times the car's passage over each way, for the traffic service, and notices when it has long stood on one, which may be
// a jam. Core thread only.
#pragma once

#include <optional>
#include <vector>

#include "VmJCore/Route/follow/EdgeState.h"

// A jam that the driver reports has nothing but its way.
struct PassageRecord {
  int32_t way = 0;
  uint32_t routeReference = 0;  // the time that the route reckoned with, in its path item's units; 0 off the route
  uint32_t entryTick = 0;
  uint32_t exitTick = 0;
  uint8_t entryPercent = 0;  // of the way's length
  uint8_t exitPercent = 0;
};

class PassageLog {
public:
  // With `trace` each passage gets a line in the error log.
  explicit PassageLog(bool trace) : trace_(trace) {}

  // The car is on another way from now on.
  void Begin(uint32_t routeReference);
  // After each update of the current way's state.
  void Observe(const TrackScale& scale, const EdgeState& state, const TrackFix& fix);
  // Once for each fix: looks for a standstill, and records a long passage piece by piece.
  void Check(const TrackScale& scale, const EdgeState& state, uint32_t tick);
  // The car has left the way. Returns when it was last seen there.
  std::optional<uint32_t> Close(const TrackScale& scale, const EdgeState& state);
  // The time before the car next drives isn't part of a passage.
  void ForgetMovement() { movingSeen_ = false; }

  // The oldest first. When nobody takes them, the oldest are dropped.
  bool PopPassage(PassageRecord& passage);
  // The car wasn't driven so far.
  void ClearPassages() {
    queue_.clear();
    entry_ = standstill_ = {};
    ForgetMovement();
  }

  // True once for each standstill about which the driver should be asked.
  bool TakeJamSuspicion();
  void AnswerJamSuspicion(bool isJam);

private:
  bool CheckStandstill(const TrackScale& scale, const EdgeState& state, uint32_t tick);
  void Record(const TrackScale& scale, const EdgeState& state, const EdgeObservation& exit, bool forced);
  void Push(const PassageRecord& passage);

  bool trace_;
  std::vector<PassageRecord> queue_;
  uint32_t routeReference_ = 0;
  EdgeObservation entry_;
  EdgeObservation standstill_;
  bool movingSeen_ = false;

  int32_t askedWay_ = 0;
  uint32_t askedTick_ = 0;
  int32_t answeredWay_ = 0;
  bool shouldAsk_ = false;
};
