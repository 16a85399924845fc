// Takes loops and detours out of found paths. Where costs are nearly equal, a path may leave a road and come back to it, or
// go round a block that a short street cuts across, and drivers wonder why. This pass looks a few elements ahead. It goes by
// lengths alone, whatever the path was searched for: a path never gets longer, but a fastest one may lose a little time.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/CostModels.h"
#include "VmJCore/Route/RouteTypes.h"

template <class Cost>
class PathShortcuts {
public:
  PathShortcuts(const jNdxGraph& graph, const jNdxCache& cache, const Cost& cost, const jRoadPoint& finish)
      : graph_(graph), cache_(cache), cost_(cost), finish_(finish) {}

  // From the start to the finish.
  void Apply(std::vector<int32_t>& ways) {
    for (size_t i = 0; i + 2 < ways.size(); ++i) ShortenAfter(ways, i);
  }

private:
  static constexpr size_t kAhead = 12;
  static constexpr size_t kMaxTurns = 12;
  static constexpr uint32_t kMaxShortcut = 10000;  // sheet units
  static constexpr uint32_t kMinSpeedKmh = 6;

  struct Turns {
    std::array<int32_t, kMaxTurns> ways;
    size_t count = 0;
  };

  void ShortenAfter(std::vector<int32_t>& ways, size_t i) {
    const Turns turns = TurnsFrom(ways[i]);
    for (size_t k = turns.count; k-- > 0;) {
      const int32_t next = turns.ways[k];
      if (next == ways[i + 1]) continue;
      if (const size_t again = FindAhead(ways, i, next)) {
        ways.erase(ways.begin() + i + 1, ways.begin() + again);
        return;
      }
      if (EndWith(ways, i, {&next, 1}) || CutAcross(ways, i, next)) return;
    }
  }

  // By one element that leads back to the path.
  bool CutAcross(std::vector<int32_t>& ways, size_t i, int32_t across) {
    const uint32_t length = LengthOf(across);
    if (length > kMaxShortcut || graph_.IsClosed(graph_.StateOf(-across)) || cache_.SpeedKmh(across) < kMinSpeedKmh) {
      return false;
    }
    const auto isWorth = [&](size_t end) {
      return uint64_t{length} * 12 < SumOf({ways.begin() + i + 1, ways.begin() + end}) * 10;
    };
    const Turns turns = TurnsFrom(across);
    for (size_t k = turns.count; k-- > 0;) {
      const int32_t back = turns.ways[k];
      if (const size_t again = FindAhead(ways, i, back)) {
        if (!isWorth(again)) continue;
        ways[i + 1] = across;
        ways.erase(ways.begin() + i + 2, ways.begin() + again);
        return true;
      }
      const int32_t ending[] = {across, back};
      if (isWorth(ways.size()) && EndWith(ways, i, ending)) return true;
    }
    return false;
  }

  // Reaches the finish from the other end of its element, if that isn't farther and the side of the road doesn't matter.
  bool EndWith(std::vector<int32_t>& ways, size_t i, std::span<const int32_t> ending) {
    if (ways.back() != -ending.back() || finish_.oneDirection) return false;
    const auto length = [this](std::span<const int32_t> end) {
      const int32_t last = end.back();
      const uint32_t passed = last > 0 ? finish_.position : 255u - finish_.position;
      return SumOf(end.first(end.size() - 1)) + uint64_t{LengthOf(last)} * passed / 255;
    };
    if (length(ending) > length({ways.begin() + i + 1, ways.end()})) return false;
    ways.resize(i + 1);
    ways.insert(ways.end(), ending.begin(), ending.end());
    return true;
  }

  // 0 when it doesn't come soon.
  static size_t FindAhead(const std::vector<int32_t>& ways, size_t i, int32_t way) {
    const size_t end = std::min(i + kAhead, ways.size());
    for (size_t k = i + 3; k < end; ++k) {
      if (ways[k] == way) return k;
    }
    return 0;
  }

  Turns TurnsFrom(int32_t way) {
    Turns turns;
    ForEachTurn(graph_, cost_, graph_.StateOf(way), [&](uint32_t target, uint32_t) {
      const bool isOpen = cost_.Part(target, graph_.States()[target]) < kNeverCost;
      if (isOpen && turns.count < kMaxTurns) turns.ways[turns.count++] = graph_.WayOf(target);
    });
    return turns;
  }

  uint32_t LengthOf(int32_t way) const { return graph_.Length(static_cast<uint32_t>(std::abs(way))); }
  uint64_t SumOf(std::span<const int32_t> ways) const {
    uint64_t sum = 0;
    for (const int32_t way : ways) sum += LengthOf(way);
    return sum;
  }

  const jNdxGraph& graph_;
  const jNdxCache& cache_;
  Cost cost_;
  const jRoadPoint& finish_;
};
