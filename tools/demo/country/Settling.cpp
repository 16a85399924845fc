#include "country/Settling.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <queue>

#include "country/Divider.h"

namespace demo {

namespace {

constexpr double kHectare = 10000;
constexpr double kLooseEnds = 90;

Line RingRoad(Vec centre, double radius, uint64_t seed) {
  Line ring;
  for (int i = 0; i < 12; ++i) {
    const double angle = i * std::numbers::pi / 6;
    ring.push_back(centre + Vec{std::cos(angle), std::sin(angle)} * (radius * (1 + 0.1 * Waves(seed, i))));
  }
  return SmoothRing(ring, 25);
}

// --- The lines that were there first

class Ground {
public:
  explicit Ground(const Box& region) : region_(region) {
    const Vec a = region.low, b = region.high;
    Line edge;
    for (const auto& [from, to] : {std::pair(a, Vec{b.x, a.y}), {Vec{b.x, a.y}, b}, {b, Vec{a.x, b.y}}, {Vec{a.x, b.y}, a}}) {
      const int steps = std::max(1, static_cast<int>(Distance(from, to) / 400));
      for (int i = 0; i < steps; ++i) edge.push_back(Mix(from, to, static_cast<double>(i) / steps));
    }
    edge.push_back(a);
    lines_.push_back({LineKind::kRegionEdge, 0, edge});
  }

  // The parts that lie in the region. Their loose ends are cut off later.
  void Add(LineKind kind, uint16_t route, const Line& line) {
    Line part;
    for (size_t i = 0; i < line.size(); ++i) {
      const bool isNear = region_.Contains(line[i]) || (i > 0 && region_.Contains(line[i - 1])) ||
                          (i + 1 < line.size() && region_.Contains(line[i + 1]));
      if (isNear) part.push_back(line[i]);
      if ((!isNear || i + 1 == line.size()) && part.size() > 1) lines_.push_back({kind, route, part});
      if (!isNear) part.clear();
    }
  }
  void AddRing(LineKind kind, uint16_t route, Line ring) {
    ring.push_back(ring.front());
    Add(kind, route, ring);
  }
  const std::vector<DrawnLine>& Lines() const { return lines_; }

private:
  Box region_;
  std::vector<DrawnLine> lines_;
};

std::vector<DrawnLine> FirstLines(const Landscape& landscape, const Box& region) {
  Ground ground(region);
  ground.AddRing(LineKind::kCoast, 0, landscape.coast);
  for (const Line& isle : landscape.isles) ground.AddRing(LineKind::kCoast, 0, isle);
  for (const River& river : landscape.rivers) {
    Line banks = river.left;
    banks.insert(banks.end(), river.right.rbegin(), river.right.rend());
    ground.AddRing(LineKind::kBank, 0, banks);
  }
  const Town& capital = landscape.towns[0];
  const double core = capital.radius * 0.23;
  for (const DrawnLine& line : landscape.lines) {
    // The roads to the capital end at the boulevard round its old town.
    Line road;
    for (const Vec p : line.points) {
      if (Distance(p, capital.centre) > core - 30) road.push_back(p);
    }
    ground.Add(line.kind, line.route, road);
  }
  ground.AddRing(LineKind::kMainRoad, 0, RingRoad(capital.centre, core, 5));
  ground.AddRing(LineKind::kTrunkRoad, 10, RingRoad(capital.centre, capital.radius * 0.92, 6));
  return ground.Lines();
}

// --- People

class Settler {
public:
  Settler(const Landscape& landscape, const Box& region, Settlement& settlement, uint64_t seed)
      : landscape_(landscape), region_(region), out_(settlement), chance_(seed), divider_(settlement.land, chance_) {}

  void Run() {
    PlaceVillages();
    // The largest first, so that roads on both sides of a railway find one another.
    std::priority_queue<std::pair<double, uint32_t>> open;
    const auto add = [&](uint32_t face) { open.push({AreaOf(out_.land.Outline(face)), face}); };
    for (uint32_t face = 0; face < out_.land.FaceCount(); ++face) {
      out_.uses.push_back(FirstUse(face));
      if (out_.uses[face] == LandUse::kMeadow) add(face);
    }
    std::vector<uint32_t> finished;
    while (!open.empty()) {
      const uint32_t face = open.top().second;
      open.pop();
      const uint32_t other = DivideByRoad(face);
      if (other == kNone) {
        finished.push_back(face);
      } else {
        out_.uses.push_back(out_.uses[face]);
        add(face);
        add(other);
      }
    }
    for (const uint32_t face : finished) Use(face);
  }

private:
  LandUse FirstUse(uint32_t face) const {
    const Line outline = out_.land.Outline(face);
    if (AreaOf(outline) <= 0) return LandUse::kSea;  // all that lies around
    size_t longest = 0;
    const auto length = [&](size_t i) { return Distance(outline[i], outline[(i + 1) % outline.size()]); };
    for (size_t i = 1; i < outline.size(); ++i) {
      if (length(i) > length(longest)) longest = i;
    }
    const Vec a = outline[longest], b = outline[(longest + 1) % outline.size()];
    const Vec inside = Mix(a, b, 0.5) + LeftOf(Unit(b - a)) * 0.7;
    if (!landscape_.IsLand(inside)) return LandUse::kSea;
    return landscape_.IsWater(inside) ? LandUse::kWater : LandUse::kMeadow;
  }

