// The stretch between two consecutive route points, as it is handed to the assembly.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/result/RouteRecord.h"

class RouteMapSet;

// A receiver that moves no faster doesn't know its course.
constexpr double kMovingKmh = 5;

struct RouteLegEnd {
  GeoPoint point;
  double courseDeg = kUnset;
  int chart = -1;         // on which this end is routed
  int chartOfPoint = -1;  // the most detailed one that holds the point
  RouteEndKind kind = RouteEndKind::kRouteEnd;
  bool keepsCourse = false;  // no way may begin or end here against the course
};

struct jRouteSegment {
  RouteLegEnd start;
  RouteLegEnd finish;
  int chart = -1;  // that holds both ends; -1 when none does
  int index = -1;  // of the leg in its route
  // What the jam store knew of the chart when the leg was routed; zeros in a new leg.
  std::array<double, 2> jamState = {};
  bool isBroken = false;  // when it was routed, all or a piece of it had no way

  // True when both would be routed alike: they have the same places, courses and charts.
  bool IsSameWay(const jRouteSegment& other) const;
};

struct LegRequest {
  std::span<const GeoPoint> points;         // at least two
  int coveringChart = -1;                   // stands in for points outside all charts
  const RouteEndpoint* position = nullptr;  // when it is set, it replaces the first point
  bool forceCourse = false;                 // the position's course counts also when the car is slow
  bool detailed = true;                     // each point on its own chart, rather than on that of the start
  RouteEndKind startKind = RouteEndKind::kRouteEnd;
  RouteEndKind finishKind = RouteEndKind::kRouteEnd;
};

std::vector<jRouteSegment> BuildLegs(const RouteMapSet& maps, const LegRequest& request);
