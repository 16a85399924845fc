// Quick approximations for drawing and guidance: sines of whole degrees, an arctangent to about six digits, square
// roots to the nearest whole or tenth. Any thread may call.
#pragma once

#include <cstdint>

// These require 0 <= degrees <= 360.
double SinDeg(int degrees);
double CosDeg(int degrees);
// These take radians and round them to whole degrees.
double FastSin(double radians);
double FastCos(double radians);
// Turns the point about the origin, x towards y; 0 <= degrees <= 360.
void RotateDeg(double& x, double& y, int degrees);

// Returns an angle in -pi..pi, and pi/2 for (0, 0).
double FastAtan2(double y, double x);
uint32_t IntSqrt(uint32_t n);  // the nearest integer
double FastSqrt(double x);     // to the nearest 0.1, x >= 0
