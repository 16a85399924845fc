// What the demo charts are drawn with: the classes and attributes that the map renderer knows, and the look of everything.
//
// Colours here are 0xRRGGBB. Widths and text sizes are the renderer's: 100 of width are about 2 mm, a text of size 4 has
// letters as on a printed map.
#pragma once

#include "charts/ChartWriter.h"
#include "charts/SheetWriterA.h"
#include "country/Country.h"

namespace demo {

enum MapClass : uint16_t { kSymbolClass = 1651, kLineClass = 1652, kAreaClass = 1653, kLabelClass = 1654 };

enum MapAttribute : uint16_t {
  kRoadMark = 1651,  // roads that routes and jams may use have a 1 here
  kStyle = 1655,
  kTextSize = 1661,
  kAlignAcross = 1666,
  kAlignDown = 1667,
  kText = 1668,
  kColour = 16560,  // blue first
  kRoadClass = 17508,
  kFloors = 17516,
  kWallColour = 17517,
};

constexpr uint32_t BlueFirst(uint32_t rgb) { return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF); }

constexpr uint32_t kGroundColour = 0xF3EFE6;  // as the map styles have it
constexpr uint32_t kWaterColour = 0xA9CDE0;
constexpr uint32_t kTownColour = 0xE9E4DA;
constexpr uint32_t kWoodColour = 0xC3DCAE;
constexpr std::u16string_view kRailwayStyle = u"##r8C8C8C w34#rF4F4F4 w20 p120:120";
uint32_t ColourOf(const Area& area);

// Up to which scale a road is shown, by its grade.
uint32_t RoadScale(LineKind grade);

// Draw orders. Roads are drawn before the first sheet above 20000, however low their own is.
enum DrawOrder : uint32_t {
  kGroundOrder = 100,
  kLandOrder = 200,
  kWaterOrder = 250,
  kTownOrder = 300,
  kHouseOrder = 400,
  kLineOrder = 500,
  kRoadOrder = 1000,
  kLabelOrder = 21000,
};

struct LabelLook {
  double size = 4;
  uint32_t colour = 0x3A3A3A;
  uint32_t scaleAbove = 0;
  uint32_t scaleUpTo = 0;
};

// Puts the objects of a country into a sheet.
class MapSheet {
public:
  MapSheet(const Country& country, Vec centre, uint32_t coarseness = 1)
      : country_(country), sheet_(country.ToGeo(centre), coarseness) {}

  void AddArea(std::span<const Line> rings, uint32_t colour, uint32_t scaleUpTo = kNoValue);
  void AddBuilding(const Building& building);
  void AddRoad(const Road& road);
  // The look as the renderer's style strings have it.
  void AddStyledLine(const Line& line, std::u16string_view style);
  void AddLabel(Vec at, std::u16string_view text, const LabelLook& look);
  void AddLabel(const Line& along, std::u16string_view text, const LabelLook& look);
  void AddPlaceholder() { sheet_.AddPlaceholder(); }

  uint32_t ObjectCount() const { return sheet_.ObjectCount(); }
  // In map units.
  const MapRect& Bounds() const { return bounds_; }
  std::vector<uint8_t> Finish() { return sheet_.Finish(); }

private:
  std::vector<GeoPoint> ToGeo(std::span<const Vec> line);

  const Country& country_;
  SheetWriterA sheet_;
  MapRect bounds_ = kNoBounds;
};

}  // namespace demo
