#include "VmJCore/Route/follow/PassageLog.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "TrUtils/NumCast.h"
#include "TrUtils/Timers.h"
#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/roads/MapRouter.h"

namespace {

constexpr size_t kMaxQueued = 4096;
constexpr double kStandstillM = 50;
constexpr uint32_t kLongStandstillMs = 180'000;
constexpr uint32_t kAskAgainMs = 3'600'000;
constexpr uint32_t kLongPassageMs = 120'000;
constexpr uint32_t kMinPassageMs = 750;
constexpr uint32_t kStandstillCountsMs = 10'000;

// The last moment at which everything spoke for the way.
const EdgeObservation* FindExit(const EdgeState& state) {
  if (!state.headingAgrees.isMade) return nullptr;
  const EdgeObservation* exit = &state.headingAgrees;
  for (const EdgeObservation* seen : {&state.progress, &state.insideOrJustBefore, &state.inside, &state.near}) {
    const int32_t later = static_cast<int32_t>(seen->tick - exit->tick);
    if (seen->isMade && (later < 0 || (later == 0 && seen->along < exit->along))) exit = seen;
  }
  return exit;
}

}  // namespace

void PassageLog::Begin(uint32_t routeReference) {
  routeReference_ = routeReference;
  entry_ = standstill_ = {};
}

void PassageLog::Observe(const TrackScale& scale, const EdgeState& state, const TrackFix& fix) {
  const EdgeObservation now = {true, fix.tick, state.along};
  if (!entry_.isMade || !movingSeen_) entry_ = now;
  if (fix.speedKmh >= kFastKmh * scale.speedFactor) movingSeen_ = true;
  if (fix.speedKmh < kCreepingKmh * scale.speedFactor && movingSeen_ && !standstill_.isMade) standstill_ = now;
}

void PassageLog::Check(const TrackScale& scale, const EdgeState& state, uint32_t tick) {
  if (CheckStandstill(scale, state, tick) || !entry_.isMade || TicksBetween(entry_.tick, tick) < kLongPassageMs) return;
  const EdgeObservation* exit = FindExit(state);
  if (!exit || (standstill_.isMade && TicksBetween(standstill_.tick, exit->tick) > kStandstillCountsMs)) return;
  Record(scale, state, *exit, false);
}

// True while the standstill is a long one.
bool PassageLog::CheckStandstill(const TrackScale& scale, const EdgeState& state, uint32_t tick) {
  if (!standstill_.isMade) return false;
  const bool isLong = TicksBetween(standstill_.tick, tick) > kLongStandstillMs;
  const bool isUnexplained = isLong && answeredWay_ != state.way;
  if (std::fabs(state.along - standstill_.along) > scale.ToUnits(kStandstillM)) {
    standstill_ = {};
    movingSeen_ = true;
    if (isUnexplained) entry_ = {true, tick, state.along};  // the car was parked, not held up
  } else if (isUnexplained && movingSeen_ && (askedWay_ != state.way || tick - askedTick_ >= kAskAgainMs)) {
    askedWay_ = state.way;
    askedTick_ = tick;
    shouldAsk_ = true;
  }
  return isLong;
}

std::optional<uint32_t> PassageLog::Close(const TrackScale& scale, const EdgeState& state) {
  const EdgeObservation* exit = FindExit(state);
  if (!exit) return {};
  Record(scale, state, *exit, true);
  return exit->tick;
}

void PassageLog::Record(const TrackScale& scale, const EdgeState& state, const EdgeObservation& exit, bool forced) {
  const double length = state.Length();
  const uint32_t ms = TicksBetween(entry_.tick, exit.tick);
  if (!entry_.isMade || ms < kMinPassageMs || !(length > 0) || scale.router.Source().IsSubRouter()) return;
  const double driven = std::clamp(exit.along - entry_.along, 0.0, length), drivenM = driven * scale.metresPerUnit;
  const bool endsSoon = length < scale.ToUnits(1000) && exit.along > 0.8 * length;
  if (driven < 0.05 * length || (!forced && endsSoon)) return;

  const double from = std::round(entry_.along * 100 / length + 0.5), to = std::round(exit.along * 100 / length + 0.5);
  if (from >= 100 || to <= 0 || to <= from) return;
  // What lies before the way's start or past its end is cut off, in time too.
  const double entry = std::max(from, 0.0), leave = std::min(to, 100.0);
  const auto tickAt = [&](double percent) {
    return entry_.tick + RoundCast<uint32_t>(ms * (percent - from) / (to - from));
  };
  const PassageRecord passage = {state.way,     routeReference_,           tickAt(entry),
                                 tickAt(leave), RoundCast<uint8_t>(entry), RoundCast<uint8_t>(leave)};
  const bool isKept = leave - entry >= 30 || drivenM >= 40;
  if (isKept) Push(passage);
  entry_ = {};
  if (!trace_) return;
  LogPrintf("edge %d ok:%d -> %.1f sec %.1f met %.1f km/h st %d%% fn %d%% ticks:[%u..%u]", state.way, isKept,
            ms / 1000.0, drivenM, CalcSpeedKmh(drivenM, ms / 1000.0), passage.entryPercent, passage.exitPercent,
            passage.entryTick, passage.exitTick);
}

void PassageLog::Push(const PassageRecord& passage) {
  queue_.reserve(kMaxQueued);
  if (queue_.size() == kMaxQueued) queue_.erase(queue_.begin(), queue_.begin() + kMaxQueued / 2);
  queue_.push_back(passage);
}

bool PassageLog::PopPassage(PassageRecord& passage) {
  if (queue_.empty()) return false;
  passage = queue_.front();
  queue_.erase(queue_.begin());
  return true;
}

bool PassageLog::TakeJamSuspicion() { return std::exchange(shouldAsk_, false); }

void PassageLog::AnswerJamSuspicion(bool isJam) {
  if (askedWay_ == 0 || !isJam) return;
  answeredWay_ = askedWay_;
  Push({.way = askedWay_});
}
