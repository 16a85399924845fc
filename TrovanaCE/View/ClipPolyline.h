// Cuts the lines of the map at a box, so that lines and areas can both be put together from what is left.
//
// A line that leaves the box and comes back may have gone about it, and then an area whose outline it is holds corners of
// the box. So what is kept of a line are its runs inside the box and, between them, how far it turned about the box. From
// that the way along the box's border follows exactly, however the outline crosses itself.
//
// All coordinates are eighths of a pixel, y down. Places around the box are counted in eighths, against the clock:
//
//     0  7  6
//     1     5      even ones are corners; the border belongs to its side
//     2  3  4
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"

struct ClipPoint {
  int32_t x = 0;
  int32_t y = 0;
  int32_t z = 0;  // the height

  bool operator==(const ClipPoint&) const = default;
};

// Points begin..end - 1 of the line's points, and how far the line turned about the box since the run before, against the
// clock. Each line ends with a run without points: what comes after the last visible one.
struct ClipRun {
  int32_t turn = 0;
  uint32_t begin = 0;
  uint32_t end = 0;
};

constexpr int kInsideBox = -1;
int ClipSector(const MapRect& box, ClipPoint point);
// From one place outside or on the border to another, on the straight way.
int ClipSectorTurn(const MapRect& box, ClipPoint from, ClipPoint to);

// Moves the ends that lie outside onto the border. False when nothing of the segment is inside.
bool ClipSegmentToRect(const MapRect& box, ClipPoint& from, ClipPoint& to);

// Appends the runs and their points. The box is none without an inside; the line has a point.
void ClipPolylineToRect(const MapRect& box, std::span<const ClipPoint> line, std::vector<ClipRun>& runs,
                        std::vector<ClipPoint>& points);

// Appends the corners that lie on the way along the border from one point of it to another, after this turn.
void ClipWalkCorners(const MapRect& box, ClipPoint from, ClipPoint to, int turn, std::vector<ClipPoint>& points);
