// The ground that the demo country is drawn on: points and lines in metres, x east, y north.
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
inline double Cross(Vec a, Vec b) { return a.x * b.y - a.y * b.x; }  // positive when b lies left of a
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
// The point so far along the line, and the direction there.
Vec PointAt(std::span<const Vec> line, double distance, Vec* direction = nullptr);
// What lies between two distances from the start.
Line Stretch(std::span<const Vec> line, double from, double to);
double DistanceTo(std::span<const Vec> line, Vec p, double* along = nullptr);
double DistanceToSegment(Vec a, Vec b, Vec p);
// Where two segments cross, as a part of each; false when they don't.
bool Crossing(Vec a, Vec b, Vec c, Vec d, double& onFirst, double& onSecond);

// A smooth line through the points, with a point every so many metres.
Line Smooth(std::span<const Vec> through, double step);
// The same for a ring. The first point isn't repeated, neither here nor there.
Line SmoothRing(std::span<const Vec> through, double step);
// Beside the line: to its left when positive. The distance may change from point to point.
Line Beside(std::span<const Vec> line, double distance);
// Without the points that lie within the tolerance of the line left.
Line Simplified(std::span<const Vec> line, double tolerance);

// Rings needn't repeat their first point. The area is positive when they run counter-clockwise.
double AreaOf(std::span<const Vec> ring);
Vec CentreOf(std::span<const Vec> ring);
bool IsInside(std::span<const Vec> ring, Vec p);
// The ring with each side moved inwards; empty when nothing is left. For rings that run counter-clockwise. The origins
// are the numbers of the sides that are left.
Line Inset(std::span<const Vec> ring, std::span<const double> distances, std::vector<uint32_t>& origins);

}  // namespace demo
