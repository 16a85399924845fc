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
#include <memory>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"

struct ClipPoint {
  int32_t x = 0;
  int32_t y = 0;
  int32_t z = 0;  // the height

  bool operator==(const ClipPoint&) const = default;
};

// A growing buffer of points that doesn't initialise its memory. A caller reserves room, writes there and sets the
// size.
class ClipPoints {
public:
  size_t size() const { return size_; }
  ClipPoint* data() { return points_.get(); }
  const ClipPoint* data() const { return points_.get(); }
  ClipPoint& operator[](size_t i) { return points_[i]; }
  const ClipPoint& operator[](size_t i) const { return points_[i]; }
  ClipPoint& back() { return points_[size_ - 1]; }

  void Truncate(size_t size) { size_ = size; }
  ClipPoint* Reserve(size_t count) {
    if (size_ + count > room_) Grow(size_ + count);
    return points_.get() + size_;
  }
  void SetEnd(const ClipPoint* end) { size_ = static_cast<size_t>(end - points_.get()); }
  void Add(ClipPoint point) {
    *Reserve(1) = point;
    ++size_;
  }

private:
  void Grow(size_t room);

  std::unique_ptr<ClipPoint[]> points_;
  size_t size_ = 0;
  size_t room_ = 0;
};

// Points begin..end - 1 of the line's points, and how far the line turned about the box since the run before, against the
// clock. Each line ends with a run without points: what comes after the last visible one.
struct ClipRun {
  int32_t turn = 0;
  uint32_t begin = 0;
  uint32_t end = 0;
  uint32_t segment = 0;  // of the whole line, the one that the run begins on
};

constexpr int kInsideBox = -1;
int ClipSector(const MapRect& box, ClipPoint point);
// Returns how far a straight segment turns about the box. Its ends lie outside the box or on its border.
int ClipSectorTurn(const MapRect& box, ClipPoint from, ClipPoint to);

// Moves the ends that lie outside onto the border. False when nothing of the segment is inside.
bool ClipSegmentToRect(const MapRect& box, ClipPoint& from, ClipPoint& to);

// Appends the runs and their points. The box must have an area, and the line at least one point.
void ClipPolylineToRect(const MapRect& box, std::span<const ClipPoint> line, std::vector<ClipRun>& runs,
                        ClipPoints& points);

// Appends the corners that lie on the way along the border from one point of it to another, after this turn.
void ClipWalkCorners(const MapRect& box, ClipPoint from, ClipPoint to, int turn, ClipPoints& points);
