// Colours of roads by the speed of their traffic, as the resource catalogue lists them.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

class XmlTree;

struct SpeedColorTable {
  struct Point {
    double speedKmh = 0;
    std::array<double, 3> color{};  // red, blue, green, each 0..255
    std::array<double, 3> slope{};  // towards the next point, for each km/h
  };

  // From the attributes of an element: Speed0="0x...", Speed60="0x..." and so on, in this order.
  static SpeedColorTable Read(const XmlTree& tree, int32_t element);

  // Two or more, from speed 0 on; or none, when the catalogue has no usable table.
  std::vector<Point> points;
  uint32_t closedColor = 0x404080;
  double routeLum = 1;
  double routeSat = 1;
  double routeRoadLum = 1;
  double routeRoadSat = 1;
};
