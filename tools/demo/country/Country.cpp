#include "country/Country.h"

#include "TrUtils/Geo.h"
#include "country/Areas.h"
#include "country/Blocks.h"
#include "country/Places.h"
#include "country/roads/Estate.h"
#include "country/roads/Roads.h"
#include "country/roads/Streets.h"
#include "country/roads/Yards.h"

namespace demo {

namespace {

constexpr double kEarthRadius = 6378137;

}  // namespace

// The country is drawn on a Mercator plane, which keeps angles wherever the country lies.
GeoPoint Country::ToGeo(Vec p) const {
  const double scale = kEarthRadius * std::cos(capital.lat * kRadPerDeg);
  const double ordinate = std::asinh(std::tan(capital.lat * kRadPerDeg)) + p.y / scale;
  double lon = capital.lon + p.x / scale / kRadPerDeg;
  lon -= 360 * std::floor((lon + 180) / 360);
  return {std::atan(std::sinh(ordinate)) / kRadPerDeg, lon};
}

Vec Country::FromGeo(GeoPoint place) const {
  const auto ordinate = [](double lat) { return std::asinh(std::tan(lat * kRadPerDeg)); };
  return Vec{std::remainder(place.lon - capital.lon, 360) * kRadPerDeg, ordinate(place.lat) - ordinate(capital.lat)} *
         (kEarthRadius * std::cos(capital.lat * kRadPerDeg));
}

const Town& Region::MainTown() const {
  return *std::ranges::max_element(
      towns.Towns(), {}, [this](const Town& town) { return box.Contains(town.centre) ? town.population : 0; });
}

namespace {

void AddRailways(Region& region, const Landscape& land) {
  for (const DrawnLine& line : land.lines) {
    if (line.kind != LineKind::kRailway) continue;
    Line part;
    for (const Vec p : line.points) {
      if (region.box.Contains(p)) part.push_back(p);
    }
    if (part.size() > 1) region.railways.push_back(Simplified(part, 0.5));
  }
}

// Builds the road network of the country's chart. It has only the numbered roads, and the motorway is a single line
// with level junctions.
Region MakeOverview(const Landscape& land) {
  std::vector<DrawnLine> lines;
  for (const DrawnLine& line : land.lines) {
    if (line.route == 0) continue;
    lines.push_back(line);
    lines.back().kind = std::max(line.kind, LineKind::kTrunkRoad);
  }
  Settlement settlement = {Partition(lines, 0), {}, {}};
  settlement.uses.assign(settlement.land.FaceCount(), LandUse::kField);
  Region overview;
  overview.box = BoxOf(land.coast);
  BuildRoads(overview, settlement);
  for (Road& road : overview.roads) {
    if (road.route == kMotorwayRoute) road.grade = LineKind::kMotorway;
    road.points = Simplified(road.points, 12);
  }
  SortRoads(overview);
  SetRules(overview);
  return overview;
}

// Makes one road of two that meet. They are given by their ends there, as EndsAtJunctions numbers them.
void JoinRoads(Region& region, uint32_t keptEnd, uint32_t addedEnd) {
  const auto turnRound = [](Road& road) {
    std::swap(road.from, road.to);
    std::ranges::reverse(road.points);
  };
  Road &kept = region.roads[keptEnd / 2], &added = region.roads[addedEnd / 2];
  if (keptEnd % 2 == 0) turnRound(kept);
  if (addedEnd % 2 == 1) turnRound(added);
  kept.points.insert(kept.points.end(), added.points.begin() + 1, added.points.end());
  kept.to = added.to;
  region.roads.erase(region.roads.begin() + addedEnd / 2);
}

// Where the region's motorway only passes under a road, the overview must not have a junction either. Routes over it would
// turn off or turn round there, and the region's chart could not follow them.
void CloseFalseExits(Region& overview, const Region& region) {
  constexpr double kRampReachM = 150;
  const auto isOtherRoad = [&](uint32_t end) { return overview.roads[end / 2].grade != LineKind::kMotorway; };
  for (uint32_t junction = 0; junction < overview.junctions.size(); ++junction) {
    const Vec at = overview.junctions[junction];
    if (!region.box.Contains(at)) continue;
    std::vector<uint32_t> ends = EndsAtJunctions(overview)[junction];
    std::erase_if(ends, isOtherRoad);
    const auto isRampHere = [&](const Road& road) {
      return road.kind == Road::kRamp && DistanceTo(road.points, at) < kRampReachM;
    };
    if (ends.size() == 2 && std::ranges::none_of(region.roads, isRampHere)) JoinRoads(overview, ends[0], ends[1]);
  }
}

}  // namespace

Region MakeRegion(const Landscape& land, const Box& box, const Density& density, std::u16string title) {
  Region region;
  region.title = std::move(title);
  region.box = box;
  Settlement settlement = Settle(land, box, density);
  const std::vector<uint32_t> roadOf = BuildRoads(region, settlement);
  region.towns = std::move(settlement.towns);
  BuildAreas(region, settlement);
  BuildBlocks(region, settlement, roadOf, BuildRoundabouts(region));
  SortRoads(region);
  NameStreets(region);
  BuildEstate(region);
  SetRules(region);
  MakeOneWayStreets(region);
  ForbidTurns(region);
  NumberHouses(region);
  BuildPlaces(region, land.landmarks);
  BuildSigns(region);
  BuildYards(region);
  NameCountryRoads(region);
  SortRoads(region);
  RaiseBridges(region);
  AddRailways(region, land);
  return region;
}

Country MakeCountry(const CountryPlan& plan) {
  Country country;
  country.capital = plan.capital;
  country.name = u"Lirnija";
  // A plan with more roads first gets a larger region, and then denser settlement.
  const double growth = std::sqrt(plan.roads / 2000.0);
  const double reach = std::clamp(std::pow(growth, 0.75), 0.3, 7.0);
  const Density density = {.towns = std::max(1.0, std::pow(growth, 0.5)),
                           .townRadius = std::pow(growth, 0.42),
                           .villages = std::max(1.0, std::pow(growth, 0.85)),
                           .countryRoads = std::pow(growth, 1.15)};
  country.land = MakeLandscape(density);
  country.overview = MakeOverview(country.land);
  const Box west = {{-8500 - 1000 * reach, -10000 * reach}, {16500 + 26000 * (reach - 1), 10000 * reach}};
  country.regions.push_back(MakeRegion(country.land, west, density, u"Zapadna obala"));
  CloseFalseExits(country.overview, country.regions.back());
  return country;
}

void AddSecondRegion(Country& country) {
  // The two overlap a little, so that no road has a stretch that neither chart covers.
  const Box box = {{country.regions[0].box.high.x - 100, -19000}, {33500, -5500}};
  const Density density = {.firstVillage = static_cast<uint32_t>(country.regions[0].towns.Towns().size())};
  country.regions.push_back(MakeRegion(country.land, box, density, u"Южная долина"));
  CloseFalseExits(country.overview, country.regions.back());
}

}  // namespace demo
