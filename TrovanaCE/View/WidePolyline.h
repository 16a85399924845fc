// Wide lines in one colour, written straight to the pixels: no smooth edges, no blending, and each turn is closed by a
// bevel. The quick way to draw what lies between hairlines and the roads of jPolygonBatch.
//
// Coordinates and widths may be absurd: what is outside the clip costs next to nothing. Nothing allocates.
#pragma once

#include <cstdint>
#include <span>

#include "TrUtils/MapTypes.h"
#include "geo/Polylines.h"

class TrPerspective;
class jGraphics;

// Pixels. Colours are 0x00BBGGRR.
void DrawThickPolyline(jGraphics& graphics, std::span<const ScreenPoint> line, int width, uint32_t color);
// Only the borders of the same shape, one pixel wide.
void OutlineThickPolyline(jGraphics& graphics, std::span<const ScreenPoint> line, int width, uint32_t color);
// On the ground of a tilted view: points and width are flat pixels.
void DrawThickPolyline3D(jGraphics& graphics, const TrPerspective& perspective, std::span<const PointD> line,
                         double width, uint32_t color, bool outline = false);
