// Writes the two small-scale charts: that of the whole country, and the general map of the ocean around it.
#include "charts/Charts.h"
#include "charts/MapObjects.h"
#include "charts/ObjectSets.h"
#include "country/Random.h"
#include "country/roads/Streets.h"
#include "geo/earth/PlaneTransform.h"

namespace demo {

namespace {

constexpr uint32_t kCountryId = 900;
constexpr uint32_t kGeneralId = 901;
constexpr double kOcean = 1400000;  // The general map reaches this many metres beyond the country.

void AddOutline(MapSheet& sheet, const Line& outline, uint32_t colour, double tolerance) {
  Line ring = outline;
  ring.push_back(ring.front());
  ring = Simplified(ring, tolerance);
  ring.pop_back();
  if (ring.size() >= 3) sheet.AddArea({&ring, 1}, colour);
}

Line TownOutline(const Town& town) {
  Line ring;
  for (int i = 0; i < 10; ++i) {
    const double angle = i * 0.628;
    const double radius = town.radius * (0.95 + 0.22 * Noise(town.population, i));
    ring.push_back(town.centre + Vec{std::cos(angle), std::sin(angle)} * radius);
  }
  return SmoothRing(ring, town.radius / 5);
}

void AddLand(ChartWriter& chart, const Country& country, const Box& box) {
  const Landscape& land = country.land;
  MapSheet ground(chart, country, Mix(box.low, box.high, 0.5));
  const Line all = OutlineOf(box);
  ground.AddArea({&all, 1}, kGroundColour);
  chart.BeginGroup({.drawOrder = kGroundOrder});
  chart.AddSheet("ground", ground.Bounds(), ground.Finish());

  MapSheet woods(chart, country, land.woods[0].outline[0]);
  for (const Wood& wood : land.woods) AddOutline(woods, wood.outline, kWoodColour, 20);
  chart.BeginGroup({.drawOrder = kLandOrder});
  chart.AddSheet("woods", woods.Bounds(), woods.Finish());

  MapSheet sea(chart, country, Mix(box.low, box.high, 0.5));
  sea.AddArea(std::array{all, Simplified(land.coast, 25)}, kWaterColour);  // The land is a hole in the sea.
  chart.BeginGroup({.drawOrder = kWaterOrder});
  chart.AddSheet("sea", sea.Bounds(), sea.Finish());

  MapSheet towns(chart, country, land.towns[0].centre);
  for (const Town& town : land.towns) AddOutline(towns, TownOutline(town), 0xDEDBD6, 5);
  chart.BeginGroup({.drawOrder = kTownOrder});
  chart.AddSheet("towns", towns.Bounds(), towns.Finish());

  MapSheet water(chart, country, land.towns[0].centre);
  for (const River& river : land.rivers) {
    Line banks = river.left;
    banks.insert(banks.end(), river.right.rbegin(), river.right.rend());
    AddOutline(water, banks, kWaterColour, 6);
    water.AddStyledLine(Simplified(river.middle, 30), u"#w18 rA5CBF7");  // It shows where the banks are too close.
  }
  for (const Line& isle : land.isles) AddOutline(water, isle, kGroundColour, 10);
  for (const DrawnLine& line : land.lines) {
    if (line.kind == LineKind::kRailway) water.AddStyledLine(Simplified(line.points, 15), kRailwayStyle);
  }
  chart.BeginGroup({.drawOrder = kLineOrder});
  chart.AddSheet("water", water.Bounds(), water.Finish());
}

// Returns the scale up to which a town's name is shown. Larger towns are named at smaller scales.
uint32_t NameScale(const Town& town) {
  if (town.population > 50000) return 12000000;
  if (town.population > 7500) return 7500000;
  return town.population > 4000 ? 5000000 : 3000000;
}

void AddNames(ChartWriter& chart, const Country& country) {
  MapSheet sheet(chart, country, country.land.towns[0].centre);
  for (const Town& town : country.land.towns) {
    sheet.AddLabel(town.centre, town.name, {town.population > 50000 ? 8u : 6u, 0x33302B, 30000, NameScale(town), true});
  }
  for (const River& river : country.land.rivers) {
    const Line reach = Stretch(river.middle, Length(river.middle) * 0.3, Length(river.middle) * 0.6);
    sheet.AddLabel(Simplified(reach, 50), river.name, {5, 0x3F789C, 100000, 5000000});
  }
  for (const WaterName& water : country.land.waters) {
    sheet.AddLabel(water.at, water.name, {5, 0x3F789C, 30000, 3000000});
  }
  chart.BeginGroup({.drawOrder = kLabelOrder});
  chart.AddSheet("names", sheet.Bounds(), sheet.Finish());
  AddRoadNumbers(chart, country, country.overview, {9000, 20000, 800000, LineKind::kMainRoad});
  AddRoadNumbers(chart, country, country.overview, {16000, 800000, 3000000, LineKind::kTrunkRoad});
}

}  // namespace

bool WriteCountryChart(const Country& country, std::span<const std::string> regionFiles, std::u16string_view path) {
  const Box box = BoxOf(country.land.coast).Grown(15000);
  ChartWriter chart(path, BoundsOf(country, box), GeoToMap(country.capital));
  SetIdentity(chart, {kCountryId, country.name, 12000000, 1500000});
  chart.Set(ChartNumber::kRegionMap, 1);
  for (const std::string& file : regionFiles) chart.AddSubMap(file);
  AddLand(chart, country, box);
  Region overview = country.overview;
  overview.title = country.name;
  NameCountryRoads(overview);
  AddRoads(chart, country, overview, kCountryId);
  AddNames(chart, country);
  AddCountrySets(chart, country, overview);
  AddCoverage(chart, country, box, 1);
  return chart.Finish();
}

bool WriteGeneralMap(const Country& country, std::u16string_view path) {
  constexpr uint32_t kCoarseness = 20;
  const Box box = BoxOf(country.land.coast).Grown(kOcean);
  ChartWriter chart(path, BoundsOf(country, box), GeoToMap(country.capital));
  SetIdentity(chart, {kGeneralId, u"Ocean", 100000000, 10000000});
  chart.Set(ChartNumber::kGeneralMap, 1);

  MapSheet ground(chart, country, Mix(box.low, box.high, 0.5), kCoarseness);
  const Line sea = OutlineOf(box);
  ground.AddArea({&sea, 1}, kWaterColour);
  AddOutline(ground, country.land.coast, kGroundColour, 400);
  for (const FarLand& far : country.land.farLands) AddOutline(ground, far.outline, kGroundColour, 400);
  chart.BeginGroup({.drawOrder = kGroundOrder});
  chart.AddSheet("ground", ground.Bounds(), ground.Finish());

  MapSheet names(chart, country, Mix(box.low, box.high, 0.5), kCoarseness);
  names.AddLabel(CentreOf(country.land.coast), country.name, {6, 0x6A6256, 12000000, 100000000});
  for (const FarLand& far : country.land.farLands)
    names.AddLabel(CentreOf(far.outline), far.name, {5, 0x6A6256, 1000000, 60000000});
  chart.BeginGroup({.drawOrder = kLabelOrder});
  chart.AddSheet("names", names.Bounds(), names.Finish());
  AddCoverage(chart, country, box, kCoarseness);
  return chart.Finish();
}

}  // namespace demo
