#include "controls/lists/Kinetics.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "TrUtils/NumCast.h"

namespace {

// The thresholds of a flick hold for a screen that is two inches wide, and grow with the width.
constexpr double kReferenceWidthMm = 50.8;
constexpr double kFlickSpeed = 40;
constexpr double kFlickDistance = 2;
constexpr uint32_t kFlickTimeMs = 30;
constexpr uint32_t kWindowMs = 300;  // Only the end of the drag counts.
constexpr size_t kFewestToSmooth = 4;
constexpr double kMaxReleaseSpeed = 4000;

constexpr double kDecayPerMs = 0.998;
constexpr double kStopSpeed = 5;
constexpr uint32_t kFlingTimeLimitMs = 1500;
constexpr double kMaxStepGrowth = 1.3;  // A step that comes late must not make the list jump.

// A distance and the time that it took.
struct Stretch {
  double distance = 0;
  double timeMs = 0;

  void Add(const Stretch& other) {
    distance += other.distance;
    timeMs += other.timeMs;
  }
  double Speed() const { return timeMs == 0 ? 0 : distance * 1000 / timeMs; }
};

// Returns the speed of one stretch, averaged with its neighbours when there are enough stretches.
double SmoothedSpeed(const std::vector<Stretch>& stretches, size_t i) {
  Stretch sum = stretches[i];
  if (stretches.size() < kFewestToSmooth) return sum.Speed();
  if (i > 0) sum.Add(stretches[i - 1]);
  if (i + 1 < stretches.size()) sum.Add(stretches[i + 1]);
  return sum.Speed();
}

}  // namespace

void DragRecord::Start(int32_t y, uint32_t tick) {
  samples_.clear();
  lastY_ = y;
  lastTick_ = tick;
  direction_ = 0;
}

void DragRecord::RecordMove(int32_t y, uint32_t tick) {
  const int32_t move = y - lastY_;
  const uint32_t timeMs = tick - lastTick_;
  if (direction_ == 0) {
    direction_ = move >= 1 ? 1 : -1;
  } else if (move == 0) {
    if (!samples_.empty()) samples_.back().timeMs += timeMs;
  } else {
    if ((move > 0) != (direction_ > 0)) {
      Start(lastY_, lastTick_);
      direction_ = move > 0 ? 1 : -1;
    }
    samples_.push_back({timeMs, std::abs(move)});
  }
  lastY_ = y;
  lastTick_ = tick;
}

double DragRecord::EstimateFling(double screenWidthMm) const {
  if (samples_.empty()) return 0;

  // Moves that arrived within one millisecond get the mean time of all.
  uint64_t totalMs = 0;
  for (const Sample& sample : samples_) totalMs += sample.timeMs;
  const uint64_t meanMs = totalMs / samples_.size();
  std::vector<Stretch> stretches;
  for (const Sample& sample : samples_) {
    stretches.push_back(
        {static_cast<double>(sample.distance), static_cast<double>(sample.timeMs == 0 ? meanMs : sample.timeMs)});
  }

  const double flickSpeed = screenWidthMm / kReferenceWidthMm * kFlickSpeed;
  const double flickDistance = std::floor(screenWidthMm / kReferenceWidthMm * kFlickDistance + 0.5);
  const bool rested = stretches.back().timeMs > kWindowMs && stretches.back().distance < flickDistance;
  if (rested) return 0;

  Stretch window;
  Stretch fast;
  size_t count = 0;
  for (size_t i = stretches.size(); i-- > 0 && window.timeMs <= kWindowMs; ++count) {
    window.Add(stretches[i]);
    if (SmoothedSpeed(stretches, i) >= flickSpeed) fast.Add(stretches[i]);
  }
  const bool longFlick = fast.timeMs > kFlickTimeMs && fast.distance > flickDistance;
  const bool quickFlick = count <= 2 && window.Speed() >= flickSpeed;
  return longFlick || quickFlick ? direction_ * std::min(window.Speed(), kMaxReleaseSpeed) : 0;
}

std::optional<int32_t> Fling::Step(uint32_t tick) {
  const uint32_t ageMs = tick - startTick_;
  speed_ = 2 * releaseSpeed_ * std::pow(kDecayPerMs, ageMs);
  if (std::abs(speed_) < kStopSpeed || ageMs > kFlingTimeLimitMs) return std::nullopt;

  double move = speed_ * (tick - lastStepTick_) * 0.001;
  if (std::abs(move) < 1) return 0;  // The time is kept for the next step.
  if (lastMove_ != 0 && std::abs(move) > kMaxStepGrowth * std::abs(lastMove_)) move = lastMove_;
  lastMove_ = move;
  lastStepTick_ = tick;
  return SaturateCast<int32_t>(move + (move < 0 ? -1 : 1));
}
