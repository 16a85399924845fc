// Wide lines, strokes and circles: each becomes a small polygon that is filled. All lengths are in quarter pixels.
#include <algorithm>
#include <array>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/jGraphics.h"

namespace {

constexpr int kMaxWidthPx = 200;
constexpr int kHairline = 4;

int Limited(int64_t quarters) { return static_cast<int>(std::clamp<int64_t>(quarters, -kPathLimit, kPathLimit)); }
int Quarters(int pixels) { return Limited(int64_t{pixels} * 4); }
int Quarters(double pixels) { return Limited(SaturateCast<int64_t>(pixels * 4 + 0.5)); }

PathPoint Corner(int64_t x, int64_t y) { return {Limited(x), Limited(y), PathStep::kLineTo}; }

template <size_t n>
std::array<PathPoint, n + 1> Ring(const std::array<PathPoint, n>& corners) {
  std::array<PathPoint, n + 1> ring;
  std::copy(corners.begin(), corners.end(), ring.begin());
  ring[n] = ring[0];
  ring[0].step = PathStep::kMoveTo;
  return ring;
}

struct Segment {
  int64_t x0, y0, x1, y1;
  int64_t dx = x1 - x0;
  int64_t dy = y1 - y0;
  int64_t length = static_cast<int64_t>(
      std::sqrt(static_cast<double>(dx) * static_cast<double>(dx) + static_cast<double>(dy) * static_cast<double>(dy)));
};

// Returns the outline of a segment with butt ends.
std::array<PathPoint, 5> Quad(const Segment& s, int width) {
  const int64_t a = (s.dx * width / s.length) >> 1, b = (s.dy * width / s.length) >> 1;
  return Ring<4>(
      {Corner(s.x0 + b, s.y0 - a), Corner(s.x0 - b, s.y0 + a), Corner(s.x1 - b, s.y1 + a), Corner(s.x1 + b, s.y1 - a)});
}

// Each end is half an octagon, so that segments drawn one after another join without gaps.
std::array<PathPoint, 11> CappedShape(const Segment& s, int width) {
  const int64_t a = (s.dx * width / s.length) >> 1, b = (s.dy * width / s.length) >> 1;
  // These are the corners at 45 degrees; 283 / 100 is twice the square root of 2.
  const int64_t c = (s.dx + s.dy) * width * 100 / (s.length * 283);
  const int64_t d = (s.dx - s.dy) * width * 100 / (s.length * 283);
  return Ring<10>({Corner(s.x0 + b, s.y0 - a), Corner(s.x0 - d, s.y0 - c), Corner(s.x0 - a, s.y0 - b),
                   Corner(s.x0 - c, s.y0 + d), Corner(s.x0 - b, s.y0 + a), Corner(s.x1 - b, s.y1 + a),
                   Corner(s.x1 + d, s.y1 + c), Corner(s.x1 + a, s.y1 + b), Corner(s.x1 + c, s.y1 - d),
                   Corner(s.x1 + b, s.y1 - a)});
}

// A circle is drawn as a polygon of twelve corners; 100 / 115 is the cosine of 30 degrees.
std::array<PathPoint, 13> Circle(int64_t x, int64_t y, int64_t r) {
  const int64_t d = 100 * r / 115, h = r / 2;
  return Ring<12>({Corner(x + r, y), Corner(x + d, y + h), Corner(x + h, y + d), Corner(x, y + r), Corner(x - h, y + d),
                   Corner(x - d, y + h), Corner(x - r, y), Corner(x - d, y - h), Corner(x - h, y - d), Corner(x, y - r),
                   Corner(x + h, y - d), Corner(x + d, y - h)});
}

}  // namespace

void jGraphics::SetLineWidth(int pixels) {
  if (pixels <= kMaxWidthPx) lineWidthQ_ = std::max(pixels, 1) * 4;
}

void jGraphics::SetLineWidthF(double pixels) {
  if (pixels <= kMaxWidthPx) lineWidthQ_ = Quarters(std::max(pixels, 1.0));
}

// Returns the width in quarter pixels, or -1 for a width that draws nothing.
int jGraphics::LineWidthQ(int pixels) const {
  if (pixels == kCurrentWidth) return lineWidthQ_;
  return pixels >= 1 && pixels <= kMaxWidthPx ? pixels * 4 : -1;
}

int jGraphics::LineWidthQ(double pixels) const {
  if (pixels > -2 && pixels <= -1) return lineWidthQ_;
  return pixels > 0 && pixels <= kMaxWidthPx ? Quarters(pixels) : -1;
}

void jGraphics::DrawSegment(int x0, int y0, int x1, int y1, int widthQ, uint16_t pixel, bool antiAlias) {
  if (widthQ < 0) return;
  if (widthQ == kHairline) {
    if (antiAlias) {
      const auto sixteenths = [](int quarters) { return SaturateCast<int32_t>(quarters * 4.0); };
      DrawHairlineAA(sixteenths(x0), sixteenths(y0), sixteenths(x1), sixteenths(y1), pixel);
    } else {
      DrawHairline(x0 >> 2, y0 >> 2, x1 >> 2, y1 >> 2, pixel);
    }
    return;
  }
  const Segment segment{x0, y0, x1, y1};
  if (segment.length > 0) FillShape(Quad(segment, widthQ), pixel, 0, antiAlias);
}

void jGraphics::DrawLine(int x0, int y0, int x1, int y1, int width, uint32_t color) {
  DrawSegment(Quarters(x0), Quarters(y0), Quarters(x1), Quarters(y1), LineWidthQ(width), PixelOf(color), true);
}

void jGraphics::DrawLineEx(int x0, int y0, int x1, int y1, int width, uint32_t color) {
  DrawSegment(Quarters(x0), Quarters(y0), Quarters(x1), Quarters(y1), LineWidthQ(width), PixelOf(color), antiAlias_);
}

void jGraphics::DrawLineF(double x0, double y0, double x1, double y1, double width, uint32_t color) {
  const int widthQ = LineWidthQ(width);
  if (widthQ < 0) return;
  if (widthQ == kHairline) return DrawHairlineExF(x0, y0, x1, y1, color);
  const Segment segment{Quarters(x0), Quarters(y0), Quarters(x1), Quarters(y1)};
  if (segment.length > 0) FillShape(CappedShape(segment, widthQ), PixelOf(color), 0, antiAlias_);
}

void jGraphics::StrokePath(int width, uint32_t color) {
  const int widthQ = LineWidthQ(width);
  const uint16_t pixel = PixelOf(color);
  for (size_t i = 1; i < path_.size(); ++i) {
    if (path_[i].step != PathStep::kLineTo) continue;
    DrawSegment(path_[i - 1].x, path_[i - 1].y, path_[i].x, path_[i].y, widthQ, pixel, antiAlias_);
  }
}

void jGraphics::FillCircle(int x, int y, int radius, uint32_t color, int level) {
  if (radius >= 1) FillShape(Circle(Quarters(x), Quarters(y), Quarters(radius)), PixelOf(color), level, true);
}

void jGraphics::FillCircleF(double x, double y, double radius, uint32_t color) {
  if (radius > 0) FillShape(Circle(Quarters(x), Quarters(y), Quarters(radius)), PixelOf(color), 0, antiAlias_);
}
