// Writes the yard sheet and the yard graph of a region's chart.
#pragma once

#include "VmJCore/Route/RouteTypes.h"
#include "charts/writers/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// Yard i has the elements 3i + 1 and 3i + 2, from its gates to its middle, and 3i + 3, from there to its parking place.
void AddYards(ChartWriter& chart, const Country& country, const Region& region, const jMapIdentity& identity);

}  // namespace demo
