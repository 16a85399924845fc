// The object sets of the demo country, as the program reaches them: by way of its charts.
#include <gtest/gtest.h>

#include <cmath>

#include "ObjectClasses.h"
#include "TrUtils/Geo.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Strings.h"
#include "charts/Charts.h"
#include "core/CoreContext.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/objects/ObjectLayers.h"
#include "mapdata/objects/ObjectSearch.h"
#include "mapdata/objects/UserLayer.h"
#include "style/TrResCatalog.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

using namespace demo;

constexpr double kMetresToRange = 12;  // a house of a range stands where the range says

std::string Wide(std::string_view text) {
  std::string wide;
  for (const char c : text) wide.append({c, '\0'});
  return wide;
}

// A device with the charts of a small region and its country.
class ObjectLayersTest : public testing::Test {
protected:
  ObjectLayersTest() {
    const std::string regions[] = {"Region.trmap"};
    EXPECT_TRUE(WriteRegionChart(country, region, 1, MapsPath(u"Region.trmap")));
    EXPECT_TRUE(WriteCountryChart(country, regions, MapsPath(u"Country.trmap")));
    maps.Load();
  }

  MapPoint At(Vec p) const { return GeoToMap(country.ToGeo(p)); }
  double Apart(MapPoint a, MapPoint b) const { return std::sqrt(MapDistanceSqM(a, b, std::cos(a.y * kRadPerMapUnit))); }
  MapRegion Around(MapPoint at, int32_t units) const {
    return {int64_t{at.x} - units, int64_t{at.y} - units, int64_t{at.x} + units, int64_t{at.y} + units};
  }

  TempDevice device;
  const Country country = MakeCountry({.roads = 600});
  const Region& region = country.regions[0];
  WorkSpace workSpace;
  MapsDocument maps{workSpace, u"\\Navi\\TrMaps", u"\\Navi\\TrMaps"};
  ObjectLayers layers{maps, workSpace};
};

}  // namespace

TEST_F(ObjectLayersTest, AddressesGiveTheirPlaces) {
  const std::unique_ptr<MapObjectSet> towns = layers.OpenSet(0, ChartText::kTowns);
  const std::unique_ptr<MapObjectSet> streets = layers.OpenSet(0, ChartText::kStreets);
  ASSERT_TRUE(towns && streets);
  ObjectSearch townSearch(*towns), streetSearch(*streets);
  // A list of the whole country leads to the chart that knows more.
  const std::unique_ptr<MapObjectSet> all = layers.OpenSet(1, ChartText::kCountryTowns);
  ASSERT_TRUE(all);
  ObjectSearch everywhere(*all);
  const auto capital = everywhere.Begin(country.land.towns[0].name);
  ASSERT_GE(capital.size(), 1u);
  EXPECT_EQ(all->Categories().GetName(capital[0].category), maps.GetChart(0)->title);

  size_t houses = 0, crossings = 0;
  for (size_t i = 0; i < region.buildings.size(); i += 7) {
    const Building& building = region.buildings[i];
    if (building.street == kNone || building.number == 0) continue;
    const Street& street = region.streets[building.street];
    const Town& town = region.towns.Towns()[street.town];

    if (region.box.Contains(town.centre)) {
      const auto found = townSearch.Begin(town.name);
      EXPECT_TRUE(std::ranges::any_of(
          found, [&](const FoundObject& f) { return f.text == town.name && f.at == At(town.centre); }));
    }
    streets->Categories().SetAllEnabled(false);
    streets->Categories().SetEnabled(streets->Categories().Find(town.name), true);
    bool isFound = false;
    for (const FoundObject& found : streetSearch.Begin(street.name)) {
      for (const HouseNumber& house : streets->GetHouseNumbers(found.object)) {
        const MapPoint wanted = At(Mix(building.corners[0], building.corners[2], 0.5));
        isFound = isFound || (house.number == UIntToWcs(building.number) && Apart(house.at, wanted) < kMetresToRange);
      }
      for (const ::Crossing& crossing : streets->GetCrossings(found.object)) {
        // The other street says the same.
        const auto back = streets->GetCrossings(crossing.street);
        EXPECT_TRUE(std::ranges::any_of(
            back, [&](const ::Crossing& c) { return c.street == found.object && c.at == crossing.at; }));
        ++crossings;
      }
    }
    EXPECT_TRUE(isFound) << WcsToMb(street.name) << " " << building.number;
    ++houses;
  }
  EXPECT_GT(houses, 300u);
  EXPECT_GT(crossings, 300u);
}

