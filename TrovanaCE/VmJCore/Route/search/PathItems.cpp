#include "VmJCore/Route/search/PathItems.h"

#include <algorithm>

namespace {

// Of the element at an end of a path, or at both, in 255ths of it.
uint32_t CoveredPart(int32_t way, const jRoadPoint* start, const jRoadPoint* finish) {
  const int32_t first = way > 0 ? 0 : 255;
  const int32_t from = start ? start->position : first;
  const int32_t to = finish ? finish->position : 255 - first;
  return static_cast<uint32_t>(std::abs(to - from));
}

}  // namespace

std::vector<jPathItem> MakeItems(const jNdxGraph& graph, const jNdxCache& cache, std::span<const int32_t> ways,
                                 const jRoadPoint& start, const jRoadPoint& finish) {
  std::vector<jPathItem> items(ways.size());
  for (size_t i = 0; i < items.size(); ++i) {
    jPathItem& item = items[i];
    item.way = ways[i];
    const uint32_t element = static_cast<uint32_t>(std::abs(item.way));
    item.street = cache.Street(element);
    item.length = item.coveredLength = graph.Length(element);
    const bool isStart = i + 1 == items.size(), isFinish = i == 0;
    if (!isStart && !isFinish) continue;
    const uint64_t part = CoveredPart(item.way, isStart ? &start : nullptr, isFinish ? &finish : nullptr);
    item.coveredLength = std::max(1u, static_cast<uint32_t>(part * item.length / 255));
  }
  return items;
}

void SetTime(jPathItem& item, uint32_t timeUnits) {
  constexpr double kMaxSpeedKmh = 120;
  item.timeUnits = timeUnits;
  item.time = timeUnits / 64.0;
  item.speed = std::clamp(item.length / std::max(item.time, 1e-12), 0.01, kMaxSpeedKmh) / 3.6;
}
