// What a view covers: one box or, across the date line, two.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "TrUtils/Geo.h"
#include "TrUtils/MapTypes.h"
#include "geo/camera/TrCamera.h"

// A box of twice the radius, which may run past the date line.
inline MapRegion RegionAround(MapPoint centre, double radiusM, double cosLat) {
  const MapRect box = MapBoxAround(centre, radiusM, cosLat);  // cut at the date line
  const int64_t halfWidth = std::max(int64_t{box.right} - centre.x, int64_t{centre.x} - box.left);
  const int64_t left = centre.x - halfWidth + (centre.x - halfWidth < INT32_MIN ? int64_t{1} << 32 : 0);
  return {left, box.top, left + 2 * halfWidth, box.bottom};
}

class ViewBoxes {
public:
  explicit ViewBoxes(const MapRegion& view) {
    const auto limit = [](int64_t value) {
      return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
    };
    boxes_[0] = {limit(view.left), limit(view.top), limit(view.right), limit(view.bottom)};
    if (view.right <= INT32_MAX) return;
    boxes_[1] = {INT32_MIN, boxes_[0].top, limit(view.right - (int64_t{1} << 32)), boxes_[0].bottom};
    count_ = 2;
  }

  const MapRect* begin() const { return boxes_.data(); }
  const MapRect* end() const { return boxes_.data() + count_; }
  size_t size() const { return count_; }

  // True when a box overlaps the rectangle. Sharing only an edge doesn't count.
  bool Touch(const MapRect& rect) const {
    return rect.Overlaps(boxes_[0]) || (count_ == 2 && rect.Overlaps(boxes_[1]));
  }

private:
  std::array<MapRect, 2> boxes_;
  size_t count_ = 1;
};
