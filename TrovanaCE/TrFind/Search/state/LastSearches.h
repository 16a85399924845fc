// The last searches in settings.ini, so that a search page opens where the user left it, also after a restart.
//
// These only set and read the keys of the open store: the caller opens and saves it, once for all settings. A missing key
// leaves its field as it is. Core thread only.
#pragma once

#include <string_view>

#include "core/PlaceRecords.h"

constexpr std::u16string_view kPoiSearchPrefix = u"POI";
constexpr std::u16string_view kBookmarkSearchPrefix = u"BKM";

void SaveLastAddressSearch(const AddressSearchState& search);
void LoadLastAddressSearch(AddressSearchState& search);
void SaveLastPoiSearch(const PlaceInfo& search, std::u16string_view prefix);
void LoadLastPoiSearch(PlaceInfo& search, std::u16string_view prefix);
