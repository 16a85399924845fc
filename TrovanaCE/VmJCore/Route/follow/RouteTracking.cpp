#include "VmJCore/Route/follow/RouteTracking.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteHooks.h"
#include "VmJCore/Route/make/RouteLeg.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "core/TrApp.h"
#include "mapdata/ChartTable.h"
#include "mapdata/MapsDocument.h"

namespace {

constexpr uint32_t kFullStepMs = 950;
constexpr uint32_t kSlowStepMs = 10000;
constexpr int32_t kGoodHdop = 3;
constexpr double kMaxOvershootM = 200;

RouterKind OtherLayer(RouterKind layer) {
  return layer == RouterKind::kRoads ? RouterKind::kYards : RouterKind::kRoads;
}

bool IsMoreDetailed(const RouteMapSet& maps, int chart, int than) {
  const ChartRecord *a = maps.GetMap(chart), *b = maps.GetMap(than);
  return a && b && a->displayScale < b->displayScale;
}

// A chart without roads is no better, however detailed it is.
bool IsBetterForRoutes(const RouteMapSet& maps, int chart, int than) {
  return IsMoreDetailed(maps, chart, than) && maps.GetRouter(chart);
}

bool IsStop(RouteEndKind kind) { return kind == RouteEndKind::kVia || kind == RouteEndKind::kRouteEnd; }

}  // namespace

RouteTracking::RouteTracking(RouteKeeper& keeper) : keeper_(keeper), approach_(keeper.Settings().offRouteSetM) {
  keeper_.SetFollower(this);
}

bool RouteTracking::CalcStateOnRoute(const RouteEndpoint& fix, uint32_t tick) {
  keeper_.SetFixTick(tick);
  keeper_.Journal().WriteFix(fix);
  const ProfileScope scope("csor", kSlowStepMs);
  const bool isQuick = fullStepTick_ && keeper_.GetFixTick() - *fullStepTick_ < kFullStepMs;
  if (!isQuick) fullStepTick_ = keeper_.GetFixTick();
  const bool isGuided = StepOnRoute(fix, isQuick ? kQuick : kFull);
  if (!isGuided) keeper_.Guidance().ResetGuidanceState();
  if (tracker_ && tracker_->Passages().TakeJamSuspicion()) GetApp().AskSendJam();
  return isGuided;
}

bool RouteTracking::StepOnRoute(const RouteEndpoint& fix, Step step) {
  if (std::isnan(fix.position.lat) || std::isnan(fix.position.lon)) return false;
  if (!fix.position.IsSet()) {
    lastFix_.reset();
    onRouteFix_.reset();
    if (tracker_) tracker_->EndSimulation();
    return false;
  }
  // A receiver that is a few metres off must not take a car on a road along a border from chart to chart.
  const GeoPoint here = IsOnRoad() && onRouteFix_ ? onRouteFix_->position : fix.position;
  const int chartHere = step == kFull ? keeper_.Maps().FindMapAt(here) : -1;
  if (JamStore* jams = keeper_.Jams(); jams && chartHere != -1) {
    jams->SetListenerCharts(RouteKeeper::kCarChartKey,
                            keeper_.Maps().Document().FindNeighbours(fix.position, RouteKeeper::kTrafficReachM));
    jams->SelectForward(chartHere);
  }

  const bool hadFix = lastFix_.has_value();
  if (HoldsOffFirstFix(fix)) return false;
  lastFix_ = fix;
  const bool isDue = recalcThrottle_.Due(keeper_.GetFixTick());
  const Recalc recalc = isDue && keeper_.HasRoutingStarted() ? kMayRecalc : kKeepRoute;
  if (hadFix && keeper_.Maker().Current()) {
    if (FollowRoute(fix, recalc, chartHere)) return true;
  } else if (recalc == kMayRecalc && !keeper_.Maker().HasNoDestination()) {
    // The finish may be left from the last drive, and the car may be parked there.
    const bool isFromLastDrive = !hadFix && !nextStop_.IsSet();
    const bool isMade = keeper_.MakeRouteCore(MakeReason::kFirstFix, &fix);
    if (isFromLastDrive) setOffAt_ = {};
    if (isMade) return true;
  }
  // Where no way leads to the destination, the car still has its road.
  GuidanceStep(fix, kKeepRoute);
  return true;
}

