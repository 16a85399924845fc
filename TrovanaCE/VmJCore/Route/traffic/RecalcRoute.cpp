// The part of the route maker that answers new jams: it routes only the stretch ahead of the car again.
#include <algorithm>

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/traffic/ElasticTail.h"

namespace {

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

// A closed road, or a closed turn, keeps the time that it had. With one of its own the car would arrive tomorrow.
void KeepTimesOfClosedRoads(std::span<const jPathItem> before, jRouteRecord& record) {
  for (size_t i = 0; i < before.size(); ++i) {
    if (record.items[i].timeUnits >= kNeverCost) record.items[i] = before[i];
  }
  record.RecalcTime();
}

}  // namespace

bool jRouteMaker::RecalcRoute(int coveringChart, const RouteEndpoint* position, std::span<jRouteRecord> followed) {
  if (legs_.empty() || followed.empty()) return false;
  jRouteSegment& known = legs_.front();
  const GeoPoint ends[] = {known.start.point, known.finish.point};
  jRouteSegment leg = BuildLegs(maps_, {ends, coveringChart, position, true, settings_.detailedRoute, known.start.kind,
                                        known.finish.kind})
                          .front();

  // Usually the new stretch ends where the route leaves the car's chart; now and then it runs to the end of the leg.
  const bool isRestricted =
      startChart_ == firstLegChart_ || !setup_.jams || JamStateUnchanged(*setup_.jams, leg.chart, known.jamState);
  if (!isRestricted) LogPrintf("MRFS:recalc general");
  startChart_ = leg.start.chart;
  firstLegChart_ = leg.chart;
  const auto rest = std::ranges::find_if(followed, [&](const jRouteRecord& record) {
    return record.leg != 0 || (isRestricted && record.chart != leg.start.chart);
  });
  const auto oldPiece = std::find_if(followed.begin(), rest, [&](const jRouteRecord& record) {
    return record.layer == RouterKind::kRoads && record.chart == leg.start.chart;
  });
  if (oldPiece == rest) return false;
  EndLegWith(leg, *(rest - 1));
  if (isRestricted) leg.chart = leg.finish.chartOfPoint = leg.start.chart;

  const std::vector<jPathItem> before = oldPiece->items;
  auto [made, isWhole] = AssembleLeg(Context(), leg, &*oldPiece);
  const bool staysOnOldPiece = [&] {
    const auto newPiece = std::ranges::find(made, RouterKind::kRoads, &jRouteRecord::layer);
    if (!isWhole || newPiece == made.end()) return true;
    if (position && BeginsBesideCar(maps_, made.front(), followed.front(), position->position)) return true;
    const bool beginsInYard = newPiece != made.begin();
    const bool isKept = beginsInYard ? newPiece->ways == oldPiece->ways : ElasticTail(*newPiece, *oldPiece);
    return isKept && !EndsNearer(made.back(), *(rest - 1)) && !EndsOnClosedStreet(maps_, *(rest - 1));
  }();
  KeepTimesOfClosedRoads(before, *oldPiece);
  if (staysOnOldPiece) return false;

  records_ = std::move(made);
  records_.insert(records_.end(), rest, followed.end());
  known.start = leg.start;
  return true;
}
