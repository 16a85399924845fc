#include "VmJCore/Route/make/RouteSnap.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/ValueChecks.h"
#include "VmJCore/Route/graph/RoadTables.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/NearestEdge.h"

namespace {

RouteEndMatch MatchOf(jRouteMapSource& source, GeoPoint point, uint32_t element, const EdgeProjection& projection) {
  return {.point = point,
          .matched = source.SheetToGeo(projection.point),
          .element = element,
          .place = {projection.segment, std::clamp(projection.t, 0.0, 1.0)},
          .along = RoundCast<uint32_t>(projection.along)};
}

// The roads of a country's own chart are too coarse to have sides.
bool HasSides(MapRouter& router, const NearestEdge& edge) {
  constexpr double kOnTheRoad = 10;  // sheet units
  return !router.Source().IsTopLevel() && IsCategoryGroupA(router.Cache()->Category(edge.element)) &&
         edge.projection.distance > kOnTheRoad;
}

}  // namespace

std::optional<Snap> SnapToRoadGraph(MapRouter& router, const SnapRequest& request) {
  jRouteMapSource& source = router.Source();
  NearestEdgeQuery query = {.position = source.GeoToSheet(request.point),
                            .firstRadius = router.CrossTrackUnits(),
                            .maxRadius = request.maxRadius,
                            .allKinds = request.allKinds,
                            .isInArea = request.isInArea};
  if (IsValidCoordinate(request.courseDeg)) query.headingDeg = request.courseDeg;
  NearEdgeCache cache;
  NearestEdge edge;
  if (!FindNearestEdge(router, query, cache, edge)) return std::nullopt;

  const EdgeProjection& at = edge.projection;
  Snap snap = {.road = {.element = static_cast<int32_t>(edge.element)},
               .match = MatchOf(source, request.point, edge.element, at),
               .distanceM = at.distance * source.MetresPerUnit()};
  if (at.elementLength > 0) snap.road.position = SaturateCast<uint8_t>(at.along / at.elementLength * 255);
  if (edge.along != edge.against) {
    snap.road.oneDirection = 1;
    snap.road.direction = edge.along;
  } else if (request.useCarriageSide && HasSides(router, edge)) {
    snap.road.oneDirection = 1;
    snap.road.direction = at.isOnRight != source.IsLeftTraffic();
  }
  return snap;
}

std::optional<RouteEndMatch> MatchOnElement(MapRouter& router, uint32_t element, GeoPoint point) {
  jRouteMapSource& source = router.Source();
  EdgeProjection at;
  if (!ProjectOnEdge(source.GeoToSheet(point), source, element, kAnyDistance, at)) return std::nullopt;
  at.along = LineLengthTo(source.ReadPoints(element), at.segment, std::clamp(at.t, 0.0, 1.0));
  return MatchOf(source, point, element, at);
}

std::optional<RouteEndMatch> MatchAtEndOf(MapRouter& router, int32_t way) {
  jRouteMapSource& source = router.Source();
  const uint32_t element = static_cast<uint32_t>(std::abs(way));
  const std::span<const PlanePoint> points = source.ReadPoints(element);
  if (points.size() < 2) return std::nullopt;
  const GeoPoint end = source.Sheet()->Camera().ScreenToGeo(way > 0 ? points.back() : points.front());
  RouteEndMatch match = {.point = end, .matched = end, .element = element, .place = {}};
  if (way > 0) {
    match.place = {static_cast<uint32_t>(points.size() - 2), 1};
    match.along = RoundCast<uint32_t>(LineLength(points));
  }
  return match;
}
