#include "VmJCore/Route/make/YardAccess.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/make/RecordFromPath.h"
#include "VmJCore/Route/make/RouteSnap.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/search/RouteSearch.h"
#include "VmJCore/Route/settings/RouteSettings.h"

namespace {

std::optional<Snap> SnapToYard(const RouteContext& context, MapRouter& yards, const RouteLegEnd& end, double radius) {
  return SnapToRoadGraph(yards, {.point = end.point,
                                 .courseDeg = end.courseDeg,
                                 .maxRadius = radius,
                                 .allKinds = context.settings.routeType == kWalkingRoute});
}

std::optional<jRouteRecord> RecordOfExit(MapRouter& yards, const RouteSearch::ExitRoute& found,
                                         const RouteEndMatch& place, const RouteLegEnd& end, LegSide side) {
  const std::optional<RouteEndMatch> gate = MatchAtEndOf(yards, found.exit.way);
  if (!gate) return std::nullopt;
  const bool isStart = side == LegSide::kStart;
  std::optional<jRouteRecord> record =
      BuildRecordFromPath(yards, found.route, isStart ? place : *gate, isStart ? *gate : place);
  if (!record) return std::nullopt;
  (isStart ? record->start : record->finish).courseDeg = end.courseDeg;
  record->startKind = isStart ? end.kind : RouteEndKind::kYardExit;
  record->finishKind = isStart ? RouteEndKind::kYardExit : end.kind;
  return record;
}

// An exit at a junction may be taken onto, or from, any road there.
void AddJunctionPoints(MapRouter& roads, const jRoadPoint& exit, LegSide side, std::vector<jRoadPoint>& points) {
  const int32_t away = exit.position == 0 ? exit.element : -exit.element;
  std::vector<int32_t> ways;
  roads.Graph()->AddSuccessors(-away, ways);
  ways.push_back(away);
  const size_t before = points.size();
  for (const int32_t way : ways) {
    if (!roads.IsUsable(way)) continue;
    jRoadPoint& point = points.emplace_back(exit);
    point.element = std::abs(way);
    point.position = way > 0 ? 0 : 255;
    point.oneDirection = 1;
    point.direction = (way > 0) == (side == LegSide::kStart);
  }
  if (points.size() == before) points.push_back(exit);
}

}  // namespace

double CostOf(const jRouteRecord& record, const jRouteSettings& settings) {
  return settings.routeType == kFastestRoute ? record.timeSec : record.lengthM;
}

std::vector<jRoadPoint> LegYardAccess::SearchPoints(MapRouter& roads, LegSide side) const {
  std::vector<jRoadPoint> points;
  for (const jRoadPoint& exit : exits) {
    if (!roads.IsUsable(exit.element) && !roads.IsUsable(-exit.element)) continue;
    if (exit.position == 0 || exit.position >= 254) {
      AddJunctionPoints(roads, exit, side, points);
    } else {
      points.push_back(exit);
    }
  }
  return points;
}

std::optional<LegYardAccess> PrepareYard(const RouteContext& context, MapRouter& roads, const RouteLegEnd& end,
                                         LegSide side) {
  constexpr double kReach = 10;  // times the distance at which a car has left its route
  constexpr uint8_t kApproachKmh = 5;
  if (!context.settings.useYards || end.chart != roads.Source().GetMapIndex()) return std::nullopt;
  if (end.kind == RouteEndKind::kBorder) return std::nullopt;  // a cut lies on a road, whatever yard is near
  const std::shared_ptr<MapRouter> yards = context.maps.GetRouter(end.chart, RouterKind::kYards);
  if (!yards) return std::nullopt;
  const std::optional<Snap> snap = SnapToYard(context, *yards, end, kReach * yards->CrossTrackUnits());
  if (!snap) return std::nullopt;

  const bool isStart = side == LegSide::kStart;
  std::vector<std::pair<jRouteRecord, jNdxYard::Exit>> found;
  const auto drive = isStart ? RouteSearch::YardDrive::kOut : RouteSearch::YardDrive::kIn;
  for (const RouteSearch::ExitRoute& route : context.search.FindExitRoutes(*yards->Yard(), snap->road, drive)) {
    if (!(isStart ? route.exit.canLeave : route.exit.canEnter)) continue;
    std::optional<jRouteRecord> record = RecordOfExit(*yards, route, snap->match, end, side);
    if (record) found.emplace_back(std::move(*record), route.exit);
  }
  if (found.empty()) return std::nullopt;
  std::ranges::stable_sort(found, {}, [&](const auto& way) { return CostOf(way.first, context.settings); });

  LegYardAccess access;
  access.distanceM = snap->distanceM;
  for (auto& [record, exit] : found) {
    access.exits.push_back({.element = exit.roadElement,
                            .position = exit.position,
                            .approachSpeedKmh = kApproachKmh,
                            .approach = SaturateCast<uint32_t>(roads.MetresToUnits(record.lengthM)),
                            .exit = static_cast<uint32_t>(access.routes.size())});
    access.routes.push_back(std::move(record));
  }
  return access;
}

std::optional<jRouteRecord> RouteWithinYard(const RouteContext& context, int chart, const RouteLegEnd& start,
                                            const RouteLegEnd& finish) {
  const std::shared_ptr<MapRouter> yards = context.maps.GetRouter(chart, RouterKind::kYards);
  if (!yards) return std::nullopt;
  const double straightM = GeoDistanceMeters(start.point, finish.point);
  const double radius = yards->MetresToUnits(straightM) * 1.2;
  const std::optional<Snap> from = SnapToYard(context, *yards, start, radius);
  const std::optional<Snap> to = SnapToYard(context, *yards, finish, radius);
  if (!from || !to) return std::nullopt;
  const jSearchResult path = context.search.FindYardRoute(*yards->Yard(), from->road, to->road);
  std::optional<jRouteRecord> record = BuildRecordFromPath(*yards, path, from->match, to->match);
  // So short a way between places far apart means that the yard merely lies between them.
  constexpr double kFarApartM = 200;
  if (!record || (straightM > kFarApartM && record->lengthM * 3 < straightM)) return std::nullopt;
  record->start.courseDeg = start.courseDeg;
  record->startKind = start.kind;
  record->finishKind = finish.kind;
  return record;
}
