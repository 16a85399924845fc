// The part of the route maker that answers new jams: it gives the route ahead its present times, and looks for better ways.
#include <algorithm>

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/search/RouteSearch.h"
#include "VmJCore/Route/traffic/ElasticTail.h"

namespace {

// A leg over several charts takes long to route. It is worth that once the news costs it so much.
constexpr double kWorthRoutingSec = 60;
constexpr double kJamsAgeSec = 30 * 60;

// False when the chart has a new road update, or jams that are much newer than those that the leg was routed with. The
// leg's state is then renewed.
bool JamStateUnchanged(JamStore& jams, int chart, std::array<double, 2>& state) {
  JamTimes times;
  if (!jams.GetChartTimes(chart, times)) return true;
  const bool hasNewUpdate = times.roadGraph != 0 && times.roadGraph != state[1];
  if (!hasNewUpdate && times.jams - state[0] < kJamsAgeSec) return true;
  state = {static_cast<double>(times.jams), static_cast<double>(times.roadGraph)};
  return false;
}

void EndLegWith(jRouteSegment& leg, const jRouteRecord& last) {
  leg.finish.point = last.finish.point;
  leg.finish.courseDeg = last.finish.courseDeg;
  leg.finish.chart = last.chart;
  leg.finish.kind = last.finishKind;
}

// True when the car is on the record that it follows, but the new one begins on another road. At a junction or a yard's
// gate several roads are equally near, and it is only the car's place that was matched differently. A record that traffic
// has closed ahead of the car is no longer followed, wherever the new one begins.
bool BeginsBesideCar(const RouteMapSet& maps, const jRouteRecord& made, const jRouteRecord& followed, GeoPoint car) {
  constexpr double kOnTheLineM = 1;
  if (made.layer == followed.layer && std::ranges::count(followed.ways, made.ways.front()) != 0) return false;
  const std::shared_ptr<MapRouter> router = maps.GetRouter(followed.chart, followed.layer);
  EdgeProjection nearest;
  if (!router ||
      !ProjectOnLine(router->Source().GeoToSheet(car), followed.points, router->MetresToUnits(kOnTheLineM), nearest)) {
    return false;
  }
  const auto next = std::ranges::upper_bound(followed.firstPoints, nearest.segment);
  const auto ahead = std::span(followed.ways).subspan(static_cast<size_t>(next - followed.firstPoints.begin() - 1));
  return std::ranges::all_of(ahead, [&](int32_t way) { return router->IsUsable(way); });
}

// True when the old way ends beside the finish, whose street was closed when it was made.
bool EndsNearer(const jRouteRecord& made, const jRouteRecord& old) {
  constexpr double kRoundingM = 1;
  const auto gapM = [](const RouteEndMatch& end) { return GeoDistanceMeters(end.point, end.matched); };
  return gapM(made.finish) < gapM(old.finish) - kRoundingM;
}

// True when traffic has closed the old way's last street, so that the new one ends before it.
bool EndsOnClosedStreet(const RouteMapSet& maps, const jRouteRecord& old) {
  const std::shared_ptr<MapRouter> router = maps.GetRouter(old.chart, old.layer);
  return old.finishKind != RouteEndKind::kBorder && router && !router->IsUsable(old.ways.back());
}

// How many roads that the driver doesn't want a way has, from its first road of this number on.
size_t CountUnwanted(const RouteMapSet& maps, std::span<const jRouteRecord> way, int32_t from) {
  size_t count = 0;
  for (const jRouteRecord& record : way) {
    const auto router = record.layer == RouterKind::kRoads ? maps.FindRouter(record.chart) : nullptr;
    if (!router || !router->Cache()) continue;
    const auto begin = &record == way.data() ? std::ranges::find(record.ways, from) : record.ways.begin();
    count += static_cast<size_t>(
        std::count_if(begin, record.ways.end(), [&](int32_t road) { return router->Cache()->IsClosed(road); }));
  }
  return count;
}

// True when the old way is no worse than the new one, or not by enough to give it up. A way out of a yard stays only with
// the same roads behind it.
bool IsStillGood(const RouteMapSet& maps, std::span<const jRouteRecord> old, std::span<const jRouteRecord> made) {
  const auto overRoads = [](std::span<const jRouteRecord> way) {
    const auto road = std::ranges::find(way, RouterKind::kRoads, &jRouteRecord::layer);
    return way.subspan(static_cast<size_t>(road - way.begin()));
  };
  const std::span<const jRouteRecord> oldRoads = overRoads(old), madeRoads = overRoads(made);
  if (oldRoads.empty() || madeRoads.empty()) return true;
  // Traffic may have left no other way than over a toll road, and now there is one again.
  const int32_t first = madeRoads[0].ways.front();
  if (CountUnwanted(maps, madeRoads, first) < CountUnwanted(maps, oldRoads, first)) return false;
  const bool beginsInYard = madeRoads.size() < made.size();
  const bool isKept = beginsInYard ? madeRoads[0].ways == oldRoads[0].ways : ElasticTail(madeRoads, oldRoads);
  return isKept && !EndsNearer(made.back(), old.back()) && !EndsOnClosedStreet(maps, old.back());
}

bool IsOnOneChart(const jRouteSegment& leg) { return leg.start.chart == leg.chart && leg.finish.chart == leg.chart; }

// Gives records the times that they take now. Only charts whose roads are in memory have traffic.
class PresentTimes {
public:
  PresentTimes(const RouteMapSet& maps, const jRouteSettings& settings, std::span<jRouteRecord> records)
      : records_(records) {
    for (jRouteRecord& record : records) {
      before_.push_back({record.items, record.timeSec});
      const auto router = record.layer == RouterKind::kRoads ? maps.FindRouter(record.chart) : nullptr;
      if (!router) continue;
      RouteSearch::UpdateTimes(*router, settings, record.items);
      record.RecalcTime();
    }
  }

