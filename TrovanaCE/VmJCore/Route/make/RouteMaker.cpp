#include "VmJCore/Route/make/RouteMaker.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/make/RouteState.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "VmJCore/Route/search/RouteSearch.h"
#include "platform/Files.h"

namespace {

// Via points that lie nowhere, or on the point behind them, are taken out of the set. Too many points give none.
std::vector<GeoPoint> GetRoutePoints(SavedRoutes& set, const RouteEndpoint* position) {
  constexpr size_t kMaxVias = 30;
  if (!set.HasPoints() || set.CountVias() > kMaxVias) return {};
  GeoPoint next = set.GetFinish();
  for (size_t i = set.CountVias(); i-- > 0;) {
    const GeoPoint via = set.GetVia(i);
    if (via == GeoPoint{0, 0} || via == next) {
      set.RemoveVia(i);
    } else {
      next = via;
    }
  }
  std::vector<GeoPoint> points;
  const auto add = [&points](GeoPoint point) {
    if (point.IsSet() && (points.empty() || points.back() != point)) points.push_back(point);
  };
  add(position ? position->position : set.GetStart());
  for (size_t i = 0; i < set.CountVias(); ++i) add(set.GetVia(i));
  add(set.GetFinish());
  return points;
}

// The settings that decide which way a leg takes.
auto WayOf(const jRouteSettings& s) {
  return std::tie(s.routeType, s.smoothRoute, s.avoidTurns, s.useLimits, s.useYards, s.usePaidRoads, s.useGroundRoads,
                  s.useSideWays, s.detailedRoute, s.calcUsingJams, s.calcForecast, s.checkTwoWay, s.allowUturn);
}

// False when the new route is what is left of the old one: only its first record may be shorter, at the front.
bool RouteListChanged(std::span<const jRouteRecord> old, std::span<const jRouteRecord> made) {
  if (old.size() != made.size()) return true;
  for (size_t i = 0; i < old.size(); ++i) {
    if (old[i].chart != made[i].chart || old[i].layer != made[i].layer) return true;
    std::span<const int32_t> ways = old[i].ways;
    if (i == 0 && ways.size() > made[i].ways.size()) ways = ways.last(made[i].ways.size());
    if (!std::ranges::equal(ways, made[i].ways)) return true;
  }
  return false;
}

std::span<const jRouteRecord> FirstLeg(std::span<const jRouteRecord> way) {
  return way.empty() ? way : way.first(static_cast<size_t>(std::ranges::count(way, way[0].leg, &jRouteRecord::leg)));
}

void SavePoints(SavedRoutes& points) {
  if (!points.Save()) LogText("The route points could not be saved.");
}

}  // namespace

jRouteMaker::jRouteMaker(const RouteMapSet& maps, const jRouteSettings& settings, RouteMakerSetup setup)
    : maps_(maps),
      settings_(settings),
      setup_(std::move(setup)),
      identities_(maps.GetMapIdentities()),
      search_(std::make_unique<RouteSearch>()) {
  constexpr uint32_t kNewRoutePauseMs = 5000;
  newRouteTimer_.Start(kNewRoutePauseMs);
  if (!setup_.statePath.empty()) LoadState();
}

jRouteMaker::~jRouteMaker() {
  if (!setup_.statePath.empty()) SaveState();
}

// ---- Making

bool jRouteMaker::HasNoDestination() const {
  return !points_ || (!points_->GetFinish().IsSet() && points_->CountVias() == 0);
}

bool jRouteMaker::Make(MakeReason reason, const RouteEndpoint* position) {
  ++makeCounter_;
  if (position && !position->position.IsSet()) position = nullptr;
  // A walker may set off in either direction.
  RouteEndpoint walker;
  if (position && settings_.routeType == kWalkingRoute) {
    walker = *position;
    walker.courseDeg = RouteEndpoint().courseDeg;
    position = &walker;
  }
  std::vector<jRouteRecord> old = std::exchange(records_, {});
  const size_t oldPassed = std::exchange(passed_, 0);
  const GeoRect oldBounds = std::exchange(bounds_, {});
  const RouteOutcome oldOutcome = outcome_;

  const bool isMade = MakeFromRouteSet(reason, position, old, oldPassed);
  // The coarse route serves until the detailed chart has as good a one to offer, and any route where there is no detour.
  const bool isWorse = (reason == MakeReason::kBetterChart || reason == MakeReason::kBypass) && outcome_ > oldOutcome;
  if (isWorse) outcome_ = oldOutcome;
  const std::span<const jRouteRecord> followed = std::span(old).subspan(oldPassed);
  const bool differs = isMade && !isWorse && RouteListChanged(followed, records_);
  const bool isAskedFor =
      reason == MakeReason::kNewPoints || reason == MakeReason::kNewSettings || reason == MakeReason::kFirstFix;
  // Who is told of a new route looks for it ahead of him, not behind his next stop. The next chart has the same roads
  // under other numbers.
  const bool isNextChart = reason == MakeReason::kBetterChart || reason == MakeReason::kLeftChart;
  const bool isNews = differs && !isAskedFor && !isNextChart && !old.empty() &&
                      RouteListChanged(FirstLeg(followed), FirstLeg(records_));
  const bool isAccepted = isAskedFor || differs;
  if (isAccepted) {
    // New jams may have changed only the way behind the next stop.
    const bool beginsAtCar = position && !records_.empty() && legs_.front().start.point == position->position;
    if (beginsAtCar) points_->SetStart(position->position);
    madeWith_ = settings_;
  } else if (!old.empty()) {
    records_.swap(old);
    passed_ = oldPassed;
    bounds_ = oldBounds;
  }
  OnRecordsChanged();
  if (isNews) NotifyNewRoute();
  return isAccepted;
}

