#include "country/Plane.h"

namespace demo {

Box BoxOf(std::span<const Vec> points) {
  Box box;
  for (const Vec p : points) box.Extend(p);
  return box;
}

Line OutlineOf(const Box& box) { return {box.low, {box.high.x, box.low.y}, box.high, {box.low.x, box.high.y}}; }

double Length(std::span<const Vec> line) {
  double length = 0;
  for (size_t i = 1; i < line.size(); ++i) length += Distance(line[i - 1], line[i]);
  return length;
}

Vec PointAt(std::span<const Vec> line, double distance, Vec* direction) {
  for (size_t i = 1; i < line.size(); ++i) {
    const double length = Distance(line[i - 1], line[i]);
    if (distance <= length || i + 1 == line.size()) {
      if (direction) *direction = Unit(line[i] - line[i - 1]);
      return Mix(line[i - 1], line[i], std::clamp(distance / std::max(length, 1e-9), 0.0, 1.0));
    }
    distance -= length;
  }
  return line.front();
}

Line Stretch(std::span<const Vec> line, double from, double to) {
  Line out = {PointAt(line, from)};
  double passed = 0;
  for (size_t i = 1; i < line.size(); ++i) {
    passed += Distance(line[i - 1], line[i]);
    if (passed > from + 1e-3 && passed < to - 1e-3) out.push_back(line[i]);
  }
  out.push_back(PointAt(line, to));
  return out;
}

double DistanceToSegment(Vec a, Vec b, Vec p) {
  const Vec d = b - a;
  const double t = std::clamp(Dot(p - a, d) / std::max(Dot(d, d), 1e-9), 0.0, 1.0);
  return Distance(p, a + d * t);
}

double DistanceTo(std::span<const Vec> line, Vec p, double* along) {
  double best = 1e18, passed = 0;
  for (size_t i = 1; i < line.size(); ++i) {
    const double distance = DistanceToSegment(line[i - 1], line[i], p);
    const double length = Distance(line[i - 1], line[i]);
    if (distance < best) {
      best = distance;
      if (along) *along = passed + std::clamp(Dot(p - line[i - 1], Unit(line[i] - line[i - 1])), 0.0, length);
    }
    passed += length;
  }
  return best;
}

bool Crossing(Vec a, Vec b, Vec c, Vec d, double& onFirst, double& onSecond) {
  const Vec first = b - a, second = d - c;
  const double cross = Cross(first, second);
  if (std::fabs(cross) < 1e-9) return false;
  onFirst = Cross(c - a, second) / cross;
  onSecond = Cross(c - a, first) / cross;
  return onFirst >= 0 && onFirst <= 1 && onSecond >= 0 && onSecond <= 1;
}

namespace {

// Appends a cubic Hermite curve from b to c. The neighbours a and d give its tangents.
void AddCurve(Line& out, Vec a, Vec b, Vec c, Vec d, double step) {
  const double length = Distance(b, c);
  // The tangents are as long as the segment, so that unevenly spaced points make no loops.
  const Vec atB = Unit(Unit(c - b) + Unit(b - a)) * length, atC = Unit(Unit(d - c) + Unit(c - b)) * length;
  const int steps = std::max(1, static_cast<int>(length / step));
  for (int k = 0; k < steps; ++k) {
    const double t = static_cast<double>(k) / steps, t2 = t * t, t3 = t2 * t;
    out.push_back(b * (2 * t3 - 3 * t2 + 1) + atB * (t3 - 2 * t2 + t) + c * (3 * t2 - 2 * t3) + atC * (t3 - t2));
  }
}

}  // namespace

Line Smooth(std::span<const Vec> through, double step) {
  Line out;
  for (size_t i = 0; i + 1 < through.size(); ++i) {
    const Vec b = through[i], c = through[i + 1];
    AddCurve(out, i > 0 ? through[i - 1] : b - (c - b), b, c, i + 2 < through.size() ? through[i + 2] : c + (c - b),
             step);
  }
  out.push_back(through.back());
  return out;
}

Line SmoothRing(std::span<const Vec> through, double step) {
  Line out;
  const size_t n = through.size();
  for (size_t i = 0; i < n; ++i) {
    AddCurve(out, through[(i + n - 1) % n], through[i], through[(i + 1) % n], through[(i + 2) % n], step);
  }
  return out;
}

Line Beside(std::span<const Vec> line, double distance) {
  Line out;
  out.reserve(line.size());
  for (size_t i = 0; i < line.size(); ++i) {
    const Vec before = i > 0 ? Unit(line[i] - line[i - 1]) : Unit(line[1] - line[0]);
    const Vec after = i + 1 < line.size() ? Unit(line[i + 1] - line[i]) : before;
    const Vec side = LeftOf(Unit(before + after));
    out.push_back(line[i] + side * (distance / std::max(Dot(side, LeftOf(after)), 0.5)));
  }
  return out;
}

Line Simplified(std::span<const Vec> line, double tolerance) {
  if (line.size() < 3) return {line.begin(), line.end()};
  std::vector<bool> kept(line.size());
  kept.front() = kept.back() = true;
  std::vector<std::pair<size_t, size_t>> open = {{0, line.size() - 1}};
  while (!open.empty()) {
    const auto [from, to] = open.back();
    open.pop_back();
    double worst = tolerance;
    size_t at = 0;
    for (size_t i = from + 1; i < to; ++i) {
      const double distance = DistanceToSegment(line[from], line[to], line[i]);
      if (distance > worst) worst = distance, at = i;
    }
    if (at == 0) continue;
    kept[at] = true;
    open.push_back({from, at});
    open.push_back({at, to});
  }
  Line out;
  for (size_t i = 0; i < line.size(); ++i) {
    if (kept[i]) out.push_back(line[i]);
  }
  return out;
}

double AreaOf(std::span<const Vec> ring) {
  double area = 0;
  for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
    area += Cross(ring[last] - ring[0], ring[i] - ring[0]);
  }
  return area / 2;
}

