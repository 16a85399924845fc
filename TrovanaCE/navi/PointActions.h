// What can be done with a place that the user has picked, on the map or in a search. Core thread only.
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
void DoShow(const PlaceRef& place);  // with a marker
void DoHide();                       // all markers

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
// The menu that the map's panel has for more. True when an action ran.
bool ClickActionsMenu(TrDialog* owner, const PlaceRef& place);

// "Central Station (exit 2)" becomes "Central Station".
std::u16string StripParenSuffix(std::u16string_view text);

// The screens on which the user edits an object of their own lie above this library. Empty while there are none.
using PoiEditor = std::function<void(TrDialog* owner, ObjectLayer layer, ObjectHandle object, bool isNew)>;
PoiEditor& EditPoiHook();

}  // namespace PointActions
