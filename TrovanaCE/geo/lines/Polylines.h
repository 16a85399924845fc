// Points and lines in doubles, and the middle of an integer line.
#pragma once

#include <cstdint>
#include <span>

#include "TrUtils/MapTypes.h"

struct PointD {
  double x = 0;
  double y = 0;

  bool operator==(const PointD&) const = default;
};

inline PointD Lerp(PointD a, PointD b, double t) { return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t}; }
inline PointD Midpoint(PointD a, PointD b) { return {(a.x + b.x) * 0.5, (a.y + b.y) * 0.5}; }
inline double LengthSquared(PointD v) { return v.y * v.y + v.x * v.x; }
inline double DistanceSquared(PointD a, PointD b) { return LengthSquared({a.x - b.x, a.y - b.y}); }
double VectorLength(PointD v);
// Rotates the vector by the angle whose cosine and sine are given.
inline PointD RotateVector(PointD v, double cos, double sin) { return {v.x * cos - v.y * sin, v.y * cos + v.x * sin}; }

// 0 for fewer than two points.
double PolylineLength(std::span<const PointD> line);

// A place on a line and the segment that it lies on, as a vector.
struct PlaceOnLine {
  PointD point;
  PointD direction;  // (0, 0) on a line that is a point or too short
};

// The place at (0.5 + fraction) of the length, which the caller knows already. A line shorter than minLength gives its
// first point. False for no points and past the end.
bool PointAlongPolyline(std::span<const PointD> line, double length, double minLength, PlaceOnLine& place,
                        double fraction = 0);

// Returns where the box lies as seen from the point: 4 above or 8 below, otherwise 1 left or 2 right. It is 0 for a
// point inside, edges included.
int ClipRegionCode(const MapRect& box, PointD point);

struct LineMiddle {
  int segment = -1;  // -1 for fewer than two points
  ScreenPoint point;
  int32_t segmentLength = 0;
  int32_t lineLength = 0;
};
LineMiddle PolylineMidpoint(std::span<const ScreenPoint> line);

// Computes the intersection, and returns false when there is none.
bool RectIntersect(const MapRect& a, const MapRect& b, MapRect& common);
