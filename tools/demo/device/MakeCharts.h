// Writes the demo's charts (two regions, a neighbouring country, the country and the ocean), the user's own places and
// two GPS recordings.
#pragma once

bool WriteCharts();
