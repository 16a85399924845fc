// The cheapest way between two places on a road network, or from any of several places to any of several others, under
// one of the cost models (CostModels.h).
//
// It is Dijkstra's search over states, which are directed elements. The cost of a state is that of reaching its
// beginning; leaving its end adds the costs of the element and of the turn. A state whose cost drops after it was
// expanded is expanded again, so the queue needn't be exactly ordered.
//
// Where the graph knows the places of its elements, states wait by what a path through them costs at least: what they cost,
// and the straight line on to the finishes at the highest speed that there is. So the search goes towards them, and the
// speeds of the moment change nothing in that.
//
// An object keeps its memory for the next search: once warmed up, a search allocates nothing but its result. Points that
// lie on no element of the graph are passed over. Core thread only.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/search/CostModels.h"
#include "VmJCore/Route/search/SearchQueue.h"
#include "VmJCore/Route/search/SearchTable.h"

struct FoundPath {
  std::vector<int32_t> ways = {};  // from the finish back to the start; empty when there is none
  uint32_t start = 0;              // which of the points
  uint32_t finish = 0;
};

class PathSearch {
public:
  template <class Cost>
  FoundPath Find(const jNdxGraph& graph, Cost cost, std::span<const jRoadPoint> starts,
                 std::span<const jRoadPoint> finishes);
  // The cheapest way from one start to each of the finishes, in their order. One run of the search serves all of them.
  template <class Cost>
  std::vector<FoundPath> FindEach(const jNdxGraph& graph, Cost cost, const jRoadPoint& start,
                                  std::span<const jRoadPoint> finishes);

  // Returns how many states the last search expanded.
  uint32_t GetSettledCount() const { return settled_; }
  size_t GetDataSize() const { return table_.GetDataSize() + queue_.GetDataSize(); }

private:
  // A way on which a path can begin or end, at one of the points.
  struct End {
    uint32_t state = 0;
    uint32_t passed = 0;    // 255ths of the element that lie before the point
    uint32_t approach = 0;  // costs: of getting to the point, or on from it,
    uint32_t part = 0;      // and of what the path has of the element
    uint32_t point = 0;
  };
  enum Role { kStart, kFinish };
  struct Arrival {
    uint32_t cost = SearchTable::kUnreached;  // of the whole path
    const End* finish = nullptr;
  };
  // Marks of a label's from.
  static constexpr uint32_t kBegins = 1u << 31;  // it isn't a state but one of starts_
  static constexpr uint32_t kLeft = 1u << 30;    // the state was expanded, and hasn't become cheaper since
  static constexpr uint32_t kIndex = kLeft - 1;

  static bool HasElement(const jNdxGraph& graph, const jRoadPoint& point) {
    return point.element > 0 && static_cast<uint32_t>(point.element) < graph.ElementCount();
  }
  template <class Cost>
  FoundPath FindAlongElement(const jNdxGraph& graph, Cost& cost, const jRoadPoint& start,
                             const jRoadPoint& finish) const;
  template <class Cost>
  void AddEnds(const jNdxGraph& graph, Cost& cost, std::span<const jRoadPoint> points, Role role,
               std::vector<End>& ends) const;
  template <class Cost>
  bool IsWrongSide(const jNdxGraph& graph, Cost& cost, const jRoadPoint& point, int32_t way, Role role) const;
  template <class Cost>
  FoundPath FindWithinElement(const jNdxGraph& graph, Cost& cost, uint32_t& limit) const;
  template <class Cost, class Limit>
  void Run(const jNdxGraph& graph, Cost cost, Limit limit);

  template <class Cost>
  void Reach(const jNdxGraph& graph, const Cost& cost, uint32_t state, uint32_t reached, uint32_t from);
  template <class Cost>
  bool IsLate(const jNdxGraph& graph, const Cost& cost, uint32_t state, uint32_t left) const;
  template <class Cost>
  void Leave(const jNdxGraph& graph, Cost& cost, uint32_t state, uint32_t left);
  // Updates the best arrival if a finish has become cheaper to reach, and returns the best arrival's cost.
  uint32_t UpdateBest(std::span<const End> finishes, Arrival& best) const;
  FoundPath Trace(const End& finish) const;

