#include <algorithm>
#include <numbers>

#include "country/Random.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

constexpr double kShortestArm = 3 * kRoundaboutRadius;

// A road that leaves the junction, with its direction as seen from the centre.
struct Arm {
  double angle;
  uint32_t end;  // This is the road's end, as EndsAtJunctions numbers it.
  uint32_t junction = kNone;
};

bool GetsRoundabout(const Region& region, uint32_t junction, std::span<const uint32_t> ends) {
  if (ends.size() < 3 || ends.size() > 5 || MixBits(junction) % 3 != 0) return false;
  int major = 0;
  for (const uint32_t end : ends) {
    const Road& road = region.roads[end / 2];
    if (road.kind != Road::kPlain || road.from == road.to || Length(road.points) < kShortestArm) return false;
    major += road.grade <= LineKind::kSecondaryRoad;
  }
  return major >= 3;
}

}  // namespace

void MakeRoundabout(Region& region, uint32_t junction, std::span<const uint32_t> ends) {
  const Vec centre = region.junctions[junction];
  std::vector<Arm> arms;
  LineKind greatest = LineKind::kSecondaryRoad;
  for (const uint32_t end : ends) {
    greatest = std::min(greatest, region.roads[end / 2].grade);
    Line& points = region.roads[end / 2].points;
    const double length = Length(points);
    const Vec farEnd = end % 2 ? points.front() : points.back();
    points = end % 2 ? Stretch(points, 0, length - kRoundaboutRadius) : Stretch(points, kRoundaboutRadius, length);
    (end % 2 ? points.front() : points.back()) = farEnd;  // Stretch may have rounded the far end.
    const Vec out = (end % 2 ? points.back() : points.front()) - centre;
    arms.push_back({std::atan2(out.y, out.x), end});
  }
  std::ranges::sort(arms, {}, &Arm::angle);
  for (Arm& arm : arms) {
    Road& road = region.roads[arm.end / 2];
    const Vec at = arm.end % 2 ? road.points.back() : road.points.front();
    // The first arm reuses the old junction.
    arm.junction = &arm == &arms[0] ? junction : AddJunction(region, at);
    region.junctions[arm.junction] = at;
    (arm.end % 2 ? road.to : road.from) = arm.junction;
  }
  // Traffic keeps right, so it goes round counter-clockwise.
  for (size_t i = 0; i < arms.size(); ++i) {
    const Arm &from = arms[i], &to = arms[(i + 1) % arms.size()];
    const double turn = to.angle - from.angle + (i + 1 == arms.size() ? 2 * std::numbers::pi : 0);
    Road ring;
    ring.grade = LineKind::kSecondaryRoad;
    ring.drawnAs = greatest;
    ring.kind = Road::kRoundabout;
    ring.isOneWay = true;
    const int steps = std::max(2, static_cast<int>(turn / 0.35));
    for (int k = 0; k <= steps; ++k) {
      const double angle = from.angle + turn * k / steps;
      ring.points.push_back(centre + Vec{std::cos(angle), std::sin(angle)} * kRoundaboutRadius);
    }
    AddRoad(region, std::move(ring), from.junction, to.junction);
  }
}

std::vector<Vec> BuildRoundabouts(Region& region) {
  std::vector<Vec> middles;
  const std::vector<std::vector<uint32_t>> ends = EndsAtJunctions(region);
  for (uint32_t junction = 0; junction < ends.size(); ++junction) {
    if (!GetsRoundabout(region, junction, ends[junction])) continue;
    middles.push_back(region.junctions[junction]);
    MakeRoundabout(region, junction, ends[junction]);
  }
  return middles;
}

}  // namespace demo
