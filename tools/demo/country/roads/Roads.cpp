#include "country/roads/Roads.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "country/Random.h"

namespace demo {

namespace {

// All of these are in metres.
constexpr double kMotorwayHalf = 9;  // A carriageway lies this far from the motorway's centre line.
constexpr double kOverpass = 28;     // A bridge over the motorway reaches this far to each side.
constexpr double kRampStart = 290;   // Ramps meet the motorway this far before and behind the crossing road.
constexpr double kRampEnd = 78;      // Ramps meet the crossing road this far from the motorway.
constexpr double kBetweenExits = 2600;
constexpr double kStraight = 0.35;  // A simplified line may be off by this much.

bool IsDriven(LineKind kind) { return IsRoad(kind) || kind == LineKind::kFerry; }

class Builder {
public:
  Builder(Region& region, Settlement& settlement) : region_(region), land_(settlement.land), uses_(settlement.uses) {}

  std::vector<uint32_t> Run() {
    MarkRiverBridges();
    FindMotorways();
    for (Motorway& motorway : motorways_) BridgeMotorway(motorway);
    TraceRoads();
    for (const Motorway& motorway : motorways_) BuildMotorway(motorway);
    return std::move(roadOf_);
  }

private:
  struct Exit {
    double at;             // This is the distance along the motorway.
    uint32_t left, right;  // The ramps meet the crossing road at these points of the partition.
  };
  struct Motorway {
    std::vector<uint32_t> sides;
    Line middle;
    std::vector<Exit> exits;
  };

  // Visits every side that starts at the same point as this one.
  template <class Visit>
  void Around(uint32_t side, Visit visit) const {
    uint32_t around = side;
    do {
      visit(around);
      around = land_[Partition::Twin(around)].next;
    } while (around != side);
  }

  void MarkRiverBridges() {
    for (uint32_t side = 0; side < land_.SideCount(); side += 2) {
      Partition::Border& border = land_.BorderOf(side);
      const auto isWet = [&](uint32_t s) {
        return uses_[land_[s].face] == LandUse::kWater || uses_[land_[s].face] == LandUse::kSea;
      };
      if (!IsRoad(border.kind) || !isWet(side) || !isWet(Partition::Twin(side))) continue;
      // The ring road passes under the harbour in a tunnel.
      const bool isTunnel =
          border.kind == LineKind::kTrunkRoad && border.route == kRingRoute && land_.StartOf(side).x < 0;
      border.level = isTunnel ? -1 : 1;
    }
  }

  void FindMotorways() {
    const auto isMotorway = [&](uint32_t side) { return land_.BorderOf(side).kind == LineKind::kMotorway; };
    for (uint32_t first = 0; first < land_.SideCount(); ++first) {
      int neighbours = 0;
      if (isMotorway(first)) Around(first, [&](uint32_t side) { neighbours += isMotorway(side); });
      if (neighbours != 1) continue;
      Motorway motorway;
      for (uint32_t side = first; side != kNone;) {
        motorway.sides.push_back(side);
        uint32_t next = kNone;
        const uint32_t back = Partition::Twin(side);
        Around(back, [&](uint32_t other) {
          if (other != back && isMotorway(other)) next = other;
        });
        side = next;
      }
      if (land_.End(motorway.sides.back()) < land_[first].start) continue;  // It is found from its other end, too.
      for (const uint32_t side : motorway.sides) motorway.middle.push_back(land_.StartOf(side));
      motorway.middle.push_back(land_.EndOf(motorway.sides.back()));
      motorways_.push_back(std::move(motorway));
    }
  }

