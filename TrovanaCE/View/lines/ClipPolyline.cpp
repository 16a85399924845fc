#include "View/lines/ClipPolyline.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>

#include "geo/lines/Polylines.h"

namespace {

// On which sides of the box a point lies outside.
constexpr unsigned kLeft = 1, kRight = 2, kAbove = 4, kBelow = 8;

unsigned Outcode(const MapRect& box, ClipPoint p) {
  return (p.x < box.left) * kLeft | (p.x > box.right) * kRight | (p.y < box.top) * kAbove | (p.y > box.bottom) * kBelow;
}

// Of an outcode that isn't 0.
int SectorOf(unsigned code) {
  static constexpr int8_t kSectors[] = {kInsideBox, 1, 5, kInsideBox, 7, 0, 6, kInsideBox, 3, 2, 4};
  return kSectors[code];
}

// Where a segment passes `at` on one axis, as its place on the other. To the nearest, and the same from both ends.
int32_t Crossing(double from, double to, double acrossFrom, double acrossTo, double at) {
  return static_cast<int32_t>(std::floor(from + (to - from) * (at - acrossFrom) / (acrossTo - acrossFrom) + 0.5));
}

// To the border that the code names first.
ClipPoint MoveToBorder(const MapRect& box, unsigned code, ClipPoint from, ClipPoint to) {
  if (code & (kLeft | kRight)) {
    const int32_t x = code & kLeft ? box.left : box.right;
    return {x, Crossing(from.y, to.y, from.x, to.x, x), Crossing(from.z, to.z, from.x, to.x, x)};
  }
  const int32_t y = code & kAbove ? box.top : box.bottom;
  return {Crossing(from.x, to.x, from.y, to.y, y), y, Crossing(from.z, to.z, from.y, to.y, y)};
}

}  // namespace

void ClipPoints::Grow(size_t room) {
  room_ = std::max({room, room_ * 2, size_t{1024}});
  auto points = std::make_unique<ClipPoint[]>(room_);
  std::copy_n(points_.get(), size_, points.get());
  points_ = std::move(points);
}

int ClipSector(const MapRect& box, ClipPoint p) {
  const unsigned code = Outcode(box, p);
  if (code != 0) return SectorOf(code);
  return SectorOf((p.x == box.left) * kLeft | (p.x == box.right) * kRight | (p.y == box.top) * kAbove |
                  (p.y == box.bottom) * kBelow);
}

int ClipSectorTurn(const MapRect& box, ClipPoint from, ClipPoint to) {
  const int turn = (ClipSector(box, to) - ClipSector(box, from) + 12) % 8 - 4;
  if (turn != -4) return turn;
  // Between opposite corners the way passes the box on either side.
  const double x = std::midpoint<double>(box.left, box.right), y = std::midpoint<double>(box.top, box.bottom);
  const PointD way = {static_cast<double>(to.x) - from.x, static_cast<double>(to.y) - from.y};
  return (x - from.x) * way.y > (y - from.y) * way.x ? 4 : -4;
}

bool ClipSegmentToRect(const MapRect& box, ClipPoint& from, ClipPoint& to) {
  const ClipPoint start = from, end = to;
  unsigned fromCode = Outcode(box, from), toCode = Outcode(box, to);
  // Places on the border come from the whole segment, never from an end that was moved: so it keeps its direction.
  // Two moves take an end there; close to a corner rounding may ask for another.
  for (int moves = 0; (fromCode | toCode) != 0 && moves < 6; ++moves) {
    if (fromCode & toCode) return false;
    ClipPoint& moved = fromCode ? from : to;
    unsigned& code = fromCode ? fromCode : toCode;
    moved = MoveToBorder(box, code, start, end);
    code = Outcode(box, moved);
  }
  for (ClipPoint* p : {&from, &to}) {
    p->x = std::clamp(p->x, box.left, box.right);
    p->y = std::clamp(p->y, box.top, box.bottom);
  }
  return true;
}

void ClipPolylineToRect(const MapRect& box, std::span<const ClipPoint> line, std::vector<ClipRun>& runs,
                        ClipPoints& points) {
  assert(!line.empty());
  const auto size = [&points] { return static_cast<uint32_t>(points.size()); };
  int turn = 0;
  uint32_t begin = size(), segment = 0, beginSegment = 0;
  ClipPoint previous = line[0];
  unsigned previousCode = Outcode(box, previous);
  if (previousCode == 0) points.Add(previous);
  for (const ClipPoint point : line.subspan(1)) {
    const unsigned code = Outcode(box, point);
    ClipPoint from = previous, to = point;
    if ((previousCode | code) == 0) {
      points.Add(point);
    } else if (!(previousCode & code) && ClipSegmentToRect(box, from, to)) {
      if (previousCode != 0) {
        turn += ClipSectorTurn(box, previous, from);
        points.Add(from);
        beginSegment = segment;
      }
      points.Add(to);
      if (code != 0) {
        runs.push_back({turn, begin, size(), beginSegment});
        begin = size();
        turn = ClipSectorTurn(box, to, point);
      }
    } else if (code != previousCode) {
      turn += ClipSectorTurn(box, previous, point);
    }
    previous = point;
    previousCode = code;
    ++segment;
  }
  if (previousCode == 0) {
    runs.push_back({turn, begin, size(), beginSegment});
    turn = 0;
  }
  runs.push_back({turn, size(), size()});
}

void ClipWalkCorners(const MapRect& box, ClipPoint from, ClipPoint to, int turn, ClipPoints& points) {
  const int first = ClipSector(box, from), last = ClipSector(box, to);
  if (first == kInsideBox || last == kInsideBox) return;
  // An outline with a gap in it ends up beside the place where it goes on.
  int end = first + turn;
  end += ((last - end) % 8 + 12) % 8 - 4;
  const ClipPoint corners[] = {
      {box.left, box.top}, {box.left, box.bottom}, {box.right, box.bottom}, {box.right, box.top}};
  const int step = end > first ? 2 : -2;
  for (int at = first + (first % 2 == 0 ? step : step / 2); step > 0 ? at < end : at > end; at += step) {
    points.Add(corners[(at / 2) & 3]);
  }
}
