#include "VmJCore/Route/make/RouteLeg.h"

#include <cmath>

#include "TrUtils/ValueChecks.h"
#include "VmJCore/Route/roads/RouteMapSet.h"

namespace {

bool EndpointsEqual(const RouteLegEnd& a, const RouteLegEnd& b) {
  constexpr double kSameDeg = 1e-6 / 60;
  const bool hasCourse = IsValidCoordinate(a.courseDeg) || IsValidCoordinate(b.courseDeg);
  return (!hasCourse || a.courseDeg == b.courseDeg) && a.chart == b.chart && a.chartOfPoint == b.chartOfPoint &&
         std::abs(a.point.lat - b.point.lat) < kSameDeg && std::abs(a.point.lon - b.point.lon) < kSameDeg;
}

double CourseOf(const RouteEndpoint& position, bool force) {
  const bool isKnown = IsValidCoordinate(position.courseDeg) && (force || position.speedKmh > kMovingKmh);
  return isKnown ? position.courseDeg : kUnset;
}

}  // namespace

bool jRouteSegment::IsSameWay(const jRouteSegment& other) const {
  return chart == other.chart && EndpointsEqual(start, other.start) && EndpointsEqual(finish, other.finish);
}

std::vector<jRouteSegment> BuildLegs(const RouteMapSet& maps, const LegRequest& request) {
  std::vector<RouteLegEnd> ends;
  for (const GeoPoint point : request.points) ends.push_back({.point = point, .kind = RouteEndKind::kVia});
  if (ends.size() < 2) return {};
  ends.front().kind = request.startKind;
  ends.back().kind = request.finishKind;
  if (request.position && request.position->position.IsSet()) {
    ends.front().point = request.position->position;
    ends.front().courseDeg = CourseOf(*request.position, request.forceCourse);
  }

  for (RouteLegEnd& end : ends) {
    end.chartOfPoint = maps.FindMapAt(end.point);
    const int wanted = (request.detailed ? end : ends.front()).chartOfPoint;
    end.chart = maps.Contains(wanted, end.point) ? wanted : request.coveringChart;
  }

  std::vector<jRouteSegment> legs;
  for (size_t i = 0; i + 1 < ends.size(); ++i) {
    const RouteLegEnd &start = ends[i], &finish = ends[i + 1];
    const int coarse = start.chart == finish.chart ? start.chart : request.coveringChart;
    const int chart = request.detailed ? maps.FindMapForTwo(start.point, finish.point) : coarse;
    legs.push_back({start, finish, chart, static_cast<int>(i)});
  }
  return legs;
}
