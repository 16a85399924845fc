#include "country/Settling.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <queue>

#include "country/Divider.h"
#include "country/Names.h"

namespace demo {

namespace {

constexpr double kHectare = 10000;
constexpr double kLooseEnds = 90;

// Returns the boulevard that rings an old town.
Line Boulevard(Vec centre, double radius) {
  Line ring;
  for (int i = 0; i < 12; ++i) {
    const double angle = i * std::numbers::pi / 6;
    ring.push_back(centre + Vec{std::cos(angle), std::sin(angle)} * (radius * (1 + 0.1 * Noise(5, i))));
  }
  return SmoothRing(ring, 25);
}

// --- The initial lines of the ground plan

class Ground {
public:
  explicit Ground(const Box& region) : region_(region) {
    const Vec a = region.low, b = region.high;
    Line edge;
    for (const auto& [from, to] :
         {std::pair(a, Vec{b.x, a.y}), {Vec{b.x, a.y}, b}, {b, Vec{a.x, b.y}}, {Vec{a.x, b.y}, a}}) {
      const int steps = std::max(1, static_cast<int>(Distance(from, to) / 400));
      for (int i = 0; i < steps; ++i) edge.push_back(Mix(from, to, static_cast<double>(i) / steps));
    }
    edge.push_back(a);
    lines_.push_back({LineKind::kRegionEdge, 0, edge});
  }

  // Adds the parts of the line that lie in the region. Their loose ends are cut off later.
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
  ground.AddRing(LineKind::kMainRoad, 0, Boulevard(capital.centre, core));
  return ground.Lines();
}

// --- Towns, roads and fields

class Settler {
public:
  Settler(const Landscape& landscape, const Box& region, const Density& density, Settlement& settlement)
      : landscape_(landscape),
        region_(region),
        density_(density),
        out_(settlement),
        random_(2),
        divider_(settlement.land, random_) {}

  void Run() {
    PlaceTowns();
    for (uint32_t side = 0; side < out_.land.SideCount(); ++side) {
      const bool isMotorway = out_.land.BorderOf(side).kind == LineKind::kMotorway;
      if (isMotorway && out_.land.RoadsAt(side) > 0) divider_.KeepClear(out_.land.StartOf(side));
    }
    for (uint32_t face = 0; face < out_.land.FaceCount(); ++face) out_.uses.push_back(FirstUse(face));
    ContinueFerriesAsRoads();
    std::vector<uint32_t> finished = LayRoads();
    FinishRoads(finished);
    for (const uint32_t face : finished) Use(face);
    LayFields(finished);
    DropEmptyVillages();
  }

private:
  // The parts of the ferry's line that lie on land become roads.
  void ContinueFerriesAsRoads() {
    for (uint32_t side = 0; side < out_.land.SideCount(); ++side) {
      Partition::Border& border = out_.land.BorderOf(side);
      if (border.kind == LineKind::kFerry && out_.uses[out_.land[side].face] == LandUse::kMeadow) {
        border.kind = LineKind::kSecondaryRoad;
      }
    }
  }

