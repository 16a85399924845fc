// What the demo charts are drawn with, and the look of everything.
//
// Colours here are 0xRRGGBB. Widths and text sizes are the renderer's: 100 of width are about 7 pixels, a size 3.4.
#pragma once

#include <memory>

#include "View/MapObjects.h"
#include "charts/writers/ChartWriter.h"
#include "charts/writers/SheetBuilder.h"
#include "country/Country.h"

namespace demo {

// An attribute beside those that the renderer reads.
constexpr uint16_t kRoadMark = 1651;  // 1: a road that routes and jams may use

constexpr uint32_t BlueFirst(uint32_t rgb) { return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | (rgb >> 16 & 0xFF); }

// All of them are colours that a screen of 16 bits has, so that pale ones don't turn pink or green there. Their dark twins
// for the night keep their hue: what is to be neutral then is almost grey here.
constexpr uint32_t kGroundColour = 0xEEEEE6;
constexpr uint32_t kWaterColour = 0xA5CBF7;
constexpr uint32_t kTownColour = 0xE6E3DE;
constexpr uint32_t kWoodColour = 0xBDDBA5;
// Strokes of less than 23 would be hairlines on a coarse screen, and lose their dashes.
constexpr std::u16string_view kRailwayStyle = u"##r8C8C8C w56#rF4F4F4 w28 p140:140";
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
  uint32_t size = 4;  // 3 is small, towns have 5, cities 6
  uint32_t colour = 0x3A3A3A;
  uint32_t scaleAbove = 0;
  uint32_t scaleUpTo = 0;
  bool isTown = false;  // from afar its name begins with a dot, which marks the place
};

// Puts the objects of a country into a sheet.
class MapSheet {
public:
  // The sheet has the format that the chart has been told.
  MapSheet(const ChartWriter& chart, const Country& country, Vec centre, uint32_t coarseness = 1);

  void AddArea(std::span<const Line> rings, uint32_t colour);
  void AddBuilding(const Building& building);
  // A road has scale limits, the mark that routes look for, or both.
  enum class RoadUse : uint8_t { kDrawn, kDriven, kBoth };
  void AddRoad(const Road& road, RoadUse use);
  void AddYardWay(const Line& line);
  // The look as the renderer's style strings have it.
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
