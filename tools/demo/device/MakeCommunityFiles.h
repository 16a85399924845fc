// What the demo's own server tells of its community: a friend who drives about the capital, some road reports, an advertised
// place, a news item and the taxi's tariffs. None of it asks the user anything before they have acted.
#pragma once

#include <string>

#include "country/Country.h"

// The folder ends with its separator.
bool WriteCommunityFiles(const demo::Country& country, const std::u16string& folder);