  // Splits the land by roads until no face needs another one, and returns those faces. The largest face is split first,
  // so that the roads on both sides of a railway meet.
  std::vector<uint32_t> LayRoads() {
    std::priority_queue<std::pair<double, uint32_t>> open;
    const auto add = [&](uint32_t face) { open.push({AreaOf(out_.land.Outline(face)), face}); };
    for (uint32_t face = 0; face < out_.land.FaceCount(); ++face) {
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
    return finished;
  }

  // Splits the open land among the faces into fields.
  void LayFields(std::vector<uint32_t>& finished) {
    for (size_t i = 0; i < finished.size();) {
      const uint32_t face = finished[i], other = DivideFields(face);
      if (other == kNone) {
        ++i;
        continue;
      }
      out_.uses.push_back(LandUse::kField);
      out_.uses[face] = OpenUse(face);
      out_.uses[other] = OpenUse(other);
      finished.push_back(other);
    }
  }

  LandUse FirstUse(uint32_t face) const {
    const Line outline = out_.land.Outline(face);
    if (AreaOf(outline) <= 0) return LandUse::kOutside;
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

  // True near a motorway or a railway, where no village is placed.
  bool IsNoisy(Vec p) const {
    return std::ranges::any_of(landscape_.lines, [&](const DrawnLine& line) {
      return (line.kind == LineKind::kMotorway || line.kind == LineKind::kRailway) && DistanceTo(line.points, p) < 500;
    });
  }

  void PlaceTowns() {
    for (const Town& town : landscape_.towns) out_.towns.Add(town);
    const Vec size = region_.high - region_.low;
    constexpr double kAreaPerVillage = 2200 * kHectare;
    const int count = static_cast<int>(size.x * size.y / kAreaPerVillage * density_.villages);
    const double room = 1800 / std::sqrt(density_.villages);
    const Box inner = region_.Grown(-500);
    for (int i = 0, placed = 0; i < count * 8 && placed < count; ++i) {
      const Vec p = region_.low + Vec{size.x * random_.Unit(), size.y * random_.Unit()};
      bool isFree = inner.Contains(p);
      out_.towns.ForNear({p, p}, room, [&](uint32_t, const Town&) { isFree = false; });
      if (!isFree || !landscape_.IsLand(p) || landscape_.IsWater(p) || IsNoisy(p)) continue;
      const bool isCyrillic = landscape_.IsCyrillic(p);
      const auto number = density_.firstVillage + static_cast<uint32_t>(out_.towns.Towns().size());
      out_.towns.Add({TownName(isCyrillic, number), p, random_.Between(130, 300), 400, isCyrillic});
      ++placed;
    }
  }

  // Industry lies in the south-west of a large town. In the capital, that is where the railway reaches the harbour.
  static bool IsIndustry(const Town& town, Vec p) {
    const Vec from = (p - town.centre) * (1 / town.radius);
    return town.population > 8000 && Length(from) > 0.55 && Dot(Unit(from), Unit({-1, -0.75})) > 0.86;
  }
  static bool IsPark(const Town& town, Vec p) {
    const Vec from = (p - town.centre) * (1 / town.radius);
    return town.population > 2000 && (Distance(from, {-0.42, 0.52}) < 0.13 || Distance(from, {0.6, 0.12}) < 0.11);
  }
  // Returns the wanted area of a block at this point of the town.
  static double BlockAt(const Town& town, Vec p) {
    if (IsPark(town, p)) return 40 * kHectare;
    const double out = Distance(town.centre, p) / town.radius;
    return (0.95 + 2.4 * out * out) * (IsIndustry(town, p) ? 3 : 1) * kHectare;
  }
  // Estimates how many blocks the face should be split into. `townPart` receives the share of the face that is built
  // up.
  double BlocksIn(const Line& outline, double area, double& townPart) const {
    double blocks = area / (250 * kHectare) * density_.countryRoads;
    townPart = 0;
    const Vec centre = CentreOf(outline);
    out_.towns.ForNear(BoxOf(outline), 0, [&](uint32_t, const Town& town) {
      const double townArea = std::numbers::pi * town.radius * town.radius;
      constexpr int kSamples = 20;
      for (int i = 0; i < kSamples; ++i) {
        // The samples are spread over the town or over the face, whichever is smaller.
        if (area > townArea / 3) {
          const double out = std::sqrt((i + 0.5) / kSamples), angle = i * 2.4;
          const Vec p = town.centre + Vec{std::cos(angle), std::sin(angle)} * (out * town.radius);
          if (!IsInside(outline, p)) continue;
          blocks += townArea / kSamples / BlockAt(town, p);
          townPart += townArea / kSamples / area;
        } else {
          const Vec p = i == 0 ? centre : Mix(centre, outline[i * outline.size() / kSamples], 0.6);
          if (Distance(town.centre, p) > town.radius) continue;
          blocks += area / kSamples / BlockAt(town, p);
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
      const Vec* const village = VillageIn(outline);
      if (village) {
        const uint32_t other = divider_.Divide(face, style, village);
        if (other != kNone) return other;
      }
    }
    return divider_.Divide(face, style);
  }

  // Returns the centre of a village in the face that no road has reached yet, or null.
  const Vec* VillageIn(Line outline) const {
    outline.push_back(outline.front());
    const Vec* found = nullptr;
    out_.towns.ForNear(BoxOf(outline), 0, [&](uint32_t, const Town& town) {
      if (!found && IsInside(outline, town.centre) && DistanceTo(outline, town.centre) > 60) found = &town.centre;
    });
    return found;
  }

  bool IsBarrier(uint32_t side) const {
    const LineKind kind = out_.land.BorderOf(side).kind;
    return kind == LineKind::kMotorway || kind == LineKind::kRailway;
  }

  // A road that ends at a motorway or a railway is continued on the other side, or else turned into a hedge.
  void FinishRoads(std::vector<uint32_t>& finished) {
    Partition& land = out_.land;
    for (uint32_t end = 0; end < land.SideCount(); ++end) {
      if (!IsBarrier(end) || !IsBarrier(land[end].previous) || land.RoadsAt(end) != 1) continue;
      const Divider::Style style = {.border = {LineKind::kStreet}, .gap = 60, .isWinding = true, .goesOn = true};
      const uint32_t other = divider_.Divide(land[end].face, style);
      if (other == kNone) continue;
      out_.uses.push_back(LandUse::kMeadow);
      finished.push_back(other);
    }
    for (uint32_t end = 0; end < land.SideCount(); ++end) {
      for (uint32_t side = end; IsBarrier(end) && land.RoadsAt(side) == 1;) {
        while (!IsRoad(land.BorderOf(side).kind)) side = land[Partition::Twin(side)].next;
        land.BorderOf(side).kind = LineKind::kHedge;
        side = Partition::Twin(side);
      }
    }
  }

  // Drops the villages that got fewer than two blocks of houses.
  void DropEmptyVillages() {
    std::vector<int> blocks(out_.towns.Towns().size());
    for (uint32_t face = 0; face < out_.land.FaceCount(); ++face) {
      if (out_.uses[face] != LandUse::kHomes) continue;
      const Vec centre = CentreOf(out_.land.Outline(face));
      out_.towns.ForNear({centre, centre}, 0, [&](uint32_t town, const Town&) { ++blocks[town]; });
    }
    TownIndex real;
    for (size_t i = 0; i < blocks.size(); ++i) {
      const bool isMajor = i < landscape_.towns.size();
      if (isMajor || blocks[i] > 1) real.Add(out_.towns.Towns()[i]);
    }
    out_.towns = std::move(real);
  }

  // Splits a large field or wood by a track or a hedge. Returns the new face, or kNone.
  uint32_t DivideFields(uint32_t face) {
    const LandUse use = out_.uses[face];
    const double area = AreaOf(out_.land.Outline(face));
    const bool isOpen = use == LandUse::kField || use == LandUse::kMeadow;
    if ((!isOpen && use != LandUse::kWood) || area < (isOpen ? 9 : 25) * kHectare) return kNone;
    if (area > 110 * kHectare && random_.OneIn(2)) {
      const uint32_t other = divider_.Divide(
          face, {.border = {LineKind::kTrack}, .gap = 90, .square = 0.5, .randomness = 1, .isWinding = true});
      if (other != kNone) return other;
    }
    return divider_.Divide(
        face, {.border = {LineKind::kHedge}, .gap = std::sqrt(area) / 7, .square = 1.6, .randomness = 0.8});
  }

  // True when the face borders on water. In a town such a face becomes a park.
  bool IsPromenade(uint32_t face) {
    out_.land.SidesOf(face, sides_);
    return std::ranges::any_of(sides_, [&](uint32_t side) {
      const LineKind kind = out_.land.BorderOf(side).kind;
      return kind == LineKind::kBank || kind == LineKind::kCoast;
    });
  }

  LandUse OpenUse(uint32_t face) const {
    const Vec centre = CentreOf(out_.land.Outline(face));
    if (landscape_.IsWood(centre)) return LandUse::kWood;
    const bool isWet = Noise(70, centre.x / 900) * Noise(71, centre.y / 900) > 0.3;
    return isWet ? LandUse::kMeadow : LandUse::kField;
  }

  void Use(uint32_t face) {
    const Line outline = out_.land.Outline(face);
    const double area = AreaOf(outline);
    double townPart;
    BlocksIn(outline, area, townPart);
    const Vec centre = CentreOf(outline);
    LandUse use = LandUse::kHomes;
    out_.towns.ForNear(BoxOf(outline), 0, [&](uint32_t, const Town& town) {
      if (IsPark(town, centre)) use = LandUse::kPark;
      if (IsIndustry(town, centre)) use = LandUse::kIndustry;
      if (town.population > 2000 && Distance(town.centre, centre) < town.radius * 0.24) use = LandUse::kOldTown;
      if (IsInside(outline, town.centre + Vec{15, 20})) use = LandUse::kSquare;
    });
    // A face that is too large for a block stays open land.
    const double largest = use == LandUse::kIndustry ? 25 : 9;
    if (townPart < 0.5 || area > largest * kHectare) {
      use = OpenUse(face);
    } else if (IsPromenade(face)) {
      use = LandUse::kPark;
    }
    out_.uses[face] = use;
  }

  const Landscape& landscape_;
  const Box region_;
  const Density density_;
  Settlement& out_;
  Random random_;
  Divider divider_;
  std::vector<uint32_t> sides_;
};

}  // namespace

Settlement Settle(const Landscape& landscape, const Box& region, const Density& density) {
  Settlement settlement = {Partition(FirstLines(landscape, region), kLooseEnds), {}, {}};
  Settler(landscape, region, density, settlement).Run();
  return settlement;
}

}  // namespace demo
