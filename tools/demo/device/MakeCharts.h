// The demo country's charts: a region, the country and the ocean around it.
#pragma once

bool WriteCharts();
