// The skin's icons for kinds of places, in the size that suits the screen. Core thread only.
#pragma once

#include <map>
#include <string>
#include <string_view>

// Returns the screen's size class by its number of pixels, from 0 for the smallest screens to 3.
int GetPictureSizeClass();

// The images' names by the acronyms of categories and classes.
using PoiIconTable = std::map<std::u16string, std::u16string, std::less<>>;
// It is read from the item list "POI" of the skin's menu "marker" when it is first needed. Empty without that list.
const PoiIconTable& GetPoiIconTable();
void ForgetPoiIconTable();  // Call this when the skin is unloaded.
// The name by which the image container knows the icon; empty when the table has none.
std::u16string GetPoiIconKey(std::u16string_view acronym);
