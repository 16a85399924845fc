// Lists of points in few bytes, as charts and the atlas store their outlines: coordinates lose their lowest bits, and
// each point is stored as its distance from the one before. Points that become equal to their neighbour are dropped.
//
//   u32 size of the whole list   u32 width of a full coordinate in bytes   u16 number of points   u16 bits dropped
//   the first point in full, then x and y of each further one: one byte for a distance below 63, two below 8191 with
//   the high one first, else 0xC0 and the full coordinate
//
// A list that is cut off, or whose size is not the one it states, reads as empty. Any thread may call.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"

class PackedPoints {
public:
  // Returns no bytes for no points or more than 65535. The list may hold fewer points than were given; Count tells how
  // many.
  static std::vector<uint8_t> Encode(std::span<const MapPoint> points, unsigned droppedBits);
  // False, and no points, when the list can't be read to its end.
  static bool Decode(std::span<const uint8_t> packed, std::vector<MapPoint>& points);
  static size_t Count(std::span<const uint8_t> packed) { return PackedPoints(packed).left_; }

  // Reads a list point by point, without storage.
  explicit PackedPoints(std::span<const uint8_t> packed);
  bool Next(MapPoint& point);

private:
  bool ReadFull(uint32_t& value);
  bool ReadNext(uint32_t& value);

  std::span<const uint8_t> rest_;
  size_t left_ = 0;
  unsigned droppedBits_ = 0;
  bool first_ = true;
  uint32_t x_ = 0;  // without the dropped bits
  uint32_t y_ = 0;
};

// Returns 0 for a point outside, 1 on a corner, 2 on an edge, and another value inside. The ring is implicitly closed.
int CoveragePolygonContains(std::span<const uint8_t> packed, MapPoint point);
// Whether a corner of the line lies in the box, edges included, or a segment meets it. A ring around the whole box does
// not touch it.
bool CoverageTouchesRect(std::span<const uint8_t> packed, const MapRect& rect);
