// The chart files of the demo country. Each answers false when the file can't be written.
//
// Charts lie over one another: the general map below, the country's chart on it, and those of its regions on top. Views of
// so much land that a region's chart ends are drawn from those below alone.
#pragma once

#include <string_view>

#include "charts/writers/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// What all of them have in common. The id is the chart's own.
struct ChartIdentity {
  uint32_t mapId;
  std::u16string title;
  uint32_t maxScale;
  uint32_t displayScale;
  uint32_t sheetFormat = kSheetFormatA;
};
void SetIdentity(ChartWriter& chart, const ChartIdentity& identity);
// The road sheet and the yards, with the graphs that make them drivable. Object, line and element of a road have the same
// number; 0 is none.
void AddRoads(ChartWriter& chart, const Country& country, const Region& region, uint32_t mapId);
// Shields with the numbers of great roads, down to a grade, one every so many metres.
struct NumberLook {
  double each;
  uint32_t scaleAbove, scaleUpTo;
  LineKind least;
};
void AddRoadNumbers(ChartWriter& chart, const Country& country, const Region& region, const NumberLook& look);
// The land that the chart speaks for.
void AddCoverage(ChartWriter& chart, const Country& country, const Box& box, uint32_t coarseness);
MapRect BoundsOf(const Country& country, const Box& box);

// In format B the region has to be more than 13 km across: a smaller sheet is read in other units than its graph has.
bool WriteRegionChart(const Country& country, const Region& region, uint32_t mapId, std::u16string_view path,
                      uint32_t sheetFormat = kSheetFormatA);
bool WriteCountryChart(const Country& country, std::span<const std::string> regionFiles, std::u16string_view path);
bool WriteGeneralMap(const Country& country, std::u16string_view path);

}  // namespace demo
