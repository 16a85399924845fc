// Colours for speeds: red where traffic crawls, green where it flows, grey where it stands. Colours are 0x00BBGGRR.
#pragma once

#include <cstdint>

uint32_t AbsoluteSpeedColour(int speedKmh);
uint32_t RelativeSpeedColour(int percent);  // of the free speed

// The absolute colour, at night half as light. A speed outside 0..127 is noted in the error log and taken as 127.
uint32_t SpeedColour(int speedKmh, bool day);
// What stands behind texts on such lines.
uint32_t LabelHaloColour(bool day);
