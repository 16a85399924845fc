// The object sets of the demo country's charts: what searches, warnings and the map's icons find.
#pragma once

#include "charts/writers/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// The region's towns, streets, places, traffic signs and speed cameras.
void AddObjectSets(ChartWriter& chart, const Country& country, const Region& region);
// All towns of the country, with the title of the chart that knows more of each.
void AddCountryTowns(ChartWriter& chart, const Country& country);

}  // namespace demo
