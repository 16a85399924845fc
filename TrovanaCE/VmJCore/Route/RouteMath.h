// Small calculations that routes and guidance share. kUnset stands for a value that can't be had. Any thread may call.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"

struct EdgeProjection;

// Both answer kUnset where the divisor is next to nothing.
double CalcSpeedKmh(double metres, double seconds);
double CalcTimeSec(double metres, double speedKmh);

// The distance on a flat earth, the short way across the date line.
double GeoDistanceMeters(GeoPoint a, GeoPoint b);

// The sheet units of an element that still lie ahead. The projection must have both lengths.
double RemainingOnEdge(const EdgeProjection& position, bool backward);

// Into (-pi, pi].
double WrapAnglePi(double radians);
// How far a lies clockwise from b, in (-180, 180].
double AngleDiffDeg(double a, double b);

// These round to the nearest. A value outside the type's range stops at its end and is noted in the error log.
uint32_t RoundToUint(double value);
int16_t RoundToInt16(double value);

// Indices that must fit 16 bits: none, and one that doesn't fit, become kNoIndex16. The error log notes the latter.
constexpr uint32_t kNoIndex = 0xFFFFFFFF;
constexpr uint16_t kNoIndex16 = 0xFFFF;
uint16_t ToU16Index(uint32_t index);
