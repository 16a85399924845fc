// Colours for speeds: red where traffic crawls, green where it flows, grey where it stands. Colours are 0x00BBGGRR.
#pragma once

#include <cstdint>

uint32_t AbsoluteSpeedColour(int speedKmh);
uint32_t RelativeSpeedColour(int percent);  // of the free speed

// Returns the colour for an absolute speed, half as bright at night. A speed outside 0..127 is logged and taken as 127.
uint32_t SpeedColour(int speedKmh, bool day);
// Returns the colour of the halo behind texts on traffic lines.
uint32_t LabelHaloColour(bool day);
