#include "View/scene/ScanFill.h"

bool IsYMonotone(std::span<const ScreenPoint> ring) {
  if (ring.size() <= 3) return true;
  // Such a ring changes between falling and rising twice at most.
  int turns = 0, way = 0;
  int32_t y = ring.back().y;
  for (const ScreenPoint point : ring) {
    const int now = (point.y > y) - (point.y < y);
    turns += now * way < 0;
    if (now != 0) way = now;
    y = point.y;
  }
  return turns <= 2;
}

void PolygonScanner::FindCrossings(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes,
                                   const MapRect& clip) {
  crossings_.clear();
  for (size_t i = 0; !points.empty(); ++i) {
    const std::span<const ScreenPoint> ring = i < sizes.size() ? points.first(sizes[i]) : points;
    points = points.subspan(ring.size());
    for (size_t k = 0; k < ring.size(); ++k) {
      ScreenPoint upper = ring[k], lower = ring[k + 1 < ring.size() ? k + 1 : 0];
      if (upper.y > lower.y) std::swap(upper, lower);
      const int first = std::max(upper.y, clip.top), end = std::min(lower.y, clip.bottom);
      if (first >= end) continue;
      ScanEdge edge(upper, lower, first);
      for (int y = first; y < end; ++y) crossings_.push_back({edge.Next(), y});
    }
  }
  std::ranges::sort(crossings_, {}, [](ScreenPoint p) { return (int64_t{p.y} << 32) + p.x; });
}
