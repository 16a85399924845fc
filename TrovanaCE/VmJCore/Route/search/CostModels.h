// What driving costs, by the kind of route. The path search is compiled for each of these models, and asks it:
//
//   AllowsUturns()           whether the car may turn round at the end of any element
//   IsOpen(road)             whether a state may be driven at all
//   Drive(state, road)       the cost of its element
//   Part(state, road)        the same where a path ends within the element
//   Leave(state)             from now on turns are asked for that begin here
//   Turn(link, place)        the cost of a turn, by the link's place in the graph's array or kUturn; from kNeverCost on it
//                            can't be taken
//   DearestTurn()            the most that a usual turn costs
//   Approach(length, km/h)   the cost of getting to the graph, or on from it
//   kLeastOfUnit             the least that a unit of length can cost
//
// Where kTurnsAreAlike, a turn costs the same whatever road it is taken from. The model of traffic tells that for each
// state instead.
//
// Models of time also tell how long the elements of a found path take:
//
//   TimeOf(state)               the element alone
//   TimeTo(state, link, place)  with the turn behind it
//
// Costs are sheet units where the shortest way is wanted, else 64ths of the time that one unit takes at 1 km/h. Models
// refer to their graph and live as long as one search. TrafficCost.h has those for the speeds of the moment.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"

constexpr uint32_t kUturn = UINT32_MAX;

// How much dearer a closed element is where only length counts. It matches the fastest route, which assumes 2 km/h: a
// route can leave a closed road but won't pass through one.
constexpr uint32_t kClosedFactor = 30;

constexpr float kLeastTime = 64.0f / RoadSpeeds::kMaxSpeed;  // of a unit, at any speed that there is

inline uint32_t TimeAt(uint32_t length, uint32_t speedKmh) {
  if (speedKmh == 0) return kNeverCost;
  return static_cast<uint32_t>(std::min<uint64_t>(uint64_t{length} * 64 / speedKmh, kNeverCost));
}

// The time that turns cost. Sharper turns cost more.
class TurnCosts {
public:
  explicit TurnCosts(const jNdxGraph& graph) {
    constexpr uint32_t kWeights[] = {2, 4, 12, 12};    // of 0, 45, 90 and 135 degrees
    constexpr uint64_t kDearest = kNeverCost / 4 - 1;  // stays below kNeverCost with any factor
    for (uint32_t i = 0; i < 4; ++i) {
      byClass_[i] = static_cast<uint32_t>(std::min(uint64_t{kWeights[i]} * graph.TurnUnit(), kDearest));
    }
  }
  // Returns the cost of the sharpest turn, before any factor is applied.
  uint32_t Dearest() const { return byClass_.back(); }
  uint32_t Of(RoadLink link) const { return byClass_[link.TurnClass()] * link.Factor() / RoadLink::kWholeFactor; }

private:
  std::array<uint32_t, 4> byClass_;
};

class FastestCost {
public:
  static constexpr float kLeastOfUnit = kLeastTime;
  static constexpr bool kKeepsRules = true;
  static constexpr bool kTurnsAreAlike = true;

  FastestCost(const jNdxGraph& graph, const jNdxCache& cache, bool allowsUturns)
      : graph_(graph), cache_(cache), turns_(graph), allowsUturns_(allowsUturns) {}

  bool AllowsUturns() const { return allowsUturns_; }
  bool IsOpen(const RoadState& road) const { return !road.Has(RoadState::kNoWay); }
  uint32_t Drive(uint32_t, const RoadState& road) const { return road.driveTime; }
  uint32_t Part(uint32_t, const RoadState& road) const { return road.driveTime; }
  void Leave(uint32_t) {}
  uint32_t Turn(RoadLink link, uint32_t) const { return turns_.Of(link); }
  uint32_t DearestTurn() const { return turns_.Dearest(); }
  static uint32_t Approach(uint32_t length, uint32_t speedKmh) { return TimeAt(length, speedKmh); }

  // The reported time of a closed road that can't be avoided is its normal one, without the search's penalty.
  uint32_t TimeOf(uint32_t state) const {
    return TimeAt(graph_.Length(jNdxGraph::ElementOf(state)), cache_.SpeedKmh(jNdxGraph::WayOf(state)));
  }
  uint32_t TimeTo(uint32_t state, RoadLink link, uint32_t) const { return TimeOf(state) + turns_.Of(link); }

private:
  const jNdxGraph& graph_;
  const jNdxCache& cache_;
  const TurnCosts turns_;
  const bool allowsUturns_;
};

// The cost model of the shortest route, in which only length counts.
class ShortestCost {
public:
  static constexpr float kLeastOfUnit = 1;
  static constexpr bool kKeepsRules = true;
  static constexpr bool kTurnsAreAlike = true;