// A poor first fix is passed over once, in the hope of a better one.
bool RouteTracking::HoldsOffFirstFix(const RouteEndpoint& fix) {
  if (!firstFixTick_) firstFixTick_ = keeper_.GetFixTick();
  const int32_t holdMs = std::min(fix.hdop, 10) - kGoodHdop;
  return !lastFix_ && holdMs > 0 && keeper_.GetFixTick() - *firstFixTick_ < static_cast<uint32_t>(holdMs);
}

// False when there is no route any more.
bool RouteTracking::FollowRoute(const RouteEndpoint& fix, Recalc recalc, int chartHere) {
  if (chartHere != -1 && recalc == kMayRecalc) {
    // The car's place on the roads of the chart that it leaves may be nearer to another road of the next one, or still
    // inside the old one, from where the way might lead back.
    RouteEndpoint here = fix;
    if (IsOnRoad() && onRouteFix_) here.courseDeg = onRouteFix_->courseDeg;
    if (IsBetterForRoutes(keeper_.Maps(), chartHere, keeper_.Maker().Current()->chart))
      return keeper_.MakeRouteCore(MakeReason::kBetterChart, &here);
    if (!mapCheck_.Check(keeper_.Maps(), fix.position) && !IsLedOnByRecord())
      return keeper_.MakeRouteCore(MakeReason::kLeftChart, &here);
  }

  const bool isOnRoute = GuidanceStep(fix, recalc);
  if (way_ == 0) return true;
  if (HasArrived(isOnRoute)) {
    Arrive();
  } else if (!isOnRoute && recalc == kMayRecalc) {
    return keeper_.MakeRouteCore(MakeReason::kLeftRoute, &fix);
  }
  return true;
}

// True when the next record ends where its chart overlaps that of the present one, so that the car will leave neither.
bool RouteTracking::GoesOnInOverlap() const {
  const std::span<const jRouteRecord> ahead = keeper_.Maker().Ahead();
  if (ahead.size() < 2) return false;
  const RouteMapSet& maps = keeper_.Maps();
  const int chart = ahead[0].chart, next = ahead[1].chart;
  return !IsMoreDetailed(maps, chart, next) && !IsMoreDetailed(maps, next, chart) &&
         maps.Contains(chart, ahead[1].finish.matched);
}

bool RouteTracking::IsOnRoad() const {
  return way_ != 0 && way_ != jEdgeTracker::kOffGraph && tracker_->IsPositionFresh();
}

// A chart's roads may run a little beyond its border and come back. A coarser chart that took over out there might send
// the car back to the border, again and again.
bool RouteTracking::IsLedOnByRecord() const {
  if (!IsOnRoad() || tracker_->GetRouteIndex() == kNoIndex) return false;
  return keeper_.Maker().Current()->finishKind != RouteEndKind::kBorder ||
         keeper_.Guidance().totals.distToEndM > kMaxOvershootM;
}

// False when the car is on a road, but not on the route.
bool RouteTracking::GuidanceStep(const RouteEndpoint& fix, Recalc recalc) {
  const bool wasLost = way_ == 0;
  way_ = 0;
  std::shared_ptr<MapRouter> router = FindRouter(fix.position);
  if (router) Track(*router, fix);
  if (way_ == jEdgeTracker::kOffGraph && !keeper_.Maker().Current()) {
    router = keeper_.Maps().FindRouter(chart_, OtherLayer(layer_));
    if (router) Track(*router, fix);
  }
  if (way_ == 0 || way_ == jEdgeTracker::kOffGraph) {
    if (wasLost) fix.noPosition ? onRouteFix_.reset() : TakeBareFix(fix);
    if (way_ == 0) keeper_.Guidance().ResetGuidanceState();
    return way_ == 0;
  }
  const bool isOnRoute = tracker_->GetRouteIndex() != kNoIndex;
  if (isOnRoute || recalc == kKeepRoute) Guide(*router, fix);
  return isOnRoute;
}

