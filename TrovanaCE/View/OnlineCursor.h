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

  // What lies in a rectangle of the flat picture, and a little beyond; in the tilted view only as many rows ahead as are
  // given. Signs and cameras may have rectangles of their own. Answers how many cells there are to look at.
  size_t SetQuery(const TrCamera& camera, const MapRect& screen, int32_t farRows = -1, const MapRect* signs = nullptr,
                  const MapRect* cameras = nullptr);
  size_t SetQueryBoxes(const LayerRegions& regions);

  // To the next cell that has objects. It may lie only partly in view.
  bool NextLayer();
  const LayerCell& Layer() const { return cells_[next_ - 1]; }
  std::span<const ObjectGroup> GetCodeGroups() const { return layers_.GetCellGroups(Layer()); }

  // To the next object that lies in its region, of the cell or of all that are left.
  bool NextLayerObject();
  bool NextObject();
  // Until the next step or query.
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
