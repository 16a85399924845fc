// Makes the roads of a region's chart drivable.
#pragma once

#include "VmJCore/Route/RouteTypes.h"
#include "charts/ChartWriter.h"
#include "country/Country.h"

namespace demo {

// Road i of the region is element i + 1, as in the chart's road sheet. The centre is the sheet's.
void AddRoadGraph(ChartWriter& chart, const Country& country, const Region& region, Vec centre,
                  const jMapIdentity& identity);

}  // namespace demo
