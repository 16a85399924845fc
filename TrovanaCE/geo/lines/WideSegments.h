// The four corners of a segment that has a width.
//
// With u the segment's direction on the screen, "left" is (-uy, ux) and "right" (uy, -ux). Corners come in the order
// start, start, end, end, so that 1 to 2 and 3 to 0 are the long sides.
#pragma once

#include <array>
#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "geo/Directions.h"

using SegmentQuad = std::array<ScreenPoint, 4>;

// How much of a width remains along each axis of the screen: a tilted view squeezes lines that run across it.
struct WidthScale {
  double vertical = 1.0;    // for a segment that runs up or down
  double horizontal = 1.0;  // for one that runs sideways
};

// The width as it appears in this direction.
int32_t ScaleWidth(const Direction& direction, const WidthScale& scale, int32_t width);

// Points, widths and corners in pixels; each end reaches one pixel further. A line that starts thinner than 3 pixels is
// 2 pixels wide all along.
SegmentQuad WideSegmentQuad(const Direction& direction, ScreenPoint from, ScreenPoint to, int32_t fromWidth,
                            int32_t toWidth, const WidthScale& fromScale = {}, const WidthScale& toScale = {});

// Points and corners in eighths of a pixel, widths in pixels; the ends are drawn in by one pixel. Left comes first.
SegmentQuad FixedLineQuad(const Direction& direction, ScreenPoint from, ScreenPoint to, int32_t fromWidth,
                          int32_t toWidth);

// One unit for points and width; both ends reach half the width further. The factor, 16 bits below the point, squeezes
// the parts of the corners that go with the direction's a.
SegmentQuad FixedLineOffset(const Direction& direction, int32_t factor16, ScreenPoint from, ScreenPoint to,
                            int32_t width);
