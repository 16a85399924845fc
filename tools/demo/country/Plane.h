// Provides plane geometry for the demo country. Coordinates are in metres, with x to the east and y to the north.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

namespace demo {

struct Vec {
  double x = 0;
  double y = 0;

  Vec operator+(Vec b) const { return {x + b.x, y + b.y}; }
  Vec operator-(Vec b) const { return {x - b.x, y - b.y}; }
  Vec operator*(double f) const { return {x * f, y * f}; }
  bool operator==(const Vec&) const = default;
};
using Line = std::vector<Vec>;

inline double Dot(Vec a, Vec b) { return a.x * b.x + a.y * b.y; }
inline double Cross(Vec a, Vec b) { return a.x * b.y - a.y * b.x; }  // It is positive when b lies left of a.
inline double Length(Vec a) { return std::sqrt(a.x * a.x + a.y * a.y); }
inline double Distance(Vec a, Vec b) { return Length(a - b); }
inline Vec Unit(Vec a) { return a * (1 / std::max(Length(a), 1e-9)); }
inline Vec LeftOf(Vec a) { return {-a.y, a.x}; }
inline Vec Mix(Vec a, Vec b, double t) { return a + (b - a) * t; }

struct Box {
  Vec low{1e18, 1e18};
  Vec high{-1e18, -1e18};

  void Extend(Vec p) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  }
  Box Grown(double by) const { return {{low.x - by, low.y - by}, {high.x + by, high.y + by}}; }
  bool Contains(Vec p) const { return p.x >= low.x && p.x <= high.x && p.y >= low.y && p.y <= high.y; }
  bool Touches(const Box& b) const {
    return low.x <= b.high.x && high.x >= b.low.x && low.y <= b.high.y && high.y >= b.low.y;
  }
};
Box BoxOf(std::span<const Vec> points);
Line OutlineOf(const Box& box);

double Length(std::span<const Vec> line);
// Returns the point at this distance along the line, and the direction there.
Vec PointAt(std::span<const Vec> line, double distance, Vec* direction = nullptr);
// Returns the part of the line between two distances from its start.
Line Stretch(std::span<const Vec> line, double from, double to);
double DistanceTo(std::span<const Vec> line, Vec p, double* along = nullptr);
double DistanceToSegment(Vec a, Vec b, Vec p);
// True when the segments ab and cd cross. The results are the positions of the crossing on each, from 0 to 1.
bool Crossing(Vec a, Vec b, Vec c, Vec d, double& onFirst, double& onSecond);

// Returns a smooth line through the points, with a point about every `step` metres.
Line Smooth(std::span<const Vec> through, double step);
// Does the same for a ring. Neither the input nor the result repeats its first point.
Line SmoothRing(std::span<const Vec> through, double step);
// Returns the parallel line at this distance: to the left when it is positive.
Line Beside(std::span<const Vec> line, double distance);
// Simplifies the line to within the tolerance (Douglas-Peucker).
Line Simplified(std::span<const Vec> line, double tolerance);

// Rings needn't repeat their first point. The area is positive when they run counter-clockwise.
double AreaOf(std::span<const Vec> ring);
Vec CentreOf(std::span<const Vec> ring);
bool IsInside(std::span<const Vec> ring, Vec p);
// Moves each side of a counter-clockwise ring inwards by its distance. The result is empty when nothing is left.
// `origins` receives the indices of the sides that remain.
Line Inset(std::span<const Vec> ring, std::span<const double> distances, std::vector<uint32_t>& origins);

}  // namespace demo
