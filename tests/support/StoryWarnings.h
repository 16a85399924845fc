// A story step that places traffic signs and cameras.
#pragma once

#include "mapdata/objects/ObjectLayers.h"
#include "support/Story.h"

struct RoadsideObject {
  std::u16string_view acronym;
  GeoPoint at;
  std::vector<AttributeValue> attributes = {};
};
// The objects become the user's own layer of that kind. The user's cameras hide those of the charts.
void PutObjects(Story& story, ObjectLayer layer, const std::vector<RoadsideObject>& objects);
