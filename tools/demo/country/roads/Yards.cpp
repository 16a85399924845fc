#include "country/roads/Yards.h"

#include <algorithm>
#include <optional>

namespace demo {

namespace {

constexpr size_t kMaxYards = 24;
constexpr double kSmallestBlock = 9000;  // This is in square metres, and the others are in metres.
constexpr double kRoom = 1.8;            // A way needs this much room on either side.
constexpr double kBetweenTries = 2;      // Gates are tried at this spacing along the block's edge.
constexpr double kToRoad = 7;            // A gate's road lies at most this far from that edge.
constexpr double kFromJunction = 15;
constexpr double kParkingLength = 18;

bool IsInTheWay(const Building& house, Vec from, Vec to) {
  if (IsInside(house.corners, to)) return true;
  for (size_t i = 0; i < house.corners.size(); ++i) {
    const Vec a = house.corners[i], b = house.corners[(i + 1) % house.corners.size()];
    double onWay, onWall;
    if (DistanceToSegment(from, to, a) < kRoom || Crossing(from, to, a, b, onWay, onWall)) return true;
  }
  return false;
}

class YardPlanner {
public:
  YardPlanner(const Region& region, const Line& block) : region_(region), block_(block), middle_(CentreOf(block)) {
    const Box box = BoxOf(block).Grown(kToRoad);
    for (const Building& house : region.buildings) {
      if (house.number != 0 && box.Contains(house.corners[0])) houses_.push_back(&house);
    }
    for (uint32_t i = 0; i < region.roads.size(); ++i) {
      const Road& road = region.roads[i];
      const bool isQuiet = road.grade == LineKind::kStreet || road.grade == LineKind::kLane;
      if (isQuiet && road.kind == Road::kPlain && BoxOf(road.points).Touches(box)) roads_.push_back(i);
    }
  }

  // Plans a way right through the block, with a parking place beside its middle.
  std::optional<Yard> Plan() const {
    const std::vector<Yard::Gate> gates = FindGates();
    if (gates.empty() || !IsInside(block_, middle_)) return {};
    const Vec out = Unit(gates[0].at - middle_);
    const auto turn = [&](const Yard::Gate& gate) { return Dot(out, Unit(gate.at - middle_)); };
    const Yard::Gate& opposite = *std::ranges::min_element(gates, {}, turn);
    const Vec parking = middle_ + LeftOf(Unit(opposite.at - gates[0].at)) * kParkingLength;
    if (opposite.road == gates[0].road || turn(opposite) > -0.5 || !IsClear(parking)) return {};
    return Yard{middle_, parking, {gates[0], opposite}};
  }

private:
  bool IsClear(Vec to) const {
    return std::ranges::none_of(houses_, [&](const Building* house) { return IsInTheWay(*house, middle_, to); });
  }

  std::vector<Yard::Gate> FindGates() const {
    Line edge = block_;
    edge.push_back(edge.front());
    std::vector<Yard::Gate> gates;
    for (double at = Length(edge); at > 0; at -= kBetweenTries) {
      const Vec p = PointAt(edge, at);
      for (const uint32_t road : roads_) {
        const Line& points = region_.roads[road].points;
        double along;
        if (DistanceTo(points, p, &along) > kToRoad) continue;
        const double length = Length(points);
        const Vec gate = PointAt(points, along);
        if (along > kFromJunction && along < length - kFromJunction && IsClear(gate)) {
          gates.push_back({gate, road, along / length});
        }
      }
    }
    return gates;
  }

  const Region& region_;
  const Line& block_;
  const Vec middle_;
  std::vector<const Building*> houses_;
  std::vector<uint32_t> roads_;
};

}  // namespace

void BuildYards(Region& region) {
  const Vec centre = region.MainTown().centre;
  std::vector<const Line*> blocks;
  for (const Area& block : region.blocks) {
    if (block.use == LandUse::kHomes && AreaOf(block.rings[0]) > kSmallestBlock) blocks.push_back(&block.rings[0]);
  }
  std::ranges::stable_sort(blocks, {}, [&](const Line* block) { return Distance(block->front(), centre); });
  for (size_t i = 0; i < blocks.size() && region.yards.size() < kMaxYards; ++i) {
    if (const std::optional<Yard> yard = YardPlanner(region, *blocks[i]).Plan()) region.yards.push_back(*yard);
  }
  constexpr double kNear = 300;
  std::erase_if(region.buildings, [&](const Building& shed) {
    return shed.number == 0 && std::ranges::any_of(region.yards, [&](const Yard& yard) {
             return Distance(shed.corners[0], yard.middle) < kNear &&
                    (IsInTheWay(shed, yard.gates[0].at, yard.middle) ||
                     IsInTheWay(shed, yard.gates[1].at, yard.middle) || IsInTheWay(shed, yard.middle, yard.parking));
           });
  });
}

}  // namespace demo