  // A circle round the finishes.
  struct Aim {
    const PlanePoint* places = nullptr;  // of the elements; null when the search has no aim
    float x = 0, y = 0, radius = 0;
    float rate = 0;  // the least cost of a unit

    // Returns a lower bound on the cost from a state to the finishes.
    uint32_t From(uint32_t state) const {
      if (!places) return 0;
      const PlanePoint place = places[jNdxGraph::ElementOf(state)];
      const float dx = static_cast<float>(place.x) - x, dy = static_cast<float>(place.y) - y;
      return static_cast<uint32_t>(std::max(std::sqrt(dx * dx + dy * dy) - radius, 0.0f) * rate);
    }
  };
  void TakeAim(const jNdxGraph& graph, float rate);

  SearchTable table_;
  SearchQueue queue_;
  Aim aim_;
  std::vector<End> starts_;
  std::vector<End> finishes_;
  bool isPair_ = false;  // one start and one finish
  uint32_t settled_ = 0;
};

template <class Cost>
FoundPath PathSearch::Find(const jNdxGraph& graph, Cost cost, std::span<const jRoadPoint> starts,
                           std::span<const jRoadPoint> finishes) {
  if (starts.empty() || finishes.empty()) return {};
  isPair_ = starts.size() == 1 && finishes.size() == 1;
  if (isPair_) {
    FoundPath path = FindAlongElement(graph, cost, starts[0], finishes[0]);
    if (!path.ways.empty()) return path;
  }
  AddEnds(graph, cost, starts, kStart, starts_);
  AddEnds(graph, cost, finishes, kFinish, finishes_);

  Arrival best;
  FoundPath path = FindWithinElement(graph, cost, best.cost);
  TakeAim(graph, Cost::kLeastOfUnit);
  Run(graph, cost, [&] { return UpdateBest(finishes_, best); });
  if (best.finish) path = Trace(*best.finish);
  return path;
}

template <class Cost>
std::vector<FoundPath> PathSearch::FindEach(const jNdxGraph& graph, Cost cost, const jRoadPoint& start,
                                            std::span<const jRoadPoint> finishes) {
  struct Target {
    std::vector<End> ends;
    Arrival best = {.cost = 0};
  };
  std::vector<FoundPath> paths(finishes.size());
  std::vector<Target> targets(finishes.size());
  isPair_ = true;  // each of them is a pair with the start
  AddEnds(graph, cost, {&start, 1}, kStart, starts_);
  for (size_t i = 0; i < finishes.size(); ++i) {
    paths[i] = FindAlongElement(graph, cost, start, finishes[i]);
    if (!paths[i].ways.empty()) continue;
    AddEnds(graph, cost, finishes.subspan(i, 1), kFinish, finishes_);
    if (finishes_.empty()) continue;
    targets[i] = {finishes_, {}};
    paths[i] = FindWithinElement(graph, cost, targets[i].best.cost);
  }
  aim_ = {};
  finishes_.clear();  // the search goes on through every finish
  Run(graph, cost, [&] {
    uint32_t farthest = 0;
    for (Target& target : targets) farthest = std::max(farthest, UpdateBest(target.ends, target.best));
    return farthest;
  });
  for (size_t i = 0; i < finishes.size(); ++i) {
    if (targets[i].best.finish) paths[i] = Trace(*targets[i].best.finish);
  }
  return paths;
}

// Finds the path that stays on one element. The result has no ways unless both points lie on the same element and it
// can be driven from the start to the finish.
template <class Cost>
FoundPath PathSearch::FindAlongElement(const jNdxGraph& graph, Cost& cost, const jRoadPoint& start,
                                       const jRoadPoint& finish) const {
  const bool isStrict = std::max(start.oneDirection, finish.oneDirection) == jRoadPoint::kStrictly;
  if (isStrict || start.element != finish.element || !HasElement(graph, start)) return {};
  const int32_t way = start.position > finish.position ? -start.element : start.element;
  // A car that drives away from the finish has to be led to a turn, or it would never be on its route.
  if (start.position != finish.position && IsWrongSide(graph, cost, start, way, kStart)) return {};
  return cost.IsOpen(graph.States()[graph.StateOf(way)]) ? FoundPath{{way}} : FoundPath();
}

