// Generates the names of the demo country in its two languages, of which one uses Latin letters and the other Cyrillic.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace demo {

// Each number gives another name.
std::u16string TownName(bool isCyrillic, uint32_t number);
std::u16string StreetName(bool isCyrillic, uint32_t number);
std::u16string MainStreetName(bool isCyrillic, uint32_t number);
std::u16string WoodName(bool isCyrillic, uint32_t number);
std::u16string ParkName(bool isCyrillic);
std::u16string SquareName(bool isCyrillic);

// Returns a name for a place of this class in this street. It is empty for a class that has no names.
std::u16string PlaceName(bool isCyrillic, std::string_view acronym, uint32_t number, std::u16string_view street);

}  // namespace demo