bool jRouteMaker::MakeFromRouteSet(MakeReason reason, const RouteEndpoint* position, std::vector<jRouteRecord>& old,
                                   size_t passed) {
  const std::vector<GeoPoint> points = points_ ? GetRoutePoints(*points_, position) : std::vector<GeoPoint>();
  for (const GeoPoint point : points) bounds_.ExtendByPoint(point);
  const int covering = points.size() >= 2 ? maps_.FindCoveringMap(points) : -1;
  if (covering == -1) {
    legs_.clear();
    startChart_ = firstLegChart_ = -1;
    const bool isTried = !HasNoDestination() && (position || points_->GetStart().IsSet() || points.size() >= 2);
    outcome_ = isTried ? RouteOutcome::kNoWay : RouteOutcome::kNotTried;
    return true;
  }
  if (reason == MakeReason::kNewJams) return RecalcRoute(covering, position, std::span(old).subspan(passed));
  // The roads ahead have changed, even when the car still stands where the route begins.
  if (reason == MakeReason::kBypass && !legs_.empty()) legs_.erase(legs_.begin());
  const bool forceCourse = reason == MakeReason::kNewSettings || reason == MakeReason::kBetterChart;
  MakeWithReuse({points, covering, position, forceCourse, settings_.detailedRoute}, old);
  return true;
}

void jRouteMaker::MakeWithReuse(const LegRequest& request, const std::vector<jRouteRecord>& old) {
  if (WayOf(settings_) != WayOf(madeWith_)) legs_.clear();
  std::vector<jRouteSegment> legs = BuildLegs(maps_, request);
  for (jRouteSegment& leg : legs) {
    if (ReuseLeg(leg, old)) continue;
    AssembledLeg made = AssembleLeg(Context(), leg);
    leg.isBroken = !made.isWhole;
    std::ranges::move(made.records, std::back_inserter(records_));
  }
  legs_ = std::move(legs);
  outcome_ = records_.empty()                                       ? RouteOutcome::kNoWay
             : std::ranges::any_of(legs_, &jRouteSegment::isBroken) ? RouteOutcome::kPartial
                                                                    : RouteOutcome::kWhole;
  startChart_ = legs_.front().start.chart;
  firstLegChart_ = records_.empty() ? -1 : records_.front().chart;
}

// Appends the records that the old route has for the same way. False when it has none.
bool jRouteMaker::ReuseLeg(const jRouteSegment& leg, const std::vector<jRouteRecord>& old) {
  const auto known = std::ranges::find_if(legs_, [&leg](const jRouteSegment& other) { return other.IsSameWay(leg); });
  if (known == legs_.end() || known->isBroken) return false;
  const auto found = std::ranges::equal_range(old, known->index, {}, &jRouteRecord::leg);
  const auto isUsable = [this](const jRouteRecord& record) { return maps_.GetMap(record.chart) != nullptr; };
  if (found.empty() || !std::ranges::all_of(found, isUsable)) return false;

  const size_t first = records_.size();
  for (const jRouteRecord& record : found) records_.emplace_back(record).leg = leg.index;
  // A via point may have become the start or the finish, and the other way round.
  records_[first].startKind = leg.start.kind;
  records_.back().finishKind = leg.finish.kind;
  return true;
}

void jRouteMaker::NotifyNewRoute() {
  if (!settings_.sayNewRoute || records_.empty() || !newRouteTimer_.Elapsed()) return;
  newRouteTimer_.Restart();
  if (setup_.onNewRoute) setup_.onNewRoute();
}

