#include "VmJCore/Graphics/raster/jPolygonBatch.h"

#include <algorithm>
#include <cstdlib>

#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"

namespace {

constexpr int64_t kOne = 0x10000;
constexpr int kJoinDistance = 8;  // Corners that are closer than this leave no visible gap.

int64_t Distance(ScreenPoint a, ScreenPoint b) { return std::abs(int64_t{a.x} - b.x) + std::abs(int64_t{a.y} - b.y); }

ScreenPoint MiddleOf(const SegmentQuad& a, const SegmentQuad& b) {
  const auto middle = [](int64_t p, int64_t q, int64_t r, int64_t s) {
    return static_cast<int32_t>((p + q + r + s) / 4);
  };
  return {middle(a[2].x, a[3].x, b[0].x, b[1].x), middle(a[2].y, a[3].y, b[0].y, b[1].y)};
}

// One smooth side of a row, the same for left and right: the pixels of its run count from the outermost one inwards.
struct Edge {
  int64_t outermost;
  int64_t inwards;   // The step is 1 on the left side and -1 on the right.
  int64_t fraction;  // how much of the outermost pixel lies outside
  int64_t run;
  bool steep;
  int outerRow;  // the neighbouring row that the run borders on: -1 or 1

  Edge(const QuadRows::Side& side, bool left, int64_t columns)
      : outermost(left ? side.x >> 16 : (side.x >> 16) - 1),
        inwards(left ? 1 : -1),
        fraction(left ? side.x & (kOne - 1) : kOne - (side.x & (kOne - 1))),
        run(std::min(side.run, columns)),
        steep(side.IsSteep()),
        outerRow((side.slope > 0) == left ? 1 : -1) {}

  // Calls pixel(i, x) for the pixels of the run between the columns.
  template <class Pixel>
  void ForEachPixel(int left, int right, Pixel pixel) const {
    const int64_t toNear = inwards > 0 ? left - outermost : outermost - (right - 1);
    const int64_t toFar = inwards > 0 ? right - outermost : outermost - left + 1;
    for (int64_t i = std::max<int64_t>(toNear, 0); i < std::min(toFar, run); ++i) pixel(i, outermost + inwards * i);
  }
};

// Returns how much of the surface shows through the i-th pixel of a run, in 32nds.
int64_t KeptInRun(int64_t i, int64_t run) { return (run - i) * 32 / (run + 1); }

// Returns how many pixels stay unfilled at a row's side. An end that runs across the row leaves one free as well: the
// edge of the next segment may lie there, and the insides overlap anyway.
int64_t UnfilledAt(const QuadRows::Side& side) { return side.run > 0 ? side.run : std::abs(side.slope) >= 2 * kOne; }

// Fills a row between its two runs.
void FillInside(jGraphics& graphics, int y, const QuadRows::Side& left, const QuadRows::Side& right, uint16_t pixel) {
  const MapRect& clip = graphics.GetClip();
  const int64_t from = std::max<int64_t>((left.x >> 16) + UnfilledAt(left), clip.left);
  const int64_t end = std::min<int64_t>((right.x >> 16) - UnfilledAt(right), clip.right);
  if (from < end) FillSpan(graphics.GetRow(y) + from, static_cast<int>(end - from), pixel);
}

}  // namespace

void jPolygonBatch::BeginPolyline(uint32_t edgeColor, uint32_t fillColor) {
  edgeColor_ = edgeColor;
  fillColor_ = fillColor;
  hasPrevious_ = false;
}

void jPolygonBatch::AddElement(const SegmentQuad& quad) {
  elements_.push_back({QuadRows(quad), edgeColor_, fillColor_});
}

void jPolygonBatch::AddQuad(const SegmentQuad& quad, const Direction& direction) {
  if (hasPrevious_) {
    // A turn to one side opens a gap on the other one: a triangle from the middle of the joint out to both corners.
    const bool gapOnLeft = direction.TurnsLeft(previousAngle16_);
    const ScreenPoint end = previous_[gapOnLeft ? 2 : 3], start = quad[gapOnLeft ? 1 : 0];
    if (Distance(end, start) > kJoinDistance) {
      const ScreenPoint middle = MiddleOf(previous_, quad);
      AddElement({middle, end, start, middle});
    }
  }
  AddElement(quad);
  hasPrevious_ = true;
  previous_ = quad;
  previousAngle16_ = direction.angle16;
}

