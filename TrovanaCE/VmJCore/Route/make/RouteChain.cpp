#include "VmJCore/Route/make/RouteChain.h"

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/make/RecordFromPath.h"
#include "VmJCore/Route/make/RouteSnap.h"
#include "VmJCore/Route/make/YardAccess.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/search/RouteSearch.h"
#include "VmJCore/Route/settings/RouteSettings.h"

namespace {

// One end of the chain, and how it gets onto the roads.
class ChainEnd {
public:
  ChainEnd(const RouteContext& context, MapRouter& roads, const RouteLegEnd& end, LegSide side)
      : context_(context), roads_(roads), end_(end), side_(side), yard_(PrepareYard(context, roads, end, side)) {}

  bool IsInYard() const { return yard_.has_value(); }

  // Finds the points for the search. False when no road is near.
  bool Place(bool checkTwoWay, bool allKinds, bool hasWayWithinYard);
  std::span<const jRoadPoint> Points() const { return points_; }

  // The search has chosen one of the points, and the path ends on this way.
  void Choose(uint32_t point, int32_t way);
  const RouteEndMatch& Match() const { return match_; }
  RouteEndKind Kind() const { return yardRoute_ ? RouteEndKind::kYardExit : end_.kind; }
  // Null unless the path ends at an exit of the yard.
  const jRouteRecord* YardRoute() const { return yardRoute_; }

private:
  std::optional<Snap> SnapToRoads(bool checkTwoWay, bool allKinds) const;
  bool IsNearest(const Snap& snap) const;
  bool WantsExits(double roadDistanceM, bool hasWayWithinYard);

  const RouteContext& context_;
  MapRouter& roads_;
  const RouteLegEnd& end_;
  const LegSide side_;
  std::optional<LegYardAccess> yard_;
  std::vector<jRoadPoint> points_;
  bool usesExits_ = false;
  RouteEndMatch match_;
  const jRouteRecord* yardRoute_ = nullptr;
};

std::optional<Snap> ChainEnd::SnapToRoads(bool checkTwoWay, bool allKinds) const {
  const int chart = roads_.Source().GetMapIndex();
  SnapRequest request = {.point = end_.point,
                         .courseDeg = end_.courseDeg,
                         // A cut has no side: the route passes through it.
                         .useCarriageSide = checkTwoWay && end_.kind != RouteEndKind::kBorder,
                         .allKinds = allKinds};
  std::optional<Snap> snap = SnapToRoadGraph(roads_, request);

  // The way must begin inside the point's own chart, or it would never cross that one's border.
  const auto isInOwnChart = [this](GeoPoint point) { return context_.maps.Contains(end_.chartOfPoint, point); };
  const bool hasOwnChart =
      end_.kind != RouteEndKind::kBorder && end_.chartOfPoint != chart && context_.maps.GetMap(end_.chartOfPoint);
  if (!snap || !hasOwnChart || isInOwnChart(snap->match.matched) || IsNearest(*snap)) return snap;
  request.isInArea = isInOwnChart;
  const std::optional<Snap> inside = SnapToRoadGraph(roads_, request);
  return inside ? inside : snap;
}

// True when the point's own chart has no road that is clearly nearer. So the point lies on one along the border, and any
// other would lead away from it.
bool ChainEnd::IsNearest(const Snap& snap) const {
  constexpr double kClearlyM = 5;
  const std::shared_ptr<MapRouter> own = context_.maps.GetRouter(end_.chartOfPoint);
  const auto there = own ? SnapToRoadGraph(*own, {.point = end_.point, .courseDeg = end_.courseDeg}) : std::nullopt;
  return !there || there->distanceM + kClearlyM > snap.distanceM;
}

// A point that lies about as near to a road as to the yard isn't in the yard.
bool ChainEnd::WantsExits(double roadDistanceM, bool hasWayWithinYard) {
  constexpr double kClearlyNearerM = 15, kNearerM = 1, kOnTheWayM = 5;
  if (!yard_) return false;
  if (roadDistanceM > yard_->distanceM + kClearlyNearerM) return true;
  if (yard_->distanceM > roadDistanceM + kNearerM || yard_->distanceM > kOnTheWayM) {
    yard_.reset();
    return false;
  }
  const uint8_t position = yard_->exits.front().position;
  return hasWayWithinYard && (position <= 1 || position >= 254);
}

bool ChainEnd::Place(bool checkTwoWay, bool allKinds, bool hasWayWithinYard) {
  const std::optional<Snap> snap = SnapToRoads(checkTwoWay, allKinds);
  if (!snap) return false;
  match_ = snap->match;
  match_.courseDeg = end_.courseDeg;
  yardRoute_ = nullptr;
  points_.clear();
  if (WantsExits(snap->distanceM, hasWayWithinYard)) points_ = yard_->SearchPoints(roads_, side_);
  usesExits_ = !points_.empty();
  if (usesExits_) return true;
  points_ = {snap->road};
  if (end_.keepsCourse && snap->road.oneDirection) points_[0].oneDirection = jRoadPoint::kStrictly;
  return true;
}

void ChainEnd::Choose(uint32_t point, int32_t way) {
  if (!usesExits_) return;
  yardRoute_ = &yard_->routes[points_[point].exit];
  const GeoPoint gate = (side_ == LegSide::kStart ? yardRoute_->finish : yardRoute_->start).matched;
  match_ = MatchOnElement(roads_, static_cast<uint32_t>(std::abs(way)), gate).value_or(RouteEndMatch());
}

std::vector<jRouteRecord> RouteOverRoads(const RouteContext& context, MapRouter& roads, ChainEnd& start,
                                         ChainEnd& finish) {
  const jSearchResult path = context.search.FindRoute(roads, context.settings, start.Points(), finish.Points());
  if (path.items.empty()) return {};
  start.Choose(path.start, path.items.back().way);
  finish.Choose(path.finish, path.items.front().way);
  std::optional<jRouteRecord> record = BuildRecordFromPath(roads, path, start.Match(), finish.Match());
  if (!record) return {};
  record->startKind = start.Kind();
  record->finishKind = finish.Kind();

  std::vector<jRouteRecord> chain;
  if (start.YardRoute()) chain.push_back(*start.YardRoute());
  chain.push_back(std::move(*record));
  if (finish.YardRoute()) chain.push_back(*finish.YardRoute());
  return chain;
}

bool IsCheaperThan(std::span<const jRouteRecord> chain, const jRouteRecord& other, const jRouteSettings& settings) {
  double cost = 0;
  for (const jRouteRecord& record : chain) cost += CostOf(record, settings);
  return cost < CostOf(other, settings);
}

}  // namespace