  // How much longer some of the records take than before.
  double LostSec(std::span<const jRouteRecord> part) const {
    double lost = 0;
    for (const jRouteRecord& record : part) lost += record.timeSec - BeforeOf(record).timeSec;
    return lost;
  }

  // A closed road, or a closed turn, gets back the time that it had. With one of its own the car would arrive tomorrow.
  void ForgetClosures() {
    for (jRouteRecord& record : records_) {
      const std::vector<jPathItem>& before = BeforeOf(record).items;
      for (size_t i = 0; i < before.size(); ++i) {
        if (record.items[i].timeUnits >= kNeverCost) record.items[i] = before[i];
      }
      record.RecalcTime();
    }
  }

private:
  struct Before {
    std::vector<jPathItem> items;
    double timeSec;
  };
  const Before& BeforeOf(const jRouteRecord& record) const {
    return before_[static_cast<size_t>(&record - records_.data())];
  }

  const std::span<jRouteRecord> records_;
  std::vector<Before> before_;
};

}  // namespace

// Some records of the route ahead, and those that take their place: none when they stay.
struct jRouteMaker::Stretch {
  std::span<const jRouteRecord> followed;
  std::vector<jRouteRecord> made = {};
};

bool jRouteMaker::RecalcRoute(int coveringChart, const RouteEndpoint* position, std::span<jRouteRecord> followed) {
  if (legs_.empty() || followed.empty()) return false;
  PresentTimes times(maps_, settings_, followed);
  std::vector<Stretch> stretches;
  for (std::span<const jRouteRecord> rest = followed; !rest.empty();) {
    const std::span leg = rest.first(static_cast<size_t>(std::ranges::count(rest, rest[0].leg, &jRouteRecord::leg)));
    const double lostSec = times.LostSec(leg);
    const Stretch& stretch = stretches.emplace_back(
        stretches.empty() ? RecalcFirstLeg(coveringChart, position, leg, lostSec) : RecalcLaterLeg(leg, lostSec));
    stretches.push_back({leg.subspan(stretch.followed.size())});
    rest = rest.subspan(leg.size());
  }
  times.ForgetClosures();
  if (std::ranges::all_of(stretches, [](const Stretch& stretch) { return stretch.made.empty(); })) return false;

  for (Stretch& stretch : stretches) {
    if (stretch.made.empty()) stretch.made.assign(stretch.followed.begin(), stretch.followed.end());
    std::ranges::move(stretch.made, std::back_inserter(records_));
  }
  return true;
}

// From the car on. Usually the new stretch ends where the route leaves the car's chart; now and then, or when there is a
// reason, it runs to the end of the leg.
jRouteMaker::Stretch jRouteMaker::RecalcFirstLeg(int coveringChart, const RouteEndpoint* position,
                                                 std::span<const jRouteRecord> followed, double lostSec) {
  jRouteSegment& known = legs_.front();
  if (followed[0].leg != known.index) return {followed};
  const GeoPoint ends[] = {known.start.point, known.finish.point};
  jRouteSegment leg = BuildLegs(maps_, {ends, coveringChart, position, true, settings_.detailedRoute, known.start.kind,
                                        known.finish.kind})
                          .front();

  const bool hasReason = lostSec >= kWorthRoutingSec || (startChart_ != firstLegChart_ && setup_.jams &&
                                                         !JamStateUnchanged(*setup_.jams, leg.chart, known.jamState));
  const bool isRestricted = IsOnOneChart(leg) || !hasReason;
  if (!isRestricted) LogPrintf("MRFS:recalc general");
  startChart_ = leg.start.chart;
  firstLegChart_ = leg.chart;
  if (isRestricted) {
    const auto beyond =
        std::ranges::find_if(followed, [&](const jRouteRecord& record) { return record.chart != leg.start.chart; });
    followed = followed.first(static_cast<size_t>(beyond - followed.begin()));
  }
  const auto isOnStartChart = [&](const jRouteRecord& record) {
    return record.layer == RouterKind::kRoads && record.chart == leg.start.chart;
  };
  if (std::ranges::none_of(followed, isOnStartChart)) return {followed};
  EndLegWith(leg, followed.back());
  if (isRestricted) leg.chart = leg.finish.chartOfPoint = leg.start.chart;

  AssembledLeg made = AssembleLeg(Context(), leg);
  if (!made.isWhole || IsStillGood(maps_, followed, made.records) ||
      (position && BeginsBesideCar(maps_, made.records.front(), followed.front(), position->position))) {
    return {followed};
  }
  known.start = leg.start;
  return {followed, std::move(made.records)};
}

jRouteMaker::Stretch jRouteMaker::RecalcLaterLeg(std::span<const jRouteRecord> followed, double lostSec) {
  const jRouteSegment& leg = legs_[static_cast<size_t>(followed[0].leg)];
  const auto isInMemory = [this](const jRouteRecord& record) { return maps_.FindRouter(record.chart) != nullptr; };
  if (leg.isBroken || (!IsOnOneChart(leg) && lostSec < kWorthRoutingSec) ||
      !std::ranges::all_of(followed, isInMemory)) {
    return {followed};
  }
  AssembledLeg made = AssembleLeg(Context(), leg);
  if (!made.isWhole || IsStillGood(maps_, followed, made.records)) return {followed};
  return {followed, std::move(made.records)};
}