TEST_F(ObjectLayersTest, RoadsKnowTheirStreets) {
  ASSERT_TRUE(maps.EnsureChartOpen(0));
  std::u16string name, town;
  EXPECT_FALSE(layers.GetStreetName(0, 0, name, town));
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const uint32_t street = region.roads[i].street;
    ASSERT_EQ(layers.GetStreetName(0, i + 1, name, town), street != kNone);
    if (street != kNone) { EXPECT_EQ(name, region.streets[street].name); }
    EXPECT_EQ(town, u"");  // not in this country
  }
  EXPECT_FALSE(layers.GetStreetName(0, 0xFFFFFFF0, name, town));
}

TEST_F(ObjectLayersTest, TheMapFindsWhatIsSwitchedOn) {
  // Signs are shown, and cameras are neither that nor warned of.
  const auto dictionary = [](const std::string& flags) {
    const std::string classes = "<obj acron=\"B\" name=\"b\" code=\"1\" flags=\"0b0\"/>";
    return Wide("<d><objects><category acron=\"A\" name=\"a\" flags=\"" + flags + "\">" + classes +
                "</category></objects></d>");
  };
  ASSERT_TRUE(WriteTestZip(device.Root() + "/Navi/Resources.rsr",
                           {{"ResCatalog.xml", Wide("<c><dictionary Topic=\"TrafficSign\" FileName=\"signs\"/>"
                                                    "<dictionary Topic=\"Radars\" FileName=\"radars\"/></c>")},
                            {"signs", dictionary("0b10000")},
                            {"radars", dictionary("0b1000000")}}));
  TrResCatalog catalog;
  ASSERT_TRUE(catalog.Load(u"\\Navi\\Resources.rsr", u"\\Navi", u"\\Navi"));

  const MapRegion everywhere = {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
  std::vector<LayerCell> cells;
  layers.CollectLayerCells({everywhere, everywhere, everywhere}, cells);
  EXPECT_TRUE(cells.empty());  // no catalogue yet
  workSpace.resCatalog = &catalog;
  layers.CollectLayerCells({everywhere, everywhere, everywhere}, cells);
  EXPECT_TRUE(cells.empty());  // no open chart
  ASSERT_TRUE(maps.EnsureChartOpen(0));
  layers.CollectLayerCells({everywhere, everywhere, everywhere}, cells);

  size_t signs = 0;
  for (const LayerCell& cell : cells) {
    ASSERT_EQ(cell.layer, ObjectLayer::kSigns);
    const auto objects = layers.GetObjects(cell);
    const MapRect rect = layers.GetCellRect(cell);
    size_t inGroups = 0;
    for (const ObjectGroup& group : layers.GetCellGroups(cell)) {
      for (uint32_t i = 0; i < group.count; ++i) EXPECT_EQ(objects[group.first + i].code, group.code);
      inGroups += group.count;
    }
    EXPECT_EQ(inGroups, objects.size());
    for (const ShownObject& object : objects) {
      EXPECT_TRUE(object.at.x >= rect.left - 2 && object.at.x <= rect.right + 2 && object.at.y >= rect.top - 2 &&
                  object.at.y <= rect.bottom + 2);
    }
    signs += objects.size();
  }
  EXPECT_EQ(signs, region.signs.size());

  // A region of their own, around one of them.
  const Sign& sign = region.signs[region.signs.size() / 2];
  layers.CollectLayerCells({{}, Around(At(sign.at), 500), everywhere}, cells);
  ASSERT_GE(cells.size(), 1u);
  EXPECT_LE(cells.size(), 4u);
  bool isFound = false;
  for (const LayerCell& cell : cells) {
    for (ShownObject& object : layers.GetObjects(cell)) {
      if (object.at != At(sign.at)) continue;
      isFound = true;
      const ObjectRef ref = {cell.layer, cell.chart, object.object};
      MapPoint at;
      ObjectText text;
      ASSERT_TRUE(layers.ReadObject(ref, at, text));
      EXPECT_EQ(text.FindNumber(1705, -1), (sign.bearingDeg + 180) % 360);
      object.isHidden = true;
      layers.SelectLayerObject(ref);
      EXPECT_TRUE(layers.IsSelected(ref));
      layers.ShowAll();
      EXPECT_FALSE(layers.GetObjects(cell)[&object - layers.GetObjects(cell).data()].isHidden);
    }
  }
  EXPECT_TRUE(isFound);

  // With little memory the oldest cells go, and are read again when the map comes back to them.
  const size_t limit = layers.GetCellBytes() / 3;
  ObjectLayers small(maps, workSpace, limit);
  for (int visit = 0; visit < 2; ++visit) {
    small.CollectLayerCells({everywhere, everywhere, everywhere}, cells);
    EXPECT_LE(small.GetCellBytes(), limit);
    size_t read = 0;
    for (const LayerCell& cell : cells) read += small.GetObjects(cell).size();
    EXPECT_EQ(read, region.signs.size());
    EXPECT_EQ(small.GetCellBytes(), layers.GetCellBytes());
  }

  // A chart that the last view left out has nothing to show, although it stays open for a while.
  maps.SelectChartsForView(Around({0, 0}, 500), 10000);
  ASSERT_TRUE(maps.GetDescriptor(0));
  layers.CollectLayerCells({everywhere, everywhere, everywhere}, cells);
  EXPECT_TRUE(cells.empty());
  maps.SelectChartsForView(Around(At(sign.at), 500), 10000);
  layers.CollectLayerCells({everywhere, everywhere, everywhere}, cells);
  EXPECT_FALSE(cells.empty());

  // With its chart everything goes that was read of it, and comes back with it.
  const std::shared_ptr<const MapObjectSet> kept = layers.GetObjectLayer(ObjectLayer::kSigns, 0);
  maps.CloseAllCharts();
  EXPECT_EQ(layers.GetObjectLayer(ObjectLayer::kSigns, 0), nullptr);
  MapPoint at;
  EXPECT_TRUE(kept->GetObjectPoint(0, at));
  ASSERT_TRUE(maps.EnsureChartOpen(0));
  EXPECT_NE(layers.GetObjectLayer(ObjectLayer::kSigns, 0), nullptr);
  maps.SetChartEnabled(0, false);
  EXPECT_EQ(layers.GetObjectLayer(ObjectLayer::kSigns, 0), nullptr);

  // The user's own layers go by the same catalogue, and by their files.
  constexpr std::string_view kCameras = "2|Radars|65001\n1|Bridge|46.5|-14\n";
  ASSERT_TRUE(WriteWholeFile(maps.GetMapsFolder() + u"SpeedCam.bkm", kCameras.data(), kCameras.size()));
  UserLayers own(layers, workSpace, maps.GetMapsFolder());
  EXPECT_NE(layers.GetObjectLayer(ObjectLayer::kOwnCameras), nullptr);
  EXPECT_EQ(layers.GetObjectLayer(ObjectLayer::kOwnCameras), own.Of(ObjectLayer::kOwnCameras).GetSet());
  EXPECT_EQ(own.Of(ObjectLayer::kOwnSigns).GetSet(), nullptr);
  EXPECT_EQ(own.Of(ObjectLayer::kOwnPlaces).GetSet(), nullptr);
}

TEST_F(ObjectLayersTest, OwnCamerasStandInForAll) {
  ASSERT_TRUE(maps.EnsureChartOpen(0));
  EXPECT_EQ(layers.GetObjectLayer(ObjectLayer::kOwnCameras), nullptr);
  EXPECT_NE(layers.GetObjectLayer(ObjectLayer::kCameras, 0), nullptr);
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.AddObject({5, 5}, Named(1, u"Mine"));
  layers.SetUserLayer(ObjectLayer::kOwnCameras, std::make_shared<MapObjectSet>(OpenSet(writer)));
  EXPECT_EQ(layers.GetObjectLayer(ObjectLayer::kCameras, 0), nullptr);
  std::vector<LayerCell> cells;
  layers.CollectLayerCells({{}, {}, {0, 0, 10, 10}}, cells);
  ASSERT_EQ(cells.size(), 1u);
  EXPECT_EQ(layers.GetObjects(cells[0]).size(), 1u);
  layers.SetUserLayer(ObjectLayer::kOwnCameras, nullptr);
  EXPECT_NE(layers.GetObjectLayer(ObjectLayer::kCameras, 0), nullptr);
}
