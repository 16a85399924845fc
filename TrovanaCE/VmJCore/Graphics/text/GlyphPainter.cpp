#include "VmJCore/Graphics/text/GlyphPainter.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"
#include "VmJCore/Graphics/text/jFontSet.h"

namespace {

// Glyphs of more pixels aren't cached: they are rare, and their solid insides fill quickly.
constexpr int kMaxSide = 64;
constexpr uint32_t kRingWords = 1 << 18;
constexpr uint32_t kPlaces = 1 << 15;
constexpr uint32_t kPixelMask = (1 << kPenShift) - 1;

using Shorts = int16_t __attribute__((vector_size(2 * kBlock)));

// Builds the glyph's outline in quarter pixels.
void TracePath(const jFontFace& face, uint32_t glyph, const GlyphScale& scale, const GlyphPen& pen, PathPoint* out) {
  for (uint32_t i = face.offsets[glyph]; i < face.offsets[glyph + 1]; ++i) {
    const GlyphPen at = pen.Moved(scale, int64_t{face.x[i]} * scale.x, int64_t{face.y[i] & kFontYMask} * scale.y);
    *out++ = {static_cast<int32_t>(at.x >> 16), static_cast<int32_t>(at.y >> 16),
              face.y[i] & kFontMoveTo ? PathStep::kMoveTo : PathStep::kLineTo};
  }
}

// The points of upright text are rounded to quarter pixels, so many pen positions give the same outline. This returns
// the first of them, so that a glyph has a few cached pictures instead of a thousand.
uint32_t FirstPenAlike(std::span<const int16_t> x, int scale, uint32_t pen) {
  // Each lane holds the rounding remainder of one point, in 256ths of a quarter pixel. Lanes without a point are
  // ignored.
  const Lanes begin = Lanes{} + static_cast<uint16_t>(pen >> 8 & 0xFF);
  const Lanes scales = Lanes{} + static_cast<uint16_t>(scale);
  Shorts least = reinterpret_cast<Shorts>(begin);
  const auto take = [&](const Lanes& points) {
    const Shorts past = reinterpret_cast<Shorts>((points * scales + begin) & 0xFF);
    least = past < least ? past : least;
  };
  Lanes points{};
  if (x.size() < kBlock) {
    for (size_t i = 0; i < x.size(); ++i) points[i] = static_cast<uint16_t>(x[i]);
    take(points);
  } else {
    for (size_t i = 0;; i = std::min(i + kBlock, x.size() - kBlock)) {
      std::memcpy(&points, &x[i], sizeof points);
      take(points);
      if (i + kBlock == x.size()) break;
    }
  }
  const auto fold = [&least](const Shorts& other) { least = other < least ? other : least; };
  fold(__builtin_shufflevector(least, least, 4, 5, 6, 7, 0, 1, 2, 3));
  fold(__builtin_shufflevector(least, least, 2, 3, 0, 1, 6, 7, 4, 5));
  fold(__builtin_shufflevector(least, least, 1, 0, 3, 2, 5, 4, 7, 6));
  return (pen & ~0xFFu) - (static_cast<uint32_t>(least[0]) << 8);
}

// Adds the coverage of a span on one of the row's four sub-lines. The span is in quarter pixels; the coverage is
// counted in 64ths, as in path fills.
void CoverSpan(uint8_t* row, int from, int to) {
  const auto cover = [row](int x, int quarters) { row[x] = static_cast<uint8_t>(std::min(row[x] + quarters * 4, 64)); };
  const int first = from >> 2, last = to >> 2;
  if (first == last) return cover(first, to - from + 1);
  cover(first, 4 - (from & 3));
  for (int x = first + 1; x < last; ++x) cover(x, 4);
  cover(last, to & 3);
}

// A share of 0 leaves a pixel as it is, and one of 64 replaces it.
void MixRows(uint16_t* pixels, ptrdiff_t stride, const uint8_t* shares, int rows, int blocks, uint16_t pixel) {
  const BlockMixer mixer(pixel);
  for (; rows > 0; --rows, pixels += stride) {
    for (int i = 0; i < blocks; ++i, shares += kBlock) mixer.Mix(pixels + i * kBlock, LoadByteBlock(shares));
  }
}

}  // namespace

GlyphPainter& GlyphPainter::OfThread() {
  thread_local GlyphPainter painter;
  return painter;
}

GlyphPainter::GlyphPainter() : ring_(new uint64_t[kRingWords]), places_(kPlaces), end_(kRingWords + 1) {}

