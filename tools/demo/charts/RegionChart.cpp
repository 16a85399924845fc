// Writes the detailed chart of a region.
#include <iterator>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "charts/Cells.h"
#include "charts/Charts.h"
#include "charts/ObjectSets.h"
#include "geo/earth/PlaneTransform.h"
#include "geo/lines/BoxClip.h"

namespace demo {

namespace {

constexpr uint32_t kMaxScale = 800000;
constexpr uint32_t kNumberScale = 3000;  // House numbers are shown up to this scale.
constexpr double kMargin = 60;           // The chart reaches this many metres beyond the region.
// Routes change charts where the coverage ends, so the roads have to reach a little farther.
constexpr double kRoadsBeyond = 25;

Vec PlaceOfArea(const Area& area) { return CentreOf(area.rings[0]); }
Vec PlaceOfHouse(const Building& house) { return house.corners[0]; }

// --- Areas and lines

// Clips a ring to the box; the result is empty when it lies outside. Beyond the region's edge a wood would hide the
// roads of the country's chart.
Line Within(const Box& box, const Line& ring) {
  constexpr double kPerMetre = 10;
  const auto toWhole = [](Vec p) {
    return ScreenPoint{RoundCast<int32_t>(p.x * kPerMetre), RoundCast<int32_t>(p.y * kPerMetre)};
  };
  const ScreenPoint low = toWhole(box.low), high = toWhole(box.high);
  std::vector<ScreenPoint> points, spare;
  for (const Vec p : ring) points.push_back(toWhole(p));
  Line within;
  if (!ClipPolygonToRect(points, {low.x, low.y, high.x, high.y}, spare)) return within;
  for (const ScreenPoint p : points) within.push_back(Vec{1.0 * p.x, 1.0 * p.y} * (1 / kPerMetre));
  return within;
}

template <class Draw>
void AddOneSheet(ChartWriter& chart, const Country& country, const Region& region, std::string_view name, Draw draw) {
  MapSheet sheet(chart, country, Mix(region.box.low, region.box.high, 0.5));
  draw(sheet);
  if (!sheet.IsEmpty()) chart.AddSheet(name, sheet.Bounds(), sheet.Finish());
}

void AddLand(ChartWriter& chart, const Country& country, const Region& region) {
  std::vector<Area> fields, blocks, parks, towns;
  for (const Area& area : region.blocks) {
    const bool isOpen = area.use == LandUse::kField || area.use == LandUse::kMeadow;
    (isOpen ? fields : area.use == LandUse::kPark ? parks : blocks).push_back(area);
  }
  std::ranges::copy_if(region.areas, std::back_inserter(towns),
                       [](const Area& area) { return area.use == LandUse::kHomes; });
  const auto add = [](MapSheet& sheet, const Area& area) { sheet.AddArea(area.rings, ColourOf(area)); };

  chart.BeginGroup({.drawOrder = kGroundOrder});
  AddOneSheet(chart, country, region, "ground", [&](MapSheet& sheet) {
    const Line all = OutlineOf(region.box);
    sheet.AddArea({&all, 1}, kGroundColour);
  });
  chart.BeginGroup({.scaleUpTo = 300000, .drawOrder = kLandOrder});
  AddCells(chart, country, {"field", 5000}, fields, PlaceOfArea, add);
  chart.BeginGroup({.drawOrder = kLandOrder + 1});
  AddOneSheet(chart, country, region, "woods", [&](MapSheet& sheet) {
    for (const Wood& wood : country.land.woods) {
      const Line outline = Within(region.box, wood.outline);
      if (!outline.empty()) sheet.AddArea({&outline, 1}, kWoodColour);
    }
  });
  chart.BeginGroup({.drawOrder = kWaterOrder});
  AddOneSheet(chart, country, region, "water", [&](MapSheet& sheet) {
    for (const Area& area : region.areas) {
      if (area.use == LandUse::kSea || area.use == LandUse::kWater) sheet.AddArea(area.rings, kWaterColour);
    }
    for (const Line& pier : country.land.piers) {
      if (region.box.Contains(pier[0])) sheet.AddArea({&pier, 1}, kTownColour);
    }
  });
  chart.BeginGroup({.drawOrder = kTownOrder});
  AddCells(chart, country, {"town", 20000}, towns, PlaceOfArea,
           [](MapSheet& sheet, const Area& area) { sheet.AddArea(area.rings, kTownColour); });
  chart.BeginGroup({.scaleUpTo = 300000, .drawOrder = kTownOrder + 1});
  AddCells(chart, country, {"park", 10000}, parks, PlaceOfArea, add);
  chart.BeginGroup({.scaleUpTo = 50000, .drawOrder = kTownOrder + 2});
  AddCells(chart, country, {"block", 2000}, blocks, PlaceOfArea, add);
  chart.BeginGroup({.scaleUpTo = 20000, .drawOrder = kHouseOrder, .areaHeight = 1});
  AddCells(chart, country, {"house", 1000}, region.buildings, PlaceOfHouse,
           [](MapSheet& sheet, const Building& house) { sheet.AddBuilding(house); });
  chart.BeginGroup({.scaleUpTo = 1000000, .drawOrder = kLineOrder});
  AddOneSheet(chart, country, region, "railways", [&](MapSheet& sheet) {
    for (const Line& line : region.railways) sheet.AddStyledLine(line, kRailwayStyle);
  });
}

// --- Names

constexpr uint32_t kBlack = 0x33302B, kGrey = 0x4A4640, kGreen = 0x4E7A3A, kBlue = 0x3F789C;

struct Label {
  Line along;  // A label at a place has only one point.
  std::u16string text;
  LabelLook look;
};

void NamePlaces(const Country& country, const Region& region, std::vector<Label>& labels) {
  // The renderer draws all names smaller beyond this scale.
  constexpr uint32_t kFar = 150000;
  const auto add = [&labels](Vec at, std::u16string_view text, const LabelLook& look) {
    LabelLook near = look, far = look;
    near.scaleUpTo = kFar;
    far.scaleAbove = kFar;
    ++far.size;
    labels.push_back({{at}, std::u16string(text), near});
    labels.push_back({{at}, std::u16string(text), far});
  };
  for (const Town& town : region.towns.Towns()) {
    if (!region.box.Contains(town.centre)) continue;
    if (town.population > 2000) {
      const LabelLook look = town.population > 50000 ? LabelLook{8, kBlack, 20000, kMaxScale, true}
                                                     : LabelLook{6, kBlack, 20000, kMaxScale, true};
      labels.push_back({{town.centre}, town.name, look});
    } else {
      add(town.centre, town.name, {5, kBlack, 8000, 750000, true});
    }
  }
  for (const WaterName& water : country.land.waters) {
    if (region.box.Contains(water.at)) add(water.at, water.name, {4, kBlue, 15000, kMaxScale});
  }
  for (const Wood& wood : country.land.woods) {
    const Vec centre = CentreOf(wood.outline);
    if (region.box.Contains(centre)) add(centre, wood.name, {4, kGreen, 15000, 500000});
  }
  for (const Area& area : region.blocks) {
    const bool isSquare = area.use == LandUse::kSquare;
    if (area.name.empty() || (!isSquare && AreaOf(area.rings[0]) < 25000)) continue;
    const LabelLook look = isSquare ? LabelLook{4, kGrey, 3000, 30000} : LabelLook{4, kGreen, 3000, 60000};
    labels.push_back({{CentreOf(area.rings[0])}, area.name, look});
  }
  for (const River& river : country.land.rivers) {
    constexpr double kEach = 1600;
    for (double at = 0; at + kEach < Length(river.middle); at += 2 * kEach) {
      const Line reach = Simplified(Stretch(river.middle, at, at + kEach), 5);
      if (region.box.Contains(reach[0])) labels.push_back({reach, river.name, {4, kBlue, 5000, 100000}});
    }
  }
}

// Repeats a street's name along it. At smaller scales the repeats are further apart, and only major streets are named.
// The renderer centres a name in the visible part of its stretch, so long stretches do, and a tilted view shows the
// name only once or twice. No name outlasts its road.
void NameStreet(const Line& line, std::u16string_view name, bool isMajor, uint32_t roadScale,
                std::vector<Label>& labels) {
  const struct {
    double each;
    uint32_t scaleAbove, scaleUpTo;
    bool isForAll;
  } kinds[] = {
      {700, 0, 15000, true}, {900, 15000, 30000, true}, {1100, 30000, 60000, true}, {2200, 60000, 100000, false}};
  const double length = Length(line);
  for (const auto& kind : kinds) {
    const uint32_t scaleUpTo = std::min(kind.scaleUpTo, roadScale);
    if ((!isMajor && !kind.isForAll) || length < kind.scaleAbove / 200.0 || kind.scaleAbove >= scaleUpTo) continue;
    const int count = std::max(1, static_cast<int>(length / kind.each));
    for (int i = 0; i < count; ++i) {
      labels.push_back({Stretch(line, length * i / count, length * (i + 1) / count),
                        std::u16string(name),
                        {isMajor || kind.scaleAbove == 0 ? 5u : 4u, kBlack, kind.scaleAbove, scaleUpTo}});
    }
  }
}

// Returns the labels of either the major streets or the minor ones.
std::vector<Label> StreetNames(const Region& region, bool isMajor) {
  std::vector<Label> labels;
  for (const Street& street : region.streets) {
    if ((region.roads[street.parts[0].road].grade <= LineKind::kSecondaryRoad) != isMajor) continue;
    Line line;
    uint32_t roadScale = kNoValue;
    for (const Street::Part& part : street.parts) {
      const Road& road = region.roads[part.road];
      Line points = road.points;
      if (part.isReversed) std::ranges::reverse(points);
      // Roundabouts interrupt a street.
      if (!line.empty() && Distance(line.back(), points.front()) > 1) {
        NameStreet(line, street.name, isMajor, roadScale, labels);
        line.clear();
        roadScale = kNoValue;
      }
      roadScale = std::min(roadScale, RoadScale(road.drawnAs.value_or(road.grade)));
      line.insert(line.end(), points.begin() + (line.empty() ? 0 : 1), points.end());
    }
    NameStreet(line, street.name, isMajor, roadScale, labels);
  }
  return labels;
}

std::vector<Label> HouseNumbers(const Region& region) {
  std::vector<Label> labels;
  for (const Building& house : region.buildings) {
    if (house.number == 0) continue;
    labels.push_back(
        {{Mix(house.corners[0], house.corners[2], 0.5)}, UIntToWcs(house.number), {4, kGrey, 0, kNumberScale}});
  }
  return labels;
}

// Labels are added in order of priority: where two collide, the earlier one is drawn.
void AddNames(ChartWriter& chart, const Country& country, const Region& region) {
  const auto placeOf = [](const Label& label) { return label.along[0]; };
  const auto add = [](MapSheet& sheet, const Label& label) {
    if (label.along.size() == 1) {
      sheet.AddLabel(label.along[0], label.text, label.look);
    } else {
      sheet.AddLabel(label.along, label.text, label.look);
    }
  };
  std::vector<Label> places;
  NamePlaces(country, region, places);
  chart.BeginGroup({.drawOrder = kLabelOrder});
  AddCells(chart, country, {"name", 40000}, places, placeOf, add);
  AddRoadNumbers(chart, country, region, {300, 0, 20000, LineKind::kMainRoad});
  AddRoadNumbers(chart, country, region, {900, 20000, 100000, LineKind::kMainRoad});
  AddRoadNumbers(chart, country, region, {3500, 100000, 300000, LineKind::kMainRoad});
  AddRoadNumbers(chart, country, region, {9000, 300000, kMaxScale, LineKind::kMainRoad});
  chart.BeginGroup({.scaleUpTo = 100000, .drawOrder = kLabelOrder + 2});
  AddCells(chart, country, {"avenue", 5000}, StreetNames(region, true), placeOf, add);
  chart.BeginGroup({.scaleUpTo = 60000, .drawOrder = kLabelOrder + 3});
  AddCells(chart, country, {"street", 2000}, StreetNames(region, false), placeOf, add);
  chart.BeginGroup({.scaleUpTo = kNumberScale, .drawOrder = kLabelOrder + 4});
  AddCells(chart, country, {"door", 1000}, HouseNumbers(region), placeOf, add);
}

}  // namespace

bool WriteRegionChart(const Country& country, const Region& region, uint32_t mapId, std::u16string_view path,
                      uint32_t sheetFormat) {
  const Box box = region.box.Grown(kMargin);
  ChartWriter chart(path, BoundsOf(country, box), GeoToMap(country.ToGeo(region.MainTown().centre)));
  SetIdentity(chart, {mapId, region.title, kMaxScale, 50000, sheetFormat});
  chart.Set(ChartNumber::kSubversion, region.edition);
  chart.Set(ChartText::kCountry, WcsToMb(country.name));
  AddLand(chart, country, region);
  AddRoads(chart, country, region, mapId);
  AddNames(chart, country, region);
  AddObjectSets(chart, country, region);
  AddCoverage(chart, country, region.box.Grown(-kRoadsBeyond), 1);
  return chart.Finish();
}

}  // namespace demo
