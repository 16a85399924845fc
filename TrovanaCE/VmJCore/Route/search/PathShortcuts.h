// Takes small loops and detours out of found paths. Where costs are nearly equal, a path may leave a road and come back to
// it, or go round a block that a short street cuts across, and drivers wonder why. This pass looks a few elements ahead. It
// makes paths shorter, and never dearer by more than a sharp turn costs: a few seconds, and nothing for the shortest way.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/search/CostModels.h"

template <class Cost>
class PathShortcuts {
public:
  PathShortcuts(const jNdxGraph& graph, const jNdxCache& cache, const Cost& cost, const jRoadPoint& start,
                const jRoadPoint& finish)
      : graph_(graph), cache_(cache), cost_(cost), start_(start), finish_(finish) {}

  // The ways must be ordered from the start to the finish.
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
      const size_t again = FindAhead(ways, i, next);
      const bool isShorter =
          again ? Replace(ways, i, again, {&next, 1}) : EndWith(ways, i, {&next, 1}) || CutAcross(ways, i, next);
      if (isShorter) return;
    }
  }

  // Tries a shortcut over a single element that rejoins the path.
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
      const int32_t instead[] = {across, turns.ways[k]};
      const size_t again = FindAhead(ways, i, instead[1]);
      if (!isWorth(again ? again : ways.size())) continue;
      if (again ? Replace(ways, i, again, instead) : EndWith(ways, i, instead)) return true;
    }
    return false;
  }

  // Reaches the finish from the other end of its element, if that isn't farther and the side of the road doesn't matter.
  bool EndWith(std::vector<int32_t>& ways, size_t i, std::span<const int32_t> ending) {
    if (ways.back() != -ending.back() || finish_.oneDirection) return false;
    const auto length = [this](std::span<const int32_t> end) {
      return SumOf(end.first(end.size() - 1)) + uint64_t{LengthOf(end.back())} * PassedOf(end.back(), finish_) / 255;
    };
    return length(ending) <= length({ways.begin() + i + 1, ways.end()}) && Replace(ways, i, ways.size() - 1, ending);
  }

  // Replaces the ways after way i, up to and including `last`, unless that makes the path too expensive.
  bool Replace(std::vector<int32_t>& ways, size_t i, size_t last, std::span<const int32_t> instead) {
    const auto first = ways.begin() + i + 1, end = ways.begin() + last + 1;
    const uint32_t left = i == 0 ? 255 - PassedOf(ways[0], start_) : 255;
    if (CostOf(ways[i], left, instead) > CostOf(ways[i], left, {first, end}) + cost_.DearestTurn()) return false;
    ways.erase(std::copy(instead.begin(), instead.end(), first), end);
    return true;
  }

  // Returns the cost from a way, of which `left` 255ths remain, over the next ways to the finish's position on the
  // last.
  uint64_t CostOf(int32_t way, uint32_t left, std::span<const int32_t> next) {
    uint64_t cost = 0;
    for (const int32_t& to : next) {
      ForEachTurn(graph_, cost_, graph_.StateOf(way), [&](uint32_t target, uint32_t turn) {
        if (target == graph_.StateOf(to)) cost += FirstTurn(cost_, turn, left);
      });
      left = 255;
      const uint32_t state = graph_.StateOf(to);
      const RoadState& road = graph_.States()[state];
      cost += &to == &next.back() ? uint64_t{PassedOf(to, finish_)} * cost_.Part(state, road) / 255
                                  : cost_.Drive(state, road);
      way = to;
    }
    return cost;
  }

  // Looks for the way among the next few after i. Returns 0 when it isn't there.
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

  static uint32_t PassedOf(int32_t way, const jRoadPoint& point) {
    return way > 0 ? point.position : 255u - point.position;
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
  const jRoadPoint& start_;
  const jRoadPoint& finish_;
};
