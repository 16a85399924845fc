#include "VmJCore/Graphics/raster/Crossings.h"

#include <algorithm>
#include <cstdlib>

#include "VmJCore/Graphics/raster/RatioWalk.h"

namespace {

// Paths of very many segments are worked through in batches of lines, so that the buffer stays small.
constexpr uint32_t kBatch = 1 << 20;

// A segment from its upper to its lower end, and the lines that it crosses, cut to those asked for.
struct Segment {
  Segment(const PathPoint& from, const PathPoint& to, int shift, int first, int last)
      : x0(from.x >> shift), y0(from.y >> shift), x1(to.x >> shift), y1(to.y >> shift), rises(y0 > y1) {
    if (rises) {
      std::swap(x0, x1);
      std::swap(y0, y1);
    }
    top = std::max<int64_t>(int64_t{y0} + 1, first);
    bottom = std::min(y1, last);
  }
  bool Crosses() const { return top <= bottom; }

  int32_t x0, y0, x1, y1;
  bool rises;
  int64_t top;
  int64_t bottom;
};

// Walks a steep segment, which moves by at most one column from line to line.
template <class Emit>
void CrossSteep(const Segment& s, uint64_t dx, uint64_t dy, Emit emit) {
  const int64_t direction = s.x1 < s.x0 ? -1 : 1;
  RatioWalk walk(dx, dy, static_cast<uint64_t>(s.top - s.y0), dy / 2);
  for (int64_t line = s.top; line <= s.bottom; ++line) {
    emit(line, s.x0 + direction * walk.Value());
    walk.Next();
  }
}

// Walks a shallow segment from its left end to its right one. It stays on a line for a run of columns and crosses it in
// the middle of the run. Runs end at ((n + 1/2) dx - 1/2) / dy from the left, the last one at the right end.
template <class Emit>
void CrossShallow(const Segment& s, uint64_t dx, uint64_t dy, Emit emit) {
  const bool down = s.x0 < s.x1;
  const int64_t left = down ? s.x0 : s.x1;
  const int64_t direction = down ? 1 : -1;
  const uint64_t firstRun = static_cast<uint64_t>(down ? s.top - s.y0 : s.y1 - s.bottom);
  const uint64_t lastRun = static_cast<uint64_t>(down ? s.bottom - s.y0 : s.y1 - s.top);

  RatioWalk walk(dx, dy, firstRun == 0 ? 0 : firstRun - 1, (dx - 1) / 2);
  int64_t runBegin = left;
  if (firstRun > 0) {
    runBegin += walk.Value();
    walk.Next();
  }
  int64_t line = down ? s.top : s.bottom;
  for (uint64_t n = firstRun; n <= lastRun; ++n, line += direction) {
    const int64_t runEnd = left + (n < dy ? walk.Value() : static_cast<int64_t>(dx));
    emit(line, ((runBegin + runEnd) >> 1) + 1);
    runBegin = runEnd;
    walk.Next();
  }
}

template <class Emit>
void Cross(const Segment& s, Emit emit) {
  const uint64_t dx = static_cast<uint64_t>(std::abs(int64_t{s.x1} - s.x0));
  const uint64_t dy = static_cast<uint64_t>(int64_t{s.y1} - s.y0);
  if (dx < dy) {
    CrossSteep(s, dx, dy, emit);
  } else {
    CrossShallow(s, dx, dy, emit);
  }
}

bool IsOneRing(std::span<const PathPoint> path) {
  const auto isLine = [](const PathPoint& point) { return point.step == PathStep::kLineTo; };
  return path.front().x == path.back().x && path.front().y == path.back().y &&
         std::all_of(path.begin() + 1, path.end(), isLine);
}

}  // namespace

bool Crossings::Build(std::span<const PathPoint> path, int shift, int first, int last) {
  first_ = minX_ = INT32_MAX;
  last_ = maxX_ = INT32_MIN;
  const auto forEachSegment = [&](auto visit) {
    for (size_t i = 1; i < path.size(); ++i) {
      if (path[i].step != PathStep::kLineTo) continue;
      const Segment segment(path[i - 1], path[i], shift, first, last);
      if (segment.Crosses()) visit(segment);
    }
  };

  int64_t count = 0;
  forEachSegment([&](const Segment& s) {
    count += s.bottom - s.top + 1;
    first_ = std::min(first_, static_cast<int>(s.top));
    last_ = std::max(last_, static_cast<int>(s.bottom));
    minX_ = std::min(minX_, std::min(s.x0, s.x1));
    maxX_ = std::max(maxX_, std::max(s.x0, s.x1));
  });
  if (first_ > last_) return false;
  const int top = first_, height = last_ - first_ + 1;
  first_ &= ~3;
  last_ |= 3;
  const size_t lines = static_cast<size_t>(last_ - first_ + 1);

  // A ring crosses each of its lines on its way down and on its way up. Where that is all, as in any convex shape, the
  // place of each crossing is known beforehand.
  if (count == 2 * int64_t{height} && count <= kBatch && IsOneRing(path)) {
    start_.resize(lines + 1);
    uint32_t* const start = start_.data();
    for (int i = 0, above = top - first_; i <= static_cast<int>(lines); ++i)
      start[i] = 2 * std::clamp(i - above, 0, height);
    if (std::ssize(xs_) < count) xs_.resize(static_cast<size_t>(count));
    forEachSegment([top, xs = xs_.data()](const Segment& s) {
      Cross(s, [=, side = xs + s.rises](int64_t line, int64_t x) { side[2 * (line - top)] = static_cast<int32_t>(x); });
    });
    return true;
  }

  // Counts first, so that all lists lie in one array: start_[i + 1] becomes the begin of line i, and writing the line
  // moves it on to the begin of the next.
  start_.assign(lines + 2, 0);
  forEachSegment([&](const Segment& s) {
    ++start_[s.top - first_ + 1];
    --start_[s.bottom - first_ + 2];
  });
  uint32_t open = 0, total = 0;
  for (size_t i = 1; i <= lines; i += 4) {
    for (size_t line = i; line < i + 4; ++line) {
      open += start_[line];
      start_[line] = total;
      total += open;
    }
    if (total > kBatch) {
      last_ = first_ + static_cast<int>(i) + 2;
      break;
    }
  }
  if (xs_.size() < total) xs_.resize(total);

  last = std::min(last, last_);
  uint32_t* const next = start_.data() + 1;
  int32_t* const xs = xs_.data();
  const int64_t origin = first_;
  forEachSegment([=](const Segment& s) {
    Cross(s, [=](int64_t line, int64_t x) { xs[next[line - origin]++] = static_cast<int32_t>(x); });
  });
  return true;
}
