// Finds the places that lie beside the route ahead, and how far it is to each of them.
//
// A place belongs to the stretch of the route that passes it nearest: that stretch gives its side and its distance. What
// lies behind the beginning or beyond the end of the route isn't found. ObjectSearch::SetDistances takes what is found
// here and searches it by name and class. Core thread only.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "mapdata/objects/ObjectSearch.h"

class ChartTable;
class ObjectLayers;

// As the driver sees them.
enum class RouteSides { kLeft = 1, kRight = 2, kBoth = 3 };

// The places of one chart, with their distances along the route.
struct RouteObjects {
  int chart = -1;
  std::shared_ptr<const MapObjectSet> set;
  std::vector<ObjectDistance> objects;
};

class RouteObjectSearch {
public:
  static constexpr double kCorridorM = 250;  // to either side
  static constexpr double kDistanceLimitKm = 500;

  // The line begins where the car is.
  RouteObjectSearch(std::span<const MapPoint> line, RouteSides sides);

  // Reads only the cells of the set that the corridor touches, each of them once.
  std::vector<ObjectDistance> FindObjects(const MapObjectSet& set) const;
  // Asks every chart that the corridor touches, whichever the route was made on. Those without places beside it are left
  // out.
  std::vector<RouteObjects> FindInCharts(ObjectLayers& layers, const ChartTable& charts) const;

private:
  struct Segment {
    MapPoint from;
    double metresPerUnitX;
    double directionX;  // a unit vector, x east and y north
    double directionY;
    double lengthM;
    double startM;  // along the route
    MapRect corridor;
  };
  struct Place;

  void Approach(const Segment& segment, Place& place) const;

  std::vector<Segment> segments_;
  RouteSides sides_;
};
