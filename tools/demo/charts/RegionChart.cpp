// The chart of a region, with all that one sees close up.
#include <iterator>
#include <set>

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

Line Rectangle(const Box& box) { return {box.low, {box.high.x, box.low.y}, box.high, {box.low.x, box.high.y}}; }

template <class Draw>
void AddOneSheet(ChartWriter& chart, const Country& country, const Region& region, std::string_view name, Draw draw) {
  MapSheet sheet(country, Mix(region.box.low, region.box.high, 0.5));
  draw(sheet);
  if (sheet.ObjectCount() > 0) chart.AddSheet(name, sheet.Bounds(), sheet.Finish());
}

void AddLand(ChartWriter& chart, const Country& country, const Region& region) {
  std::vector<Area> fields, blocks, parks, towns;
  for (const Area& area : region.blocks) {
    const bool isOpen = area.use == LandUse::kField || area.use == LandUse::kMeadow;
    (isOpen ? fields : area.use == LandUse::kPark ? parks : blocks).push_back(area);
  }
  std::ranges::copy_if(region.areas, std::back_inserter(towns), [](const Area& area) { return area.use == LandUse::kHomes; });
  const auto add = [](MapSheet& sheet, const Area& area) { sheet.AddArea(area.rings, ColourOf(area)); };

  chart.BeginGroup({.drawOrder = kGroundOrder});
  AddOneSheet(chart, country, region, "ground", [&](MapSheet& sheet) {
    const Line all = Rectangle(region.box);
    sheet.AddArea({&all, 1}, kGroundColour);
  });
  chart.BeginGroup({.scaleUpTo = 150000, .drawOrder = kLandOrder});
  AddCells(chart, country, {"field", 5000}, fields, PlaceOfArea, add);
  chart.BeginGroup({.drawOrder = kLandOrder + 1});
  AddOneSheet(chart, country, region, "woods", [&](MapSheet& sheet) {
    for (const Wood& wood : country.land.woods) {
      if (wood.box.Touches(region.box)) sheet.AddArea({&wood.outline, 1}, kWoodColour);
    }
  });
  chart.BeginGroup({.drawOrder = kWaterOrder});
  AddOneSheet(chart, country, region, "water", [&](MapSheet& sheet) {
    for (const Area& area : region.areas) {
      if (area.use == LandUse::kSea || area.use == LandUse::kWater) sheet.AddArea(area.rings, kWaterColour);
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
  for (const Town& town : region.towns.Towns()) {
    if (!region.box.Contains(town.centre)) continue;
    const bool isTown = town.population > 2000, isCity = town.population > 50000;
    const uint32_t from = isCity ? 60000 : isTown ? 30000 : 8000;
    labels.push_back({{town.centre}, town.name, {isCity ? 5.5 : isTown ? 4.5 : 3.6, 0x33302B, from, isTown ? kMaxScale : 300000}});
  }
}

void AddLandNames(const Country& country, const Region& region, std::vector<Label>& labels) {
  constexpr uint32_t kGreen = 0x4E7A3A, kBlue = 0x3F789C;
  for (const Wood& wood : country.land.woods) {
    const Vec centre = CentreOf(wood.outline);
    if (region.box.Contains(centre)) labels.push_back({{centre}, wood.name, {3.6, kGreen, 15000, 500000}});
  }
  for (const WaterName& water : country.land.waters) {
    if (region.box.Contains(water.at)) labels.push_back({{water.at}, water.name, {4, kBlue, 15000, kMaxScale}});
  }
  for (const River& river : country.land.rivers) {
    constexpr double kEach = 1600;
    for (double at = 0; at + kEach < Length(river.middle); at += 2 * kEach) {
      const Line reach = Simplified(Stretch(river.middle, at, at + kEach), 5);
      if (region.box.Contains(reach[0])) labels.push_back({reach, river.name, {3.6, kBlue, 5000, 100000}});
    }
  }
  for (const Area& area : region.blocks) {
    if (area.name.empty() || AreaOf(area.rings[0]) < 25000) continue;
    labels.push_back({{CentreOf(area.rings[0])}, area.name, {3.4, kGreen, 3000, 60000}});
  }
}

std::u16string Shield(const Road& road) {
  const char16_t* const colour = road.grade == LineKind::kMotorway ? u"~r2E6FB7~A" : u"~rC79A2A~";
  return colour + MbToWcs(std::to_string(road.route));
}

// A road's number stands on it every few kilometres.
void AddShields(const Region& region, std::vector<Label>& labels) {
  std::set<std::tuple<uint16_t, int, int>> done;
  for (const Road& road : region.roads) {
    const double length = Length(road.points);
    if (road.route == 0 || length < 300 || road.grade > LineKind::kMainRoad) continue;
    const Vec at = PointAt(road.points, length / 2);
    if (!done.insert({road.route, static_cast<int>(at.x / 3500), static_cast<int>(at.y / 3500)}).second) continue;
    labels.push_back({{at}, Shield(road), {3.2, 0xFFFFFF, 15000, kMaxScale}});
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
  AddLandNames(country, region, towns);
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
  ChartWriter chart(path, BoundsOf(country, box), GeoToMap(country.ToGeo(region.towns.Towns()[0].centre)));
  SetIdentity(chart, {mapId, region.title, kMaxScale, 50000});
  AddLand(chart, country, region);
  AddRoads(chart, country, region);
  AddNames(chart, country, region);
  AddCoverage(chart, country, box, 1);
  return chart.Finish();
}

}  // namespace demo