// Collects the drivable ways at each point, except those on the wrong side of the road.
template <class Cost>
void PathSearch::AddEnds(const jNdxGraph& graph, Cost& cost, std::span<const jRoadPoint> points, Role role,
                         std::vector<End>& ends) const {
  ends.clear();
  for (uint32_t i = 0; i < points.size(); ++i) {
    const jRoadPoint& point = points[i];
    if (!HasElement(graph, point)) continue;
    for (const int32_t way : {point.element, -point.element}) {
      const uint32_t state = graph.StateOf(way);
      const RoadState& road = graph.States()[state];
      if (!cost.IsOpen(road) || IsWrongSide(graph, cost, point, way, role)) continue;
      End end = {.state = state, .point = i};
      end.passed = way > 0 ? point.position : 255u - point.position;
      if (point.approachSpeedKmh != 0) end.approach = cost.Approach(point.approach, point.approachSpeedKmh);
      end.part = role == kStart ? (255 - end.passed) * cost.Drive(state, road) / 255
                                : end.passed * cost.Part(state, road) / 255;
      ends.push_back(end);
    }
  }
}

template <class Cost>
bool PathSearch::IsWrongSide(const jNdxGraph& graph, Cost& cost, const jRoadPoint& point, int32_t way,
                             Role role) const {
  const int32_t right = point.direction ? point.element : -point.element;
  if (!point.oneDirection || way == right) return false;
  if (point.oneDirection == jRoadPoint::kStrictly) return true;
  // At a junction the side doesn't matter, but a car that stands there has a direction all the same.
  constexpr uint8_t kAtLastEnd = 254;  // in 255ths of the element
  const bool isFirstEnd = point.position == 0, isLastEnd = point.position >= kAtLastEnd;
  if (isPair_ ? role == kFinish && (right > 0 ? isLastEnd : isFirstEnd) : isFirstEnd || isLastEnd) return false;
  // The wrong side is allowed when the right way is a dead end or can't be reached. It can't be reached when its
  // reverse has no successor.
  bool leadsOn = false;
  ForEachTurn(graph, cost, graph.StateOf(role == kStart ? right : -right), [&](uint32_t, uint32_t) { leadsOn = true; });
  return leadsOn;
}

// The cheapest path from a start to a finish that lies ahead of it on the same way.
template <class Cost>
FoundPath PathSearch::FindWithinElement(const jNdxGraph& graph, Cost& cost, uint32_t& limit) const {
  FoundPath path;
  for (const End& start : starts_) {
    for (const End& finish : finishes_) {
      if (start.state != finish.state || start.passed > finish.passed) continue;
      const uint32_t part = (finish.passed - start.passed) * cost.Part(start.state, graph.States()[start.state]) / 255;
      const uint32_t total = start.approach + finish.approach + part;
      if (total >= limit) continue;
      limit = total;
      path = {{graph.WayOf(start.state)}, start.point, finish.point};
    }
  }
  return path;
}

