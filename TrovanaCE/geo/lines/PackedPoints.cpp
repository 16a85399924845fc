#include "geo/lines/PackedPoints.h"

#include <bit>
#include <cstring>

#include "TrUtils/Geo.h"

namespace {

struct Header {
  uint32_t size;
  uint32_t width;  // redundant: readers take it from droppedBits
  uint16_t count;
  uint16_t droppedBits;
};
static_assert(sizeof(Header) == 12 && std::endian::native == std::endian::little);

constexpr size_t kMaxPoints = UINT16_MAX;
constexpr uint8_t kFullMark = 0xC0;

size_t WidthOf(unsigned droppedBits) { return droppedBits >= 8 ? 3 : 4; }

void PutFull(std::vector<uint8_t>& out, int32_t value, size_t width) {
  for (size_t i = 0; i < width; ++i) out.push_back(static_cast<uint8_t>(static_cast<uint32_t>(value) >> (8 * i)));
}

void PutNext(std::vector<uint8_t>& out, int32_t previous, int32_t value, size_t width) {
  const int64_t step = int64_t{value} - previous;
  const int64_t distance = step < 0 ? -step : step;
  if (distance < 63) {
    out.push_back(step & 0x7F);
  } else if (distance < 8191) {
    out.push_back(0x80 | (step >> 8 & 0x3F));
    out.push_back(step & 0xFF);
  } else {
    out.push_back(kFullMark);
    PutFull(out, value, width);
  }
}

// The lowest bits of the value as a signed number.
uint32_t SignExtend(uint32_t value, unsigned bits) {
  return static_cast<uint32_t>(static_cast<int32_t>(value << (32 - bits)) >> (32 - bits));
}

// Region of a point by the box's sides, as bits: 0 inside.
int Region(const MapRect& box, MapPoint p) {
  return (p.x < box.left) | (p.x > box.right) << 1 | (p.y < box.top) << 2 | (p.y > box.bottom) << 3;
}

bool SegmentTouches(const MapRect& box, MapPoint a, MapPoint b) {
  if (Region(box, a) & Region(box, b)) return false;  // both beyond the same side
  // The segment passes the box when all corners lie on one side of its line.
  bool left = false, right = false;
  for (const int32_t x : {box.left, box.right}) {
    for (const int32_t y : {box.top, box.bottom}) {
      const auto side = static_cast<__int128>(int64_t{b.x} - a.x) * (int64_t{y} - a.y) -
                        static_cast<__int128>(int64_t{b.y} - a.y) * (int64_t{x} - a.x);
      left |= side >= 0;
      right |= side <= 0;
    }
  }
  return left && right;
}

}  // namespace

std::vector<uint8_t> PackedPoints::Encode(std::span<const MapPoint> points, unsigned droppedBits) {
  std::vector<uint8_t> packed;
  if (points.empty() || droppedBits >= 32) return packed;
  const size_t width = WidthOf(droppedBits);
  packed.resize(sizeof(Header));
  MapPoint previous = {points[0].x >> droppedBits, points[0].y >> droppedBits};
  PutFull(packed, previous.x, width);
  PutFull(packed, previous.y, width);
  size_t count = 1;
  for (const MapPoint point : points.subspan(1)) {
    const MapPoint next = {point.x >> droppedBits, point.y >> droppedBits};
    if (next == previous) continue;
    PutNext(packed, previous.x, next.x, width);
    PutNext(packed, previous.y, next.y, width);
    previous = next;
    ++count;
  }
  if (count > kMaxPoints) return {};
  const Header header = {static_cast<uint32_t>(packed.size()), static_cast<uint32_t>(width),
                         static_cast<uint16_t>(count), static_cast<uint16_t>(droppedBits)};
  std::memcpy(packed.data(), &header, sizeof header);
  return packed;
}

bool PackedPoints::Decode(std::span<const uint8_t> packed, std::vector<MapPoint>& points) {
  points.clear();
  PackedPoints reader(packed);
  const size_t count = reader.left_;
  for (MapPoint point; reader.Next(point);) points.push_back(point);
  if (points.size() == count && count > 0) return true;
  points.clear();
  return false;
}

PackedPoints::PackedPoints(std::span<const uint8_t> packed) {
  Header header;
  if (packed.size() < sizeof header) return;
  std::memcpy(&header, packed.data(), sizeof header);
  if (header.size != packed.size() || header.droppedBits >= 32) return;
  rest_ = packed.subspan(sizeof header);
  left_ = header.count;
  droppedBits_ = header.droppedBits;
}

bool PackedPoints::ReadFull(uint32_t& value) {
  const size_t width = WidthOf(droppedBits_);
  if (rest_.size() < width) return false;
  value = 0;
  std::memcpy(&value, rest_.data(), width);
  rest_ = rest_.subspan(width);
  return true;
}

bool PackedPoints::ReadNext(uint32_t& value) {
  if (rest_.empty()) return false;
  const uint8_t lead = rest_[0];
  rest_ = rest_.subspan(1);
  if (lead < 0x80) {
    value += SignExtend(lead, 7);
    return true;
  }
  if (lead == kFullMark) return ReadFull(value);
  if (rest_.empty()) return false;
  value += SignExtend(uint32_t{lead} << 8 | rest_[0], 14);
  rest_ = rest_.subspan(1);
  return true;
}

bool PackedPoints::Next(MapPoint& point) {
  if (left_ == 0) return false;
  const bool read = first_ ? ReadFull(x_) && ReadFull(y_) : ReadNext(x_) && ReadNext(y_);
  if (!read) {
    left_ = 0;
    return false;
  }
  first_ = false;
  --left_;
  point = {static_cast<int32_t>(x_ << droppedBits_), static_cast<int32_t>(y_ << droppedBits_)};
  return true;
}

int CoveragePolygonContains(std::span<const uint8_t> packed, MapPoint point) {
  thread_local std::vector<MapPoint> ring;  // asked for every position, so its room is kept
  return PackedPoints::Decode(packed, ring) ? PointInPolygon(point, ring) : 0;
}

bool CoverageTouchesRect(std::span<const uint8_t> packed, const MapRect& rect) {
  PackedPoints reader(packed);
  MapPoint from, to;
  if (!reader.Next(from)) return false;
  if (Region(rect, from) == 0) return true;
  for (; reader.Next(to); from = to) {
    if (SegmentTouches(rect, from, to)) return true;
  }
  return false;
}
