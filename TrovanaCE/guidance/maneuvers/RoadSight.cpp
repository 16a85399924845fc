#include "guidance/maneuvers/RoadSight.h"

#include <algorithm>
#include <vector>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "geo/Directions.h"
#include "guidance/maneuvers/EdgeGeometry.h"

namespace maneuvers {

namespace {

// Two junctions so close together are one to the eye, and the road goes on behind them.
constexpr double kOneJunctionM = 10;

// Returns the points of a way as it is driven.
std::vector<PlanePoint> PointsOf(jRouteMapSource& source, int32_t way) {
  const std::span<const PlanePoint> points = source.ReadPoints(static_cast<uint32_t>(std::abs(way)));
  std::vector<PlanePoint> line(points.begin(), points.end());
  if (way < 0) std::ranges::reverse(line);
  return line;
}

// Returns the way in which a road goes on for the eye, or 0 where it parts.
int32_t GoesOnIn(MapRouter& router, int32_t way, double direction, bool isOneJunction) {
  std::vector<int32_t> roads;
  for (const RoadLink link : router.Graph()->LinksOf(jNdxGraph::StateOf(way))) {
    const int32_t next = jNdxGraph::WayOf(link.Target());
    const bool isRoad = router.OpenSpeedKmh(next) != 0 || router.OpenSpeedKmh(-next) != 0;
    if (isRoad && next != -way) roads.push_back(next);
  }
  if (roads.size() == 1) return roads.front();
  if (roads.empty() || !isOneJunction) return 0;
  const auto bend = [&](int32_t next) {
    const std::vector<PlanePoint> line = PointsOf(router.Source(), next);
    return line.size() < 2 ? 180 : Separation(DirectionAngle(line[1], line[0]), direction);
  };
  const int32_t straightest = *std::ranges::min_element(roads, {}, bend);
  return bend(straightest) < kHalfTurn ? straightest : 0;
}

}  // namespace

double SeenDirection(MapRouter& router, int32_t way, double metres) {
  constexpr int kMaxWays = 20;
  const double metresPerUnit = router.Source().MetresPerUnit();
  std::vector<PlanePoint> line = PointsOf(router.Source(), way);
  if (line.size() < 2) return 0;
  const PlanePoint junction = line.front();
  double seenM = 0;
  for (int ways = 1;; ++ways) {
    for (size_t i = 1; i < line.size(); ++i) {
      const double x = double(line[i].x) - line[i - 1].x, y = double(line[i].y) - line[i - 1].y;
      const double lengthM = std::hypot(x, y) * metresPerUnit, part = (metres - seenM) / lengthM;
      if (part <= 1) {
        // Not rounded: on some charts a unit is longer than the few metres that are asked for.
        const double east = line[i - 1].x + x * part - junction.x, south = line[i - 1].y + y * part - junction.y;
        return NormalizeDeg180(std::atan2(east, -south) * kDegPerRad);
      }
      seenM += lengthM;
    }
    const PlanePoint end = line.back();
    way = GoesOnIn(router, way, DirectionAngle(end, line[line.size() - 2]), seenM < kOneJunctionM);
    if (way != 0) line = PointsOf(router.Source(), way);
    if (way == 0 || line.size() < 2 || ways == kMaxWays) return DirectionAngle(end, junction);
  }
}

}  // namespace maneuvers
