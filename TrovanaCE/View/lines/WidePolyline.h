// Wide lines in one colour, written straight to the pixels: no smooth edges, no blending, and each turn is closed by a
// bevel. The quick way to draw what lies between hairlines and the roads of jPolygonBatch.
//
// Coordinates and widths may be absurd: what is outside the clip costs next to nothing. Nothing allocates.
#pragma once

#include <cstdint>
#include <span>

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

class TrPerspective;
class jGraphics;

// Points and widths are in pixels. Colours are 0x00BBGGRR.
void DrawThickPolyline(jGraphics& graphics, std::span<const ScreenPoint> line, int width, uint32_t color);
// Draws only the outline of the same shape, one pixel wide.
void OutlineThickPolyline(jGraphics& graphics, std::span<const ScreenPoint> line, int width, uint32_t color);
// Draws the line on the ground of a tilted view. Points and width are pixels of the flat picture.
void DrawThickPolyline3D(jGraphics& graphics, const TrPerspective& perspective, std::span<const PointD> line,
                         double width, uint32_t color, bool outline = false);
