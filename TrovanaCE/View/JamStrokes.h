// What the lines of traffic jams need to know of the map below them: how large they are and how they are stroked. Core
// thread only.
#pragma once

#include <span>

#include "TrUtils/MapTypes.h"
#include "View/MapLayer.h"
#include "mapview/geo/Polylines.h"

// For widths and letters. On large scales there is less room.
double JamSizeFactor(SizeMode mode, bool isLargeScale);

// Units of the camera's sheet in a pixel, along each axis.
PlanePoint MapUnitsPerPixel(const TrCamera& camera);
// The same at the middle of the bounds in a tilted view, where things far ahead are smaller.
PlanePoint PerspectivePixelUnits(const MapRect& bounds, const TrCamera& camera, PlanePoint unitsPerPixel);

// In the device's current colour and line width; nothing in frames that only restore.
void StrokePolylineSegments(MapOutputDevice& device, UpdateLevel level, std::span<const PointD> line);