void jPolygonBatch::SetBase(uint32_t color) {
  if (color == base_) return;
  base_ = color;
  rampTarget_ = kNoColor;
}

void jPolygonBatch::BuildRamp(uint32_t target) {
  if (target == rampTarget_) return;
  rampTarget_ = target;
  for (uint32_t k = 0; k < kRampSize; ++k) {
    const auto mix = [&](int shift) {
      const uint32_t from = base_ >> shift & 0xFF, to = target >> shift & 0xFF;
      return std::min(255u, (from * (32 - k) >> 5) + (k * to >> 5)) << shift;
    };
    ramp_[k] = ColorToPixel(k == kRampSize - 1 ? target : mix(0) | mix(8) | mix(16));
  }
}

// Mixes the pixel towards the base colour; `kept` 32nds of the old pixel remain.
void jPolygonBatch::MixToBase(uint16_t& pixel, int64_t kept) const {
  const uint32_t color = PixelToColor(pixel), own = static_cast<uint32_t>(kept);
  const auto mix = [&](int shift) {
    return std::min(255u, ((color >> shift & 0xFF) * own >> 5) + ((base_ >> shift & 0xFF) * (32 - own) >> 5)) << shift;
  };
  pixel = ColorToPixel(mix(0) | mix(8) | mix(16));
}

void jPolygonBatch::DrawEdges(jGraphics& graphics, const QuadRows& rows) const {
  const MapRect& clip = graphics.GetClip();
  rows.ForEach(clip.top, clip.bottom, [&](int y, const QuadRows::Side& left, const QuadRows::Side& right) {
    const int64_t columns = (right.x >> 16) - (left.x >> 16);
    if (columns <= 0) return;
    uint16_t* row = graphics.GetRow(y);
    for (const Edge& edge : {Edge(left, true, columns), Edge(right, false, columns)}) {
      if (edge.run == 0) continue;
      if (edge.steep) {
        edge.ForEachPixel(clip.left, clip.right, [&](int64_t, int64_t x) {
          row[x] = ramp_[std::min<int64_t>((kOne - edge.fraction) * 32 >> 16, kRampSize - 1)];
        });
        const int64_t outer = edge.outermost - edge.inwards;
        if (outer >= clip.left && outer < clip.right) MixToBase(row[outer], edge.fraction * 32 >> 16);
        continue;
      }
      const int outerY = y + edge.outerRow;
      uint16_t* outerRow = outerY >= clip.top && outerY < clip.bottom ? graphics.GetRow(outerY) : nullptr;
      edge.ForEachPixel(clip.left, clip.right, [&](int64_t i, int64_t x) {
        row[x] = ramp_[i * 32 / (edge.run + 1)];
        if (outerRow) MixToBase(outerRow[x], KeptInRun(i, edge.run));
      });
    }
  });
}

void jPolygonBatch::DrawLevelEdge(jGraphics& graphics, const QuadRows::Level* edge) const {
  const MapRect& clip = graphics.GetClip();
  if (!edge || edge->y < clip.top || edge->y >= clip.bottom) return;
  const int from = std::max(edge->from, clip.left), end = std::min(edge->end, clip.right);
  if (from < end) FillSpan(graphics.GetRow(static_cast<int>(edge->y)) + from, end - from, ramp_[0]);
}

void jPolygonBatch::Flush(jGraphics& graphics) {
  const MapRect& clip = graphics.GetClip();
  if (clip.left >= clip.right) return;
  for (const Element& element : elements_) {
    SetBase(element.edgeColor);
    BuildRamp(element.fillColor);
    DrawEdges(graphics, element.rows);
    DrawLevelEdge(graphics, element.rows.LevelTop());
    DrawLevelEdge(graphics, element.rows.LevelBottom());
  }
  for (const Element& element : elements_) {
    const uint16_t pixel = ColorToPixel(element.fillColor);
    element.rows.ForEach(clip.top, clip.bottom, [&](int y, const QuadRows::Side& left, const QuadRows::Side& right) {
      FillInside(graphics, y, left, right, pixel);
    });
  }
}
