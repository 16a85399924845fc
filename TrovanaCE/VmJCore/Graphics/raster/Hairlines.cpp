// Lines one pixel wide, drawn without the path. Both walks go along the axis on which the line is longer and jump
// straight to the clip, so that a line costs no more than what is seen of it.
#include <algorithm>
#include <cstdlib>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/RatioWalk.h"

namespace {

// A line described along its major axis, on which it runs from begin to end, while it drifts by at most as much on the
// minor axis. The clip is in pixels, the rest in the line's unit.
struct Walk {
  Walk(const MapRect& clip, int stride, int64_t x0, int64_t y0, int64_t x1, int64_t y1) {
    if (std::abs(x1 - x0) < std::abs(y1 - y0)) {
      std::swap(x0, y0);
      std::swap(x1, y1);
      alongClip[0] = clip.top, alongClip[1] = clip.bottom;
      acrossClip[0] = clip.left, acrossClip[1] = clip.right;
      alongStride = stride, acrossStride = 1;
    } else {
      alongClip[0] = clip.left, alongClip[1] = clip.right;
      acrossClip[0] = clip.top, acrossClip[1] = clip.bottom;
      alongStride = 1, acrossStride = stride;
    }
    if (x1 < x0) {
      std::swap(x0, x1);
      std::swap(y0, y1);
    }
    begin = x0, end = x1;
    across = y0;
    direction = y1 < y0 ? -1 : 1;
    length = static_cast<uint64_t>(x1 - x0);
    drift = static_cast<uint64_t>(std::abs(y1 - y0));
  }

  int64_t begin, end;  // These lie on the major axis.
  int64_t across;      // This is the minor coordinate at `begin`.
  int direction;       // This is the sign of the drift.
  uint64_t length, drift;
  int64_t alongClip[2], acrossClip[2];
  ptrdiff_t alongStride, acrossStride;
};

// Returns the line's drift on the minor axis after so many steps, rounded to the nearest.
RatioWalk DriftOf(const Walk& walk, int64_t step) {
  const uint64_t length = std::max<uint64_t>(walk.length, 1);
  return RatioWalk(walk.drift, length, static_cast<uint64_t>(step), length / 2);
}

}  // namespace

void jGraphics::DrawHairline(int x0, int y0, int x1, int y1, uint16_t pixel) {
  const Walk walk(clip_, width_, x0, y0, x1, y1);
  const int64_t first = std::max(walk.begin, walk.alongClip[0]);
  const int64_t last = std::min(walk.end, walk.alongClip[1] - 1);
  if (first > last) return;
  RatioWalk drift = DriftOf(walk, first - walk.begin);
  for (int64_t at = first; at <= last; ++at) {
    const int64_t across = walk.across + walk.direction * drift.Value();
    if (across >= walk.acrossClip[0] && across < walk.acrossClip[1]) {
      pixels_[at * walk.alongStride + across * walk.acrossStride] = pixel;
    }
    drift.Next();
  }
}

void jGraphics::DrawHairlineAA(int x0, int y0, int x1, int y1, uint16_t pixel) {
  const Walk walk(clip_, width_, x0, y0, x1, y1);
  if (walk.length == 0) return;
  // Each pixel of the longer axis gets two pixels of the shorter one, which share sixteen parts. `covered` is how many
  // sixteenths of it the line covers: fewer than all only at the line's ends.
  const int64_t start = walk.across + (walk.direction < 0 ? 12 : 4);
  const auto paint = [&](int64_t at, int64_t drift, int covered) {
    const int64_t place = start + walk.direction * drift;
    const int64_t across = place >> 4;
    const int part = static_cast<int>(place & 15);
    const auto blend = [&](int64_t across, int weight) {
      if (across < walk.acrossClip[0] || across >= walk.acrossClip[1]) return;
      uint16_t& out = pixels_[at * walk.alongStride + across * walk.acrossStride];
      out = BlendRgb565(out, pixel, static_cast<uint32_t>(boost_ + weight * covered / 16) * 16);
    };
    blend(across, part);
    blend(across - 1, 16 - part);
  };

  const int64_t first = std::max(walk.begin >> 4, walk.alongClip[0]);
  const int64_t last = std::min((walk.end - 1) >> 4, walk.alongClip[1] - 1);
  if (first > last) return;
  const auto endOf = [&](int64_t at) { return std::min(at * 16 + 16, walk.end); };
  const auto paintEnd = [&](int64_t at) {
    const int covered = static_cast<int>(endOf(at) - std::max(at * 16, walk.begin));
    paint(at, DriftOf(walk, endOf(at) - walk.begin).Value(), covered);
  };
  paintEnd(first);
  if (first == last) return;
  RatioWalk drift = DriftOf(walk, endOf(first) - walk.begin);
  drift.SetStep(16 * walk.drift);
  for (int64_t at = first + 1; at < last; ++at) {
    drift.Next();
    paint(at, drift.Value(), 16);
  }
  paintEnd(last);
}

void jGraphics::DrawPixelLine(int x0, int y0, int x1, int y1, uint32_t color) {
  DrawHairline(x0, y0, x1, y1, PixelOf(color));
}

void jGraphics::DrawPixelLineF(double x0, double y0, double x1, double y1, uint32_t color) {
  const auto whole = [](double value) { return SaturateCast<int32_t>(value + 0.5); };
  DrawHairline(whole(x0), whole(y0), whole(x1), whole(y1), PixelOf(color));
}

void jGraphics::DrawHairlineEx(int x0, int y0, int x1, int y1, uint32_t color) {
  if (!antiAlias_) return DrawPixelLine(x0, y0, x1, y1, color);
  const auto sixteenths = [](int value) { return SaturateCast<int32_t>(value * 16.0); };
  DrawHairlineAA(sixteenths(x0), sixteenths(y0), sixteenths(x1), sixteenths(y1), PixelOf(color));
}

void jGraphics::DrawHairlineExF(double x0, double y0, double x1, double y1, uint32_t color) {
  if (!antiAlias_) return DrawPixelLineF(x0, y0, x1, y1, color);
  const auto sixteenths = [](double value) { return SaturateCast<int32_t>(value * 16 + 0.5); };
  DrawHairlineAA(sixteenths(x0), sixteenths(y0), sixteenths(x1), sixteenths(y1), PixelOf(color));
}
