// Writes the road graph and the road cache of a region's chart.
#pragma once

#include "VmJCore/Route/RouteTypes.h"
#include "charts/writers/ChartWriter.h"
#include "charts/writers/SheetBuilder.h"
#include "country/Country.h"

namespace demo {

// Road i of the region is element i + 1, as in the chart's road sheet.
void AddRoadGraph(ChartWriter& chart, const Region& region, const SheetBuilder& sheet, const jMapIdentity& identity);

}  // namespace demo
