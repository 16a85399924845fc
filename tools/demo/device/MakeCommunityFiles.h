// Writes the tables of the demo server's community: a friend who drives about the capital, some road reports, an
// advertised place, a news item and the taxi's tariffs. None of them makes the program open a dialog unasked.
#pragma once

#include <string>

#include "country/Country.h"

// The folder ends with its separator.
bool WriteCommunityFiles(const demo::Country& country, const std::u16string& folder);