void jRouteMaker::OnRecordsChanged() {
  elementFlags_.clear();
  const jRouteRecord* before = nullptr;
  for (jRouteRecord& record : records_) {
    record.ordinal = before && before->leg == record.leg ? before->ordinal + 1 : 0;
    before = &record;
    bounds_.ExtendByRect(record.geoBounds);
    std::vector<bool>& flags = elementFlags_[{record.chart, record.layer}];
    for (const int32_t way : record.ways) {
      const size_t element = static_cast<size_t>(std::abs(way));
      if (element >= flags.size()) flags.resize(element + 1);
      flags[element] = true;
    }
  }
}

// ---- On the way

void jRouteMaker::StopoverReached(const RouteEndpoint* position) {
  // The next leg may have no way yet. Its end is tried again as the car moves.
  if (!points_ || points_->CountVias() == 0) return ClearRoute();
  // The via points of legs that couldn't be routed lie behind the car too.
  const int leg = Current() ? Current()->leg : 0;
  for (int i = 0; i <= leg && points_->CountVias() != 0; ++i) {
    points_->SetStart(points_->GetVia(0));
    points_->RemoveVia(0);
  }
  SavePoints(*points_);
  std::erase_if(records_, [leg](const jRouteRecord& record) { return record.leg <= leg; });
  passed_ = 0;
  Make(MakeReason::kNewPoints, position);
}

void jRouteMaker::DropPassedPoint() {
  if (Ahead().size() < 2) return ClearRoute();
  ++passed_;
}

void jRouteMaker::ClearRoute() {
  ++makeCounter_;
  records_.clear();
  passed_ = 0;
  legs_.clear();
  outcome_ = RouteOutcome::kNotTried;
  bounds_.Reset();
  OnRecordsChanged();
  if (!points_) return;
  points_->ClearCurrent();
  SavePoints(*points_);
}

// ---- Reading

RouteTotals jRouteMaker::ComputeRouteTotals() const {
  const jRouteRecord* const current = Current();
  if (!current) return {};
  RouteTotals totals = {.distToEndM = current->lengthM, .timeToEndSec = current->timeSec};
  if (current->leg == 0 && current->ordinal == 0) {
    totals.offRouteM = GeoDistanceMeters(current->start.point, current->start.matched);
  }
  for (const jRouteRecord& record : Ahead().subspan(1)) {
    const bool isSameLeg = record.leg == current->leg;
    (isSameLeg ? totals.restOfLegM : totals.laterLegsM) += record.lengthM;
    (isSameLeg ? totals.restOfLegSec : totals.laterLegsSec) += record.timeSec;
    if (!isSameLeg && record.finishKind == RouteEndKind::kRouteEnd) {
      totals.finishGapM = GeoDistanceMeters(record.finish.point, record.finish.matched);
    }
  }
  return totals;
}

const std::vector<bool>& jRouteMaker::GetElementFlags(int chart, RouterKind layer) const {
  static const std::vector<bool> kNone;
  const auto found = elementFlags_.find({chart, layer});
  return found != elementFlags_.end() ? found->second : kNone;
}

std::vector<int> jRouteMaker::GetMapIndexArray(size_t maximum) const {
  std::set<int> charts;
  for (const jRouteSegment& leg : legs_) {
    for (const int chart :
         {leg.start.chart, leg.chart, leg.finish.chart, leg.start.chartOfPoint, leg.finish.chartOfPoint}) {
      if (chart != -1 && charts.size() < maximum) charts.insert(chart);
    }
  }
  return {charts.begin(), charts.end()};
}

// ---- The state file

void jRouteMaker::LoadState() {
  std::vector<uint8_t> file;
  if (!ReadWholeFile(setup_.statePath, file)) return;
  platform::DeleteFile(setup_.statePath);
  std::optional<RouteState> state = ReadRouteState(file);
  if (!state || !MapIdentitiesMatch(state->maps, identities_) || state->records.size() != state->legs.size()) return;
  const auto hasLeg = [&](const jRouteRecord& record) { return static_cast<size_t>(record.leg) < state->legs.size(); };
  if (!std::ranges::all_of(state->records, hasLeg) || !BindToCharts(*state, maps_)) return;
  records_ = std::move(state->records);
  legs_ = std::move(state->legs);
  outcome_ = RouteOutcome::kWhole;  // No other route is saved.
  OnRecordsChanged();
}

void jRouteMaker::SaveState() const {
  constexpr size_t kQuicklyMade = 3;  // charts
  std::set<int> charts;
  for (const jRouteRecord& record : records_) charts.insert(record.chart);
  if (charts.size() <= kQuicklyMade || outcome_ == RouteOutcome::kPartial) return;
  const std::vector<uint8_t> file = WriteRouteState({identities_, records_, legs_});
  // Without the file the next maker just routes anew.
  (void)WriteWholeFile(setup_.statePath, file.data(), file.size(), UtilFile::kOwnerOnly);
}