  // Makes the road a bridge from this side on, for this length or up to the next junction. Returns the bridge's last
  // point.
  uint32_t Raise(uint32_t side, double length) {
    for (;;) {
      const double own = Distance(land_.StartOf(side), land_.EndOf(side));
      if (own > length) {
        land_.Cut(side, Mix(land_.StartOf(side), land_.EndOf(side), length / own));
        land_.BorderOf(side).level = 1;
        return land_.End(side);
      }
      land_.BorderOf(side).level = 1;
      length -= own;
      const uint32_t back = Partition::Twin(side);
      uint32_t next = kNone;
      Around(back, [&](uint32_t other) {
        if (other != back && IsRoad(land_.BorderOf(other).kind)) next = other;
      });
      if (land_.RoadsAt(back) != 2 || length < 1) return land_.End(side);
      side = next;
    }
  }

  void BridgeMotorway(Motorway& motorway) {
    double along = 0, lastExit = -1e9;
    const double length = Length(motorway.middle);
    for (const uint32_t side : motorway.sides) {
      uint32_t crossing[2] = {kNone, kNone};  // These roads leave to the left and to the right.
      const Vec way = land_.EndOf(side) - land_.StartOf(side);
      Around(side, [&](uint32_t other) {
        if (!IsRoad(land_.BorderOf(other).kind)) return;
        crossing[Cross(way, land_.EndOf(other) - land_.StartOf(other)) > 0 ? 0 : 1] = other;
      });
      if (along > 0 && crossing[0] != kNone && crossing[1] != kNone) {
        const bool isExit = land_.BorderOf(crossing[0]).kind <= LineKind::kMainRoad &&
                            along - lastExit > kBetweenExits && along > 2 * kRampStart &&
                            along < length - 2 * kRampStart;
        const double reach = isExit ? kRampEnd : kOverpass;
        const uint32_t left = Raise(crossing[0], reach), right = Raise(crossing[1], reach);
        if (isExit) motorway.exits.push_back({lastExit = along, left, right});
      }
      along += Distance(land_.StartOf(side), land_.EndOf(side));
    }
  }

  bool IsJunction(uint32_t side) const {
    int roads = 0;
    const Partition::Border& border = land_.BorderOf(side);
    bool changes = false;
    Around(side, [&](uint32_t other) {
      if (!IsDriven(land_.BorderOf(other).kind)) return;
      ++roads;
      changes |= land_.BorderOf(other) != border;
    });
    return roads != 2 || changes;
  }

  uint32_t JunctionAt(uint32_t point) {
    if (junctionOf_[point] == kNone) junctionOf_[point] = AddJunction(region_, land_.At(point));
    return junctionOf_[point];
  }

  void TraceRoads() {
    junctionOf_.assign(land_.PointCount(), kNone);
    roadOf_.assign(land_.SideCount() / 2, kNone);
    // Rings without a junction come last and begin anywhere.
    for (const bool fromJunctions : {true, false}) {
      for (uint32_t first = 0; first < land_.SideCount(); ++first) {
        const Partition::Border& border = land_.BorderOf(first);
        if (!IsDriven(border.kind) || roadOf_[first / 2] != kNone || (fromJunctions && !IsJunction(first))) continue;
        const auto index = static_cast<uint32_t>(region_.roads.size());
        Road road = {.grade = border.kind, .route = border.route};
        road.points = {land_.StartOf(first)};
        uint32_t side = first;
        for (;;) {
          roadOf_[side / 2] = index;
          road.points.push_back(land_.EndOf(side));
          const uint32_t back = Partition::Twin(side);
          if (IsJunction(back) || land_.End(side) == land_[first].start) break;
          Around(back, [&](uint32_t other) {
            if (other != back && IsDriven(land_.BorderOf(other).kind)) side = other;
          });
        }
        road.kind = border.kind == LineKind::kFerry ? Road::kFerry
                    : border.level > 0              ? Road::kBridge
                    : border.level < 0              ? Road::kTunnel
                                                    : Road::kPlain;
        road.points = Simplified(road.points, kStraight);
        AddRoad(region_, std::move(road), JunctionAt(land_[first].start), JunctionAt(land_.End(side)));
      }
    }
  }

