#include "country/roads/Streets.h"

#include <algorithm>
#include <numeric>

#include "country/Names.h"
#include "country/Random.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

constexpr double kStraightOn = 0.8;  // This is the cosine of the sharpest turn that a street may make at a junction.

// Returns the direction in which a road leaves its junction. Ends are numbered as in EndsAtJunctions.
Vec WayOut(const Region& region, uint32_t end) {
  const Line& points = region.roads[end / 2].points;
  return end % 2 ? Unit(points[points.size() - 2] - points.back()) : Unit(points[1] - points[0]);
}

bool HasName(const Road& road) {
  return road.kind == Road::kPlain || road.kind == Road::kBridge || road.kind == Road::kTunnel;
}
bool HasStreet(const Road& road) { return IsRoad(road.grade) && HasName(road); }

// Returns, for each road end, the end with which its street goes on at the junction, or kNone.
std::vector<uint32_t> Continuations(const Region& region) {
  std::vector<uint32_t> next(region.roads.size() * 2, kNone);
  struct Pair {
    double turn;
    uint32_t a, b;
  };
  std::vector<Pair> pairs;
  for (const std::vector<uint32_t>& ends : EndsAtJunctions(region)) {
    pairs.clear();
    for (size_t i = 0; i < ends.size(); ++i) {
      for (size_t k = i + 1; k < ends.size(); ++k) {
        const Road &a = region.roads[ends[i] / 2], &b = region.roads[ends[k] / 2];
        if (!HasName(a) || !HasName(b) || a.route != b.route) continue;
        const double turn = Dot(WayOut(region, ends[i]), WayOut(region, ends[k]));
        if (turn < -kStraightOn) pairs.push_back({turn, ends[i], ends[k]});
      }
    }
    std::ranges::sort(pairs, {}, &Pair::turn);
    for (const Pair& pair : pairs) {
      if (next[pair.a] == kNone && next[pair.b] == kNone) next[pair.a] = pair.b, next[pair.b] = pair.a;
    }
  }
  return next;
}

uint32_t TownAt(const Region& region, Vec p) {
  uint32_t best = kNone;
  double nearest = 1.15;
  region.towns.ForNear({p, p}, 700, [&](uint32_t i, const Town& town) {
    const double out = Distance(town.centre, p) / town.radius;
    if (out < nearest) nearest = out, best = i;
  });
  return best;
}

// Adds the street that begins at this end of a road, and returns its length. `goOn` gives the end with which it goes on
// behind another end, or kNone.
template <class GoOn>
double TraceStreet(Region& region, uint32_t start, GoOn goOn) {
  const auto street = static_cast<uint32_t>(region.streets.size());
  std::vector<Street::Part>& parts = region.streets.emplace_back().parts;
  double length = 0;
  for (uint32_t end = start ^ 1;;) {  // The street leaves the road through this end.
    Road& road = region.roads[end / 2];
    road.street = street;
    parts.push_back({end / 2, end % 2 == 0});
    length += Length(road.points);
    const uint32_t other = goOn(end);
    if (other == kNone || region.roads[other / 2].street != kNone) return length;
    end = other ^ 1;
  }
}

}  // namespace

void NameStreets(Region& region) {
  const std::vector<Town>& towns = region.towns.Towns();
  const std::vector<uint32_t> next = Continuations(region);
  // A street ends where its town does.
  std::vector<uint32_t> townOf;
  for (const Road& road : region.roads) townOf.push_back(TownAt(region, PointAt(road.points, Length(road.points) / 2)));
  const auto goOn = [&](uint32_t end) {
    const uint32_t other = next[end];
    return other != kNone && townOf[other / 2] == townOf[end / 2] ? other : kNone;
  };

  std::vector<uint32_t> lanes(towns.size()), avenues(towns.size());
  const auto add = [&](uint32_t start) {
    const uint32_t town = townOf[start / 2];
    const double length = TraceStreet(region, start, goOn);
    Street& street = region.streets.back();
    street.town = town;
    const Road& road = region.roads[start / 2];
    const bool isCyrillic = towns[town].isCyrillic;
    const bool isMajor = road.grade <= LineKind::kSecondaryRoad || length > 1200;
    // Each town begins somewhere else in the list.
    street.name = isMajor && towns[town].population > 2000 ? MainStreetName(isCyrillic, town % 10 + avenues[town]++)
                                                           : StreetName(isCyrillic, town * 7 % 40 + lanes[town]++);
  };
  // Streets are traced from their ends first. The roads that are left then form rings.
  for (const bool fromEnds : {true, false}) {
    for (uint32_t end = 0; end < next.size(); ++end) {
      const Road& road = region.roads[end / 2];
      if (road.street != kNone || !HasStreet(road) || townOf[end / 2] == kNone) continue;
      if (!fromEnds || goOn(end) == kNone) add(end);
    }
  }
}

