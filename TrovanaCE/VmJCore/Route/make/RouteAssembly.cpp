#include "VmJCore/Route/make/RouteAssembly.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "VmJCore/Route/MapRouter.h"
#include "VmJCore/Route/RouteMapSet.h"
#include "VmJCore/Route/make/RouteChain.h"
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
    if (extent > kMinExtent || isWhole) return extent > 0 ? std::atan2(east, north) * 180 / std::numbers::pi : kUnset;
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
  std::vector<jRouteRecord> Route(jRouteRecord* hint);

private:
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
  // A chart without roads can't take over its part of the leg.
  const auto cutFor = [&](const RouteLegEnd& end, Walk walk) {
    return end.chart != chart_ && maps.GetRouter(end.chart) ? FindBorderCut(maps, way, end.chart, walk) : std::nullopt;
  };
  startCut_ = cutFor(leg_.start, Walk::kFromStart);
  finishCut_ = cutFor(leg_.finish, Walk::kFromFinish);
  // Where the two charts overlap, one cut serves both.
  if (startCut_ && finishCut_ && maps.Contains(leg_.start.chart, finishCut_->point) &&
      maps.Contains(leg_.finish.chart, startCut_->point)) {
    finishCut_->point = startCut_->point;
    finishCut_->courseDeg = startCut_->courseDeg;
  }
  return startCut_ || finishCut_;
}

std::vector<jRouteRecord> CutLeg::Route(jRouteRecord* hint) {
  struct Piece {
    int chart;
    RouteLegEnd start, finish;
  };
  const RouteLegEnd from = startCut_.value_or(leg_.start), to = finishCut_.value_or(leg_.finish);
  std::vector<Piece> pieces;
  if (IsWorthAPiece(leg_.start, startCut_)) pieces.push_back({leg_.start.chart, leg_.start, from});
  if (ChartPlaneDistance(context_.maps, chart_, from.point, to.point) >= kShortestMiddle) {
    pieces.push_back({chart_, from, to});
  }
  if (IsWorthAPiece(leg_.finish, finishCut_)) pieces.push_back({leg_.finish.chart, to, leg_.finish});
  if (pieces.empty()) return {};
  // Where a piece was too short to be made, its neighbour begins or ends the leg.
  pieces.front().start.kind = leg_.start.kind;
  pieces.back().finish.kind = leg_.finish.kind;

  std::vector<jRouteRecord> records;
  for (const Piece& piece : pieces) {
    jRouteRecord* const own = hint && hint->chart == piece.chart && records.empty() ? hint : nullptr;
    std::ranges::move(MakeMapChain(context_, piece.chart, piece.start, piece.finish, own), std::back_inserter(records));
  }
  return records;
}

std::vector<jRouteRecord> RouteLeg(const RouteContext& context, const jRouteSegment& leg, jRouteRecord* hint) {
  // When no chart holds both ends, the coarser one has to try.
  const int chart = leg.chart != -1 ? leg.chart : std::max(leg.start.chart, leg.finish.chart);
  const bool isOnOneChart = leg.start.chart == chart && leg.finish.chart == chart;
  jRouteRecord* const own = hint && hint->chart == chart && isOnOneChart ? hint : nullptr;
  std::vector<jRouteRecord> whole = MakeMapChain(context, chart, leg.start, leg.finish, own);
  const auto way = std::ranges::find(whole, RouterKind::kRoads, &jRouteRecord::layer);
  CutLeg cut(context, leg, chart);
  return way != whole.end() && cut.FindCuts(*way) ? cut.Route(hint) : whole;
}

}  // namespace

std::vector<jRouteRecord> AssembleLeg(const RouteContext& context, const jRouteSegment& leg, jRouteRecord* hint) {
  if (hint && hint->layer != RouterKind::kRoads) hint = nullptr;
  std::vector<jRouteRecord> records = RouteLeg(context, leg, hint);
  for (jRouteRecord& record : records) record.leg = leg.index;
  return records;
}
