// The fastest way with the speeds of the moment, or with those that are usual at this time.
//
// Traffic gives speeds for an element and also for each turn off it, since a left turn can mean a longer wait. This
// model therefore charges an element's time with the turn that follows it. Traffic's time for a turn includes the turn
// itself.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/graph/RoadTables.h"
#include "VmJCore/Route/graph/jJam.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/search/CostModels.h"

// Speeds are encoded as in a jam layer: 0 to 126, or kNoSpeed. The speed towards a link may also carry kSet.

class DenseSpeeds {
public:
  explicit DenseSpeeds(const jJamDense& layer) : layer_(layer), states_(layer.States()), links_(layer.Links()) {}

  bool HasSpeedFor(uint32_t state) const { return layer_.HasSpeedFor(state); }
  uint32_t Of(uint32_t state) { return states_[state] & jJamLayer::kNoSpeed; }
  uint32_t Towards(uint32_t state, RoadLink, uint32_t place) {
    return place == kUturn ? states_[state] : links_[place];
  }

private:
  const jJamDense& layer_;
  std::span<const uint8_t> states_;
  std::span<const uint8_t> links_;
};

// Looks speeds up in the sparse tables first, then in the road cache. Either table may be missing.
class TableSpeeds {
public:
  TableSpeeds(const jNdxCache& cache, const jJamTable* traffic, const jJamTable* usual)
      : cache_(cache), traffic_(traffic), usual_(usual) {}

  bool HasSpeedFor(uint32_t state) const {
    return (traffic_ && traffic_->HasSpeedFor(state)) || (usual_ && usual_->HasSpeedFor(state));
  }
  uint32_t Of(uint32_t state) {
    if (state != state_) Find(state);
    return speed_;
  }
  uint32_t Towards(uint32_t state, RoadLink link, uint32_t) {
    const uint32_t speed = Of(state);
    if (speed == 0) return 0;
    for (const jJamTable::Entry& entry : entries_) {
      if (entry.Target() == link.Target()) {
        return entry.SpeedKmh() | (entry.word & jJamTable::Entry::kSet ? jJamDense::kSet : 0);
      }
    }
    return speed;
  }

private:
  void Find(uint32_t state) {
    state_ = state;
    speed_ = cache_.SpeedKmh(jNdxGraph::WayOf(state));
    entries_ = {};
    if (traffic_) entries_ = traffic_->EntriesOf(state);
    if (entries_.empty() && usual_) entries_ = usual_->EntriesOf(state);
    if (entries_.empty()) return;
    const jJamTable::Entry& first = entries_.front();
    const bool isOnlyOne = entries_.size() == 1 && first.SpeedKmh() != 0;
    if (first.Target() == 0 || isOnlyOne) speed_ = first.SpeedKmh();
  }

  const jNdxCache& cache_;
  const jJamTable* traffic_;
  const jJamTable* usual_;
  uint32_t state_ = UINT32_MAX;
  uint32_t speed_ = 0;
  std::span<const jJamTable::Entry> entries_;
};

// Other speeds, in which the ways that the driver wants to bypass all but stand still. They serve to find a way, not to
// tell how long it takes.
template <class Base>
class BypassingSpeeds : public Base {
public:
  // The flags, one for each state, outlive the speeds.
  BypassingSpeeds(const Base& base, const std::vector<bool>& bypassed) : Base(base), bypassed_(bypassed) {}

  bool HasSpeedFor(uint32_t state) const { return bypassed_[state] || Base::HasSpeedFor(state); }
  uint32_t Of(uint32_t state) { return Slowed(state, Base::Of(state)); }
  uint32_t Towards(uint32_t state, RoadLink link, uint32_t place) {
    return Slowed(state, Base::Towards(state, link, place));
  }

private:
  // What traffic has closed stays closed.
  uint32_t Slowed(uint32_t state, uint32_t speed) const {
    return bypassed_[state] ? std::min(speed & jJamLayer::kNoSpeed, 1u) : speed;
  }

  const std::vector<bool>& bypassed_;
};

// How strongly traffic influences the route, in 255ths.
struct TrafficTaste {
  uint32_t smoothing = 0;      // so much of the usual speed is mixed in
  uint32_t turnAvoidance = 0;  // so much dearer are turns
};

template <class Speeds>
class TrafficCost {
public:
  static constexpr bool kKeepsRules = true;
  static constexpr bool kTurnsAreAlike = false;
  static constexpr float kLeastOfUnit = kLeastTime;

