// What the route manager does with each fix: it places the car on a road, runs guidance, has the route made again when the
// car has left it or its chart, and notices the arrival at the next route point.
//
// A fix makes a new route at most once in six seconds. Core thread only.
#pragma once

#include <optional>

#include "VmJCore/Route/follow/ApproachDetector.h"
#include "VmJCore/Route/follow/EdgeTracker.h"
#include "VmJCore/Route/follow/MapContainCheck.h"
#include "VmJCore/Route/manager/RouteKeeper.h"

class RouteTracking final : private RouteFollower {
public:
  // It is the keeper's follower as long as it lives.
  explicit RouteTracking(RouteKeeper& keeper);
  ~RouteTracking() { keeper_.SetFollower(nullptr); }
  RouteTracking(const RouteTracking&) = delete;
  RouteTracking& operator=(const RouteTracking&) = delete;

  // False when there is nothing to guide by.
  bool CalcStateOnRoute(const RouteEndpoint& fix, uint32_t tick);

  // The way that the last step put the car on: 0 for none, or jEdgeTracker::kOffGraph.
  int32_t GetWay() const { return way_; }
  // The graph that the car is followed on; -1 before the first fix on a chart.
  int GetChart() const { return chart_; }
  RouterKind GetLayer() const { return layer_; }
  // False unless the car is on a road now.
  bool GetCurEdgeInfo(RoadElementInfo& info) const;
  // The passages on that graph, and the question about a jam. Null before the first fix on a chart.
  PassageLog* Passages() { return tracker_ ? &tracker_->Passages() : nullptr; }

private:
  enum Recalc { kKeepRoute, kMayRecalc };
  enum Step { kQuick, kFull };  // only a full step looks at the charts under the car

  const RouteEndpoint* GetOnRouteFix() const override { return onRouteFix_ ? &*onRouteFix_ : nullptr; }
  void OnRouteMade(MakeReason reason) override;
  void OnRouteApplied(bool fromRouteStart) override;
  void OnSettingsChanged(const RouteSettingsRecord& old) override;
  void OnAtlasCleared() override;

  bool StepOnRoute(const RouteEndpoint& fix, Step step);
  bool HoldsOffFirstFix(const RouteEndpoint& fix);
  bool FollowRoute(const RouteEndpoint& fix, Recalc recalc, int chartHere);
  bool GoesOnInOverlap() const;
  bool IsOnRoad() const;
  bool IsLedOnByRecord() const;
  bool GuidanceStep(const RouteEndpoint& fix, Recalc recalc);
  std::shared_ptr<MapRouter> FindRouter(GeoPoint position);
  void RebuildTracker(int chart, RouterKind layer);
  void Track(MapRouter& router, const RouteEndpoint& fix);
  void Guide(MapRouter& router, const RouteEndpoint& fix);
  void TakeBareFix(const RouteEndpoint& fix);
  bool HasArrived(bool isOnRoute);
  jApproachDetector::Place PlaceOnRoute() const;
  GeoPoint NextStop() const;
  void Arrive();

  RouteKeeper& keeper_;
  std::optional<RouteEndpoint> lastFix_;
  std::optional<RouteEndpoint> onRouteFix_;
  int32_t way_ = 0;

  int chart_ = -1;
  RouterKind layer_ = RouterKind::kRoads;
  std::unique_ptr<jEdgeTracker> tracker_;
  MapContainCheck mapCheck_;
  jApproachDetector approach_;
  GeoPoint nextStop_;
  GeoPoint setOffAt_;  // where the car was when it was first led there

  std::optional<uint32_t> fullStepTick_;
  TickThrottle recalcThrottle_{6000, 0, true};
  std::optional<uint32_t> firstFixTick_;
};
