// Writes the demo country's objects into sheets, and defines their colours and styles.
//
// Colours here are 0xRRGGBB. Widths and text sizes are in the renderer's units: a width of 100 is about 7 pixels, and
// one step of text size about 3.4.
#pragma once

#include <memory>

#include "View/MapObjects.h"
#include "charts/writers/ChartWriter.h"
#include "charts/writers/SheetBuilder.h"
#include "country/Country.h"

namespace demo {

// The renderer doesn't read this attribute.
constexpr uint16_t kRoadMark = 1651;  // The value 1 marks a road that routes and jams may use.

constexpr uint32_t BlueFirst(uint32_t rgb) { return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF); }

// A 16-bit screen shows all of these colours exactly, so that pale ones don't turn pink or green. The night colours are
// derived from them and keep their hue, so what should look neutral at night is almost grey here.
constexpr uint32_t kGroundColour = 0xEEEEE6;
constexpr uint32_t kWaterColour = 0xA5CBF7;
constexpr uint32_t kTownColour = 0xE6E3DE;
constexpr uint32_t kWoodColour = 0xBDDBA5;
// Strokes of less than 23 would be hairlines on a coarse screen, and lose their dashes.
constexpr std::u16string_view kRailwayStyle = u"##r8C8C8C w56#rF4F4F4 w28 p140:140";
uint32_t ColourOf(const Area& area);

// Returns the scale up to which a road of this grade is shown.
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
  uint32_t size = 4;  // 3 is small, towns have 5 and cities 6.
  uint32_t colour = 0x3A3A3A;
  uint32_t scaleAbove = 0;
  uint32_t scaleUpTo = 0;
  bool isTown = false;  // At small scales a town's name begins with a dot, which marks the place.
};

// Puts the objects of a country into a sheet.
class MapSheet {
public:
  // The sheet gets the format that has been set for the chart.
  MapSheet(const ChartWriter& chart, const Country& country, Vec centre, uint32_t coarseness = 1);

  void AddArea(std::span<const Line> rings, uint32_t colour);
  void AddBuilding(const Building& building);
  // A road has scale limits, the mark that routes look for, or both.
  enum class RoadUse : uint8_t { kDrawn, kDriven, kBoth };
  void AddRoad(const Road& road, RoadUse use);
  void AddYardWay(const Line& line);
  // The style is one of the renderer's style strings.
  void AddStyledLine(const Line& line, std::u16string_view style);
  void AddLabel(Vec at, std::u16string_view text, const LabelLook& look);
  void AddLabel(const Line& along, std::u16string_view text, const LabelLook& look);
  void AddPlaceholder() { sheet_->AddPlaceholder(); }

  bool IsEmpty() const { return bounds_ == kNoBounds; }
  uint32_t ObjectCount() const { return sheet_->ObjectCount(); }
  const SheetBuilder& Builder() const { return *sheet_; }
  // In map units.
  const MapRect& Bounds() const { return bounds_; }
  std::vector<uint8_t> Finish() { return sheet_->Finish(); }

private:
  std::vector<GeoPoint> ToGeo(std::span<const Vec> line);

  const Country& country_;
  const std::unique_ptr<SheetBuilder> sheet_;
  MapRect bounds_ = kNoBounds;
};

}  // namespace demo
