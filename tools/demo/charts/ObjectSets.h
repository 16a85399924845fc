// Writes the object sets of the demo's charts, which serve the searches, the warnings and the map's icons.
#pragma once

#include "charts/writers/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// The region's towns, streets, places, traffic signs and speed cameras.
void AddObjectSets(ChartWriter& chart, const Country& country, const Region& region);
// Adds the names of the roads, and all towns of the country, each with the title of the chart that has its details.
void AddCountrySets(ChartWriter& chart, const Country& country, const Region& overview);

}  // namespace demo
