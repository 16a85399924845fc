// Names for the demo country, in the two languages of its people: one writes with Latin letters, one with Cyrillic ones.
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

// Of a place of this class, which lies in a street. Empty when it goes without.
std::u16string PlaceName(bool isCyrillic, std::string_view acronym, uint32_t number, std::u16string_view street);

}  // namespace demo
