#include "country/Landscape.h"

#include <algorithm>
#include <numbers>

#include "country/Names.h"
#include "country/Random.h"

namespace demo {

namespace {

constexpr double kPi = std::numbers::pi;

// The island is an ellipse, to which noise adds capes and bays.
constexpr Vec kMiddle = {82000, 0};
constexpr double kHalfLength = 84700, kHalfWidth = 56000;

// --- Water and woods

// The noise is shifted so that it vanishes at the capital's harbour, whose position is fixed.
Line MakeCoast() {
  const auto roughness = [](double angle) {
    const double way = angle * 68000;
    return 9500 * Noise(60, way / 26000) + 4800 * Noise(61, way / 9000) + 1300 * Noise(62, way / 3300) +
           260 * FractalNoise(63, way / 1100, 4);
  };
  const double atHarbour = roughness(kPi);
  Line coast;
  constexpr int kSteps = 9000;
  for (int i = 0; i < kSteps; ++i) {
    const double angle = 2 * kPi * i / kSteps;
    // The noise fades out so that both ends meet.
    const double home = std::min({1.0, angle / 0.2, (2 * kPi - angle) / 0.2});
    const Vec ray = {std::cos(angle), std::sin(angle)};
    // A sideways shift bends the bays.
    const Vec aside = LeftOf(ray) * (5000 * home * (Noise(66, angle * 9) - Noise(66, kPi * 9)));
    coast.push_back(kMiddle + Vec{ray.x * kHalfLength, ray.y * kHalfWidth} +
                    ray * ((roughness(angle) - atHarbour) * home) + aside);
  }
  return coast;
}

// Returns an irregular ring around the centre, stretched by the factor `longer` in the direction of the angle.
Line MakeBlob(uint64_t seed, Vec centre, double radius, double longer, double angle) {
  Line ring;
  const int steps = std::clamp(static_cast<int>(radius / 8), 40, 300);
  const Vec along = {std::cos(angle), std::sin(angle)};
  for (int i = 0; i < steps; ++i) {
    const double turn = 2 * kPi * i / steps;
    const double home = std::min({1.0, turn / 0.6, (2 * kPi - turn) / 0.6});
    const double r = radius * (1 + 0.35 * home * FractalNoise(seed, turn * 1.9, 3));
    ring.push_back(centre + along * (std::cos(turn) * r * longer) + LeftOf(along) * (std::sin(turn) * r));
  }
  return ring;
}

void GrowWoods(Landscape& land, Random& random) {
  for (int i = 0; i < 170; ++i) {
    const double angle = random.Between(0, 2 * kPi), out = std::sqrt(random.Unit()) * 0.93;
    const Vec p = kMiddle + Vec{std::cos(angle) * kHalfLength, std::sin(angle) * kHalfWidth} * out;
    const double radius = 900 + 3600 * std::pow(random.Unit(), 2);
    if (Length(p) < radius + 4000 || !land.IsLand(p)) continue;
    const double longer = random.Between(1, 2.2), slant = random.Between(0, kPi);
    const auto number = static_cast<uint32_t>(land.woods.size());
    Wood wood = {WoodName(land.IsCyrillic(p), number), MakeBlob(random.Next(), p, radius, longer, slant), {}};
    wood.box = BoxOf(wood.outline);
    land.woods.push_back(std::move(wood));
  }
}

// A control point of a river, with the river's width there.
struct Reach {
  Vec at;
  double width;
};

River MakeRiver(uint64_t seed, std::u16string name, std::span<const Reach> reaches) {
  Line through;
  for (const Reach& reach : reaches) through.push_back(reach.at);
  const Line course = Smooth(through, 40);

  River river = {.name = std::move(name)};
  size_t reach = 0;
  double along = 0, reachStart = 0;
  for (size_t i = 0; i < course.size(); ++i) {
    if (i > 0) along += Distance(course[i - 1], course[i]);
    if (reach + 2 < reaches.size() && course[i] == reaches[reach + 1].at) ++reach, reachStart = along;
    const double t = std::min(1.0, (along - reachStart) / Distance(reaches[reach].at, reaches[reach + 1].at));
    const double width = reaches[reach].width + (reaches[reach + 1].width - reaches[reach].width) * t * t * (3 - 2 * t);

    const Vec side = LeftOf(i > 0 ? Unit(course[i] - course[i - 1]) : Unit(course[1] - course[0]));
    // The river doesn't meander in the capital.
    const double calm = std::clamp(Length(course[i]) / 4000 - 0.6, 0.0, 1.0);
    const Vec middle = course[i] + side * (260 * calm * Noise(seed, along / 1100));
    const auto bank = [&](uint64_t which) {
      return width / 2 * (1 + (0.05 + 0.35 * calm) * FractalNoise(seed + which, along / 900, 3));
    };
    river.middle.push_back(middle);
    river.left.push_back(middle + side * bank(1));
    river.right.push_back(middle - side * bank(2));
  }
  return river;
}

constexpr Reach kCapitalsRiver[] = {
    {{74000, 9000}, 12},  {{60000, 14000}, 25}, {{46000, 9500}, 35},  {{31000, 8000}, 45}, {{20000, 3200}, 55},
    {{13500, 3600}, 70},  {{11500, 3300}, 500}, {{9400, 2500}, 1500}, {{7400, 1500}, 700}, {{6300, 700}, 90},
    {{4600, 120}, 80},    {{2700, -500}, 85},   {{1350, -640}, 250},  {{300, -470}, 95},   {{-900, -480}, 95},
    {{-1900, -260}, 120}, {{-3400, -60}, 220}};
constexpr Reach kEasternRiver[] = {{{84000, 16000}, 12},  {{98000, 3000}, 40},  {{112000, -3000}, 60},
                                   {{121000, 2500}, 900}, {{128000, 4000}, 80}, {{150000, -2000}, 110},
                                   {{176000, 3000}, 200}};
constexpr Reach kSouthernRiver[] = {
    {{70000, -4000}, 10}, {{62000, -18000}, 30}, {{66000, -34000}, 60}, {{60000, -66000}, 140}};

// --- Towns

bool IsFree(const Landscape& land, Vec p, double room) {
  for (int i = 0; i < 8; ++i) {
    const Vec around = p + Vec{std::cos(i * kPi / 4), std::sin(i * kPi / 4)} * room;
    if (!land.IsLand(around) || land.IsWater(around)) return false;
  }
  return land.IsLand(p) && !land.IsWater(p);
}

constexpr Vec kCapitalsNeighbours[] = {{10800, 4700}, {5200, -7400}, {1500, 8200}, {14800, -3600}};

// Each new town takes the one of several random sites that is farthest from the other towns. Distances count for more
// near the capital, so that towns stand closer together there.
void SettleTowns(Landscape& land, Random& random, const Density& density) {
  land.towns = {{u"", {0, 0}, 1500 * density.townRadius, 84000, false},
                {u"", {97000, -14500}, 1300 * density.townRadius, 61000, true}};
  for (const Vec p : kCapitalsNeighbours) land.towns.push_back({u"", p, 0, 0, false});
  const int count = static_cast<int>(70 * density.towns);
  while (static_cast<int>(land.towns.size()) < count) {
    Vec best;
    double mostRoom = 0;
    for (int i = 0; i < 24; ++i) {
      const double angle = random.Between(0, 2 * kPi), out = std::sqrt(random.Unit());
      const Vec p = kMiddle + Vec{std::cos(angle) * kHalfLength, std::sin(angle) * kHalfWidth} * out;
      double room = 1e9;
      for (const Town& town : land.towns) room = std::min(room, Distance(town.centre, p));
      room /= 1 + Length(p) / 60000;
      if (room > mostRoom && IsFree(land, p, 900)) mostRoom = room, best = p;
    }
    if (mostRoom == 0) break;
    land.towns.push_back({u"", best, 0, 0, false});
  }
  for (size_t i = 2; i < land.towns.size(); ++i) {
    Town& town = land.towns[i];
    town.population = static_cast<uint32_t>(random.Between(0.8, 1.2) * 45000 / std::pow(i, 0.75));
    town.radius = 1500 * density.townRadius * std::sqrt(town.population / 84000.0);
    town.isCyrillic = land.IsCyrillic(town.centre);
  }
  uint32_t numbers[2] = {};
  for (Town& town : land.towns) town.name = TownName(town.isCyrillic, numbers[town.isCyrillic]++);
}

// --- Major roads

// Draws a gently winding road. False when every attempt crosses water that is too wide for a bridge.
bool DrawRoad(const Landscape& land, Random& random, Vec from, Vec to, Line& line) {
  constexpr double kLongestBridge = 480, kStep = 40;
  constexpr size_t kStride = 4;  // Only every fourth point is tested for water.
  const double length = Distance(from, to);
  const Vec side = LeftOf(Unit(to - from));
  for (int attempt = 0; attempt < 4; ++attempt) {
    const uint64_t seed = random.Next();
    const double bend = 0.05 * length * (1 + attempt);
    Line through = {from};
    const int pieces = std::max(2, static_cast<int>(length / 2500));
    for (int i = 1; i < pieces; ++i) {
      const double t = static_cast<double>(i) / pieces;
      through.push_back(Mix(from, to, t) + side * (bend * std::sin(kPi * t) * Noise(seed, 0.5 + t * length / 9000)));
    }
    through.push_back(to);
    line = Smooth(through, kStep);
    double wet = 0;
    for (size_t i = 0; i < line.size() && wet <= kLongestBridge; i += kStride) {
      wet = land.IsLand(line[i]) && !land.IsWater(line[i]) ? 0 : wet + kStride * kStep;
    }
    if (wet <= kLongestBridge) return true;
  }
  return false;
}

struct Link {
  size_t from, to;
  Line line;
  LineKind grade = LineKind::kSecondaryRoad;
};

// Two towns get a road when no third town lies in the circle between them (a Gabriel graph).
std::vector<Link> ConnectTowns(const Landscape& land, Random& random) {
  std::vector<Link> links;
  for (size_t a = 0; a < land.towns.size(); ++a) {
    for (size_t b = a + 1; b < land.towns.size(); ++b) {
      const Vec from = land.towns[a].centre, to = land.towns[b].centre, middle = Mix(from, to, 0.5);
      const double radius = Distance(from, to) / 2;
      if (radius > 20000) continue;
      const bool isCrowded = std::ranges::any_of(land.towns, [&](const Town& town) {
        return town.centre != from && town.centre != to && Distance(town.centre, middle) < radius;
      });
      Link link = {a, b, {}};
      if (!isCrowded && DrawRoad(land, random, from, to, link.line)) links.push_back(std::move(link));
    }
  }
  return links;
}

// The shortest paths between the largest cities become trunk roads, and those to the smaller cities main roads.
void GradeRoads(const Landscape& land, std::vector<Link>& links) {
  const size_t cities = std::min<size_t>(land.towns.size(), 30), largestCities = 9;
  for (size_t start = 0; start < cities; ++start) {
    std::vector<double> way(land.towns.size(), 1e18);
    std::vector<Link*> last(land.towns.size());
    way[start] = 0;
    for (bool changed = true; changed;) {
      changed = false;
      for (Link& link : links) {
        const double length = Length(link.line);
        for (const auto& [a, b] : {std::pair(link.from, link.to), {link.to, link.from}}) {
          if (way[a] + length < way[b]) way[b] = way[a] + length, last[b] = &link, changed = true;
        }
      }
    }
    for (size_t end = 0; end < start; ++end) {
      const LineKind grade = start < largestCities ? LineKind::kTrunkRoad : LineKind::kMainRoad;
      for (size_t town = end; last[town];) {
        last[town]->grade = std::min(last[town]->grade, grade);
        town = last[town]->from == town ? last[town]->to : last[town]->from;
      }
    }
  }
}

void BuildRoads(Landscape& land, Random& random) {
  std::vector<Link> links = ConnectTowns(land, random);
  GradeRoads(land, links);
  std::ranges::stable_sort(links, {}, &Link::grade);
  uint16_t number = 11;
  for (Link& link : links) land.lines.push_back({link.grade, number++, std::move(link.line)});
}

// --- The hand-placed features around the capital

constexpr Vec kMotorway[] = {{12000, 14500},  {7500, 12200},  {4200, 8000},   {3300, 3500},    {3350, 300},
                             {3700, -2600},   {7400, -5200},  {17500, -8600}, {31000, -12500}, {46000, -9000},
                             {64000, -12500}, {80000, -9800}, {92000, -9000}};

// Both ends of the motorway are moved onto the nearest trunk road.
void BuildMotorway(Landscape& land) {
  Line through(std::begin(kMotorway), std::end(kMotorway));
  for (Vec* const end : {&through.front(), &through.back()}) {
    Vec nearest = {1e9, 1e9};
    for (const DrawnLine& line : land.lines) {
      if (line.kind != LineKind::kTrunkRoad) continue;
      for (const Vec p : line.points) {
        if (Distance(p, *end) < Distance(nearest, *end)) nearest = p;
      }
    }
    *end = nearest;
  }
  land.lines.push_back({LineKind::kMotorway, kMotorwayRoute, Smooth(through, 40)});
}

constexpr Vec kRailway[] = {{97000, -15800}, {82000, -17000}, {60000, -14000}, {36000, -16000}, {21000, -10500},
                            {14000, -4700},  {9000, -3600},   {5000, -2300},   {2700, -1500},   {1500, -1180},
                            {200, -1120},    {-900, -1240},   {-1700, -1000},  {-2350, -560}};
constexpr Vec kFerry[] = {{-2250, 620}, {-3000, 800}, {-4300, 1500}, {-5700, 2100}, {-6200, 2500}, {-6900, 2850}};
constexpr Vec kNorthernCoastRoad[] = {{0, 0},        {-800, 260},   {-1500, 440}, {-2250, 620}, {-2420, 1500},
                                      {-2300, 3300}, {-1900, 5200}, {-400, 6900}, {1500, 8200}};
constexpr Vec kSouthernCoastRoad[] = {{0, 0},        {-420, -520}, {-1200, -950}, {-2050, -1150}, {-1900, -2200},
                                      {-900, -3500}, {200, -5300}, {1700, -7600}, {5200, -7400}};
constexpr Vec kRiverIsle[] = {{1010, -590}, {1150, -650}, {1350, -690}, {1540, -670},
                              {1690, -610}, {1560, -585}, {1370, -590}, {1190, -560}};
constexpr Vec kBridges[][2] = {{{-850, -330}, {-860, -590}}, {{60, -320}, {80, -640}}};

constexpr Vec kMole[] = {{-2600, 1160}, {-2800, 1150}, {-2950, 1080}, {-3010, 970}, {-3020, 850}};
constexpr double kPiers[] = {730, 840, 950, 1050};  // These are the y coordinates of the piers.

void BuildHarbour(Landscape& land) {
  const Line mole = Smooth(kMole, 30);
  Line outline = Beside(mole, 8);
  const Line other = Beside(mole, -8);
  outline.insert(outline.end(), other.rbegin(), other.rend());
  land.piers.push_back(std::move(outline));
  for (const double y : kPiers) land.piers.push_back(OutlineOf({{-2760 - y / 20, y - 13}, {-2600, y + 13}}));
}

constexpr Landmark kLandmarks[] = {{"STATIO", {200, -1090}},  {"HARBOR", {-2230, 560}}, {"CASTLE", {-7000, 3050}},
                                   {"VIEWPT", {-6650, 2500}}, {"CAMPNG", {8600, 3350}}, {"VIEWPT", {9900, 1750}},
                                   {"MUSEUM", {1350, -640}},  {"AIRPRT", {5600, -1300}}};

void BuildRingRoad(Landscape& land) {
  const Town& capital = land.towns[0];
  Line ring;
  for (int i = 0; i < 12; ++i) {
    const double angle = i * kPi / 6;
    ring.push_back(capital.centre +
                   Vec{std::cos(angle), std::sin(angle)} * (capital.radius * (0.92 + 0.1 * Noise(6, i))));
  }
  land.ringRoad = SmoothRing(ring, 25);
  Line closed = land.ringRoad;
  closed.push_back(closed.front());
  land.lines.push_back({LineKind::kTrunkRoad, kRingRoute, std::move(closed)});
}

// Adds streets along both banks of the river, as far as the ring road.
void BuildEmbankments(Landscape& land) {
  for (const auto& [bank, away] : {std::pair(&land.rivers[0].left, 1), {&land.rivers[0].right, -1}}) {
    Line street;
    for (const Vec p : Beside(*bank, 20 * away)) {
      if (!street.empty() || IsInside(land.ringRoad, p)) street.push_back(p);
      if (!street.empty() && !IsInside(land.ringRoad, p)) break;
    }
    if (street.size() > 1) land.lines.push_back({LineKind::kStreet, 0, street});
  }
}

}  // namespace

Landscape MakeLandscape(const Density& density) {
  Random random(1);
  Landscape land;
  land.coast = MakeCoast();
  land.isles = {MakeBlob(20, {-7000, 2900}, 900, 1.5, 1.2), SmoothRing(kRiverIsle, 15)};
  land.rivers = {MakeRiver(30, u"Lirna", kCapitalsRiver), MakeRiver(40, u"Bistra", kEasternRiver),
                 MakeRiver(50, u"Ясная", kSouthernRiver)};
  land.farLands = {{u"Mala Nera", MakeBlob(80, {-190000, 120000}, 26000, 1.6, 0.5)},
                   {u"Тихий остров", MakeBlob(81, {330000, -190000}, 45000, 1.4, 2.2)},
                   {u"Galebov greben", MakeBlob(82, {120000, 260000}, 18000, 2.1, 0.1)}};
  land.waters = {
      {u"Lirnsko jezero", {9300, 2450}}, {u"Zaljev galebova", {-5200, -2600}}, {u"Dugo jezero", {121000, 2700}}};
  GrowWoods(land, random);
  SettleTowns(land, random, density);
  BuildRoads(land, random);
  BuildMotorway(land);
  land.lines.push_back({LineKind::kRailway, 0, Smooth(kRailway, 40)});
  land.lines.push_back({LineKind::kFerry, 0, Smooth(kFerry, 40)});
  land.lines.push_back({LineKind::kMainRoad, 2, Smooth(kNorthernCoastRoad, 40)});
  land.lines.push_back({LineKind::kMainRoad, 3, Smooth(kSouthernCoastRoad, 40)});
  for (const auto& bridge : kBridges) land.lines.push_back({LineKind::kStreet, 0, {bridge[0], bridge[1]}});
  land.landmarks.assign(std::begin(kLandmarks), std::end(kLandmarks));
  BuildRingRoad(land);
  BuildEmbankments(land);
  BuildHarbour(land);
  return land;
}

bool Landscape::IsLand(Vec p) const {
  return IsInside(coast, p) || std::ranges::any_of(isles, [&](const Line& isle) { return IsInside(isle, p); });
}

bool Landscape::IsWater(Vec p) const {
  if (std::ranges::any_of(isles, [&](const Line& isle) { return IsInside(isle, p); })) return false;
  return std::ranges::any_of(rivers, [&](const River& river) {
    constexpr double kWidest = 2000;
    for (size_t i = 1; i < river.middle.size(); ++i) {
      // Points lie less than 200 metres apart, so from far away many of them can be passed over.
      const double away = std::max(std::fabs(river.left[i].x - p.x), std::fabs(river.left[i].y - p.y)) - kWidest;
      if (away > 0) {
        i += static_cast<size_t>(away / 200);
        continue;
      }
      const Vec reach[] = {river.left[i - 1], river.right[i - 1], river.right[i], river.left[i]};
      if (IsInside(reach, p)) return true;
    }
    return false;
  });
}

bool Landscape::IsCyrillic(Vec p) { return p.y + 3500 * Noise(7, p.x / 20000) < -3000; }

bool Landscape::IsWood(Vec p) const {
  return std::ranges::any_of(woods,
                             [&](const Wood& wood) { return wood.box.Contains(p) && IsInside(wood.outline, p); });
}

}  // namespace demo
