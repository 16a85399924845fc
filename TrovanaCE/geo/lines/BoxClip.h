// Clipping to a box, for what is drawn point by point: the visible parts of a line, handed out while it is fed in, and
// polygons cut along straight lines.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

// The part of one segment that lies in the box. A value, such as a height, may go with each point.
struct VisibleSegment {
  PointD from;
  PointD to;
  int16_t fromValue = 0;
  int16_t toValue = 0;
};

class SegmentEmitter {
public:
  explicit SegmentEmitter(const MapRect& box) : box_(box) {}

  // Returns true when part of the segment from the previous point lies in the box, edges included. It is always false
  // for the first point.
  bool AddPoint(PointD point, VisibleSegment& visible) { return AddPointValued(point, 0, visible); }
  bool AddPointValued(PointD point, int16_t value, VisibleSegment& visible);

private:
  MapRect box_;
  bool started_ = false;
  PointD previous_;
  int16_t previousValue_ = 0;
};

// What lies to the right of a line through the point, seen along the direction with y up; the line itself is included.
struct HalfPlane {
  ScreenPoint point;
  ScreenPoint direction;
};

// The polygon is implicitly closed. `clipped` must not be the polygon's own storage.
void ClipPolygonHalfPlane(std::span<const ScreenPoint> polygon, const HalfPlane& plane,
                          std::vector<ScreenPoint>& clipped);
// Clips in place, and returns false when no area is left. The spare vector is scratch space, which the caller keeps to
// avoid allocating in the next frame.
bool ClipPolygonToRect(std::vector<ScreenPoint>& polygon, const MapRect& rect, std::vector<ScreenPoint>& spare);
