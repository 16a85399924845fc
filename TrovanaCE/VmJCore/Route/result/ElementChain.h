// The shape of a route: one line through elements that are driven one after another. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"

class jRouteMapSource;

// A place on an element. Segments are counted in the order of the element's own points, and t goes from 0 at a
// segment's start to 1 at its end.
struct PlaceOnElement {
  uint32_t segment = 0;
  double t = 0;
};

struct ChainLine {
  std::vector<PlanePoint> points;     // sheet units; where two elements meet, the point stands twice
  std::vector<int16_t> heights;       // one for each point; 0 where the chart knows none
  std::vector<uint32_t> firstPoints;  // of each element, its place in points
};

// Builds the polyline from a place on the first way to a place on the last. The line is empty when there is only one
// way and the end lies behind the start on it.
ChainLine BuildChainLine(jRouteMapSource& source, std::span<const int32_t> ways, PlaceOnElement start,
                         PlaceOnElement end);
