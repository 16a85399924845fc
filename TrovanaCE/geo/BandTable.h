// Two thresholds for each eighth of the view's height: in a tilted view what lies further up counts less. The view fills
// the table for every frame.
#pragma once

struct BandTable {
  static constexpr int kBands = 8;

  float firstRow = 0;
  float perRow = 0;  // the reciprocal of a band's height
  float first[kBands] = {2, 2, 2, 2, 2, 2, 2, 2};
  float second[kBands] = {8, 8, 8, 8, 8, 8, 8, 8};
};
