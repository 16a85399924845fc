#include "geo/lines/WideSegments.h"

#include <algorithm>

#include "TrUtils/NumCast.h"

namespace {

constexpr int64_t kOne = 0x10000;
constexpr int32_t kThin = 48;       // sixteenths of a pixel
constexpr int32_t kThinWidth = 32;  // what a thinner line gets

struct Vector64 {
  int64_t x;
  int64_t y;
};

// The offset has 16 bits below the point; rounded down.
ScreenPoint Corner(ScreenPoint origin, Vector64 offset) {
  return {static_cast<int32_t>((origin.x * kOne + offset.x) >> 16),
          static_cast<int32_t>((origin.y * kOne + offset.y) >> 16)};
}

// What half the width, in sixteenths, adds on the right side; the left one is its opposite.
Vector64 RightSide(const Direction& direction, int32_t width) {
  return {(int64_t{direction.ub16} * width) >> 5, -((int64_t{direction.ua16} * width) >> 5)};
}

}  // namespace

int32_t ScaleWidth(const Direction& direction, const WidthScale& scale, int32_t width) {
  const int64_t across = SaturateCast<int32_t>(scale.horizontal * 65536.0);
  const int64_t up = SaturateCast<int32_t>(scale.vertical * 65536.0);
  const int64_t factor = (direction.uaSquared16 * across + direction.ubSquared16 * up) >> 16;
  return static_cast<int32_t>((width * factor) >> 16);
}

SegmentQuad WideSegmentQuad(const Direction& direction, ScreenPoint from, ScreenPoint to, int32_t fromWidth,
                            int32_t toWidth, const WidthScale& fromScale, const WidthScale& toScale) {
  int32_t first = ScaleWidth(direction, fromScale, fromWidth * 16), last = ScaleWidth(direction, toScale, toWidth * 16);
  if (first < kThin) {
    first = last = kThinWidth;
  } else {
    last = std::max(last, kThin);
  }
  const Vector64 r0 = RightSide(direction, first), r1 = RightSide(direction, last);
  const int64_t ux = direction.ua16, uy = direction.ub16;
  return {Corner(from, {r0.x - ux, r0.y - uy}), Corner(from, {-r0.x - ux, -r0.y - uy}),
          Corner(to, {-r1.x + ux, -r1.y + uy}), Corner(to, {r1.x + ux, r1.y + uy})};
}

SegmentQuad FixedLineQuad(const Direction& direction, ScreenPoint from, ScreenPoint to, int32_t fromWidth,
                          int32_t toWidth) {
  const int64_t ux = direction.ua16, uy = direction.ub16;
  const int64_t h0 = int64_t{fromWidth} * 4, h1 = int64_t{toWidth} * 4;
  return {Corner(from, {-uy * h0 + ux * 8, ux * h0 + uy * 8}), Corner(from, {uy * h0 + ux * 8, -ux * h0 + uy * 8}),
          Corner(to, {uy * h1 - ux * 8, -ux * h1 - uy * 8}), Corner(to, {-uy * h1 - ux * 8, ux * h1 - uy * 8})};
}

SegmentQuad FixedLineOffset(const Direction& direction, int32_t factor16, ScreenPoint from, ScreenPoint to,
                            int32_t width) {
  const int64_t p = int64_t{direction.ua16} * factor16 / 0x10000 * width / 2;
  const int64_t q = int64_t{direction.ub16} * width / 2;
  return {Corner(from, {-p - q, p - q}), Corner(from, {-p + q, -p - q}), Corner(to, {p + q, -p + q}),
          Corner(to, {p - q, p + q})};
}
