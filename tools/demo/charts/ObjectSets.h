// Writes the object sets of the demo's charts, which serve the searches, the warnings and the map's icons.
#pragma once

#include "charts/writers/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// The region's towns, streets, places, traffic signs and speed cameras.
void AddObjectSets(ChartWriter& chart, const Country& country, const Region& region);
// Adds all towns of the country, each with the title of the chart that has its details.
void AddCountryTowns(ChartWriter& chart, const Country& country);

}  // namespace demo
