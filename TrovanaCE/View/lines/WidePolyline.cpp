#include "View/lines/WidePolyline.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/RatioWalk.h"
#include "geo/camera/TrPerspective.h"
#include "geo/lines/SegmentIntersection.h"

namespace {

// Far more than any surface, and so small that all sums below fit.
constexpr int32_t kFarthest = 1 << 28;

// One segment of a line, and the gap that opens on the outer side of the turn behind it. With the line running to the
// right, side A is the lower one:
//
//     2 ------ 3
//     |         \ .
//     |          4     corner 4 closes the gap: here on side B
//     |         /
//     1 ------ 0
struct StripPiece {
  enum Turn { kNone, kGapOnA, kGapOnB };

  std::array<ScreenPoint, 5> corners;
  Turn turn = kNone;

  int Count() const { return turn == kNone ? 4 : 5; }
};

// The way from the middle of the line to side A.
ScreenPoint SideOf(int64_t dx, int64_t dy, int64_t width) {
  const auto length = static_cast<int64_t>(std::sqrt(static_cast<double>(dx * dx + dy * dy)) + 0.5);
  const auto half = [&](int64_t d) { return static_cast<int32_t>((2 * width * d / length + 1) >> 2); };
  return {-half(dy), half(dx)};
}

// Shortens the inner sides of a turn to where they cross.
void TrimInnerSides(ScreenPoint& end, ScreenPoint from, ScreenPoint& start, ScreenPoint to) {
  MapPoint crossing;
  const auto point = [](ScreenPoint p) { return MapPoint{p.x, p.y}; };
  const SegmentMeeting how = IntersectSegments(point(end), point(from), point(start), point(to), crossing);
  // The answers behind these mean that the segments share an end or lie on one line.
  const bool isCrossing = how != SegmentMeeting::kNone && how <= SegmentMeeting::kArrivesFromRight;
  if (isCrossing) end = start = {crossing.x, crossing.y};
}

// Calls draw(piece) for each segment that has a length.
template <class PointAt, class Draw>
void ForEachPiece(size_t count, int32_t width, PointAt pointAt, Draw draw) {
  const auto limited = [&](size_t i) {
    const ScreenPoint p = pointAt(i);
    return ScreenPoint{std::clamp(p.x, -kFarthest, kFarthest), std::clamp(p.y, -kFarthest, kFarthest)};
  };
  if (count == 0) return;
  StripPiece piece;
  auto& now = piece.corners;
  ScreenPoint from = limited(0);
  int64_t dx = 0, dy = 0;  // of the piece; 0 before the first
  for (size_t i = 1; i < count; ++i) {
    const ScreenPoint to = limited(i);
    if (to == from) continue;
    const int64_t nextDx = int64_t{to.x} - from.x, nextDy = int64_t{to.y} - from.y;
    const ScreenPoint side = SideOf(nextDx, nextDy, width);
    std::array<ScreenPoint, 5> next = {{{to.x + side.x, to.y + side.y},
                                        {from.x + side.x, from.y + side.y},
                                        {from.x - side.x, from.y - side.y},
                                        {to.x - side.x, to.y - side.y}}};
    if (dx != 0 || dy != 0) {
      const int64_t turn = dx * nextDy - dy * nextDx;
      const bool isSharp = dx * nextDx + dy * nextDy <= 0;
      piece.turn = turn < 0 ? StripPiece::kGapOnA : turn > 0 ? StripPiece::kGapOnB : StripPiece::kNone;
      now[4] = turn < 0 ? next[1] : next[2];
      if (isSharp && turn < 0) TrimInnerSides(now[3], now[2], next[2], next[3]);
      if (isSharp && turn > 0) TrimInnerSides(now[0], now[1], next[1], next[0]);
      draw(piece);
    }
    now = next;
    from = to;
    dx = nextDx;
    dy = nextDy;
  }
  piece.turn = StripPiece::kNone;
  if (dx != 0 || dy != 0) draw(piece);
}

// One of the two ways down a convex ring from its highest corner: where it passes each row.
class WayDown {
public:
  WayDown(std::span<const ScreenPoint> ring, size_t top, size_t bottom, size_t step)
      : ring_(ring), from_(top), to_(After(top, ring.size(), step)), bottom_(bottom), step_(step) {}

  // To the side that passes the row.
  void Enter(int32_t row) {
    if (row < end_) return;
    while (ring_[to_].y <= row && to_ != bottom_) {
      from_ = to_;
      to_ = After(to_, ring_.size(), step_);
    }
    const ScreenPoint from = ring_[from_], to = ring_[to_];
    const auto rows = static_cast<uint64_t>(std::max(to.y - from.y, 1));
    x_ = from.x;
    direction_ = to.x < from.x ? -1 : 1;
    drift_ =
        RatioWalk(static_cast<uint64_t>(std::abs(to.x - from.x)), rows, static_cast<uint64_t>(row - from.y), rows / 2);
    end_ = to_ == bottom_ ? INT32_MAX : to.y;
  }
  int32_t End() const { return end_; }  // the first row that the side doesn't pass
  int64_t Next() {
    const int64_t x = x_ + direction_ * drift_.Value();
    drift_.Next();
    return x;
  }

private:
  static size_t After(size_t corner, size_t count, size_t step) {
    return corner + step < count ? corner + step : corner + step - count;
  }

