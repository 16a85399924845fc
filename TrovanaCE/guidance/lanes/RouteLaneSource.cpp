#include "guidance/lanes/RouteLaneSource.h"

#include <cmath>

#include "VmJCore/Route/result/RouteResult.h"
#include "guidance/maneuvers/ManeuverContext.h"

using namespace lane;

namespace {

constexpr size_t kJunctionsAhead = 4;
constexpr double kGreatestAngleDeg = 1080;
constexpr double kBendDeg = 22.5;

constexpr uint32_t kLeftSide = kUturnLeft | kSharpLeft | kLeft | kSlightLeft;
constexpr uint32_t kRightSide = kUturnRight | kSharpRight | kRight | kSlightRight;

uint32_t LaneDirectionOfAngle(double degrees) {
  constexpr uint32_t kLefts[] = {kStraight, kSlightLeft, kLeft, kSharpLeft, kUturnLeft};
  constexpr uint32_t kRights[] = {kStraight, kSlightRight, kRight, kSharpRight, kUturnRight};
  const auto sector = static_cast<size_t>(std::min(std::abs(degrees) / 45 + 0.5, 4.0));
  return degrees < 0 ? kLefts[sector] : kRights[sector];
}

bool IsMinorJunction(const ManeuverNode& node) {
  return std::ranges::all_of(node.branches, [](const ManeuverEdge& branch) {
    return branch.kind == maneuvers::kSideRoad || branch.kind == maneuvers::kFuel || branch.kind == maneuvers::kParking;
  });
}

// Guesses the number of lanes from the road's category. The categories 16 and 18 are motorways.
size_t LaneCountOf(uint32_t category) {
  if (category == 16 || category == 18) return 4;
  if (category == 1 || category == 2) return 3;
  return category == 3 || category == 9 || category == 10 || category == 17 ? 2 : 1;
}

// The directions in which a junction can be left, and the one that the route takes.
struct Exits {
  // Shows a sharp or slight turn as a plain one wherever that can't be mistaken.
  void Simplify(uint32_t plain, uint32_t sharp, uint32_t slight, uint32_t uturn) {
    if (!(all & plain)) Replace(all & sharp ? sharp : slight, plain);
    if (all & plain) Replace(uturn, plain);
  }
  void Replace(uint32_t direction, uint32_t by) {
    if (all & direction) all = (all & ~direction) | by;
    if (main == direction) main = by;
  }
  // Returns the directions that a lane allows, which are all but those to the other side.
  uint32_t Without(uint32_t otherSide, uint32_t otherUturn) const {
    if (all & ~otherSide) return all & ~otherSide;
    return all == otherUturn ? all : all & ~otherUturn;
  }
  uint32_t OfLane(size_t index, size_t count) const {
    if (count == 1) return all;
    if (index > 0 && index + 1 < count && (all & kStraight)) return kStraight;
    return index < count / 2 ? Without(kRightSide, kUturnRight) : Without(kLeftSide, kUturnLeft);
  }

  uint32_t main = 0;
  uint32_t all = main;
};

}  // namespace

std::span<const ManeuverNode> NodesOf(const jRouteResult* route) {
  if (!route || !route->GetManeuvers() || route->GetCurrentNode() >= route->GetManeuvers()->nodes.size()) return {};
  return route->GetManeuvers()->nodes;
}

double JunctionDistance(const jRouteResult& route, const ManeuverNode& node) {
  return route.GetRouteTotals().distToEndM + node.length - node.distToEnd;
}

uint32_t LaneDirectionOfManeuver(const ManeuverNode& node, bool driveOnLeft) {
  switch (node.type) {
    case ManeuverType::kTurn:
      // The lane for a plain turn leads to the first road on that side, not to the second.
      if (node.count > 1) return LaneDirectionOfAngle(node.turnAngle);
      return node.left ? kLeft : kRight;
    case ManeuverType::kSharpTurn:
      return node.left ? kSharpLeft : kSharpRight;
    case ManeuverType::kKeepOtherSide:
      // Where both roads of a fork bend to one side, the straighter one is the way on.
      if (std::abs(node.turnAngle) > kBendDeg) return kStraight;
      [[fallthrough]];
    case ManeuverType::kKeepSide:
      return maneuvers::GoesLeft(node) ? kSlightLeft : kSlightRight;
    case ManeuverType::kUturn:
      return node.left ? kUturnLeft : kUturnRight;
    case ManeuverType::kRoundabout:
      return driveOnLeft ? kLeft : kRight;
    default:
      return kStraight;
  }
}

void RouteLaneSource::Build(const jRouteResult* route) {
  records_.clear();
  const std::span<const ManeuverNode> nodes = NodesOf(route);
  if (nodes.empty()) return;
  for (const ManeuverNode& node : nodes.subspan(route->GetCurrentNode())) {
    if (IsMinorJunction(node)) continue;
    Exits exits = {LaneDirectionOfManeuver(node, route->IsDriveOnLeft())};
    for (const ManeuverEdge& branch : node.branches) {
      if (!(std::abs(branch.relAngle) <= kGreatestAngleDeg)) return;
      if (branch.allowed) exits.all |= LaneDirectionOfAngle(branch.relAngle);
    }
    exits.Simplify(kLeft, kSharpLeft, kSlightLeft, kUturnLeft);
    exits.Simplify(kRight, kSharpRight, kSlightRight, kUturnRight);

    LaneRecord& record = records_.emplace_back(LaneRecord{LaneRecord::kFromRoute, JunctionDistance(*route, node)});
    const size_t count = LaneCountOf(node.edge.category);
    for (size_t i = 0; i < count; ++i) record.Add({exits.OfLane(i, count), exits.OfLane(i, count) & exits.main});
    if (records_.size() == kJunctionsAhead) return;
  }
}

void RouteLaneSource::AddLanes(std::vector<LaneRecord>& records) {
  records.insert(records.end(), records_.begin(), records_.end());
}
