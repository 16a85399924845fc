// The charts as lists show them: by country, and under the names that users know them by. Core thread only.
#pragma once

#include <string>
#include <vector>

#include "mapdata/ChartTable.h"

struct CountryCharts {
  std::u16string title;     // a country's name, or the key of the skin's text for a group that is no country
  std::vector<int> charts;  // a country's own chart comes first
};

// The general maps, then each country, then the charts of no country. No group is empty.
std::vector<CountryCharts> GroupChartsByCountry(const ChartTable& table);
// The title behind the number that the file's name begins with, if it does: "0142 Region".
std::u16string ChartDisplayName(const ChartRecord& chart);
