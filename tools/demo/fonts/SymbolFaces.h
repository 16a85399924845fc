// Makes the font faces whose characters are symbols.
#pragma once

#include "fonts/FontFile.h"

// A map symbol is centred on the point that it marks, whatever the alignment.
FontFace MapSymbolFace();
// The battery and phone symbols are centred in their character cell.
FontFace PhoneFace();

// This is the width of the halo around a glyph, in grid units.
constexpr double kHaloUnits = 18;
