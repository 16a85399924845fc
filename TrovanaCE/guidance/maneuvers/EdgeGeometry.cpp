#include "guidance/maneuvers/EdgeGeometry.h"

#include <algorithm>
#include <optional>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/graph/RoadTables.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "geo/Directions.h"
#include "guidance/maneuvers/RoadSight.h"

namespace maneuvers {

namespace {

// The reference point must stay on the straight part next to the junction: the sharper a bend, the sooner it ends the walk.
bool EndsWalk(double bendDeg, double walked, double referenceLength) {
  return (bendDeg > 75 && walked * 4 > referenceLength) || (bendDeg > 55 && walked * 2 > referenceLength) ||
         (bendDeg > 35 && walked * 1.5 > referenceLength);
}

EdgeEnd WalkToReference(const SheetElement& shape, bool fromStart, double referenceLength) {
  const size_t last = shape.points.size() - 1;
  const auto place = [&](size_t step) { return fromStart ? step : last - step; };
  const auto height = [&](size_t step) { return shape.heights.empty() ? int16_t{0} : shape.heights[place(step)]; };

  size_t reached = 0;
  double walked = 0;
  std::optional<double> direction;
  for (; reached < last && walked <= referenceLength; ++reached) {
    const PlanePoint from = shape.points[place(reached)], to = shape.points[place(reached + 1)];
    if (from == to) continue;
    const double angle = DirectionAngle(from, to);
    if (direction && EndsWalk(Separation(angle, *direction), walked, referenceLength)) break;
    direction = angle;
    walked += std::hypot(double(to.x) - from.x, double(to.y) - from.y);
  }
  return {shape.points[place(0)], shape.points[place(reached)], height(0), height(reached)};
}

void MeasureEdgeEnds(MapRouter& router, double referenceLength, ManeuverEdge& edge) {
  SheetElement shape;
  if (!router.Source().ReadElement(static_cast<uint32_t>(std::abs(edge.element)), shape) || shape.points.size() < 2)
    return;
  edge.start = WalkToReference(shape, edge.element > 0, referenceLength);
  edge.end = WalkToReference(shape, edge.element < 0, referenceLength);
  const auto begins = [&](double metres) { return NormalizeDeg180(SeenDirection(router, edge.element, metres) + 180); };
  const auto ends = [&](double metres) { return SeenDirection(router, -edge.element, metres); };
  edge.startAngle = begins(jManeuverSettings::kSeenM);
  edge.endAngle = ends(jManeuverSettings::kSeenM);
  edge.startCornerAngle = begins(jManeuverSettings::kCornerM);
  edge.endCornerAngle = ends(jManeuverSettings::kCornerM);
}

}  // namespace

double DirectionAngle(PlanePoint to, PlanePoint from) {
  return NormalizeDeg180(std::atan2(double(to.x) - from.x, double(from.y) - to.y) * kDegPerRad);
}

ManeuverEdge MakeManeuverEdge(const ManeuverContext& context, MapRouter& router, int32_t way, const jPathItem* item) {
  const jNdxGraph& graph = *router.Graph();
  const jNdxCache& cache = *router.Cache();
  const uint32_t element = static_cast<uint32_t>(std::abs(way));
  ManeuverEdge edge;
  edge.element = way;
  edge.roadId = item ? item->street : cache.Street(element);
  // Drivers see a road also while traffic closes it, and count it among the exits.
  edge.twoWay = router.OpenSpeedKmh(-way) != 0;
  edge.graphLength = graph.Length(element);
  edge.length = item ? item->coveredLength : edge.graphLength;
  edge.speed = static_cast<uint8_t>(router.OpenSpeedKmh(way));
  edge.kind = cache.Kind(element);
  edge.category = cache.Category(element);
  edge.rank = CategoryRank(edge.category);
  edge.flag29 = cache.Record(element) >> 29 & 1;
  edge.flag30 = cache.Record(element) >> 30 & 1;
  MeasureEdgeEnds(router, context.referenceLength, edge);
  return edge;
}

void FillManeuverNode(const ManeuverContext& context, MapRouter& router, const jRouteRecord& route, uint32_t index,
                      ManeuverNode& node) {
  const jPathItem& item = route.items[index];
  node.index = index;
  node.edge = MakeManeuverEdge(context, router, route.ways[index], &item);
  node.roadName = route.NameOf(index);
  if (!node.roadName.empty()) node.edge.yard = route.itemNames[index];
  node.length = node.edge.length * context.metresPerUnit;
  node.travelTime = CalcTimeSec(node.length, item.speed * 3.6);
  if (index + 1 == route.ways.size()) return;

  const jNdxGraph& graph = *router.Graph();
  for (const RoadLink link : graph.LinksOf(jNdxGraph::StateOf(route.ways[index]))) {
    const int32_t way = jNdxGraph::WayOf(link.Target());
    if (way == route.ways[index + 1]) continue;
    ManeuverEdge& branch = node.branches.emplace_back(MakeManeuverEdge(context, router, way, nullptr));
    branch.allowed = branch.allowedAgain = !link.IsBlocked() && branch.speed != 0;
  }
}

void MeasureJunction(const ManeuverContext& context, ManeuverNode& node) {
  ManeuverEdge& chosen = node.next->edge;
  // Who turns round on the spot does so across the oncoming traffic. The angles leave the side to chance.
  const bool turnsRound = chosen.element == -node.edge.element;
  chosen.relAngle = turnsRound ? context.ToOwnSide(-180) : AngleDiffDeg(chosen.startAngle, node.edge.endAngle);
  node.turnAngle = chosen.relAngle;
  chosen.relAngleMirrored = std::fabs(chosen.relAngle);
  node.left = chosen.relAngle < 0;
  for (ManeuverEdge& branch : node.branches) {
    branch.relAngle = AngleDiffDeg(branch.startAngle, node.edge.endAngle);
    branch.relAngleMirrored = node.left ? -branch.relAngle : branch.relAngle;
  }
  std::erase_if(node.branches, [&](const ManeuverEdge& branch) {
    const bool isClose = Separation(chosen.relAngle, branch.relAngle) < (chosen.twoWay ? kKeepLimit : kForkSpread);
    return !branch.allowed && (isClose || IsMinorBranch(context, node, branch));
  });
  std::ranges::stable_partition(node.branches, &ManeuverEdge::allowed);
}

bool IsMuchSlower(const ManeuverNode& node, const ManeuverEdge& branch) {
  return branch.speed != 0 && node.next && std::min(node.edge.speed, node.next->edge.speed) >= 3 * branch.speed;
}

bool IsMinorBranch(const ManeuverContext& context, const ManeuverNode& node, const ManeuverEdge& branch) {
  if (IsMuchSlower(node, branch)) return true;
  if (node.edge.rank <= branch.rank + 2 || branch.kind == kSlipRoad) return false;
  uint64_t driven = 0;
  for (const ManeuverNode* ahead = node.next; ahead && driven < context.minUseEdge; ahead = ahead->next) {
    if (ahead->edge.rank != node.edge.rank) return false;
    driven += ahead->edge.graphLength;
  }
  return true;
}

}  // namespace maneuvers
