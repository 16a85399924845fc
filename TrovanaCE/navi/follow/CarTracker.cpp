#include "navi/follow/CarTracker.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "gpsrx/GpsState.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/TrUserMove.h"
#include "navi/follow/TrAutoScale.h"
#include "platform/Clock.h"

namespace {

constexpr double kSlowestKmh = 30, kFastestKmh = 120;
constexpr double kKmhPerMs = 0.003;
constexpr double kMovingKmh = 4, kDrivenM = 20;
constexpr double kDrivingKmh = 20;  // An erring receiver's standing car isn't so fast.
constexpr double kBrakeBeforeSec = 30;
constexpr uint32_t kLongGapMs = 1000;  // After a gap of this length the speed isn't changed.
constexpr uint32_t kStartScale = 50000, kStartFlightMs = 2000, kEndMoveMs = 1000;

NaviState::Position StateOf(const GpsFixRecord& fix) {
  if (fix.status < kGpsNoFix) return NaviState::kNone;
  if (fix.status == kGpsNoFix) return NaviState::kSearching;
  return fix.flag == 0 ? NaviState::kFix : NaviState::kOtherFix;
}

double KnownOrMax(double metres) { return metres < 0 ? DBL_MAX : metres; }

}  // namespace

bool CarTracker::Step(uint32_t now) {
  if (processing_) return false;
  const uint32_t before = stateChanges_;
  if (simulating_) SimulationStep(now);
  processing_ = true;
  const std::unique_ptr<bool, void (*)(bool*)> guard(&processing_, [](bool* flag) { *flag = false; });
  ProcessFix();
  return stateChanges_ != before;
}

double CarTracker::GetSpeedKmh() const {
  const NaviState& car = view_.Params().navi;
  return car.HasFix() ? car.speedKmh : -1;
}

// Fixes

void CarTracker::ProcessFix() {
  GpsFixRecord fix, newest;
  if (!gps_ || !gps_->GetPosition(fix, &newest)) fix = {};
  view_.Params().navi.gpsIndicator = StateOf(newest);
  if (fix.status < 0) return LosePosition(StateOf(fix));
  TakeFix(fix, newest);
}

void CarTracker::LosePosition(NaviState::Position state) {
  SetState(state);
  isOnMaps_ = true;
  lookedUpAt_ = {};
  ForgetDriving();
  if (jRouteManager* routes = view_.GetRouteManager()) routes->CalcStateOnRoute({}, platform::TickCount());
  view_.Params().followCar = false;
}

void CarTracker::ForgetDriving() {
  foundAt_ = {};
  hasDriven_ = false;
}

void CarTracker::TakeFix(const GpsFixRecord& fix, const GpsFixRecord& newest) {
  const RouteEndpoint measured = {
      .position = {fix.latitude, fix.longitude},
      .secondPosition = newest.status < 0 ? GeoPoint{} : GeoPoint{newest.latitude, newest.longitude},
      .hdop = fix.status,
      .courseDeg = fix.courseDeg,
      .speedKmh = fix.speedKmh,
      .noPosition = fix.flag != 0,
      .isSimulated = simulating_,
      .ageMs = fix.ageMs};
  // Beyond the maps no route begins at the car, and while it stands there the view doesn't go to it by itself. So trips
  // can be planned from anywhere, and whoever drives still sees the car.
  LookUpMaps(measured.position);
  const bool leadsView = isOnMaps_ || newest.speedKmh >= kDrivingKmh;
  if (std::exchange(leadsView_, leadsView) != leadsView) ++stateChanges_;
  if (!leadsView && !view_.Params().navi.HasFix()) view_.Params().followCar = false;
  jRouteManager* routes = view_.GetRouteManager();
  const bool isGuided =
      routes && routes->CalcStateOnRoute(isOnMaps_ ? measured : RouteEndpoint(), platform::TickCount());
  const jRouteResult* route = isGuided ? &routes->GetRouteView() : nullptr;
  RouteEndpoint shown;
  if (!route || !route->GetRoutePosition(shown)) shown = measured;

  NaviState& car = view_.Params().navi;
  // A standing receiver's course is noise. Where no road gives a better one, the car keeps the one that it came with.
  if (fix.speedKmh == 0 && car.HasFix() && shown.position == measured.position) shown.courseDeg = car.courseDeg;
  SetState(StateOf(fix));
  car.fix = measured.position;
  car.shown = shown.position;
  car.routeHeight = shown.height;
  car.courseDeg = shown.courseDeg;
  car.speedKmh = fix.speedKmh;
  car.toManeuverM = route ? KnownOrMax(route->GetDistanceToManeuver()) : DBL_MAX;
  car.toNextManeuverM = route ? KnownOrMax(route->GetDistanceNextToAfter()) : DBL_MAX;
  // A parked car may drive off in either direction, so nothing lies ahead of it yet.
  if (!foundAt_.IsSet()) foundAt_ = car.fix;
  hasDriven_ = hasDriven_ || (fix.speedKmh >= kMovingKmh && GeoDistanceM(foundAt_, car.fix) > kDrivenM);
  view_.CheckWarnings(car.shown, hasDriven_ ? car.courseDeg : RouteEndpoint().courseDeg, car.speedKmh);
}

