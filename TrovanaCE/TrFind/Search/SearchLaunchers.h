// The five searches as commands of the application. Each lends the map to its page, goes on to the search for places when
// the user asks for those around the result, and gives the map back.
//
// They answer false when the user went back, so that the menu that led there shows again. Core thread only.
#pragma once

#include <optional>

#include "core/PlaceRecords.h"

class TrDialog;

bool ShowAddressSearch(TrDialog* owner);
bool ShowPoiSearch(TrDialog* owner);
bool ShowCoordsSearch(TrDialog* owner);
bool ShowBookmarksSearch(TrDialog* owner);
bool ShowSearchHistory(TrDialog* owner);

// A search for places around the address, the wider the less exact it is. Nothing while no address is chosen.
std::optional<PlaceInfo> MakePoiWhereFromAddress(const AddressSearchState& address);
