#include "View/OnlineCursor.h"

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
    std::array<MapPoint, 5> ground;
    for (size_t i = 0; i < ground.size(); ++i) ground[i] = camera.ScreenToMap(area[i % area.size()]);
    std::erase_if(cells_,
                  [&](const LayerCell& cell) { return !RectTouchesPolygon(layers_.GetCellRect(cell), ground); });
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
