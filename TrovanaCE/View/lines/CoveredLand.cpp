#include "View/lines/CoveredLand.h"

#include <algorithm>
#include <cmath>

#include "geo/lines/PackedPoints.h"

namespace {

constexpr double kShortestEdge = 1;  // pixels

PointD ToPixels(ClipPoint p) { return {p.x * 0.125, p.y * 0.125}; }

ClipPoint Between(ClipPoint from, ClipPoint to, double part) {
  const auto mix = [part](int32_t a, int32_t b) { return static_cast<int32_t>(std::lround(std::lerp(a, b, part))); };
  return {mix(from.x, to.x), mix(from.y, to.y), mix(from.z, to.z)};
}

// Above 0 on one side of the line through a and b, below 0 on the other.
double Side(PointD a, PointD b, PointD p) { return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x); }

}  // namespace

void CoveredLand::Clear() {
  edges_.clear();
  outlines_.clear();
}

// Whether a place is inside follows from the edges on its left, so those on the right of the box are of no use.
void CoveredLand::Add(std::span<const uint8_t> outline, const TrCamera& camera, const MapRect& box) {
  PackedPoints points(outline);
  MapPoint point;
  if (!points.Next(point)) return;
  const PointD first = camera.MapToScreenF(point);
  PointD from = first;
  const auto addEdge = [&](PointD to) {
    const bool isOfUse = std::min(from.y, to.y) <= box.bottom && std::max(from.y, to.y) >= box.top &&
                         std::min(from.x, to.x) <= box.right;
    if (isOfUse) edges_.push_back({from, to});
    from = to;
  };
  while (points.Next(point)) {
    const PointD to = camera.MapToScreenF(point);
    if (std::abs(to.x - from.x) + std::abs(to.y - from.y) >= kShortestEdge) addEdge(to);
  }
  addEdge(first);
  if (edges_.size() > (outlines_.empty() ? 0 : outlines_.back())) outlines_.push_back(edges_.size());
}

bool CoveredLand::Covers(PointD place) const {
  size_t i = 0;
  for (const size_t end : outlines_) {
    bool isInside = false;
    for (; i < end; ++i) {
      const auto& [a, b] = edges_[i];
      if ((a.y > place.y) == (b.y > place.y)) continue;
      isInside ^= a.x + (place.y - a.y) / (b.y - a.y) * (b.x - a.x) < place.x;
    }
    if (isInside) return true;
  }
  return false;
}

bool CoveredLand::IsNearEdge(std::span<const ClipPoint> line) const {
  MapRect box = kNoBounds;
  for (const ClipPoint p : line) box.Extend(p.x, p.y);
  const PointD low = ToPixels({box.left, box.top}), high = ToPixels({box.right, box.bottom});
  return std::ranges::any_of(edges_, [&](const Edge& edge) {
    return std::min(edge.from.x, edge.to.x) <= high.x && std::max(edge.from.x, edge.to.x) >= low.x &&
           std::min(edge.from.y, edge.to.y) <= high.y && std::max(edge.from.y, edge.to.y) >= low.y;
  });
}

void CoveredLand::FindCrossings(PointD from, PointD to) {
  crossings_.assign({0, 1});
  for (const Edge& edge : edges_) {
    const double a = Side(edge.from, edge.to, from), b = Side(edge.from, edge.to, to);
    if ((a > 0) == (b > 0) || (Side(from, to, edge.from) > 0) == (Side(from, to, edge.to) > 0)) continue;
    crossings_.push_back(a / (a - b));
  }
  std::ranges::sort(crossings_);
}

ClippedShape CoveredLand::CutOut(const ClippedShape& lines) {
  points_.clear();
  sizes_.clear();
  starts_.clear();
  const bool isMeasured = !lines.starts.empty();
  size_t index = 0;
  ForEachPart(lines, [&](std::span<const ClipPoint> line) { AddRest(line, isMeasured ? lines.starts[index++] : 0); });
  return {points_, sizes_, isMeasured ? std::span<const double>(starts_) : std::span<const double>()};
}

void CoveredLand::AddRest(std::span<const ClipPoint> line, double start) {
  if (!IsNearEdge(line)) {
    if (Covers(ToPixels(line.front()))) return;
    points_.insert(points_.end(), line.begin(), line.end());
    sizes_.push_back(static_cast<uint32_t>(line.size()));
    starts_.push_back(start);
    return;
  }
  size_t begin = points_.size();
  const auto endPart = [&] {
    if (points_.size() > begin) sizes_.push_back(static_cast<uint32_t>(points_.size() - begin));
    begin = points_.size();
  };
  for (size_t i = 1; i < line.size(); ++i) {
    const double length = std::hypot(1.0 * line[i].x - line[i - 1].x, 1.0 * line[i].y - line[i - 1].y);
    FindCrossings(ToPixels(line[i - 1]), ToPixels(line[i]));
    for (size_t k = 1; k < crossings_.size(); ++k) {
      const ClipPoint from = Between(line[i - 1], line[i], crossings_[k - 1]);
      const ClipPoint to = Between(line[i - 1], line[i], crossings_[k]);
      if (Covers({(from.x + to.x) / 16.0, (from.y + to.y) / 16.0})) {
        endPart();
        continue;
      }
      if (points_.size() == begin) {
        points_.push_back(from);
        starts_.push_back(start + length * crossings_[k - 1]);
      }
      points_.push_back(to);
    }
    start += length;
  }
  endPart();
}
