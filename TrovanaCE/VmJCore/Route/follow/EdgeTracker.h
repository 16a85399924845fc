// Follows the car, fix by fix, on one road graph of one chart, and decides which way it is on.
//
// It is slow to change its mind. The current way counts several times as much as any other, the next ways of the route
// are tried before all others, and a way off the route must win for some seconds before the car is put there.
// Core thread only.
#pragma once

#include <array>
#include <memory>

#include "VmJCore/Route/follow/ElementConfirmer.h"
#include "VmJCore/Route/follow/PassageLog.h"

class jEdgeTracker {
public:
  // In place of a way: the car is on a road of the chart's other graph.
  static constexpr int32_t kOffGraph = 0x7FFFFFFF;

  explicit jEdgeTracker(bool tracePassages = false) : passages_(tracePassages) {}

  // Null without a route. A current way that the new route doesn't use is forgotten.
  void SetRoute(std::shared_ptr<const ManeuverList> route);
  // For a car that has just reached the route's start: unless it is on the route, it is taken to be on the first way.
  void PutOnRouteStart();
  // After a simulated drive the car is back where it really stands, or where the next drive begins, however near that is.
  void EndSimulation();
  // The routers have a graph and a sheet: that of this tracker's roads, and that of the chart's other graph, or null.
  // The tolerance is how far from its road the car may seem to be.
  void OnFix(MapRouter& router, MapRouter* otherGraph, const RouteEndpoint& fix, uint32_t tick, double toleranceM);

  // 0 when the car is on no road.
  int32_t GetWay() const { return isOffGraph_ ? kOffGraph : current_.way; }
  // These three have a meaning only while there is a way.
  const EdgeProjection& GetProjection() const { return current_.projection; }
  uint32_t GetRouteIndex() const { return current_.routeIndex; }
  // True when the car was close to the way a moment ago, so that it may be shown there.
  bool IsPositionFresh() const { return current_.nearWide.IsFresh(lastFix_.tick, lastFix_.speedKmh); }

  PassageLog& Passages() { return passages_; }

private:
  // The last fixes, oldest first.
  class History {
  public:
    size_t Size() const { return size_; }
    const TrackFix& operator[](size_t i) const { return fixes_[(first_ + i) % fixes_.size()]; }
    void Add(const TrackFix& fix);
    void DropUpTo(uint32_t tick);

  private:
    std::array<TrackFix, 600> fixes_;
    size_t first_ = 0;
    size_t size_ = 0;
  };

  RouteProgress Progress() const { return {route_.get(), routeIndex_}; }
  void ForgetPlace();
  void Process(const TrackScale& scale, const TrackFix& fix, const RouteEndpoint& given, MapRouter* otherGraph,
               double toleranceM);
  bool FitsThisFix(const TrackScale& scale, const TrackFix& fix) const;
  std::optional<EdgeState> LookAhead(const TrackScale& scale, const TrackFix& fix) const;
  bool NeedsSearch(const TrackScale& scale, const TrackFix& fix) const;
  const TrackCandidate* Choose(const TrackScale& scale, std::span<const TrackCandidate> candidates) const;
  double BoostedScore(const TrackScale& scale, const TrackFix& fix) const;
  bool Beats(const TrackScale& scale, const TrackFix& fix, const TrackCandidate& candidate) const;
  bool IsConfirmed(const TrackScale& scale, const TrackFix& fix, const TrackCandidate& candidate);
  bool IsOnOtherGraph(const TrackScale& other, const TrackFix& fix, double scoreToBeat);
  void Leave(const TrackScale& scale);
  void Enter(const TrackScale& scale, const TrackFix& fix, const EdgeState& found);

  std::shared_ptr<const ManeuverList> route_;
  uint32_t routeIndex_ = kNoIndex;  // where the car was last seen on the route
  EdgeState current_;
  bool isOffGraph_ = false;
  bool hasFix_ = false;
  bool isSimulated_ = false;  // The last fix was that of a simulated drive.
  TrackFix lastFix_;
  History history_;
  CandidateSearch search_;
  ElementConfirmer confirmer_;
  CandidateSearch otherSearch_;
  ElementConfirmer otherConfirmer_;
  PassageLog passages_;
};
