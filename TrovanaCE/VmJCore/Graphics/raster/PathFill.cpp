// The point path and its fills.
#include <algorithm>
#include <utility>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"
#include "VmJCore/Graphics/raster/SimpleRow.h"

namespace {

int32_t Limited(int64_t value) { return static_cast<int32_t>(std::clamp<int64_t>(value, -kPathLimit, kPathLimit)); }

inline void Sort(std::span<int32_t> line) {
  if (line.size() != 2) return std::sort(line.begin(), line.end());
  const int a = line[0], b = line[1];
  line[0] = std::min(a, b);
  line[1] = std::max(a, b);
}

}  // namespace

void jGraphics::PathAddPoint(int32_t x, int32_t y, PathStep step) {
  const PathPoint point = {Limited(x), Limited(y), step};
  if (!path_.empty() && path_.back() == point) return;
  if (step == PathStep::kMoveTo) ringStart_ = static_cast<int>(path_.size());
  path_.push_back(point);
}

void jGraphics::PathAddPointPx(int32_t x, int32_t y, PathStep step) {
  PathAddPoint(Limited(int64_t{x} * 4), Limited(int64_t{y} * 4), step);
}

void jGraphics::PathAddPointF(double x, double y, PathStep step) {
  PathAddPoint(SaturateCast<int32_t>(x * 4 + 0.5), SaturateCast<int32_t>(y * 4 + 0.5), step);
}

void jGraphics::PathAddPoints(std::span<const ScreenPoint> ring) {
  if (ring.empty()) return;
  ringStart_ = static_cast<int>(path_.size());
  path_.push_back({Limited(int64_t{ring[0].x} * 4), Limited(int64_t{ring[0].y} * 4), PathStep::kMoveTo});
  for (const ScreenPoint& point : ring.subspan(1)) {
    const PathPoint next = {Limited(int64_t{point.x} * 4), Limited(int64_t{point.y} * 4), PathStep::kLineTo};
    if (next.x != path_.back().x || next.y != path_.back().y) path_.push_back(next);
  }
}

void jGraphics::PathClose() {
  if (path_.empty() || ringStart_ < 0) return;
  const size_t start = static_cast<size_t>(ringStart_);
  ringStart_ = -1;
  if (path_.size() < start + 3) {
    path_.resize(start);
    return;
  }
  const PathPoint first = path_[start];
  if (first.x != path_.back().x || first.y != path_.back().y) path_.push_back({first.x, first.y, PathStep::kLineTo});
}

void jGraphics::PathCloseToStart() {
  if (!path_.empty()) path_.push_back({path_[0].x, path_[0].y, PathStep::kLineTo});
}

PathPoint* jGraphics::ReservePath(uint32_t n) {
  path_.resize(n);
  return path_.data();
}

void jGraphics::FillPath(uint32_t color, int level) { FillShape(path_, PixelOf(color), level, antiAlias_); }

void jGraphics::FillPathSolid(uint32_t color, int level) { FillShape(path_, PixelOf(color), level, true); }

void jGraphics::FillRing(std::span<const PathPoint> ring, uint32_t color) {
  const bool maskMode = std::exchange(maskMode_, false);
  const uint8_t boost = std::exchange(boost_, 0);
  FillShape(ring, PixelOf(color), 0, true);
  maskMode_ = maskMode;
  boost_ = boost;
}

void jGraphics::FillShape(Shape shape, uint16_t pixel, int level, bool antiAlias) {
  constexpr int kLevels = 16;
  if (level < 0 || level >= kLevels || clip_.left >= clip_.right || clip_.top >= clip_.bottom) return;
  if (antiAlias) {
    FillAntiAliased(shape, pixel, level);
  } else {
    FillPlain(shape, pixel, level);
  }
}