  void PlaceVillages() {
    const Vec size = region_.high - region_.low;
    const int count = static_cast<int>(size.x * size.y / 22e6);
    for (int i = 0; i < count * 8 && static_cast<int>(out_.villages.size()) < count; ++i) {
      const Vec p = region_.low + Vec{size.x * chance_.Unit(), size.y * chance_.Unit()};
      double room = 1e9;
      for (const Town& town : landscape_.towns) room = std::min(room, Distance(town.centre, p) - town.radius);
      for (const Town& town : out_.villages) room = std::min(room, Distance(town.centre, p));
      const Box inner = region_.Grown(-500);
      if (room < 1800 || !inner.Contains(p) || !landscape_.IsLand(p) || landscape_.IsWater(p)) continue;
      out_.villages.push_back({u"", p, chance_.Between(130, 300), 400, false});
    }
  }

  // How large blocks are so far from a town's centre, as a part of its radius.
  static double BlockOf(const Town& town, double out) {
    const double centre = town.population > 2000 ? 0.45 : 0.9;
    return (centre + 1.5 * out * out) * kHectare;
  }
  template <class Look>
  void ForTownsIn(const Box& box, Look look) const {
    for (const std::vector<Town>* towns : {&landscape_.towns, &out_.villages}) {
      for (const Town& town : *towns) {
        if (box.Grown(town.radius).Contains(town.centre)) look(town);
      }
    }
  }

  // How many blocks people want to have in the face, and how much of it is town.
  double BlocksIn(const Line& outline, double area, double& townPart) const {
    double blocks = area / (250 * kHectare);
    townPart = 0;
    const Vec centre = CentreOf(outline);
    ForTownsIn(BoxOf(outline), [&](const Town& town) {
      const double townArea = std::numbers::pi * town.radius * town.radius;
      constexpr int kSamples = 20;
      for (int i = 0; i < kSamples; ++i) {
        // Spread over the smaller of the two.
        if (area > townArea / 3) {
          const double out = std::sqrt((i + 0.5) / kSamples), angle = i * 2.4;
          if (!IsInside(outline, town.centre + Vec{std::cos(angle), std::sin(angle)} * (out * town.radius))) continue;
          blocks += townArea / kSamples / BlockOf(town, out);
          townPart += townArea / kSamples / area;
        } else {
          const Vec p = i == 0 ? centre : Mix(centre, outline[i * outline.size() / kSamples], 0.6);
          const double out = Distance(town.centre, p) / town.radius;
          if (out > 1) continue;
          blocks += area / kSamples / BlockOf(town, out);
          townPart += 1.0 / kSamples;
        }
      }
    });
    return blocks;
  }

  uint32_t DivideByRoad(uint32_t face) {
    const Line outline = out_.land.Outline(face);
    const double area = AreaOf(outline);
    double townPart;
    if (BlocksIn(outline, area, townPart) < 1.7) return kNone;
    Divider::Style style;
    if (townPart > 0.4) {
      style.border.kind = area > 12 * kHectare ? LineKind::kStreet : LineKind::kLane;
      style.gap = std::min(32.0, std::sqrt(area) / 4);
    } else {
      style.border.kind = area > 900 * kHectare ? LineKind::kSecondaryRoad : LineKind::kStreet;
      style.gap = std::min(220.0, std::sqrt(area) / 5);
      style.isWinding = true;
    }
    return divider_.Divide(face, style);
  }

  void Use(uint32_t face) {
    const Line outline = out_.land.Outline(face);
    const Vec centre = CentreOf(outline);
    double townPart;
    BlocksIn(outline, AreaOf(outline), townPart);
    out_.uses[face] = townPart > 0.5 ? LandUse::kHomes : landscape_.IsWood(centre) ? LandUse::kWood : LandUse::kField;
  }

  const Landscape& landscape_;
  const Box region_;
  Settlement& out_;
  Chance chance_;
  Divider divider_;
};

}  // namespace

Settlement Settle(const Landscape& landscape, const Box& region, uint64_t seed, double) {
  Settlement settlement = {Partition(FirstLines(landscape, region), kLooseEnds), {}, {}};
  Settler(landscape, region, settlement, seed).Run();
  return settlement;
}

}  // namespace demo
