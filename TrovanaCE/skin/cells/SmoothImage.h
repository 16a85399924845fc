// Draws an image smaller than it is, or just as large. Each pixel is the mean of those that it stands for, so thin
// lines stay smooth on a screen of any size. The shrunk pixels are kept for as long as the image lives, which must not
// change meanwhile; so a repeated paint allocates nothing. Core thread only.
#pragma once

#include <memory>

#include "TrUtils/MapTypes.h"

class jBitmap;
class jGraphics;

// The rectangle must be no larger than the image. The opacity is 0 to 256.
void DrawImageShrunk(jGraphics& g, const MapRect& rect, const std::shared_ptr<jBitmap>& image, int opacity);
