#include "VmJCore/Route/traffic/ElasticTail.h"

#include <algorithm>
#include <cmath>

#include "VmJCore/Route/result/RouteRecord.h"

namespace {

constexpr double kFastest = 120.1;
// An old way over a closed road has to come out slower than any new one.
constexpr double kSlowestOfNew = 0.1, kSlowestOfOld = 1e-10;
constexpr double kGainStepSec = 60, kCommonStepSec = 360;

// One of a way's elements.
struct Place {
  size_t record = 0;
  size_t item = 0;
};

struct Tail {
  double lengthM = 0;
  double timeSec = 0;
};

Place ElementBefore(std::span<const jRouteRecord> way, Place place) {
  if (place.item > 0) return {place.record, place.item - 1};
  return {place.record - 1, way[place.record - 1].items.size() - 1};
}

// From this element on, of which only so much counts.
Tail SumPathTail(std::span<const jRouteRecord> way, Place first, uint32_t firstLength, double slowest) {
  Tail tail;
  for (size_t i = first.record; i < way.size(); ++i) {
    Tail units;
    for (size_t k = i == first.record ? first.item : 0; k < way[i].items.size(); ++k) {
      const jPathItem& item = way[i].items[k];
      const uint32_t length = i == first.record && k == first.item ? firstLength : item.coveredLength;
      units.lengthM += length;
      units.timeSec += length / std::clamp(item.speed, slowest, kFastest);
    }
    tail.lengthM += units.lengthM * way[i].MetresPerUnit();
    tail.timeSec += units.timeSec * way[i].MetresPerUnit();
  }
  return tail;
}

}  // namespace

bool ElasticTail(std::span<const jRouteRecord> made, std::span<const jRouteRecord> old) {
  // The numbers of another chart's roads mean nothing here.
  if (made[0].chart != old[0].chart || made[0].layer != old[0].layer) return false;
  const auto carsPlace = std::ranges::find(old[0].ways, made[0].ways.front());
  if (carsPlace == old[0].ways.end()) return false;

  Place madeFork, oldFork = {0, static_cast<size_t>(carsPlace - old[0].ways.begin())};
  const auto isAtEnd = [](std::span<const jRouteRecord> way, Place place) {
    return place.item == way[place.record].ways.size();
  };
  const auto isOver = [&](std::span<const jRouteRecord> way, Place place) {
    return isAtEnd(way, place) && place.record + 1 == way.size();
  };
  for (;;) {
    const jRouteRecord &madeHere = made[madeFork.record], &oldHere = old[oldFork.record];
    if (madeHere.chart != oldHere.chart || madeHere.layer != oldHere.layer) break;
    while (!isAtEnd(made, madeFork) && !isAtEnd(old, oldFork) &&
           madeHere.ways[madeFork.item] == oldHere.ways[oldFork.item]) {
      ++madeFork.item;
      ++oldFork.item;
    }
    if (isOver(made, madeFork) || isOver(old, oldFork)) return true;
    if (!isAtEnd(made, madeFork) || !isAtEnd(old, oldFork)) break;
    madeFork = {madeFork.record + 1, 0};
    oldFork = {oldFork.record + 1, 0};
  }

  // A way that comes back to its first road says nothing of where the car is on it.
  const auto comesBack = [](const jRouteRecord& record) { return record.ways.front() == record.ways.back(); };
  if (comesBack(made[0]) || comesBack(old[0])) return false;

  // The tails begin with the last common element, whose time includes the turn.
  const Place madeFirst = ElementBefore(made, madeFork), oldFirst = ElementBefore(old, oldFork);
  const uint32_t firstLength = made[madeFirst.record].items[madeFirst.item].coveredLength;
  const Tail madeTail = SumPathTail(made, madeFirst, firstLength, kSlowestOfNew);
  const Tail oldTail = SumPathTail(old, oldFirst, firstLength, kSlowestOfOld);
  if (oldTail.timeSec < madeTail.timeSec) return true;

  double madeSec = 0;
  for (const jRouteRecord& record : made) madeSec += record.timeSec;
  const double commonSec = std::max(madeSec - madeTail.timeSec, 0.0);
  const double thresholdSec = (std::floor(commonSec / kCommonStepSec + 0.5) + 1) * kGainStepSec;
  return oldTail.timeSec - madeTail.timeSec < thresholdSec && madeTail.lengthM >= oldTail.lengthM;
}
