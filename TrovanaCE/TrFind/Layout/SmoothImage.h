// Draws an image smaller than it is. Each pixel is the mean of those that it stands for, so thin lines stay smooth on a
// screen of any size. It allocates nothing.
#pragma once

#include "TrUtils/MapTypes.h"

class jBitmap;
class jGraphics;

// The rectangle must be no larger than the image. The opacity is 0 to 256.
void DrawImageShrunk(jGraphics& g, const MapRect& rect, const jBitmap& image, int opacity);
