// The chart of a region, with all that one sees close up.
#include "TrUtils/CodePage.h"
#include "charts/Cells.h"
#include "charts/Charts.h"
#include "mapview/geo/PlaneTransform.h"

namespace demo {

namespace {

constexpr uint32_t kMaxScale = 800000;
constexpr double kMargin = 60;  // between the region's edge and the chart's

Vec PlaceOfArea(const Area& area) { return CentreOf(area.rings[0]); }
Vec PlaceOfHouse(const Building& house) { return house.corners[0]; }

void AddGround(ChartWriter& chart, const Country& country, const Region& region) {
  chart.BeginGroup({.drawOrder = kGroundOrder});
  MapSheet sheet(country, Mix(region.box.low, region.box.high, 0.5));
  const Line all = {region.box.low, {region.box.high.x, region.box.low.y}, region.box.high, {region.box.low.x, region.box.high.y}};
  sheet.AddArea({&all, 1}, kGroundColour);
  for (const Area& area : region.areas) {
    if (area.use == LandUse::kSea || area.use == LandUse::kWater) sheet.AddArea(area.rings, kWaterColour);
  }
  chart.AddSheet("ground", sheet.Bounds(), sheet.Finish());
}

void AddLand(ChartWriter& chart, const Country& country, const Region& region) {
  std::vector<Area> fields, blocks, parks, woods, towns;
  for (const Area& area : region.blocks) {
    const bool isOpen = area.use == LandUse::kField || area.use == LandUse::kMeadow;
    (isOpen ? fields : area.use == LandUse::kPark ? parks : blocks).push_back(area);
  }
  for (const Area& area : region.areas) {
    if (area.use == LandUse::kWood) woods.push_back(area);
    if (area.use == LandUse::kHomes) towns.push_back(area);
  }
  const auto add = [](MapSheet& sheet, const Area& area) { sheet.AddArea(area.rings, ColourOf(area.use)); };
  const auto addTown = [](MapSheet& sheet, const Area& area) { sheet.AddArea(area.rings, kTownColour); };
  chart.BeginGroup({.scaleUpTo = 150000, .drawOrder = kLandOrder});
  AddCells(chart, country, {"field", 5000}, fields, PlaceOfArea, add);
  chart.BeginGroup({.drawOrder = kLandOrder + 1});
  AddCells(chart, country, {"wood", 20000}, woods, PlaceOfArea, add);
  chart.BeginGroup({.drawOrder = kTownOrder});
  AddCells(chart, country, {"town", 20000}, towns, PlaceOfArea, addTown);
  chart.BeginGroup({.scaleUpTo = 300000, .drawOrder = kTownOrder + 1});
  AddCells(chart, country, {"park", 10000}, parks, PlaceOfArea, add);
  chart.BeginGroup({.scaleUpTo = 50000, .drawOrder = kTownOrder + 2});
  AddCells(chart, country, {"block", 2000}, blocks, PlaceOfArea, add);
  chart.BeginGroup({.scaleUpTo = 20000, .drawOrder = kHouseOrder, .areaHeight = 1});
  AddCells(chart, country, {"house", 1000}, region.buildings, PlaceOfHouse,
           [](MapSheet& sheet, const Building& house) { sheet.AddBuilding(house); });
}

void AddRailways(ChartWriter& chart, const Country& country, const Region& region) {
  if (region.railways.empty()) return;
  MapSheet sheet(country, Mix(region.box.low, region.box.high, 0.5));
  for (const Line& line : region.railways) sheet.AddStyledLine(line, u"##r8C8C8C w34#rF4F4F4 w20 p120:120");
  chart.BeginGroup({.scaleUpTo = 1000000, .drawOrder = kLineOrder});
  chart.AddSheet("railways", sheet.Bounds(), sheet.Finish());
}

// Object, line and element of the road graph have the same number, and 0 is none.
void AddRoads(ChartWriter& chart, const Country& country, const Region& region) {
  MapSheet sheet(country, Mix(region.box.low, region.box.high, 0.5));
  sheet.AddPlaceholder();
  for (const Road& road : region.roads) sheet.AddRoad(road);
  chart.Set(ChartNumber::kRoadElements, sheet.ObjectCount());
  chart.Set(ChartText::kRoads, "roads");
  chart.BeginGroup({.drawOrder = kRoadOrder});
  chart.AddSheet("roads", sheet.Bounds(), sheet.Finish());
}

// --- Names

struct Label {
  Line along;  // one point for a place
  std::u16string text;
  LabelLook look;
};

void AddTownNames(const Region& region, std::vector<Label>& labels) {
  for (const Town& town : region.towns) {
    const bool isTown = town.population > 2000, isCity = town.population > 50000;
    const uint32_t from = isCity ? 60000 : isTown ? 30000 : 8000;
    labels.push_back({{town.centre}, town.name, {isCity ? 5.5 : isTown ? 4.5 : 3.6, 0x33302B, from, isTown ? kMaxScale : 300000}});
  }
}

std::u16string Shield(const Road& road) {
  const char16_t* const colour = road.grade == LineKind::kMotorway ? u"~r2E6FB7~A" : u"~rC79A2A~";
  return colour + MbToWcs(std::to_string(road.route));
}

void AddShields(const Region& region, std::vector<Label>& labels) {
  for (const Road& road : region.roads) {
    const double length = Length(road.points);
    if (road.route == 0 || length < 700 || road.grade > LineKind::kMainRoad) continue;
    labels.push_back({{PointAt(road.points, length / 2)}, Shield(road), {3.2, 0xFFFFFF, 15000, RoadScale(road.grade) / 4}});
  }
}

// Long streets tell their name again and again; from farther away only they do, and seldom.
void AddStreetNames(const Region& region, std::vector<Label>& labels) {
  for (const Street& street : region.streets) {
    Line line;
    const auto finish = [&] {
      const double length = Length(line);
      const bool isGreat = region.roads[street.parts[0].road].grade <= LineKind::kSecondaryRoad;
      const struct {
        double each;
        LabelLook look;
      } kinds[] = {{260, {isGreat ? 3.6 : 3.2, 0x4A4640, 0, 16000}}, {900, {3.4, 0x4A4640, 16000, 40000}}};
      for (const auto& kind : kinds) {
        if (length < kind.each / 5) continue;
        const int count = std::max(1, static_cast<int>(length / kind.each));
        for (int i = 0; i < count; ++i) {
          labels.push_back({Stretch(line, length * i / count, length * (i + 1) / count), street.name, kind.look});
        }
      }
      line.clear();
    };
    for (const Street::Part& part : street.parts) {
      Line points = region.roads[part.road].points;
      if (part.isReversed) std::ranges::reverse(points);
      if (!line.empty() && Distance(line.back(), points.front()) > 1) finish();
      line.insert(line.end(), points.begin() + (line.empty() ? 0 : 1), points.end());
    }
    finish();
  }
}

void AddNames(ChartWriter& chart, const Country& country, const Region& region) {
  const auto placeOf = [](const Label& label) { return label.along[0]; };
  const auto add = [](MapSheet& sheet, const Label& label) {
    if (label.along.size() == 1) {
      sheet.AddLabel(label.along[0], label.text, label.look);
    } else {
      sheet.AddLabel(label.along, label.text, label.look);
    }
  };
  // What comes first gets its place.
  std::vector<Label> towns, shields, streets;
  AddTownNames(region, towns);
  for (const Area& area : region.named) towns.push_back({{CentreOf(area.rings[0])}, area.name, {3.6, area.use == LandUse::kWood ? 0x4E7A3Au : 0x3F789Cu, 5000, 500000}});
  chart.BeginGroup({.drawOrder = kLabelOrder});
  AddCells(chart, country, {"name", 40000}, towns, placeOf, add);
  AddShields(region, shields);
  chart.BeginGroup({.scaleAbove = 15000, .drawOrder = kLabelOrder + 1});
  AddCells(chart, country, {"number", 20000}, shields, placeOf, add);
  AddStreetNames(region, streets);
  chart.BeginGroup({.scaleUpTo = 40000, .drawOrder = kLabelOrder + 2});
  AddCells(chart, country, {"street", 2000}, streets, placeOf, add);
}

}  // namespace

bool WriteRegionChart(const Country& country, const Region& region, uint32_t mapId, std::u16string_view path) {
  const Box box = region.box.Grown(kMargin);
  ChartWriter chart(path, BoundsOf(country, box), GeoToMap(country.ToGeo(region.towns[0].centre)));
  SetIdentity(chart, {mapId, region.title, kMaxScale, 50000});
  AddGround(chart, country, region);
  AddLand(chart, country, region);
  AddRailways(chart, country, region);
  AddRoads(chart, country, region);
  AddNames(chart, country, region);
  AddCoverage(chart, country, box, 1);
  return chart.Finish();
}

}  // namespace demo