Vec CentreOf(std::span<const Vec> ring) {
  double area = 0;
  Vec sum;
  for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
    const Vec a = ring[last] - ring[0], b = ring[i] - ring[0];
    const double cross = Cross(a, b);
    area += cross;
    sum = sum + (a + b) * cross;
  }
  return std::fabs(area) < 1e-6 ? ring[0] : ring[0] + sum * (1 / (3 * area));
}

bool IsInside(std::span<const Vec> ring, Vec p) {
  bool inside = false;
  for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
    const Vec a = ring[last], b = ring[i];
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
  }
  return inside;
}

Line Inset(std::span<const Vec> ring, std::span<const double> distances, std::vector<uint32_t>& origins) {
  struct Side {
    Vec from, direction;  // This is the side after it has been moved inwards.
  };
  std::vector<Side> sides;
  origins.clear();
  for (size_t i = 0; i < ring.size(); ++i) {
    const Vec a = ring[i], b = ring[(i + 1) % ring.size()];
    if (Distance(a, b) < 0.1) continue;
    const Vec direction = Unit(b - a);
    sides.push_back({a + LeftOf(direction) * distances[i], direction});
    origins.push_back(static_cast<uint32_t>(i));
  }
  // A side that its neighbours swallow comes out reversed. It is dropped, and the corners are computed again.
  Line out;
  for (bool swallowed = true; swallowed;) {
    swallowed = false;
    if (sides.size() < 3) return {};
    out.clear();
    for (size_t i = 0, last = sides.size() - 1; i < sides.size(); last = i++) {
      const Side &before = sides[last], &after = sides[i];
      const double cross = Cross(before.direction, after.direction);
      out.push_back(std::fabs(cross) < 0.05
                        ? after.from
                        : before.from + before.direction * (Cross(after.from - before.from, after.direction) / cross));
    }
    for (size_t i = sides.size(); i-- > 0 && !swallowed;) {
      swallowed = Dot(out[(i + 1) % out.size()] - out[i], sides[i].direction) < 0;
      if (!swallowed) continue;
      sides.erase(sides.begin() + static_cast<ptrdiff_t>(i));
      origins.erase(origins.begin() + static_cast<ptrdiff_t>(i));
    }
  }
  return AreaOf(out) > 1 ? out : Line();
}

}  // namespace demo
