#include "mapdata/chart/SheetPoints.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "mapdata/chart/SheetFormat.h"

namespace {

constexpr int64_t kLow24 = 0xFFFFFF;
constexpr int64_t kShortSide = 65534;
constexpr size_t kManyPoints = 50000;

template <class T>
void Append(std::vector<uint8_t>& bytes, const T& value) {
  const auto* first = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

int32_t NextStep(const uint8_t*& next, int32_t value) {
  const uint8_t first = *next++;
  if (first < 0x80) return value + (static_cast<int8_t>(first << 1) >> 1);
  if (first != kFullStep) return value + (static_cast<int16_t>(first << 10 | *next++ << 2) >> 2);
  next += 3;
  return next[-3] | next[-2] << 8 | next[-1] << 16;
}

}  // namespace

void SheetPoints::SetExtent(const MapRect& extent) {
  const int64_t side = std::max(int64_t{extent.right} - extent.left, int64_t{extent.bottom} - extent.top);
  for (shift_ = 1; side >> shift_ > kLow24;) ++shift_;
  form_ = side >> shift_ < kShortSide ? Form::kShort : Form::kWhole;
  origin_ = {extent.left >> shift_, extent.top >> shift_};
}

// A point beyond the extent is moved to the edge of what the form can tell.
PlanePoint SheetPoints::Rounded(PlanePoint point) const {
  const auto round = [this](int32_t value, int32_t origin) {
    value >>= shift_;
    if (form_ != Form::kWhole) {
      const int64_t highest = form_ == Form::kShort ? 0xFFFF : kLow24;
      value = static_cast<int32_t>(std::clamp<int64_t>(value, origin, origin + highest));
    }
    return form_ == Form::kShort ? value : value << shift_;
  };
  return {round(point.x, origin_.x), round(point.y, origin_.y)};
}

void SheetPoints::Expect(size_t count) {
  if (form_ == Form::kWhole && count >= kManyPoints) form_ = Form::kSteps;
  bytes_.reserve(count * (form_ == Form::kWhole ? sizeof(PlanePoint) : sizeof(SheetPoint16)));
}

void SheetPoints::AddStep(uint32_t from, uint32_t to) {
  const auto step = static_cast<int32_t>(to - from);
  if (std::abs(step) < 63) {
    bytes_.push_back(step & 0x7F);
  } else if (std::abs(step) < 8191) {
    bytes_.push_back(static_cast<uint8_t>(0x80 | (step >> 8 & 0x3F)));
    bytes_.push_back(static_cast<uint8_t>(step));
  } else {
    bytes_.push_back(kFullStep);
    Append(bytes_, Uint24(to));
  }
}

uint32_t SheetPoints::Add(std::span<const PlanePoint> points) {
  const auto place = static_cast<uint32_t>(bytes_.size());
  uint32_t x = 0, y = 0;
  for (const PlanePoint point : points) {
    if (form_ == Form::kWhole) {
      Append(bytes_, point);
    } else if (form_ == Form::kShort) {
      Append(bytes_, SheetPoint16{Uint16(point.x - origin_.x), Uint16(point.y - origin_.y)});
    } else {
      const uint32_t nextX = (point.x >> shift_) - origin_.x, nextY = (point.y >> shift_) - origin_.y;
      AddStep(x, nextX);
      AddStep(y, nextY);
      x = nextX;
      y = nextY;
    }
  }
  return place;
}

void SheetPoints::Read(uint32_t place, std::span<PlanePoint> points) const {
  if (points.empty()) return;
  const uint8_t* next = bytes_.data() + place;
  if (form_ == Form::kWhole) {
    std::memcpy(points.data(), next, points.size_bytes());
  } else if (form_ == Form::kShort) {
    for (PlanePoint& point : points) {
      point = {origin_.x + (next[0] | next[1] << 8), origin_.y + (next[2] | next[3] << 8)};
      next += sizeof(SheetPoint16);
    }
  } else {
    int32_t x = 0, y = 0;
    for (PlanePoint& point : points) {
      x = NextStep(next, x);
      y = NextStep(next, y);
      point = {(x + origin_.x) << shift_, (y + origin_.y) << shift_};
    }
  }
}