// That of the route, or else that of the chart under the car.
std::shared_ptr<MapRouter> RouteTracking::FindRouter(GeoPoint position) {
  const RouteMapSet& maps = keeper_.Maps();
  if (const jRouteRecord* record = keeper_.Maker().Current()) return maps.GetRouter(record->chart, record->layer);
  const int chart = maps.FindMapAt(position);
  std::shared_ptr<MapRouter> router = chart == chart_ ? maps.GetRouter(chart, layer_) : nullptr;
  return router ? router : maps.GetRouter(chart);
}

void RouteTracking::RebuildTracker(int chart, RouterKind layer) {
  if (tracker_ && chart == chart_ && layer == layer_) return;
  chart_ = chart;
  layer_ = layer;
  tracker_ = std::make_unique<jEdgeTracker>(keeper_.Options().recordPassages);
}

void RouteTracking::Track(MapRouter& router, const RouteEndpoint& fix) {
  RebuildTracker(router.Source().GetMapIndex(), router.Source().Kind());
  // A car that is parked in a yard sets off from there, also on the first route.
  std::shared_ptr<MapRouter> other = keeper_.Maps().GetRouter(chart_, OtherLayer(layer_));
  if (other && !(other->Graph() && other->Source().Sheet())) other = nullptr;
  tracker_->OnFix(router, other.get(), fix, keeper_.GetFixTick(), keeper_.Settings().offRouteM);
  way_ = tracker_->GetWay();
  // A street isn't jammed because somebody walks there.
  const bool isDriven = !fix.isSimulated && keeper_.Settings().routeType != kWalkingRoute;
  if (!isDriven) tracker_->Passages().ClearPassages();
}

void RouteTracking::Guide(MapRouter& router, const RouteEndpoint& fix) {
  const EdgeProjection& projection = tracker_->GetProjection();
  const bool matched = tracker_->IsPositionFresh();
  GuidanceHooks* hooks = keeper_.GetGuidanceHooks();
  RouteGuidance& guidance = keeper_.Guidance();
  if (hooks) {
    hooks->GenerateInstructions(guidance,
                                {.fix = fix,
                                 .tick = keeper_.GetFixTick(),
                                 .position = matched ? router.Source().SheetToGeo(projection.point) : fix.position,
                                 .projection = projection,
                                 .way = way_,
                                 .router = &router,
                                 .node = tracker_->GetRouteIndex(),
                                 .matched = matched});
  }
  if (!matched) return TakeBareFix(fix);
  onRouteFix_ = hooks ? guidance.state.routePosition : fix;
}

// Beside the roads a standing receiver's course is noise, and a route that is made again for new traffic would follow it.
void RouteTracking::TakeBareFix(const RouteEndpoint& fix) {
  onRouteFix_ = fix;
  if (fix.speedKmh <= kMovingKmh) onRouteFix_->courseDeg = RouteEndpoint().courseDeg;
}

// Measures what the rule in ApproachDetector.h asks for.
bool RouteTracking::HasArrived(bool isOnRoute) {
  using enum jApproachDetector::Place;
  constexpr double kAtDoorM = 7;
  if (!isOnRoute) return approach_.Step(DBL_MAX, keeper_.GetFixTick(), kOffRoute);
  jApproachDetector::Place place = PlaceOnRoute();
  double restM = keeper_.Guidance().totals.distToEndM;
  // Who stands at the door has arrived, even if the route leads round the block. So has who came by a drive of his own.
  const GeoPoint here = lastFix_->position;
  const jRouteRecord& record = *keeper_.Maker().Current();
  const double toDoorM = std::min(GeoDistanceM(record.finish.matched, here), GeoDistanceM(record.finish.point, here));
  const bool isStop = IsStop(record.finishKind);
  if (place == kOnItsWay && isStop && toDoorM < kAtDoorM) {
    place = kBeforePoint;
    restM = kAtDoorM;
  }
  // Who stands at one stop hasn't reached the next one, however near that is.
  const bool isNearerToLast = setOffAt_.IsSet() && GeoDistanceM(setOffAt_, here) < restM;
  if (isNearerToLast && restM > jApproachDetector::kThereM) restM = DBL_MAX;
  // Nobody parks at a gate, or at a border, with a turn left before it.
  return approach_.Step(restM, keeper_.GetFixTick(), place) && (isStop || place != kOnItsWay);
}