// Expands states until none is left that is cheaper than limit().
template <class Cost, class Limit>
void PathSearch::Run(const jNdxGraph& graph, Cost cost, Limit limit) {
  table_.Clear(graph.StateCount());
  queue_.Clear();
  settled_ = 0;
  for (uint32_t i = 0; i < starts_.size(); ++i) {
    const End& start = starts_[i];
    ForEachTurn(graph, cost, start.state, [&](uint32_t target, uint32_t turn) {
      Reach(graph, cost, target, start.approach + start.part + FirstTurn(cost, turn, 255 - start.passed), kBegins | i);
    });
  }

  const RoadState* const states = graph.States().data();
  const RoadLink* const links = graph.Links().data();
  // When there is only one finish, the search doesn't continue through it.
  uint32_t ends[2] = {};
  if (isPair_) std::transform(finishes_.begin(), finishes_.end(), ends, [](const End& finish) { return finish.state; });

  for (;;) {
    std::span<SearchQueue::Entry> cheapest = queue_.Pop();
    if (queue_.Floor() >= limit() || cheapest.empty()) return;
    // States are scattered in memory, so each pass prefetches what the next one reads. The first pass keeps the states
    // that are to be expanded, with the costs at their ends.
    size_t count = 0;
    for (const SearchQueue::Entry& entry : cheapest) {
      const uint32_t state = entry.state;
      const RoadState& road = states[state];
      const SearchTable::Label label = table_[state];
      if ((label.from & kLeft) || !cost.IsOpen(road) || state == ends[0] || state == ends[1]) continue;
      const uint32_t left = label.cost + cost.Drive(state, road);
      if (IsLate(graph, cost, state, left)) continue;
      table_.Set(state, {label.cost, label.from | kLeft});
      __builtin_prefetch(links + road.FirstLink());
      cheapest[count++] = {state, left};
    }
    cheapest = cheapest.first(count);
    for (const SearchQueue::Entry& entry : cheapest) {
      for (const RoadLink link : graph.LinksOf(entry.state)) {
        __builtin_prefetch(states + link.Target());
        __builtin_prefetch(&table_[link.Target()]);
        if (aim_.places) __builtin_prefetch(aim_.places + jNdxGraph::ElementOf(link.Target()));
      }
    }
    for (const auto& [state, left] : cheapest) Leave(graph, cost, state, left);
    settled_ += static_cast<uint32_t>(count);
  }
}

template <class Cost>
inline void PathSearch::Leave(const jNdxGraph& graph, Cost& cost, uint32_t state, uint32_t left) {
  cost.Leave(state);
  const auto take = [&](RoadLink link, uint32_t place) {
    if (left >= table_[link.Target()].cost || (Cost::kKeepsRules && link.IsBlocked())) return;
    const uint32_t turn = cost.Turn(link, place);
    if (turn < kNeverCost) Reach(graph, cost, link.Target(), left + turn, state);
  };
  uint32_t place = graph.States()[state].FirstLink();
  for (const RoadLink link : graph.LinksOf(state)) take(link, place++);
  if (cost.AllowsUturns()) take(graph.UturnOf(state), kUturn);
}

template <class Cost>
inline void PathSearch::Reach(const jNdxGraph& graph, const Cost& cost, uint32_t state, uint32_t reached,
                              uint32_t from) {
  if (reached >= table_[state].cost) return;
  table_.Set(state, {reached, from});
  const uint32_t left = reached + cost.Drive(state, graph.States()[state]);
  if (!IsLate(graph, cost, state, left)) queue_.Push(state, reached + aim_.From(state));
}

// True when the state can be pruned, because all its successors have been reached at least as cheaply. Its reverse
// begins at the same junction, and the path that arrived there earlier has tried every turn, at no more than the cost
// of the dearest one. `left` is the cost at the state's end.
template <class Cost>
inline bool PathSearch::IsLate(const jNdxGraph& graph, const Cost& cost, uint32_t state, uint32_t left) const {
  const RoadState& road = graph.States()[state];
  if (!cost.AllowsUturns() || !road.Has(RoadState::kOpenJunction)) return false;
  const SearchTable::Label& reverse = table_[graph.ReverseOf(state)];
  if constexpr (Cost::kTurnsAreAlike) {
    return left >= reverse.cost + cost.DearestTurn();
  } else {
    // A path that arrived through traffic may have had a different speed for each turn.
    if (reverse.cost == SearchTable::kUnreached || (reverse.from & kBegins) ||
        !cost.HasAlikeTurns(reverse.from & kIndex))
      return false;
    return left + cost.CheapestTurn(state, road) >= reverse.cost + cost.TurnSpread();
  }
}
