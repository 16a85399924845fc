// The road graph of a chart: which way can be driven after which, in plain arrays for the path search.
//
// A state is a way as a number, the two ways of an element side by side. (The file numbers them otherwise, GraphFormat.h.)
// Everything is checked once, when the graph is loaded: from then on each state below StateCount() has its links within
// the array of links, and each of these leads to such a state. So whoever follows them needs no checks. Only the numbers
// that callers bring along must be good. States 0 and 1 belong to element 0, and are never driven.
//
//   for (const RoadLink link : graph.LinksOf(state)) {
//     if (!link.IsBlocked() && graph.IsDrivable(link.Target())) ...
//
// Turning round on the spot is no link: UturnOf makes one up where a search wants it.
//
// Core thread only.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/graph/GraphFormat.h"

class jNdxCache;
class jStream;

// A cost of this value or more means impassable.
constexpr uint32_t kNeverCost = 0xFFFFFF;

// A state as searches read it: one record, so that settling a state touches memory once.
struct RoadState {
  // These flags are kept in the word, whose other bits are a StateWord.
  static constexpr uint32_t kNoWay = 1 << 5;   // can't be driven in this direction
  static constexpr uint32_t kClosed = 1 << 7;  // can be, but the route settings don't want it
  // Every other way into the junction at this state's end allows the same turns, at no more than the usual cost.
  static constexpr uint32_t kOpenJunction = 1 << 6;

  uint32_t word = 0;
  // The drive time is length * 64 / km/h, or kNeverCost where there is no way. A closed road counts as 2 km/h, so that
  // a route can leave one but won't pass through.
  uint32_t driveTime = kNeverCost;

  uint32_t LinkCount() const { return word & StateWord::kMaxLinks; }
  uint32_t FirstLink() const { return word >> 10; }
  bool Has(uint32_t flag) const { return (word & flag) != 0; }
};

class jNdxGraph {
public:
  // False, with a line in the log, for data that are damaged or not the chart's or the cache's; the graph is then as it
  // was before.
  bool Load(jStream& stream, const jMapIdentity& identity, const jNdxCache& cache);
  // Recomputes the states after the cache or the turns have changed, for all elements or for one.
  void Refresh(const jNdxCache& cache);
  void RefreshElement(const jNdxCache& cache, uint32_t element);

  bool IsEmpty() const { return states_.empty(); }
  uint32_t ElementCount() const { return static_cast<uint32_t>(lengths_.size()); }
  uint32_t StateCount() const { return static_cast<uint32_t>(states_.size()); }
  uint32_t LinkCount() const { return static_cast<uint32_t>(links_.size()); }
  size_t GetDataSize() const;

  static uint32_t StateOf(int32_t way) { return static_cast<uint32_t>(std::abs(way)) * 2 + (way < 0); }
  static int32_t WayOf(uint32_t state) {
    const int32_t element = static_cast<int32_t>(ElementOf(state));
    return state & 1 ? -element : element;
  }
  static uint32_t ElementOf(uint32_t state) { return state / 2; }
  static uint32_t ReverseOf(uint32_t state) { return state ^ 1; }

  // Returns the element's length in sheet units.
  uint32_t Length(uint32_t element) const { return lengths_[element]; }
  // Returns the factor by which turn weights are multiplied to give costs.
  uint32_t TurnUnit() const { return turnUnit_; }

  std::span<const RoadState> States() const { return states_; }
  std::span<const RoadLink> Links() const { return links_; }
  std::span<const RoadLink> LinksOf(uint32_t state) const {
    const RoadState& from = states_[state];
    return {links_.data() + from.FirstLink(), from.LinkCount()};
  }
  // Every state has a U-turn. It is blocked where the state has other links and the chart forbids turning round.
  RoadLink UturnOf(uint32_t state) const {
    constexpr uint32_t kTurnClass = 3;
    const RoadLink link = RoadLink::Make(ReverseOf(state), kTurnClass);
    const RoadState& from = states_[state];
    return from.Has(StateWord::kUturnBlocked) && from.LinkCount() != 0 ? RoadLink{link.word | RoadLink::kBlocked}
                                                                       : link;
  }

  bool IsDrivable(uint32_t state) const { return !states_[state].Has(RoadState::kNoWay); }
  bool IsClosed(uint32_t state) const { return states_[state].Has(RoadState::kClosed); }

  // True when a link leads from one way to the other, even a blocked one.
  bool HasLink(int32_t way, int32_t next) const;
  // Appends the ways that can be driven after this one.
  void AddSuccessors(int32_t way, std::vector<int32_t>& ways) const;

  // A point of each element in units of the road sheet, or nothing when they aren't known. Any path is at least as long as
  // this share of the straight line between its ends, less the slack.
  struct Places {
    std::vector<PlanePoint> points = {};
    float share = 1;
    float slack = 0;
  };
  const Places& GetPlaces() const { return places_; }
  void SetPlaces(Places places) { places_ = std::move(places); }
  Places TakePlaces() { return std::exchange(places_, {}); }

  // The link is given by its index in Links(). Call Refresh after the last change.
  void SetBlocked(uint32_t link, bool blocked);

private:
  void FindOpenJunctions();

  uint32_t turnUnit_ = 0;
  uint32_t scale_ = 255;
  Places places_;
  bool hasOpenJunctions_ = false;  // the flags in the states hold
  std::vector<uint32_t> lengths_;
  std::vector<RoadState> states_;
  std::vector<RoadLink> links_;
};
