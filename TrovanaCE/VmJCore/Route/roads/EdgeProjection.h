// Projects a position onto a road element. Distances are in units of the road sheet. Core thread only.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <span>

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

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

// Finds the nearest point of the line. Returns false when no point is nearer than the limit, or the line has fewer than
// two points. The last five fields of the result are left unchanged.
bool ProjectOnLine(PointD position, std::span<const PlanePoint> line, double limit, EdgeProjection& projection);
// Projects the position onto a road element and fills every field of the result except the lengths.
bool ProjectOnEdge(PointD position, jRouteMapSource& source, uint32_t element, double limit,
                   EdgeProjection& projection);

double LineLength(std::span<const PlanePoint> line);
// Returns the length of the line from its start to the place t on a segment; t may lie outside 0..1.
double LineLengthTo(std::span<const PlanePoint> line, uint32_t segment, double t);
