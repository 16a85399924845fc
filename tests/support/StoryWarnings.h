// The words of a story for signs and cameras.
#pragma once

#include "mapdata/objects/ObjectLayers.h"
#include "support/Story.h"

struct RoadsideObject {
  std::u16string_view acronym;
  GeoPoint at;
  std::vector<AttributeValue> attributes = {};
};
// They become the user's own of that layer. Own cameras hide those of the charts.
void PutObjects(Story& story, ObjectLayer layer, const std::vector<RoadsideObject>& objects);