std::vector<jRouteRecord> MakeMapChain(const RouteContext& context, int chart, const RouteLegEnd& start,
                                       const RouteLegEnd& finish) {
  const std::shared_ptr<MapRouter> roads = context.maps.GetRouter(chart);
  if (!roads) {
    LogText("invp");
    return {};
  }
  ChainEnd from(context, *roads, start, LegSide::kStart), to(context, *roads, finish, LegSide::kFinish);
  std::optional<jRouteRecord> withinYard;
  if (from.IsInYard() && to.IsInYard()) withinYard = RouteWithinYard(context, chart, start, finish);

  const auto attempt = [&](bool checkTwoWay, bool allKinds) {
    const bool isPlaced = from.Place(checkTwoWay, allKinds, withinYard.has_value()) &&
                          to.Place(checkTwoWay, allKinds, withinYard.has_value());
    return isPlaced ? RouteOverRoads(context, *roads, from, to) : std::vector<jRouteRecord>();
  };
  const bool onFoot = context.settings.routeType == kWalkingRoute;
  std::vector<jRouteRecord> chain = attempt(context.settings.checkTwoWay, onFoot);
  if (chain.empty() && context.settings.checkTwoWay) chain = attempt(false, onFoot);
  // The paths of a park may not be joined to any street.
  if (chain.empty() && onFoot) chain = attempt(false, false);

  if (!withinYard || !from.IsInYard() || !to.IsInYard()) return chain;
  const bool leavesYard = chain.size() > 1 && IsCheaperThan(chain, *withinYard, context.settings);
  return leavesYard ? chain : std::vector{std::move(*withinYard)};
}
