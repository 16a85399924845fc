// Walks the places, traffic signs and speed cameras of a view, or of the ground around the car: those of all charts and the
// user's own. Core thread only.
//
//   TrViewAux cursor(layers);
//   cursor.SetQueryBoxes(regions);
//   while (cursor.NextLayer()) {
//     while (cursor.NextLayerObject()) Draw(cursor.Object());
//   }
//
// A cell of a layer can be passed over without reading its objects, by the classes that it has.
#pragma once

#include <vector>

#include "mapdata/objects/ObjectLayers.h"

class TrViewAux {
public:
  explicit TrViewAux(ObjectLayers& layers) : layers_(layers) {}

  // Selects the objects in and just around a rectangle of the flat picture; in a tilted view only up to `farRows`
  // ahead. Signs and cameras may have rectangles of their own. Returns the number of cells to visit.
  size_t SetQuery(const TrCamera& camera, const MapRect& screen, int32_t farRows = -1, const MapRect* signs = nullptr,
                  const MapRect* cameras = nullptr);
  size_t SetQueryBoxes(const LayerRegions& regions);

  // Advances to the next cell that has objects. The cell may lie only partly in view.
  bool NextLayer();
  const LayerCell& Layer() const { return cells_[next_ - 1]; }
  std::span<const ObjectGroup> GetCodeGroups() const { return layers_.GetCellGroups(Layer()); }

  // These advance to the next object inside its region, in the current cell or in all remaining cells.
  bool NextLayerObject();
  bool NextObject();
  // The object is valid until the cursor advances or gets a new query.
  ShownObject& Object() const { return objects_[nextObject_ - 1]; }
  ObjectRef Ref() const { return {Layer().layer, Layer().chart, Object().object}; }

private:
  ObjectLayers& layers_;
  LayerRegions regions_;
  std::vector<LayerCell> cells_;
  size_t next_ = 0;
  std::span<ShownObject> objects_;  // of the cell, once they are needed
  size_t nextObject_ = 0;
  bool isRead_ = false;
};