uint32_t GlyphPainter::Key::Hash() const {
  // Field by field: reading two at once would wait for the stores that have just written them.
  const auto pair = [](uint32_t low, uint32_t high) { return low + uint64_t{high} * 0x1000'0193; };
  const uint64_t sum = pair(face, glyph) * 0x9E3779B97F4A7C15u + pair(scale.x, scale.y) * 0xC2B2AE3D27D4EB4Fu +
                       pair(scale.dirX, scale.dirY) * 0x165667B19E3779F9u + pair(penX, penY) * 0xD6E8FEB86659FD93u;
  return static_cast<uint32_t>(sum >> 40) % kPlaces & ~1u;
}

// Each hash has two adjacent slots, with the newer stamp in the first.
inline const GlyphPainter::Stamp* GlyphPainter::Find(const Key& key) const {
  const uint32_t* places = &places_[key.Hash()];
  for (int i = 0; i < 2 && end_ - places[i] <= kRingWords; ++i) {
    const auto* stamp = reinterpret_cast<const Stamp*>(&ring_[places[i] % kRingWords]);
    if (stamp->key == key) return stamp;
  }
  return nullptr;
}

void GlyphPainter::Paint(jGraphics& g, const jFontFace& face, uint32_t glyph, const GlyphScale& scale,
                         const GlyphPen& pen, uint32_t color) {
  const uint32_t count = face.offsets[glyph + 1] - face.offsets[glyph];
  if (count == 0) return;

  // Cached stamps know neither the mask nor the coverage boost, so with either the glyph is filled as a path.
  if (scale.y <= kMaxSide * 4 && !g.IsMaskMode() && g.GetCoverageBoost() == 0) {
    Key key{face.serial, glyph, scale, static_cast<uint32_t>(pen.x) & kPixelMask,
            static_cast<uint32_t>(pen.y) & kPixelMask};
    if (scale.dirX == 256 && scale.dirY == 0)
      key.penX = FirstPenAlike({face.x + face.offsets[glyph], count}, scale.x, key.penX);
    const Stamp* stamp = Find(key);
    if (!stamp) stamp = Make(key, face);
    if (stamp) {
      const int64_t left = (pen.x >> kPenShift) + stamp->left, right = left + stamp->width;
      const int64_t top = (pen.y >> kPenShift) + stamp->top, bottom = top + stamp->rows;
      const MapRect& clip = g.GetClip();
      if (left >= clip.right || right <= clip.left || top >= clip.bottom || bottom <= clip.top) return;
      // Blocks may reach past the glyph, where they change nothing, but not past the spare row.
      if (left >= clip.left && right <= clip.right && g.GetWidth() >= kBlock) {
        const int first = std::max(static_cast<int>(top), clip.top);
        const int end = std::min(static_cast<int>(bottom), clip.bottom);
        const uint8_t* shares = stamp->Shares() + (first - top) * stamp->blocks * kBlock;
        MixRows(g.GetRow(first) + left, g.GetWidth(), shares, end - first, stamp->blocks, g.PixelOf(color));
        return;
      }
    }
  }
  TracePath(face, glyph, scale, pen, g.ReservePath(count));
  g.FillPathSolid(color);
}

// Renders a glyph into the cache. Returns null for one that is too large or too far from its pen.
const GlyphPainter::Stamp* GlyphPainter::Make(const Key& key, const jFontFace& face) {
  path_.resize(face.offsets[key.glyph + 1] - face.offsets[key.glyph]);
  TracePath(face, key.glyph, key.scale, {key.penX, key.penY}, path_.data());
  const auto [left, right] = std::ranges::minmax(path_, {}, &PathPoint::x);
  const auto [top, bottom] = std::ranges::minmax(path_, {}, &PathPoint::y);
  const int firstColumn = left.x >> 2, firstRow = top.y >> 2;
  const int width = (right.x >> 2) - firstColumn + 1, rows = (bottom.y >> 2) - firstRow + 1;
  if (width > kMaxSide || rows > kMaxSide) return nullptr;
  if (!std::in_range<int16_t>(firstColumn) || !std::in_range<int16_t>(firstRow)) return nullptr;

  const int blocks = (width + kBlock - 1) / kBlock, stride = blocks * kBlock;
  Stamp* stamp = Reserve(key, static_cast<uint32_t>(rows * stride));
  stamp->left = static_cast<int16_t>(firstColumn);
  stamp->top = static_cast<int16_t>(firstRow);
  stamp->width = static_cast<uint8_t>(width);
  stamp->rows = static_cast<uint8_t>(rows);
  stamp->blocks = static_cast<uint8_t>(blocks);

  for (PathPoint& point : path_) point.x -= firstColumn * 4, point.y -= firstRow * 4;
  if (!crossings_.Build(path_, 0, 0, rows * 4 - 1)) return stamp;
  for (int line = crossings_.First(); line <= crossings_.Last(); ++line) {
    const std::span<int32_t> xs = crossings_.Line(line);
    std::sort(xs.begin(), xs.end());
    uint8_t* row = stamp->Shares() + (line >> 2) * stride;
    for (size_t i = 1; i < xs.size(); i += 2) CoverSpan(row, xs[i - 1], xs[i]);
  }
  return stamp;
}

// Reserves room for a stamp and zeroes its coverage.
GlyphPainter::Stamp* GlyphPainter::Reserve(const Key& key, uint32_t sharesSize) {
  const uint32_t words = (sizeof(Stamp) + sharesSize + 7) / 8;
  const uint32_t untilTurn = kRingWords - end_ % kRingWords;
  if (untilTurn < words) end_ += untilTurn;
  uint32_t* places = &places_[key.Hash()];
  places[1] = places[0];
  places[0] = end_;
  uint64_t* room = &ring_[end_ % kRingWords];
  std::fill(room, room + words, 0);
  end_ += words;
  return new (room) Stamp{key};
}
