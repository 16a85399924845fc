// The five searches as commands of the application. Each lends the map to its page, goes on to the search for places
// when the user asks for those around the result, and gives the map back.
//
// They return false when the user went back, so that the menu that led there shows again. Core thread only.
#pragma once

#include <functional>
#include <optional>

#include "core/PlaceRecords.h"

class SearchPOIPage;
class SearchPage;
class TrDialog;

bool ShowAddressSearch(TrDialog* owner);
bool ShowPoiSearch(TrDialog* owner);
bool ShowCoordsSearch(TrDialog* owner);
bool ShowBookmarksSearch(TrDialog* owner);
bool ShowSearchHistory(TrDialog* owner);

// ---- Their steps, for callers that set up pages of their own. A page runs only while the map is borrowed.
bool WithBorrowedMap(const std::function<bool()>& search);
// The page may send the user to pick an address to search around, and comes back afterwards.
bool RunPoiPage(SearchPOIPage& places);
// Going back from the places around its result shows the page again.
using PlacesAround = PlaceInfo (*)(const SearchPage&);
bool RunWithPlacesAround(SearchPage& page, SearchPOIPage& places, PlacesAround around);
PlaceInfo AroundResult(const SearchPage& page);
PlaceInfo AroundAddress(const SearchPage& page);

// Returns a search for places around the address. The less exact the address, the wider the search. Returns nothing
// while no address is chosen.
std::optional<PlaceInfo> MakePoiWhereFromAddress(const AddressSearchState& address);
