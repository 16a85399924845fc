// Lines that lie beside their object, dashed lines, and wide segments on the ground of a tilted view.
//
// Points are pixels, in a tilted view flat ones. Wide segments are drawn in the graphics' current colour, with smooth edges
// when these are on. Core thread only.
#pragma once

#include <span>
#include <vector>

#include "geo/lines/Polylines.h"

class MapOutputDevice;
class TrPerspective;
class jGraphics;

// Moves a line sideways, to the right of its way for a positive distance. `moved` gets at most two points for each one, and
// none for a line without length.
void OffsetPolyline(std::span<const PointD> line, double distance, std::vector<PointD>& moved);

// The pattern is dash, gap, dash... in pixels, and begins anew with each line. In a tilted view the width is half of what
// it is in a flat one.
void DrawDashedPolyline(MapOutputDevice& device, const TrPerspective& perspective, std::span<const PointD> line,
                        std::span<const double> pattern, double width);

// Draws a segment with chamfered ends that reach half a width further, so that segments join.
void DrawThickSegment3D(jGraphics& graphics, const TrPerspective& perspective, PointD from, PointD to,
                        double halfWidth);
