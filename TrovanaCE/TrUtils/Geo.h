// Distances on a flat earth and tests on integer polygons: quick, good to a few hundred kilometres, and the same
// everywhere, so that a limit in one file means the same distance in another.
#pragma once

#include <cstdint>
#include <span>

#include "TrUtils/MapTypes.h"

constexpr double kRadPerDeg = 0.01745329252;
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
// A box of twice the radius around the centre, cut at the ends of the coordinates' range. Without a cosine that of the
// centre's latitude is taken.
MapRect MapBoxAround(MapPoint centre, double radiusM);
MapRect MapBoxAround(MapPoint centre, double radiusM, double cosLat);

// Where the segment crosses the line; false outside the limits, outside the segment, or when both run the same way.
bool SegmentXAtY(MapPoint a, MapPoint b, int32_t y, int32_t xmin, int32_t xmax, MapPoint& out);
bool SegmentYAtX(MapPoint a, MapPoint b, int32_t x, int32_t ymin, int32_t ymax, MapPoint& out);

// 0 outside, 1 on a corner, 2 on an edge, else inside. The ring closes itself.
int PointInPolygon(MapPoint point, std::span<const MapPoint> ring);
// A line or ring that enters the box, crosses it or encloses it.
bool RectTouchesPolygon(const MapRect& rect, std::span<const MapPoint> points);
