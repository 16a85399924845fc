// The faces whose characters are pictures.
#pragma once

#include "fonts/FontFile.h"

// Signs on the map: drawn around the point that they mark, whatever the alignment.
FontFace MapSymbolFace();
// Battery and phone: drawn around the middle of a cell.
FontFace PhoneFace();

// The program's halo: so much room is kept around a text.
constexpr double kHaloUnits = 18;