// Among charts with long outlines this takes too long for every frame.
void CarTracker::LookUpMaps(GeoPoint point) {
  constexpr uint32_t kSameMomentMs = 1000;
  constexpr double kSamePlaceM = 50;
  const uint32_t now = platform::TickCount();
  const bool isSameMoment = lookedUpAt_.IsSet() && now - lookedUpTick_ < kSameMomentMs;
  if (isSameMoment && GeoDistanceM(lookedUpAt_, point) < kSamePlaceM) return;
  lookedUpAt_ = point;
  lookedUpTick_ = now;
  const MapsDocument* maps = GetApp().GetMapsDocument();
  isOnMaps_ = !maps || maps->GetChartCount() == 0 || IsOnRoute(point) || maps->IsMapped(point);
}

// The route may lead beyond the maps, over the sea by a ferry or a bridge.
bool CarTracker::IsOnRoute(GeoPoint point) const {
  constexpr double kOnWayM = 200;
  RouteEndpoint onRoute;
  return view_.GetRouteManager() && view_.GetRouteManager()->GetRouteView().GetRoutePosition(onRoute) &&
         GeoDistanceM(onRoute.position, point) < kOnWayM;
}

void CarTracker::SetState(NaviState::Position state) {
  NaviState& car = view_.Params().navi;
  if (std::exchange(car.position, state) != state) ++stateChanges_;
  if (state == NaviState::kNone) car.fix = car.shown = {};
}

// Simulated drives

bool CarTracker::SimulateRoute() {
  const jRouteManager* routes = view_.GetRouteManager();
  if (!routes || !routes->IsRoute()) return false;
  path_.Reset();
  AddToPath(routes->GetRouteAccess().Records(), 0);
  drivenMake_ = routes->GetMakeCounter();
  return StartSimulation();
}

bool CarTracker::SimulateAlongPoints(std::span<const GeoPoint> points) {
  path_.Reset();
  for (const GeoPoint point : points) path_.Add(point);
  drivenMake_.reset();
  return StartSimulation();
}

bool CarTracker::StartSimulation() {
  if (path_.Elements().empty() || !gps_) return false;
  if (!simulating_) view_.Route().Plan().Begin();
  simulating_ = atSimulationStart_ = true;
  simulatedKmh_ = kSlowestKmh;
  lastSimulationTick_.reset();
  view_.Params().followCar = true;
  gps_->SetSimulation(true);
  return true;
}

void CarTracker::AddToPath(std::span<const jRouteRecord> records, size_t firstPoint) {
  for (const jRouteRecord& record : records) {
    for (size_t i = firstPoint; i < record.points.size(); ++i) path_.Add(record.ToGeo(record.points[i]));
    firstPoint = 0;
  }
}

