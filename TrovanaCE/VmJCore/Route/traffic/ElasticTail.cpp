#include "VmJCore/Route/traffic/ElasticTail.h"

#include <algorithm>
#include <cmath>

#include "VmJCore/Route/result/RouteRecord.h"

namespace {

constexpr double kFastest = 120.1;
// An old way over a closed road has to come out slower than any new one.
constexpr double kSlowestOfNew = 0.1, kSlowestOfOld = 1e-10;
constexpr double kGainStepSec = 60, kCommonStepSec = 360;

struct Tail {
  double lengthM = 0;
  double timeSec = 0;
};

Tail SumPathTail(std::span<const jPathItem> items, uint32_t firstLength, double metresPerUnit, double slowest) {
  Tail units;
  for (const jPathItem& item : items) {
    const uint32_t length = &item == items.data() ? firstLength : item.coveredLength;
    units.lengthM += length;
    units.timeSec += length / std::clamp(item.speed, slowest, kFastest);
  }
  return {units.lengthM * metresPerUnit, units.timeSec * metresPerUnit};
}

}  // namespace

bool ElasticTail(const jRouteRecord& made, const jRouteRecord& old) {
  const auto isDegenerate = [](const jRouteRecord& r) { return r.IsEmpty() || r.ways.front() == r.ways.back(); };
  if (isDegenerate(made) || isDegenerate(old)) return false;
  const auto carsPlace = std::ranges::find(old.ways, made.ways.front());
  if (carsPlace == old.ways.end()) return false;
  const auto [madeFork, oldFork] = std::mismatch(made.ways.begin(), made.ways.end(), carsPlace, old.ways.end());
  if (madeFork == made.ways.end() || oldFork == old.ways.end()) return true;
  if (!made.camera) return false;

  // The tails begin with the last common element, whose time includes the turn.
  const auto madeItems = std::span(made.items).subspan(static_cast<size_t>(madeFork - made.ways.begin() - 1));
  const auto oldItems = std::span(old.items).subspan(static_cast<size_t>(oldFork - old.ways.begin() - 1));
  const uint32_t firstLength = madeItems.front().coveredLength;
  const Tail madeTail = SumPathTail(madeItems, firstLength, made.MetresPerUnit(), kSlowestOfNew);
  const Tail oldTail = SumPathTail(oldItems, firstLength, made.MetresPerUnit(), kSlowestOfOld);
  if (oldTail.timeSec < madeTail.timeSec) return true;

  const double commonSec = std::max(made.timeSec - madeTail.timeSec, 0.0);
  const double thresholdSec = (std::floor(commonSec / kCommonStepSec + 0.5) + 1) * kGainStepSec;
  return oldTail.timeSec - madeTail.timeSec < thresholdSec && madeTail.lengthM >= oldTail.lengthM;
}