  std::span<const ScreenPoint> ring_;
  size_t from_, to_, bottom_, step_;
  int32_t end_ = INT32_MIN;
  int64_t x_ = 0;
  int direction_ = 1;
  RatioWalk drift_{0, 1, 0, 0};
};

// With the pixels on its border.
void FillPiece(jGraphics& graphics, const StripPiece& piece, uint16_t pixel) {
  const std::span<const ScreenPoint> ring(piece.corners.data(), piece.Count());
  const auto [top, bottom] =
      std::minmax_element(ring.begin(), ring.end(), [](ScreenPoint a, ScreenPoint b) { return a.y < b.y; });
  const MapRect& clip = graphics.GetClip();
  int32_t row = std::max(top->y, clip.top);
  const int32_t end = std::min(bottom->y + 1, clip.bottom);
  const auto topIndex = static_cast<size_t>(top - ring.begin()),
             bottomIndex = static_cast<size_t>(bottom - ring.begin());
  WayDown a(ring, topIndex, bottomIndex, 1), b(ring, topIndex, bottomIndex, ring.size() - 1);
  while (row < end) {
    a.Enter(row);
    b.Enter(row);
    for (const int32_t corner = std::min({a.End(), b.End(), end}); row < corner; ++row) {
      const int64_t x0 = a.Next(), x1 = b.Next();
      const int64_t left = std::max<int64_t>(std::min(x0, x1), clip.left);
      const int64_t right = std::min<int64_t>(std::max(x0, x1) + 1, clip.right);
      if (left < right) std::fill_n(graphics.GetRow(row) + left, right - left, pixel);
    }
  }
}

// One pixel beside the shape, whose side lies to the right of the way from a to b.
void DrawBorder(jGraphics& graphics, ScreenPoint a, ScreenPoint b, uint32_t color) {
  const auto sign = [](int64_t d) { return (d > 0) - (d < 0); };
  const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
  const bool isFlat = std::abs(dx) >= std::abs(dy);
  const int x = isFlat ? 0 : sign(dy), y = isFlat ? -sign(dx) : 0;
  graphics.DrawPixelLine(a.x + x, a.y + y, b.x + x, b.y + y, color);
}

void OutlinePiece(jGraphics& graphics, const StripPiece& piece, uint32_t color) {
  const auto& c = piece.corners;
  DrawBorder(graphics, c[0], c[1], color);
  DrawBorder(graphics, c[2], c[3], color);
  if (piece.turn == StripPiece::kGapOnA) DrawBorder(graphics, c[4], c[0], color);
  if (piece.turn == StripPiece::kGapOnB) DrawBorder(graphics, c[3], c[4], color);
}

int32_t LimitWidth(double width) { return std::clamp(RoundCast<int32_t>(width), 0, kFarthest); }

}  // namespace

void DrawThickPolyline(jGraphics& graphics, std::span<const ScreenPoint> line, int width, uint32_t color) {
  const uint16_t pixel = graphics.PixelOf(color);
  ForEachPiece(
      line.size(), LimitWidth(width), [line](size_t i) { return line[i]; },
      [&](const StripPiece& piece) { FillPiece(graphics, piece, pixel); });
}

void OutlineThickPolyline(jGraphics& graphics, std::span<const ScreenPoint> line, int width, uint32_t color) {
  ForEachPiece(
      line.size(), LimitWidth(width), [line](size_t i) { return line[i]; },
      [&](const StripPiece& piece) { OutlinePiece(graphics, piece, color); });
}

void DrawThickPolyline3D(jGraphics& graphics, const TrPerspective& perspective, std::span<const PointD> line,
                         double width, uint32_t color, bool outline) {
  constexpr double kUnit = 100;  // parts of a pixel, so that corners are still exact when the view enlarges them
  const uint16_t pixel = graphics.PixelOf(color);
  const auto pointAt = [line](size_t i) {
    return ScreenPoint{RoundCast<int32_t>(line[i].x * kUnit), RoundCast<int32_t>(line[i].y * kUnit)};
  };
  ForEachPiece(line.size(), LimitWidth(width * kUnit), pointAt, [&](StripPiece piece) {
    for (int i = 0; i < piece.Count(); ++i) {
      ScreenPoint& corner = piece.corners[i];
      PointD screen;
      if (!perspective.ProjectPoint({corner.x / kUnit, corner.y / kUnit}, screen)) return;
      const auto limited = [](double v) { return std::clamp(RoundCast<int32_t>(v), -kFarthest, kFarthest); };
      corner = {limited(screen.x), limited(screen.y)};
    }
    if (outline) {
      OutlinePiece(graphics, piece, color);
    } else {
      FillPiece(graphics, piece, pixel);
    }
  });
}
