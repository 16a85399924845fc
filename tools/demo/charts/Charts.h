// Writes the chart files of the demo country. Each writer returns false when its file can't be written.
//
// The charts are stacked: the general map lies at the bottom, the country's chart on it, and the regions' charts on
// top. Beyond a region's largest scale, only the charts below it are drawn.
#pragma once

#include <string_view>

#include "charts/writers/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// The header values that every chart has.
struct ChartIdentity {
  uint32_t mapId;
  std::u16string title;
  uint32_t maxScale;
  uint32_t displayScale;
  uint32_t sheetFormat = kSheetFormatA;
};
void SetIdentity(ChartWriter& chart, const ChartIdentity& identity);
// Adds the road sheet and the yards, with their graphs. A road's object, line and graph element have the same number,
// counted from 1.
void AddRoads(ChartWriter& chart, const Country& country, const Region& region, uint32_t mapId);
// Road number shields are placed every `each` metres, on roads of the grade `least` or better.
struct NumberLook {
  double each;
  uint32_t scaleAbove, scaleUpTo;
  LineKind least;
};
void AddRoadNumbers(ChartWriter& chart, const Country& country, const Region& region, const NumberLook& look);
// Adds the outline of the area that the chart covers.
void AddCoverage(ChartWriter& chart, const Country& country, const Box& box, uint32_t coarseness);
MapRect BoundsOf(const Country& country, const Box& box);

// In format B the region has to be more than 13 km across: a smaller sheet is read in other units than its graph has.
bool WriteRegionChart(const Country& country, const Region& region, uint32_t mapId, std::u16string_view path,
                      uint32_t sheetFormat = kSheetFormatA);
bool WriteCountryChart(const Country& country, std::span<const std::string> regionFiles, std::u16string_view path);
bool WriteGeneralMap(const Country& country, std::u16string_view path);

}  // namespace demo
