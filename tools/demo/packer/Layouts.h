// Brings an expanded layout into the form that the program loads.
#pragma once

#include "packer/SkinNode.h"

// Names the layout for the orientation, turns lengths in "u" into shares of the screen, lets cells without a size take
// the room that is left, and gives the children of each cell one tag. The screen is the "orientation" element.
SkinNode FinishLayout(SkinNode layout, const SkinNode& screen);