  explicit ShortestCost(const jNdxGraph& graph, bool allowsUturns = true)
      : graph_(graph), allowsUturns_(allowsUturns) {}

  bool AllowsUturns() const { return allowsUturns_; }
  bool IsOpen(const RoadState& road) const { return !road.Has(RoadState::kNoWay); }
  uint32_t Drive(uint32_t state, const RoadState& road) const {
    const uint64_t length = graph_.Length(jNdxGraph::ElementOf(state));
    const uint64_t cost = road.Has(RoadState::kClosed) ? length * kClosedFactor : length;
    return static_cast<uint32_t>(std::min<uint64_t>(cost, kNeverCost));
  }
  uint32_t Part(uint32_t state, const RoadState& road) const { return Drive(state, road); }
  void Leave(uint32_t) {}
  uint32_t Turn(RoadLink, uint32_t) const { return 0; }
  uint32_t DearestTurn() const { return 0; }
  static uint32_t Approach(uint32_t length, uint32_t) { return std::min(length, kNeverCost); }

private:
  const jNdxGraph& graph_;
  const bool allowsUturns_;
};

// On foot no road is closed and no turn forbidden.
class WalkingCost {
public:
  static constexpr float kLeastOfUnit = 1;
  static constexpr bool kKeepsRules = false;
  static constexpr bool kTurnsAreAlike = true;
  static constexpr uint32_t kSpeedKmh = 5;

  explicit WalkingCost(const jNdxGraph& graph) : graph_(graph) {}

  bool AllowsUturns() const { return true; }
  bool IsOpen(const RoadState&) const { return true; }
  uint32_t Drive(uint32_t state, const RoadState&) const {
    return std::min(graph_.Length(jNdxGraph::ElementOf(state)), kNeverCost);
  }
  uint32_t Part(uint32_t state, const RoadState& road) const { return Drive(state, road); }
  void Leave(uint32_t) {}
  uint32_t Turn(RoadLink, uint32_t) const { return 0; }
  uint32_t DearestTurn() const { return 0; }
  static uint32_t Approach(uint32_t length, uint32_t) { return std::min(length, kNeverCost); }

  uint32_t TimeOf(uint32_t state) const { return TimeAt(graph_.Length(jNdxGraph::ElementOf(state)), kSpeedKmh); }
  uint32_t TimeTo(uint32_t state, RoadLink, uint32_t) const { return TimeOf(state); }

private:
  const jNdxGraph& graph_;
};

// Another model in which the ways that the driver wants to bypass count like closed ones. BypassingSpeeds does that in
// traffic.
template <class Base>
class BypassingCost : public Base {
public:
  // The flags, one for each state, outlive the model.
  BypassingCost(const Base& base, const std::vector<bool>& bypassed) : Base(base), bypassed_(bypassed) {}

  uint32_t Drive(uint32_t state, const RoadState& road) const { return Dearer(state, Base::Drive(state, road)); }
  uint32_t Part(uint32_t state, const RoadState& road) const { return Dearer(state, Base::Part(state, road)); }

private:
  uint32_t Dearer(uint32_t state, uint32_t cost) const {
    if (!bypassed_[state]) return cost;
    return static_cast<uint32_t>(std::min<uint64_t>(uint64_t{cost} * kClosedFactor, kNeverCost));
  }

  const std::vector<bool>& bypassed_;
};

// Returns the cost of a path's first turn, given how many 255ths of the first element are left. A closed turn costs the
// same wherever the path starts.
template <class Cost>
uint32_t FirstTurn(const Cost& cost, uint32_t turn, uint32_t left) {
  if constexpr (requires { cost.ClosedTurn(); }) {
    if (turn >= cost.ClosedTurn()) return turn;
  }
  return left * turn / 255;
}

// Calls take(target, cost) for each turn that can be taken at the end of a state: the U-turn first, then the links.
template <class Cost, class Take>
void ForEachTurn(const jNdxGraph& graph, Cost& cost, uint32_t state, Take take) {
  const auto offer = [&](RoadLink link, uint32_t place) {
    if ((Cost::kKeepsRules && link.IsBlocked()) || !cost.IsOpen(graph.States()[link.Target()])) return;
    const uint32_t turn = cost.Turn(link, place);
    if (turn < kNeverCost) take(link.Target(), turn);
  };
  cost.Leave(state);
  if (cost.AllowsUturns()) offer(graph.UturnOf(state), kUturn);
  uint32_t place = graph.States()[state].FirstLink();
  for (const RoadLink link : graph.LinksOf(state)) offer(link, place++);
}
