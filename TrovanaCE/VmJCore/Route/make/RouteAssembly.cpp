#include "VmJCore/Route/make/RouteAssembly.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/make/RouteChain.h"
#include "VmJCore/Route/make/RouteSnap.h"
#include "VmJCore/Route/make/YardAccess.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "mapdata/CoverageTrace.h"
#include "mapdata/MapsDocument.h"

namespace {

// Sheet units.
constexpr double kShortestMiddle = 50;
constexpr double kShortestOuterPiece = 100;

// The course along a segment. Points stand on a grid, so a short segment is widened until it tells one.
double CourseAt(std::span<const PlanePoint> line, size_t segment) {
  constexpr double kMinExtent = 10;
  for (size_t first = segment, last = segment + 1;; first -= first > 0, last += last + 1 < line.size()) {
    const double east = double(line[last].x) - line[first].x, north = double(line[first].y) - line[last].y;
    const double extent = std::max(std::abs(east), std::abs(north));
    const bool isWhole = first == 0 && last + 1 == line.size();
    if (extent > kMinExtent || isWhole) return extent > 0 ? std::atan2(east, north) * kDegPerRad : kUnset;
  }
}

enum class Walk { kFromStart, kFromFinish };

// Where the record, walked from one of its ends, first crosses the border of a chart.
std::optional<RouteLegEnd> FindBorderCut(const RouteMapSet& maps, const jRouteRecord& record, int chart, Walk walk) {
  const size_t last = record.points.size() - 1;
  const auto placeOf = [&](size_t step) { return walk == Walk::kFromStart ? step : last - step; };
  CoverageTrace trace;
  if (!trace.Begin(maps.Document(), chart, record.ToGeo(record.points[placeOf(0)]))) return std::nullopt;
  for (size_t step = 1; step <= last; ++step) {
    const std::span<const GeoPoint> crossings = trace.GoTo(record.ToGeo(record.points[placeOf(step)]));
    if (crossings.empty()) continue;
    const double course = CourseAt(record.points, std::min(placeOf(step - 1), placeOf(step)));
    return RouteLegEnd{crossings.front(), course, chart, chart, RouteEndKind::kBorder};
  }
  return std::nullopt;
}

// In the chart's sheet units; -1 when the chart has no roads.
double ChartPlaneDistance(const RouteMapSet& maps, int chart, GeoPoint a, GeoPoint b) {
  const std::shared_ptr<MapRouter> router = maps.GetRouter(chart);
  if (!router) return -1;
  return std::sqrt(DistanceSquared(router->Source().GeoToSheet(a), router->Source().GeoToSheet(b)));
}

// A leg that is routed in pieces: on the chart of its start, on the covering chart, and on the chart of its finish.
class CutLeg {
public:
  CutLeg(const RouteContext& context, const jRouteSegment& leg, int chart)
      : context_(context), leg_(leg), chart_(chart) {}

  // False when the way on the covering chart crosses neither border.
  bool FindCuts(const jRouteRecord& way);
  bool HasAllCuts() const { return (startCut_ || !NeedsCut(leg_.start)) && (finishCut_ || !NeedsCut(leg_.finish)); }
  AssembledLeg Route();

private:
  // A chart without roads can't take over its part of the leg.
  bool NeedsCut(const RouteLegEnd& end) const { return end.chart != chart_ && context_.maps.GetRouter(end.chart); }
  // True when the way leaves a chart and enters the same one again.
  bool ComesBack() const {
    if (startCut_ && finishCut_) return leg_.start.chart == leg_.finish.chart;
    // An end that the covering chart has taken over lies on the other end's chart all the same.
    const RouteLegEnd &cut = startCut_ ? leg_.start : leg_.finish, &other = startCut_ ? leg_.finish : leg_.start;
    return (startCut_ || finishCut_) && other.chart == chart_ && context_.maps.Contains(cut.chart, other.point);
  }
  bool IsWorthAPiece(const RouteLegEnd& end, const std::optional<RouteLegEnd>& cut) const {
    return cut && ChartPlaneDistance(context_.maps, end.chart, end.point, cut->point) > kShortestOuterPiece;
  }

