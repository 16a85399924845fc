// Generates the names of the demo country in its two languages, of which one uses Latin letters and the other Cyrillic.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace demo {

// Each number gives another name, but the many roads between the towns share theirs.
std::u16string TownName(bool isCyrillic, uint32_t number);
std::u16string StreetName(bool isCyrillic, uint32_t number);
std::u16string MainStreetName(bool isCyrillic, uint32_t number);
std::u16string HighwayName(bool isCyrillic, uint16_t route);
std::u16string CountryRoadName(bool isCyrillic, uint32_t number);
std::u16string WoodName(bool isCyrillic, uint32_t number);
std::u16string ParkName(bool isCyrillic);
std::u16string SquareName(bool isCyrillic);

// Returns a name for a place of this class. It is short, since it stands among the names of streets.
std::u16string PlaceName(bool isCyrillic, std::string_view acronym, uint32_t number);

}  // namespace demo