  TrafficCost(const jNdxGraph& graph, const jNdxCache& cache, const Speeds& speeds, bool allowsUturns,
              TrafficTaste taste = {})
      : graph_(graph), cache_(cache), speeds_(speeds), turns_(graph), allowsUturns_(allowsUturns), taste_(taste) {}

  bool AllowsUturns() const { return allowsUturns_; }
  bool IsOpen(const RoadState& road) const { return !road.Has(RoadState::kNoWay); }

  // Returns the part of the element's cost that isn't charged with its turns.
  uint32_t Drive(uint32_t state, const RoadState& road) const {
    if (road.Has(RoadState::kClosed)) return road.driveTime;
    if (taste_.smoothing == 0) return 0;
    const uint32_t element = jNdxGraph::ElementOf(state);
    const uint32_t usual = TimeAt(graph_.Length(element), DefaultSpeedOfCategory(cache_.Category(element)));
    return taste_.smoothing * usual / 255;
  }
  uint32_t Part(uint32_t state, const RoadState& road) {
    return road.Has(RoadState::kClosed) ? road.driveTime : TimeOf(state);
  }
  void Leave(uint32_t state) {
    state_ = state;
    const RoadState& road = graph_.States()[state];
    isAsUsual_ = IsAsUsual(state, road);
    usualTime_ = road.driveTime;
    if (!isAsUsual_) length_ = graph_.Length(jNdxGraph::ElementOf(state));
  }
  uint32_t Turn(RoadLink link, uint32_t place) {
    return isAsUsual_ ? Smoothed(uint64_t{usualTime_} + Avoided(turns_.Of(link))) : TurnInTraffic(link, place);
  }
  // True when all turns from the state differ by no more than TurnSpread.
  bool HasAlikeTurns(uint32_t state) const { return !speeds_.HasSpeedFor(state); }
  uint32_t TurnSpread() const { return Avoided(turns_.Dearest()); }
  // Returns a lower bound on the cost of every turn from the state.
  uint32_t CheapestTurn(uint32_t state, const RoadState& road) const {
    return IsAsUsual(state, road) ? Smoothed(road.driveTime) : 0;
  }
  // With smoothing, a turn that traffic has closed can still be taken, at this cost.
  uint32_t ClosedTurn() const { return (255 - taste_.smoothing) * kNeverCost / 255; }
  uint32_t DearestTurn() const { return turns_.Dearest(); }
  static uint32_t Approach(uint32_t length, uint32_t speedKmh) { return TimeAt(length, speedKmh); }

  uint32_t TimeOf(uint32_t state) { return TimeAt(graph_.Length(jNdxGraph::ElementOf(state)), speeds_.Of(state)); }
  uint32_t TimeTo(uint32_t state, RoadLink link, uint32_t place) {
    Leave(state);
    return Turn(link, place);
  }

private:
  // True when the graph's own time for the element holds.
  bool IsAsUsual(uint32_t state, const RoadState& road) const {
    return !road.Has(RoadState::kClosed) && !speeds_.HasSpeedFor(state);
  }
  uint32_t TurnInTraffic(RoadLink link, uint32_t place) {
    const uint32_t towards = speeds_.Towards(state_, link, place);
    const uint32_t speed = towards & jJamLayer::kNoSpeed;
    if (speed == jJamLayer::kNoSpeed) return TimeOf(state_);
    uint64_t time = TimeAt(length_, speed);
    if (!(towards & jJamDense::kSet) || taste_.turnAvoidance != 0) time += Avoided(turns_.Of(link));
    return Smoothed(time);
  }
  uint32_t Avoided(uint32_t turn) const { return turn + taste_.turnAvoidance * turn / 255; }
  uint32_t Smoothed(uint64_t time) const {
    return (255 - taste_.smoothing) * static_cast<uint32_t>(std::min<uint64_t>(time, kNeverCost)) / 255;
  }

  const jNdxGraph& graph_;
  const jNdxCache& cache_;
  Speeds speeds_;
  const TurnCosts turns_;
  const bool allowsUturns_;
  const TrafficTaste taste_;
  // The following members describe the state that is being left.
  uint32_t state_ = 0;
  bool isAsUsual_ = false;
  uint32_t usualTime_ = 0;
  uint32_t length_ = 0;  // unless it is as usual
};