void NameCountryRoads(Region& region) {
  const std::vector<uint32_t> next = Continuations(region);
  uint32_t count = 0;
  for (const bool fromEnds : {true, false}) {
    for (uint32_t end = 0; end < next.size(); ++end) {
      const Road& road = region.roads[end / 2];
      if (road.street != kNone || !HasName(road) ||
          (fromEnds && next[end] != kNone && region.roads[next[end] / 2].street == kNone))
        continue;
      const bool isCyrillic = Landscape::IsCyrillic(road.points[0]);
      TraceStreet(region, end, [&](uint32_t other) { return next[other]; });
      region.streets.back().town = kNone;
      region.streets.back().name =
          road.route == 0 ? CountryRoadName(isCyrillic, count++) : HighwayName(isCyrillic, road.route);
    }
  }
}

void SetRules(Region& region) {
  for (Road& road : region.roads) {
    const bool isInTown = road.street != kNone;
    switch (road.grade) {
      case LineKind::kMotorway:
        road.speedKmh = 120;
        break;
      case LineKind::kTrunkRoad:
        road.speedKmh = road.isOneWay ? 100 : isInTown ? 60 : 90;  // A one-way trunk road has separate carriageways.
        break;
      case LineKind::kMainRoad:
        road.speedKmh = isInTown ? 50 : 80;
        break;
      case LineKind::kSecondaryRoad:
        road.speedKmh = isInTown ? 50 : 70;
        break;
      case LineKind::kStreet:
        road.speedKmh = isInTown ? 40 : 60;
        break;
      case LineKind::kLane:
        road.speedKmh = 30;
        break;
      default:
        road.speedKmh = 20;
        break;
    }
    if (road.kind == Road::kRamp) road.speedKmh = 50;
    if (road.kind == Road::kRoundabout) road.speedKmh = 30;
    if (road.kind == Road::kFootpath) road.speedKmh = 0;
    if (road.grade == LineKind::kTrunkRoad && isInTown) road.lanes = 4;
    road.hasToll = road.kind == Road::kTunnel;
  }
}

namespace {

// Numbers the strongly connected components of the road graph (Tarjan).
std::vector<uint32_t> StrongComponents(const Region& region) {
  std::vector<std::vector<uint32_t>> ways(region.junctions.size());
  for (const Road& road : region.roads) {
    ways[road.from].push_back(road.to);
    if (!road.isOneWay) ways[road.to].push_back(road.from);
  }
  std::vector<uint32_t> group(ways.size(), kNone), order(ways.size(), kNone), low(ways.size());
  std::vector<uint32_t> path;
  std::vector<std::pair<uint32_t, size_t>> open;
  uint32_t time = 0, groups = 0;
  for (uint32_t start = 0; start < ways.size(); ++start) {
    if (order[start] != kNone) continue;
    open.push_back({start, 0});
    while (!open.empty()) {
      auto& [at, way] = open.back();
      if (way == 0) order[at] = low[at] = time++, path.push_back(at);
      if (way < ways[at].size()) {
        const uint32_t to = ways[at][way++];
        if (order[to] == kNone)
          open.push_back({to, 0});
        else if (group[to] == kNone)
          low[at] = std::min(low[at], order[to]);
        continue;
      }
      const uint32_t done = at;
      open.pop_back();
      if (!open.empty()) low[open.back().first] = std::min(low[open.back().first], low[done]);
      if (low[done] != order[done]) continue;
      for (uint32_t member = kNone; member != done;) {
        member = path.back();
        path.pop_back();
        group[member] = groups;
      }
      ++groups;
    }
  }
  return group;
}

}  // namespace

