// What the map renderer hands to the 3D scene, and how that lies over and under the route. A metre is a pixel here.
#include <gtest/gtest.h>

#include "SceneStage.h"
#include "View/TestMap.h"

namespace {

constexpr uint32_t kYellow = 0x00FCF8;

uint32_t ColorAt(TestMap& map, PointD flat, double heightM) {
  PointD screen;
  map.camera.Perspective().ProjectPointHeight(flat, map.camera.ScaleLength(heightM), screen);
  return map.At(static_cast<int>(screen.x), static_cast<int>(screen.y));
}

struct OneHouse : TestMap {
  explicit OneHouse(std::vector<Value> values = {}, int nearRow = 90) : TestMap({Sheet(values, nearRow)}) {
    scene.SetMode(SceneMode::kSolid);
    Tilt(camera, 60);
  }
  static SheetSketch Sheet(std::vector<Value> values, int nearRow) {
    TestSheet sheet;
    values.push_back({kColor, int(kRed)});
    sheet.Area({{{80, nearRow - 20}, {120, nearRow - 20}, {120, nearRow}, {80, nearRow}}}, values);
    return {.name = "houses", .areaHeight = 1, .content = sheet.writer.Build()};
  }
  // By the roof, the only face that has the area's own colour.
  bool IsRaisedTo(double heightM, UpdateLevel level = kFullFrame) {
    Draw(level);
    return ColorAt(*this, {100, 80}, heightM) == kRed;
  }
};

TEST(RaisedMap, BuildingsAreAsHighAsTheirAttributesSay) {
  EXPECT_TRUE(OneHouse().IsRaisedTo(15));
  EXPECT_TRUE(OneHouse({{kFloors, 10}}).IsRaisedTo(30));
  EXPECT_TRUE(OneHouse({{kHeight, 40}, {kFloors, 10}}).IsRaisedTo(40));
  EXPECT_TRUE(OneHouse({{kFloors, 0}, {kHeight, 40}}).IsRaisedTo(0));

  OneHouse below({{kFloors, 15}}, 198);
  below.Draw();
  ASSERT_LT(below.params.flatRect.bottom, 178);
  EXPECT_GT(below.Count(kRed), 100) << "it stands below the screen and reaches into it";
}

TEST(RaisedMap, BuildingsStayFlatWhenQuickFarOrSwitchedOff) {
  OneHouse map;
  EXPECT_FALSE(map.IsRaisedTo(0));
  map.params.depths.buildings3D = 20;
  EXPECT_TRUE(map.IsRaisedTo(0));
  map.params.depths = {};
  map.params.objects3D = false;
  EXPECT_TRUE(map.IsRaisedTo(0));
  map.params.objects3D = true;
  EXPECT_TRUE(map.IsRaisedTo(0, kQuickFrame));
}

TEST(RaisedMap, BuildingsDontFlickerWhileTheScaleFollowsTheCar) {
  OneHouse map;
  bool isRaised = false;
  map.drawRoute = [&] { isRaised = map.scene.HasBuildings(); };
  map.params.followCar = true;
  map.params.minScaleDraw3dBuildings = 5000;
  map.params.maxScaleDraw3dBuildings = 7000;
  for (const auto& [scale, expected] :
       {std::pair(6000u, false), {5000, true}, {5001, true}, {7000, true}, {7001, false}, {6000, false}}) {
    map.camera.SetState({.scale = scale});
    map.Draw(kQuickFrame);
    map.Draw();
    EXPECT_EQ(isRaised, expected) << scale;
  }
}

// They are drawn last, and would stand in the streets of the other chart.
TEST(RaisedMap, BuildingsDontRiseThroughTheChartThatLiesAboveThem) {
  for (const double eastDeg : {29.9991, 30.0009}) {
    OneHouse map;
    map.AddChart("town.trmap", {.box = {29, 59.5, eastDeg, 60.5}, .mapId = 3, .maxScale = 40000});
    bool isRaised = false;
    map.drawRoute = [&] { isRaised = map.scene.HasBuildings(); };
    map.Draw();
    EXPECT_EQ(isRaised, eastDeg < 30) << eastDeg;
  }
}

TEST(RaisedMap, TheRouteShowsThroughBuildingsAlsoAroundACorner) {
  OneHouse map;
  const PointD route[] = {{20, 62}, {100, 62}, {100, 0}};
  map.drawRoute = [&] { map.scene.AddRouteRibbon(route, {}, 5, {.color = kYellow}); };
  map.Draw();
  for (const PointD place : {PointD{90, 62}, {100, 62}, {97, 55}, {103, 55}, {100, 30}}) {
    EXPECT_EQ(ColorAt(map, place, 0), kYellow) << place.x << " " << place.y;
  }
}

TEST(RaisedMap, TheRouteRunsOverItsBridgeAndUnderAnother) {
  for (const Value& look : {Value{kRoadClass, 0}, Value{kStyle, 0, u"##r00FC00 w12"}}) {
    TestSheet sheet;
    sheet.Line({{100, -100}, {100, 200}}, {{kStyle, 0, u"##rF80000 w10"}});
    sheet.Bridge({{0, 80}, {30, 80}, {70, 80}, {130, 80}, {170, 80}}, {0, 0, 200, 200, 0}, {look});
    TestMap map(sheet);
    Tilt(map.camera, 50);
    map.Draw();
    EXPECT_EQ(ColorAt(map, {100, 80}, 20), kGreen);
    EXPECT_EQ(ColorAt(map, {20, 80}, 0), kGreen);
    EXPECT_EQ(ColorAt(map, {100, 80}, 0), PixelToColor(BlendRgb565(ColorToPixel(kRed), 0, 64))) << "in its shadow";

    const PointD over[] = {{30, 80}, {70, 80}, {130, 80}}, under[] = {{100, 120}, {100, 0}};
    const int32_t heights[] = {0, 200, 200};
    const auto routeLook = [&] { return FaceLook{kYellow, 4, map.scene.HighestRoadPriority() + 4}; };
    map.drawRoute = [&] { map.scene.AddRouteRibbon(over, heights, 3, routeLook()); };
    map.Draw();
    EXPECT_EQ(ColorAt(map, {100, 80}, 20), kYellow);
    map.drawRoute = [&] { map.scene.AddRouteRibbon(under, {}, 3, routeLook()); };
    map.Draw();
    EXPECT_EQ(ColorAt(map, {100, 80}, 20), kGreen);
    EXPECT_EQ(ColorAt(map, {100, 10}, 0), kYellow);

    map.drawRoute = {};
    map.Draw(kQuickFrame);
    EXPECT_EQ(ColorAt(map, {100, 80}, 0), kGreen) << "a quick frame has it on the ground";
    map.params.junctions3D = false;
    map.Draw();
    EXPECT_EQ(ColorAt(map, {100, 80}, 0), kGreen);
  }
}

}  // namespace
