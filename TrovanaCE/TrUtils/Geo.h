// Distances on a flat earth and tests on integer polygons: quick, good to a few hundred kilometres, and the same
// everywhere, so that a limit in one file means the same distance in another.
#pragma once

#include <cstdint>
#include <numbers>
#include <span>

#include "TrUtils/MapTypes.h"

constexpr double kRadPerDeg = std::numbers::pi / 180;
constexpr double kDegPerRad = 180 / std::numbers::pi;
constexpr double kMetersPerDeg = 1.0e6 / 9.0;                    // of latitude
constexpr double kMetersPerMapUnit = 20000000.0 / 2147483648.0;  // 180 degrees are 20,000 km
constexpr double kMapUnitsPerMeter = 107.3741824;
constexpr double kRadPerMapUnit = 1.4629180792719126e-9;
constexpr double kDegPerMapUnit = 8.381903171539307e-8;

double GeoDistanceM(GeoPoint a, GeoPoint b);
double GeoDistanceSqM(GeoPoint a, GeoPoint b, double cosLat);
double MapDistanceSqM(MapPoint a, MapPoint b, double cosLat);
// Bearing 0 is north, clockwise.
GeoPoint OffsetPoint(GeoPoint origin, double distanceM, double bearingDeg);
// Returns the square that encloses the circle, cut at the ends of the coordinates' range. Unless a cosine is given,
// that of the centre's latitude is used.
MapRect MapBoxAround(MapPoint centre, double radiusM);
MapRect MapBoxAround(MapPoint centre, double radiusM, double cosLat);

// These find where a segment crosses a horizontal or vertical line. They return false when the crossing lies outside
// the limits or the segment, or when both are parallel.
bool SegmentXAtY(MapPoint a, MapPoint b, int32_t y, int32_t xmin, int32_t xmax, MapPoint& out);
bool SegmentYAtX(MapPoint a, MapPoint b, int32_t x, int32_t ymin, int32_t ymax, MapPoint& out);

// Returns 0 for a point outside, 1 on a corner, 2 on an edge, and more inside. The ring is closed implicitly.
int PointInPolygon(MapPoint point, std::span<const MapPoint> ring);
// True when the line or ring enters the box, crosses it or encloses it.
bool RectTouchesPolygon(const MapRect& rect, std::span<const MapPoint> points);
