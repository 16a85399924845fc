#include "View/places/OnlineCursor.h"

#include <array>

#include "TrUtils/Geo.h"

namespace {

constexpr int32_t kMargin = 3;  // pixels

MapRegion RegionOf(const TrCamera& camera, const MapRect& screen) {
  return camera.ScreenRectToMapRect(
      {screen.left - kMargin, screen.top - kMargin, screen.right + kMargin, screen.bottom + kMargin});
}

// Edges don't count. The region may reach beyond the date line.
bool Contains(const MapRegion& region, MapPoint point) {
  const int64_t x = point.x + (point.x <= region.left ? int64_t{1} << 32 : 0);
  return x > region.left && x < region.right && point.y > region.top && point.y < region.bottom;
}

}  // namespace

size_t TrViewAux::SetQuery(const TrCamera& camera, const MapRect& screen, int32_t farRows, const MapRect* signs,
                           const MapRect* cameras) {
  const MapRegion region = RegionOf(camera, screen);
  SetQueryBoxes({region, signs ? RegionOf(camera, *signs) : region, cameras ? RegionOf(camera, *cameras) : region});

  TrPerspective::Quad area;
  if (camera.Perspective().VisibleArea(area, farRows)) {
    // Seen from the first corner, so that the date line lies on the other side of the world.
    const auto origin = static_cast<uint32_t>(camera.ScreenToMap(area[0]).x);
    const auto fromThere = [origin](int32_t x) { return static_cast<int32_t>(static_cast<uint32_t>(x) - origin); };
    std::array<MapPoint, 5> ground;
    for (size_t i = 0; i < ground.size(); ++i) {
      const MapPoint corner = camera.ScreenToMap(area[i % area.size()]);
      ground[i] = {fromThere(corner.x), corner.y};
    }
    std::erase_if(cells_, [&](const LayerCell& cell) {
      MapRect rect = layers_.GetCellRect(cell);
      rect.left = fromThere(rect.left);
      rect.right = fromThere(rect.right);
      return rect.left <= rect.right && !RectTouchesPolygon(rect, ground);
    });
  }
  return cells_.size();
}

size_t TrViewAux::SetQueryBoxes(const LayerRegions& regions) {
  regions_ = regions;
  layers_.CollectLayerCells(regions_, cells_);
  next_ = 0;
  objects_ = {};
  nextObject_ = 0;
  isRead_ = true;  // before the first cell there is nothing to read
  return cells_.size();
}

bool TrViewAux::NextLayer() {
  if (next_ == cells_.size()) return false;
  ++next_;
  objects_ = {};
  nextObject_ = 0;
  isRead_ = false;
  return true;
}

bool TrViewAux::NextLayerObject() {
  if (!isRead_) objects_ = layers_.GetObjects(Layer());
  isRead_ = true;
  while (nextObject_ < objects_.size()) {
    if (Contains(regions_.Of(Layer().layer), objects_[nextObject_++].at)) return true;
  }
  return false;
}

bool TrViewAux::NextObject() {
  while (!NextLayerObject()) {
    if (!NextLayer()) return false;
  }
  return true;
}