void MakeOneWayStreets(Region& region) {
  const std::vector<Town>& towns = region.towns.Towns();
  std::vector<uint32_t> changed;
  for (uint32_t i = 0; i < region.streets.size(); ++i) {
    Street& street = region.streets[i];
    if (towns[street.town].population < 2000 || MixBits(i) % 3 != 0) continue;
    for (Street::Part& part : street.parts) {
      Road& road = region.roads[part.road];
      const double out = Distance(towns[street.town].centre, road.points[0]) / towns[street.town].radius;
      if (road.grade != LineKind::kLane || road.kind != Road::kPlain || out > 0.5) continue;
      if (part.isReversed != (MixBits(i) % 2 == 0)) {
        std::swap(road.from, road.to);
        std::ranges::reverse(road.points);
        part.isReversed = !part.isReversed;
      }
      road.isOneWay = true;
      road.lanes = 1;
      changed.push_back(part.road);
    }
  }
  // A one-way street that would cut a part of the network off becomes two-way again.
  for (bool isLocked = true; isLocked;) {
    isLocked = false;
    const std::vector<uint32_t> group = StrongComponents(region);
    for (const uint32_t i : changed) {
      Road& road = region.roads[i];
      if (!road.isOneWay || group[road.from] == group[road.to]) continue;
      road.isOneWay = false;
      isLocked = true;
    }
  }
}

void ForbidTurns(Region& region) {
  const std::vector<std::vector<uint32_t>> ends = EndsAtJunctions(region);
  for (uint32_t junction = 0; junction < ends.size(); ++junction) {
    if (ends[junction].size() != 4 || MixBits(junction) % 3 != 0) continue;
    for (const uint32_t from : ends[junction]) {
      const Road& arrival = region.roads[from / 2];
      if (arrival.grade < LineKind::kStreet || arrival.street == kNone || (arrival.isOneWay && from % 2 == 0)) continue;
      for (const uint32_t to : ends[junction]) {
        const Road& departure = region.roads[to / 2];
        const bool isLeft = Cross(WayOut(region, from) * -1, WayOut(region, to)) > 0.5;
        if (isLeft && departure.grade <= LineKind::kMainRoad) region.bans.push_back({from / 2, to / 2});
      }
    }
  }
}

void NumberHouses(Region& region) {
  struct Door {
    uint32_t street;
    bool isRight;
    double at;
    uint32_t house;
    auto operator<=>(const Door&) const = default;
  };
  std::vector<double> startOf(region.roads.size());  // along their street
  std::vector<bool> isReversed(region.roads.size());
  for (const Street& street : region.streets) {
    double at = 0;
    for (const Street::Part& part : street.parts) {
      startOf[part.road] = at;
      isReversed[part.road] = part.isReversed;
      at += Length(region.roads[part.road].points);
    }
  }
  std::vector<Door> doors;
  for (uint32_t i = 0; i < region.buildings.size(); ++i) {
    Building& house = region.buildings[i];
    const uint32_t road = house.street;
    if (road == kNone) continue;
    house.street = region.roads[road].street;
    if (house.street == kNone) continue;
    const Vec door = Mix(house.corners[0], house.corners[1], 0.5);
    const Line& points = region.roads[road].points;
    double along = 0;
    DistanceTo(points, door, &along);
    Vec way;
    const Vec onRoad = PointAt(points, along, &way);
    const bool isRight = (Cross(way, door - onRoad) < 0) != isReversed[road];
    const double at = startOf[road] + (isReversed[road] ? Length(points) - along : along);
    doors.push_back({house.street, isRight, at, i});
  }
  std::ranges::sort(doors);
  for (size_t i = 0; i < doors.size(); ++i) {
    const bool isFirst = i == 0 || doors[i].street != doors[i - 1].street || doors[i].isRight != doors[i - 1].isRight;
    const auto number =
        static_cast<uint16_t>(isFirst ? (doors[i].isRight ? 2 : 1) : region.buildings[doors[i - 1].house].number + 2);
    region.buildings[doors[i].house].number = number;
  }
}

}  // namespace demo