jApproachDetector::Place RouteTracking::PlaceOnRoute() const {
  using enum jApproachDetector::Place;
  constexpr double kBesideM = 20;
  const ManeuverList& list = *keeper_.Guidance().maneuvers;
  const uint32_t node = tracker_->GetRouteIndex(), last = static_cast<uint32_t>(list.nodes.size()) - 1;
  const bool isBesideRoad = tracker_->GetProjection().distance * list.route.MetresPerUnit() <= kBesideM;
  if (!isBesideRoad || list.nodes[node].nextManeuver->index < last) return kOnItsWay;
  // Between two fixes a fast car may pass the point.
  const double beyond = tracker_->GetProjection().along - list.route.finish.along;
  if (node == last && (way_ > 0 ? beyond > 0 : beyond < 0)) return kBehindPoint;
  return IsStop(list.route.finishKind) ? kBeforePoint : kBeforeGate;
}

// The end of the present leg, which may lie some records ahead.
GeoPoint RouteTracking::NextStop() const {
  GeoPoint stop;
  for (const jRouteRecord& record : keeper_.Maker().Ahead()) {
    if (record.leg == keeper_.Maker().Current()->leg) stop = record.finish.point;
  }
  return stop;
}

// The driver is told last, when the rest of the route is in force: the message may keep the core busy for a while.
void RouteTracking::Arrive() {
  jRouteMaker& maker = keeper_.Maker();
  const RouteEndKind kind = maker.Current()->finishKind;
  const GeoPoint point = maker.Current()->finish.point;
  // At a border, leaving the chart makes the next route.
  if (kind == RouteEndKind::kBorder && !GoesOnInOverlap()) return approach_.Disable();
  if (kind == RouteEndKind::kVia) {
    // The rest of the route is made from here, and the bare fix may lie nearer to another road.
    const RouteEndpoint here = tracker_->GetRouteIndex() != kNoIndex ? onRouteFix_.value_or(*lastFix_) : *lastFix_;
    keeper_.StopoverReached(&here);
  } else {
    kind == RouteEndKind::kRouteEnd ? maker.ClearRoute() : maker.DropPassedPoint();
    keeper_.ApplyRoute(true);
    // A frame that is drawn now still names the street. A standing car may get no other for seconds.
    if (!maker.Current()) GuidanceStep(*lastFix_, kKeepRoute);
  }
  if (keeper_.Hooks() && IsStop(kind)) {
    keeper_.Hooks()->OnRoutePointReached(point, kind == RouteEndKind::kVia ? u"@stopover" : u"@finish");
  }
}

void RouteTracking::OnRouteMade(MakeReason reason) {
  if (reason != MakeReason::kNewJams) recalcThrottle_.Mark(keeper_.GetFixTick());
}

void RouteTracking::OnRouteApplied(bool fromRouteStart) {
  approach_.Disable();
  const std::shared_ptr<const ManeuverList> list = keeper_.Guidance().maneuvers;
  const GeoPoint stop = NextStop();
  if (std::exchange(nextStop_, stop) != stop) setOffAt_ = lastFix_ ? lastFix_->position : GeoPoint{};
  if (list) RebuildTracker(list->route.chart, list->route.layer);
  if (tracker_) tracker_->SetRoute(list);
  if (!list) {
    way_ = 0;
    return;
  }
  if (fromRouteStart) tracker_->PutOnRouteStart();
  mapCheck_.Set(list->route.chart, keeper_.Settings().offRouteM);
  // The panels show the new route at once, not only after the next fix.
  if (lastFix_) GuidanceStep(*lastFix_, kKeepRoute);
  approach_.Enable();
}

void RouteTracking::OnSettingsChanged(const RouteSettingsRecord& old) {
  if (old.offRouteM != keeper_.Settings().offRouteSetM) approach_ = jApproachDetector(keeper_.Settings().offRouteSetM);
}

void RouteTracking::OnAtlasCleared() {
  tracker_.reset();
  chart_ = -1;
  way_ = 0;
  mapCheck_ = {};
  approach_.Disable();
}

bool RouteTracking::GetCurEdgeInfo(RoadElementInfo& info) const {
  if (!tracker_ || !tracker_->IsPositionFresh()) return false;
  return keeper_.GetElementInfo(chart_, layer_, static_cast<uint32_t>(std::abs(tracker_->GetWay())), info);
}
