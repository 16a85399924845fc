// Where a position lies beside a road element. Distances are units of the road sheet; core thread only.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>

#include "TrUtils/MapTypes.h"
#include "geo/Polylines.h"

class jRouteMapSource;

constexpr double kAnyDistance = std::numeric_limits<double>::infinity();

struct EdgeProjection {
  double distance = kAnyDistance;
  PointD point;  // the nearest one on the element
  uint32_t segmentCount = 0;
  uint32_t segment = 0;              // that the point lies on
  double t = 0;                      // and where: below 0 or above 1 when the position lies beyond the element's ends
  bool isOnRight = false;            // of the element's own direction
  std::optional<double> bearingDeg;  // of the element there, -180..180; none where all its points are one
  int16_t height = 0;                // of the road, where the chart knows it
  double elementLength = 0;          // these two only where a function says so
  double along = 0;                  // from the element's first point
};

// False when nothing of the line is nearer than the limit, or it has fewer than two points. Leaves the last five fields.
bool ProjectOnLine(PointD position, std::span<const PlanePoint> line, double limit, EdgeProjection& projection);
// All but the lengths.
bool ProjectOnEdge(PointD position, jRouteMapSource& source, uint32_t element, double limit,
                   EdgeProjection& projection);

double LineLength(std::span<const PlanePoint> line);
// Up to a place on a segment; t may lie outside 0..1.
double LineLengthTo(std::span<const PlanePoint> line, uint32_t segment, double t);
