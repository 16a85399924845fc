// Runs the actions on a place that the user has picked on the map or in a search. Core thread only.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/PlaceRecords.h"
#include "mapdata/objects/ObjectLayers.h"

class TrDialog;

namespace PointActions {

// These four also move the map to the place. A finish or a via point becomes the newest of the recent places.
void DoSetStart(const PlaceRef& place);
void DoSetFinish(const PlaceRef& place);
void DoSetVia(const PlaceRef& place);
void DoShow(const PlaceRef& place);  // It puts a marker on the place.
void DoHide();                       // It removes all markers.

// Asks first; false when the user declines.
bool AskAddBookmark(const PlaceRef& place, const MapObjectSet* set);
// An object of the set keeps its class and attributes; any other place gets its name and address. The user may edit the
// new bookmark at once.
void AddBookmark(const PlaceRef& place, const MapObjectSet* set);

// Runs the action that the skin names, such as "SetFinish". False for any other word, and for a declined bookmark.
bool Execute(std::u16string_view action, const PlaceRef& place, const MapObjectSet* set);

// The menu of a place, and that of the point where the finger was. Both are true when the user went back.
bool ContextMenu(const PlaceRef& place, const MapObjectSet* set, std::u16string_view screenName);
bool CursorMenu(const PlaceRef& place, const MapObjectSet* set, std::u16string_view screenName);
// Opens the "more" menu of the map's panel. True when an action ran.
bool ClickActionsMenu(TrDialog* owner, const PlaceRef& place);

// The editor of the user's own objects lies in a higher library, which sets this hook. It may be empty.
using PoiEditor = std::function<void(TrDialog* owner, ObjectLayer layer, ObjectHandle object, bool isNew)>;
PoiEditor& EditPoiHook();

}  // namespace PointActions
