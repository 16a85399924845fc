#include "TrUtils/Timers.h"

#include "TrUtils/logs/ErrorLog.h"

ProfileScope::ProfileScope(const char* name, uint32_t thresholdMs, bool quiet)
    : name_(name), start_(platform::TickCount()), lapStart_(start_), threshold_(thresholdMs), quiet_(quiet) {
  if (name_ && threshold_ == 0 && quiet_) LogPrintf("%s %s %u", name_, "ST", start_);
}

ProfileScope::~ProfileScope() {
  const uint32_t now = platform::TickCount();
  const uint32_t elapsed = TicksBetween(start_, now);
  if (!name_ || elapsed < threshold_) return;
  const std::string at = quiet_ ? "" : "(at " + std::to_string(now) + ")";
  LogPrintf("%s %s %u tick(s) %s", name_, "FN", elapsed, at.c_str());
  if (lapCount_ == 0) return;
  std::string deltas = "deltas: ";
  for (uint32_t i = 0; i < lapCount_; ++i) deltas += std::to_string(laps_[i]) + " ";
  LogText(deltas);
}

void ProfileScope::Lap() {
  const uint32_t now = platform::TickCount();
  if (lapCount_ < kMaxLaps) laps_[lapCount_++] = TicksBetween(lapStart_, now);
  lapStart_ = now;
}

void GapProbe::Step(uint32_t id) {
  const uint32_t now = platform::TickCount();
  const uint32_t gap = TicksBetween(lastTick_, now);
  if (gap > maxGap_) {
    LogPrintf("%s (%u(0x%x) -> %u(0x%x)): Time gap %u (%u - %u) ticks", name_, lastId_, lastId_, id, id, gap, now,
              lastTick_);
  }
  lastTick_ = now;
  lastId_ = id;
}
