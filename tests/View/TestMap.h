// A small map that tests draw: one chart with sheets of their own making, north up.
//
// Places are pixels of a flat picture of 200 x 160 that shows the sheet's origin in its middle. Letters are black boxes
// of 8 x 16 pixels for a text of size 2.
#pragma once

#include <functional>
#include <memory>
#include <span>

#include "View/MapObjects.h"
#include "View/MapRenderer.h"
#include "View/SceneHost.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/FontBuilder.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/Picture.h"
#include "geo/camera/DeclutterGrid.h"
#include "mapdata/MapFolder.h"
#include "style/TrResCatalog.h"
#include "support/TestZip.h"

constexpr int kMapWidth = 200, kMapHeight = 160;
constexpr GeoPoint kMapCentre = {60, 30};  // as SheetWriter has it
// Colours that the screen's pixels hold exactly.
constexpr uint32_t kGround = 0xF8FCF8, kRed = 0x0000F8, kGreen = 0x00FC00, kBlue = 0xF80000;

// Values may be numbers or texts, by MapAttribute.
struct Value {
  uint16_t code;
  int32_t number = 0;
  std::u16string_view text = {};
};

const std::vector<ScreenPoint> kAcross = {{-500, 80}, {700, 80}};

class TestSheet {
public:
  using Places = std::vector<ScreenPoint>;

  void Area(const std::vector<Places>& rings, const std::vector<Value>& values);
  void Line(const Places& line, const std::vector<Value>& values, MapClass objectClass = kLineClass);
  // Heights are tenths of a metre.
  void Bridge(const Places& line, const std::vector<int16_t>& heights, const std::vector<Value>& values);
  // One line of several elements, all with these flags of SheetPart.
  void Elements(const std::vector<Places>& lines, uint32_t flags, const std::vector<Value>& values,
                MapClass objectClass = kLineClass);
  void Point(ScreenPoint place, const std::vector<Value>& values, MapClass objectClass = kLabelClass);

  SheetWriter writer;

private:
  static std::vector<PlanePoint> ToSheet(const Places& places);
  void Add(const std::vector<Value>& values);
};

class TestMap : public SceneHost {
public:
  explicit TestMap(std::vector<SheetSketch> sheets, bool roadsClassified = true);
  explicit TestMap(const TestSheet& sheet, bool roadsClassified = true)
      : TestMap({SheetSketch{.name = "sheet", .content = sheet.writer.Build()}}, roadsClassified) {}

  // Another chart beside the one of the sheets, which has the id 1.
  void AddChart(const std::string& name, const ChartSketch& chart);
  void Draw(UpdateLevel level = kFullFrame, const MapRect& view = {0, 0, kMapWidth, kMapHeight},
            uint32_t ground = kGround);
  uint32_t At(int x, int y) { return PixelToColor(device.Graphics().GetRow(y)[x]); }
  // Of a colour, in the picture or a part of it.
  int Count(uint32_t color, const MapRect& part = {0, 0, kMapWidth, kMapHeight});

  const TrDeclutterGrid* FindPlaceRoom() override { return &placeRoom; }
  void DrawScene() override;
  void DrawRouteManager() override {}

  TrCamera camera;
  TrDrawParams params;
  TrDeclutterGrid grid{3}, placeRoom{2};
  MapOutputDevice device;
  TrScene3D scene;
  std::function<void()> drawRoute;
  std::unique_ptr<TrMapRenderer> renderer;
  int sceneCalls = 0;

private:
  TempDevice device_;
  TrResCatalog catalog_;
  std::unique_ptr<jFontSet> fonts_;
  WorkSpace workSpace_;
  std::unique_ptr<MapsDocument> maps_;
};