void jGraphics::FillAntiAliased(Shape shape, uint16_t pixel, int level) {
  // The share of the colour, in 64ths, that a coverage gives. Thin shapes may come to more than a whole pixel, which
  // counts for the translucent levels.
  const auto shareOf = [&](int coverage) {
    if (level > 0) return std::min(coverage / level, 16) * 4;
    return coverage >= 16 ? 64 : std::min((boost_ + coverage) * 4, 63);
  };
  const bool usual = level == 0 && boost_ == 0 && !maskMode_;
  const BlockMixer mixer(pixel);
  const Lanes solid = Lanes{} + pixel;
  const int left = clip_.left * 4, right = clip_.right * 4;
  const int lastLine = clip_.bottom * 4 - 1;
  for (int line = clip_.top * 4; crossings_.Build(shape, 0, line, lastLine); line = crossings_.Last() + 1) {
    const bool inside = crossings_.IsWithin(left, right);
    for (int y = crossings_.First() >> 2; y <= crossings_.Last() >> 2; ++y) {
      if (SimpleRow simple; usual && right <= SimpleRow::kMaxRight && simple.Read(crossings_, y, left, right)) {
        simple.Paint(GetRow(y), pixel, mixer);
        continue;
      }
      for (int sub = 0; sub < 4; ++sub) {
        const std::span<int32_t> xs = crossings_.Line(4 * y + sub);
        Sort(xs);
        for (size_t i = 1; i < xs.size(); i += 2) {
          const int from = xs[i - 1], to = xs[i];
          if (inside) {
            coverage_.Add(from, to);
          } else if (from < right && to >= left) {
            coverage_.Add(std::max(from, left), std::min(to, right));
          }
        }
      }
      uint16_t* const row = GetRow(y);
      const auto varied = [&](int at, const Lanes& coverage) {
        Lanes shares = (coverage < 16 ? coverage : 16) << 2;
        for (int i = 0; !usual && i < kBlock; ++i) {
          const bool drawn = coverage[i] > 0 && (!maskMode_ || MaskAt(at + i, y));
          shares[i] = static_cast<uint16_t>(drawn ? shareOf(coverage[i]) : 0);
        }
        mixer.Mix(row + at, shares);
      };
      const auto even = [&](int at, uint16_t coverage) {
        if (usual && coverage >= 16) {
          StoreBlock(row + at, solid);
        } else {
          varied(at, Lanes{} + coverage);
        }
      };
      coverage_.Take(varied, even);
    }
  }
}

template <class Visit>
void jGraphics::ForEachPlainSpan(Shape shape, Visit visit) {
  for (int row = clip_.top; crossings_.Build(shape, 2, row, clip_.bottom - 1); row = crossings_.Last() + 1) {
    for (int y = crossings_.First(); y <= crossings_.Last(); ++y) {
      const std::span<int32_t> line = crossings_.Line(y);
      Sort(line);
      for (size_t i = 1; i < line.size(); i += 2) {
        const int from = std::max(line[i - 1], clip_.left), to = std::min(line[i], clip_.right - 1);
        if (from <= to) visit(y, from, to + 1);
      }
    }
  }
}

// Polygons of every size take this one way. A quicker one for small polygons would round flat edges differently, and
// leave gaps where a small area of the map borders on a large one.
void jGraphics::FillPlain(Shape shape, uint16_t pixel, int level) {
  const uint32_t share = level == 0 ? 64 : std::min(256u / static_cast<uint32_t>(level), 255u) >> 2;
  ForEachPlainSpan(shape, [&](int y, int from, int end) { PaintRun(y, from, end, pixel, share); });
}

void jGraphics::PathToMask(bool set) {
  if (clip_.left >= clip_.right) return;
  ForEachPlainSpan(path_, [&](int y, int from, int end) {
    uint8_t* row = mask_.data() + static_cast<ptrdiff_t>(y) * maskStride_;
    for (int x = from; x < end; ++x) {
      const uint8_t bit = static_cast<uint8_t>(0x80 >> (x & 7));
      row[x >> 3] = static_cast<uint8_t>(set ? row[x >> 3] | bit : row[x >> 3] & ~bit);
    }
  });
}

void jGraphics::PaintRun(int y, int from, int end, uint16_t pixel, uint32_t share) {
  uint16_t* row = GetRow(y);
  if (maskMode_) {
    for (int x = from; x < end; ++x) {
      if (MaskAt(x, y)) row[x] = MixPixel(row[x], pixel, share);
    }
  } else if (share == 64) {
    FillSpan(row + from, end - from, pixel);
  } else {
    MixSpan(row + from, end - from, pixel, share);
  }
}