  // One of a motorway's two carriageways. Distances and sides are those of its own traffic.
  struct Carriageway {
    const Motorway& motorway;
    bool isBack;
    double length = Length(motorway.middle);

    // Returns the point at a distance along the carriageway, `aside` metres right of the motorway's centre line.
    Vec Place(double at, double aside) const {
      Vec way;
      const Vec p = PointAt(motorway.middle, isBack ? length - at : at, &way);
      return p + LeftOf(way) * (isBack ? aside : -aside);
    }
    double Along(const Exit& exit) const { return isBack ? length - exit.at : exit.at; }
  };

  void BuildMotorway(const Motorway& motorway) {
    for (const bool isBack : {false, true}) {
      const Carriageway way = {motorway, isBack};
      std::map<double, uint32_t> junctions;
      const auto addJunction = [&](double at) { junctions[at] = AddJunction(region_, way.Place(at, kMotorwayHalf)); };
      for (const Exit& exit : motorway.exits) {
        addJunction(way.Along(exit) - kRampStart);
        addJunction(way.Along(exit) + kRampStart);
      }
      // Where the motorway ends at another road both carriageways meet it.
      const uint32_t first = motorway.sides.front(), last = Partition::Twin(motorway.sides.back());
      for (const auto& [end, at] : {std::pair(first, isBack ? way.length : 0), {last, isBack ? 0 : way.length}}) {
        if (land_.RoadsAt(end) > 0) {
          junctions[at] = JunctionAt(land_[end].start);
        } else {
          addJunction(at);
        }
      }

      for (auto from = junctions.begin(), to = std::next(from); to != junctions.end(); from = to++) {
        Road road = {.grade = LineKind::kMotorway, .isOneWay = true, .route = kMotorwayRoute};
        for (double at = from->first; at < to->first; at += 40) road.points.push_back(way.Place(at, kMotorwayHalf));
        road.points.push_back(way.Place(to->first, kMotorwayHalf));
        road.points = Simplified(road.points, kStraight);
        AddRoad(region_, std::move(road), from->second, to->second);
      }
      for (const Exit& exit : motorway.exits) {
        const double at = way.Along(exit);
        const uint32_t crossing = JunctionAt(isBack ? exit.left : exit.right);
        AddRoad(region_, Ramp(way, at, -1, crossing), junctions[at - kRampStart], crossing);
        AddRoad(region_, Ramp(way, at, 1, crossing), crossing, junctions[at + kRampStart]);
      }
    }
  }

  // Returns the off-ramp before the exit when `side` is -1, and the on-ramp behind it when `side` is 1.
  Road Ramp(const Carriageway& way, double at, int side, uint32_t crossing) const {
    const Line through = {way.Place(at + side * kRampStart, kMotorwayHalf),
                          way.Place(at + side * (kRampStart - 90), 15), way.Place(at + side * (kRampStart - 190), 34),
                          region_.junctions[crossing]};
    Road ramp = {.grade = LineKind::kSecondaryRoad, .kind = Road::kRamp, .isOneWay = true, .lanes = 1};
    ramp.points = Simplified(Smooth(through, 15), kStraight);
    if (side > 0) std::ranges::reverse(ramp.points);
    return ramp;
  }