// A new route begins at the car, but an old one that was made again and kept doesn't.
void CarTracker::TakeNewRoute() {
  const jRouteManager* routes = view_.GetRouteManager();
  if (!routes || !drivenMake_ || drivenMake_ == routes->GetMakeCounter()) return;
  const jRouteResult& route = routes->GetRouteView();
  const std::span<const jRouteRecord> records = routes->GetRouteAccess().Records();
  const uint32_t record = route.GetRecordIndex(), segment = route.GetPolylinePosition();
  RouteEndpoint car;
  if (record >= records.size() || segment == kNoIndex || !route.GetRoutePosition(car)) return;
  drivenMake_ = routes->GetMakeCounter();
  path_.Reset();
  path_.Add(car.position);
  AddToPath(records.subspan(record), segment + 1);
}

void CarTracker::StopSimulation() {
  if (!simulating_) return;
  view_.Follower().SetFollowCar(false);
  EndSimulation();
}

void CarTracker::EndSimulation() {
  simulating_ = false;
  path_.Reset();
  gps_->SetSimulation(false);
  SetState(NaviState::kNone);
  // What was ahead of the simulated car isn't ahead of the real one, which may be parked.
  ForgetDriving();
  view_.ForgetWarnings();
  RestoreRoute();
}

void CarTracker::RestoreRoute() {
  if (view_.Route().Plan().PutBack() && !view_.Route().Points().Save())
    LogPrintf("The route points could not be saved.");
  // The simulated car's last place is no start for it.
  if (jRouteManager* routes = view_.GetRouteManager()) routes->CalcStateOnRoute({}, platform::TickCount());
  view_.MakeRoute();
}

// A camera move draws frames, and each frame calls Step again. So a move must be the last thing that a step does. The
// moves at the start and the end wait while a search page has borrowed the map.
void CarTracker::SimulationStep(uint32_t now) {
  if (atSimulationStart_ && GetSearchMapMove()) return;
  const uint32_t elapsedMs = lastSimulationTick_ ? std::max(static_cast<int32_t>(now - *lastSimulationTick_), 0) : 0;
  if (elapsedMs < kLongGapMs) AdaptSpeed(elapsedMs);
  const bool animates = !view_.IsAsleep();

  view_.Route().Plan().TakeChanges();
  if (!atSimulationStart_) TakeNewRoute();
  GeoBounds::Step step;
  if (!path_.Advance(elapsedMs * simulatedKmh_ / 3600, step)) {
    if (GetSearchMapMove()) return;
    EndSimulation();
    view_.MoveCamera({.scale = 2 * view_.GetCameraState().scale, .rotationDeg = 0, .pitchDeg = 0},
                     {.durationMs = animates ? kEndMoveMs : 0});
    return;
  }
  // A path has no course before its second step, and the car would be taken to be on another road.
  if (atSimulationStart_) path_.Advance(0, step);
  gps_->AddSimulatedFix(step.position.lat, step.position.lon, simulatedKmh_, step.headingDeg, 1);
  if (!std::exchange(atSimulationStart_, false)) {
    lastSimulationTick_ = lastSimulationTick_ ? *lastSimulationTick_ + elapsedMs : now;
    return;
  }
  // The simulation and following are paused while the camera flies to the start.
  simulating_ = view_.Params().followCar = false;
  view_.FlyTo({kStartScale, step.position, step.headingDeg, view_.GetUserPitch().value_or(0)},
              animates ? kStartFlightMs : 0);
  simulating_ = view_.Params().followCar = true;
  gps_->AddSimulatedFix(step.position.lat, step.position.lon, simulatedKmh_, step.headingDeg, 1);
}

// The car brakes before a maneuver and speeds up behind it.
void CarTracker::AdaptSpeed(uint32_t elapsedMs) {
  const jRouteManager* routes = view_.GetRouteManager();
  const double toManeuverM = routes ? routes->GetRouteView().GetDistanceToManeuver() : -1;
  const double change = elapsedMs * kKmhPerMs;
  simulatedKmh_ += toManeuverM / simulatedKmh_ * 3.6 < kBrakeBeforeSec ? -change : change;
  simulatedKmh_ = std::clamp(simulatedKmh_, kSlowestKmh, kFastestKmh);
}