  const RouteContext& context_;
  const jRouteSegment& leg_;
  const int chart_;
  std::optional<RouteLegEnd> startCut_;
  std::optional<RouteLegEnd> finishCut_;
};

bool CutLeg::FindCuts(const jRouteRecord& way) {
  const RouteMapSet& maps = context_.maps;
  const auto cutFor = [&](const RouteLegEnd& end, Walk walk) {
    return NeedsCut(end) ? FindBorderCut(maps, way, end.chart, walk) : std::nullopt;
  };
  startCut_ = cutFor(leg_.start, Walk::kFromStart);
  finishCut_ = cutFor(leg_.finish, Walk::kFromFinish);
  // Where the two charts overlap, one cut serves both.
  if (startCut_ && finishCut_ && !ComesBack() && maps.Contains(leg_.start.chart, finishCut_->point) &&
      maps.Contains(leg_.finish.chart, startCut_->point)) {
    finishCut_->point = startCut_->point;
    finishCut_->courseDeg = startCut_->courseDeg;
  }
  return startCut_ || finishCut_;
}

AssembledLeg CutLeg::Route() {
  struct Piece {
    int chart;
    RouteLegEnd start, finish;
  };
  const RouteLegEnd from = startCut_.value_or(leg_.start), to = finishCut_.value_or(leg_.finish);
  std::vector<Piece> pieces;
  if (IsWorthAPiece(leg_.start, startCut_)) pieces.push_back({leg_.start.chart, leg_.start, from});
  if (ComesBack()) {
    // The cuts may lie side by side, or on the same road. Without their courses the route would turn round at the border.
    Piece& middle = pieces.emplace_back(Piece{chart_, from, to});
    middle.start.keepsCourse = middle.finish.keepsCourse = true;
  } else if (ChartPlaneDistance(context_.maps, chart_, from.point, to.point) >= kShortestMiddle) {
    pieces.push_back({chart_, from, to});
  }
  if (IsWorthAPiece(leg_.finish, finishCut_)) pieces.push_back({leg_.finish.chart, to, leg_.finish});
  if (pieces.empty()) pieces.push_back({chart_, leg_.start, leg_.finish});
  // Where a piece was too short to be made, its neighbour begins or ends the leg.
  pieces.front().start.kind = leg_.start.kind;
  pieces.back().finish.kind = leg_.finish.kind;

  AssembledLeg made = {.records = {}, .isWhole = true};
  for (const Piece& piece : pieces) {
    std::vector<jRouteRecord> chain = MakeMapChain(context_, piece.chart, piece.start, piece.finish);
    if (chain.empty()) made.isWhole = false;
    std::ranges::move(chain, std::back_inserter(made.records));
  }
  return made;
}

const jRouteRecord* WayOverRoads(std::span<const jRouteRecord> chain) {
  const auto way = std::ranges::find(chain, RouterKind::kRoads, &jRouteRecord::layer);
  return way != chain.end() ? &*way : nullptr;
}

// With allCuts, each end has to be reached over its own chart.
AssembledLeg RouteOver(const RouteContext& context, const jRouteSegment& leg, int chart, const RouteLegEnd& start,
                       bool allCuts) {
  std::vector<jRouteRecord> chain = MakeMapChain(context, chart, start, leg.finish);
  const jRouteRecord* const way = WayOverRoads(chain);
  CutLeg cut(context, leg, chart);
  const bool isCut = way && cut.FindCuts(*way);
  if (allCuts) return way && cut.HasAllCuts() ? cut.Route() : AssembledLeg();
  if (isCut) return cut.Route();
  const bool isFound = !chain.empty();
  return {std::move(chain), isFound};
}

// The covering chart may lack the road that the car is on, and then its course leads astray there. Where it doesn't, it
// spares the driver a U-turn. Only a way that begins on the car's own chart can do without it there.
AssembledLeg RouteLeg(const RouteContext& context, const jRouteSegment& leg, int chart, bool allCuts = false) {
  AssembledLeg made = RouteOver(context, leg, chart, leg.start, allCuts);
  if (leg.start.chart == chart || leg.start.courseDeg == kUnset) return made;
  RouteLegEnd start = leg.start;
  start.courseDeg = kUnset;
  AssembledLeg other = RouteOver(context, leg, chart, start, allCuts);
  if (other.records.empty() || other.records.front().chart != leg.start.chart) return made;
  const auto costOf = [&context](const AssembledLeg& way) {
    double cost = way.isWhole ? 0 : 1e9;
    for (const jRouteRecord& record : way.records) cost += CostOf(record, context.settings);
    return cost;
  };
  return costOf(other) < costOf(made) ? other : made;
}

// An end on a one-way road that a coarser chart has too, as an end on that chart: on the road, and with its course.
std::optional<RouteLegEnd> HandedUp(const RouteContext& context, const RouteLegEnd& end, MapRouter& coarse) {
  const std::shared_ptr<MapRouter> own = context.maps.GetRouter(end.chart);
  const auto snap = own ? SnapToRoadGraph(*own, {.point = end.point, .courseDeg = end.courseDeg}) : std::nullopt;
  if (!snap || own->IsUsable(snap->road.element) == own->IsUsable(-snap->road.element)) return std::nullopt;
  const double alongDeg = CourseAt(own->Source().ReadPoints(snap->match.element), snap->match.place.segment);
  constexpr double kSameRoadM = 50;
  const GeoPoint onRoad = snap->match.matched;
  if (alongDeg == kUnset ||
      !SnapToRoadGraph(coarse, {.point = onRoad, .maxRadius = coarse.MetresToUnits(kSameRoadM)})) {
    return std::nullopt;
  }
  const int chart = coarse.Source().GetMapIndex();
  return RouteLegEnd{onRoad, snap->road.direction ? alongDeg : alongDeg + 180, chart, chart, end.kind, true};
}

// The coarser chart takes over the ends on its one-way roads. Any other end has to be reached over its own chart, or the
// route would lead past an island as if it had arrived.
AssembledLeg RouteFromOutside(const RouteContext& context, const jRouteSegment& asked, MapRouter& coarse) {
  const int chart = coarse.Source().GetMapIndex();
  const auto start = HandedUp(context, asked.start, coarse), finish = HandedUp(context, asked.finish, coarse);
  // A start that can be left is better off on its own chart, and so is a finish that can be reached.
  const std::pair<bool, bool> choices[] = {{false, false}, {false, true}, {true, false}, {true, true}};
  for (const auto& [takesStart, takesFinish] : choices) {
    if ((takesStart && !start) || (takesFinish && !finish)) continue;
    const jRouteSegment leg = {takesStart ? *start : asked.start, takesFinish ? *finish : asked.finish, chart};
    AssembledLeg made = RouteLeg(context, leg, chart, true);
    if (!made.isWhole) continue;
    if (takesStart) made.records.front().start.point = asked.start.point;
    if (takesFinish) made.records.back().finish.point = asked.finish.point;
    return made;
  }
  return {};
}

AssembledLeg RouteOnAnyChart(const RouteContext& context, const jRouteSegment& leg) {
  const RouteMapSet& maps = context.maps;
  // When no chart holds both ends, the coarser one has to try.
  const int first = leg.chart != -1 ? leg.chart : std::max(leg.start.chart, leg.finish.chart);
  AssembledLeg made = RouteLeg(context, leg, first);
  if (made.isWhole || leg.finish.kind == RouteEndKind::kBorder) return made;

  for (int chart = first; chart < maps.GetMapCount(); ++chart) {
    if (leg.start.chart == chart && leg.finish.chart == chart) continue;
    if (!maps.Contains(chart, leg.start.point) || !maps.Contains(chart, leg.finish.point)) continue;
    const std::shared_ptr<MapRouter> coarse = maps.GetRouter(chart);
    if (!coarse) continue;
    if (AssembledLeg other = RouteFromOutside(context, leg, *coarse); other.isWhole) return other;
  }
  return made;
}

}  // namespace

AssembledLeg AssembleLeg(const RouteContext& context, const jRouteSegment& leg) {
  AssembledLeg made = RouteOnAnyChart(context, leg);
  if (!made.isWhole && !context.settings.allowUturn) {
    // From a dead end only turning round leads on, and that is better than no route.
    jRouteSettings settings = context.settings;
    settings.allowUturn = true;
    AssembledLeg turning = RouteOnAnyChart({context.maps, settings, context.search}, leg);
    if (turning.isWhole) made = std::move(turning);
  }
  for (jRouteRecord& record : made.records) record.leg = leg.index;
  return made;
}