  Region& region_;
  Partition& land_;
  const std::vector<LandUse>& uses_;
  std::vector<Motorway> motorways_;
  std::vector<uint32_t> junctionOf_;
  std::vector<uint32_t> roadOf_;
};

}  // namespace

uint32_t AddJunction(Region& region, Vec at) {
  region.junctions.push_back(at);
  return static_cast<uint32_t>(region.junctions.size() - 1);
}

uint32_t AddRoad(Region& region, Road road, uint32_t from, uint32_t to) {
  road.from = from;
  road.to = to;
  road.points.front() = region.junctions[from];
  road.points.back() = region.junctions[to];
  region.roads.push_back(std::move(road));
  return static_cast<uint32_t>(region.roads.size() - 1);
}

uint32_t SplitRoad(Region& region, uint32_t road, double along) {
  const Line whole = region.roads[road].points;
  const uint32_t junction = AddJunction(region, PointAt(whole, along));
  Road tail = region.roads[road];
  tail.points = Stretch(whole, along, Length(whole));
  const uint32_t added = AddRoad(region, std::move(tail), junction, region.roads[road].to);
  Road& head = region.roads[road];
  head.points = Stretch(whole, 0, along);
  head.to = junction;
  if (head.street == kNone) return junction;
  std::vector<Street::Part>& parts = region.streets[head.street].parts;
  const auto part = std::ranges::find(parts, road, &Street::Part::road);
  parts.insert(part + !part->isReversed, {added, part->isReversed});
  return junction;
}

std::vector<std::vector<uint32_t>> EndsAtJunctions(const Region& region) {
  std::vector<std::vector<uint32_t>> ends(region.junctions.size());
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    ends[region.roads[i].from].push_back(2 * i);
    ends[region.roads[i].to].push_back(2 * i + 1);
  }
  return ends;
}

void SortRoads(Region& region) {
  struct Place {
    int level, grade;
    int32_t row, column;
    uint32_t road;
    auto operator<=>(const Place&) const = default;
  };
  std::vector<Place> order;
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const Road& road = region.roads[i];
    const int level = road.kind == Road::kBridge ? 1 : road.kind == Road::kTunnel ? -1 : 0;
    const Vec cell = road.points[0] * (1 / 700.0);
    order.push_back({level, -static_cast<int>(road.grade), static_cast<int32_t>(std::floor(cell.y)),
                     static_cast<int32_t>(std::floor(cell.x)), i});
  }
  std::ranges::sort(order);
  std::vector<Road> sorted;
  std::vector<uint32_t> newPlace(order.size());
  for (const Place& place : order) {
    newPlace[place.road] = static_cast<uint32_t>(sorted.size());
    sorted.push_back(std::move(region.roads[place.road]));
  }
  region.roads = std::move(sorted);
  for (Street& street : region.streets) {
    for (Street::Part& part : street.parts) part.road = newPlace[part.road];
  }
  for (Ban& ban : region.bans) ban = {newPlace[ban.from], newPlace[ban.to]};
  for (Yard& yard : region.yards) {
    for (Yard::Gate& gate : yard.gates) gate.road = newPlace[gate.road];
  }
  if (!region.streets.empty()) return;
  // Until there are streets, a house stands at a road.
  for (Building& house : region.buildings) {
    if (house.street != kNone) house.street = newPlace[house.street];
  }
}

void RaiseBridges(Region& region) {
  constexpr double kHighest = 7, kSteepest = 0.32, kStep = 8;
  for (Road& road : region.roads) {
    if (road.kind != Road::kBridge) continue;
    const double length = Length(road.points), ramp = std::min(length * 0.4, 60.0);
    const double top = std::min(kHighest, ramp * kSteepest);
    Line points = {road.points[0]};
    for (size_t i = 1; i < road.points.size(); ++i) {
      const Vec from = road.points[i - 1], to = road.points[i];
      const int steps = static_cast<int>(Distance(from, to) / kStep);
      for (int k = 1; k < steps; ++k) points.push_back(Mix(from, to, static_cast<double>(k) / steps));
      points.push_back(to);
    }
    road.points = std::move(points);
    double at = 0;
    for (size_t i = 0; i < road.points.size(); ++i) {
      if (i > 0) at += Distance(road.points[i - 1], road.points[i]);
      const double up = std::clamp(std::min(at, length - at) / ramp, 0.0, 1.0);
      road.heights.push_back(static_cast<int16_t>(std::lround(10 * top * up * (2 - up))));
    }
  }
}

std::vector<uint32_t> BuildRoads(Region& region, Settlement& settlement) { return Builder(region, settlement).Run(); }

}  // namespace demo
