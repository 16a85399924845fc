// What the skin needs to know of the screen. Each call reads the screen's present size. Core thread only.
#pragma once

#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"

// Returns the folder of the images that suit the screen's pixel count: "day", "day_1.5x", "day_2x", "day_3x" or
// "day_4x".
std::u16string_view GetPaletteForScreen();
MapRect GetScreenRect();
// Returns "hor" on a screen that is wider than high, else "vert".
std::u16string_view GetOrientationName();
// Returns the name of a layout's variant for the screen's orientation, such as "list_hor" or "list_vert".
std::u16string GetLayoutVariantName(std::u16string_view layout);
