// The editor of one of the user's own objects: its name, its kind, and the attributes that the dictionary has for that kind.
//
// The layer changes only when the user saves or deletes. A change that the layer refuses or can't write leaves the old
// object as it was, and the user is told. Core thread only.
#pragma once

#include "mapdata/objects/ObjectLayers.h"

class TrDialog;

// With editName the keyboard for the name opens first, and a new name is saved before the editor opens.
void RunEditPoiDialog(TrDialog* owner, ObjectLayer layer, ObjectHandle object, bool editName);
// Asks for the name of a new object at the point, and then opens the editor.
void RunNewPoiDialog(TrDialog* owner, ObjectLayer layer, GeoPoint point);
