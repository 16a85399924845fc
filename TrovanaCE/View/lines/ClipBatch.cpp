#include "View/lines/ClipBatch.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// Objects of more are damaged or drawn far below their scale.
constexpr size_t kMaxParts = 256;
constexpr size_t kMaxRings = 128;

// Raised lines get a point wherever they pass another level, and at least every 1000 pixels, since what is straight on the
// map is not so in the tilted view. All in eighths of a pixel, but for the height.
constexpr int kLevelHeight = 5;
constexpr int64_t kLongestStep = 8000;
constexpr int64_t kShortestStep = 40;

// A box of pixels in eighths; it always has an inside.
MapRect ToEighths(const MapRect& box) {
  static constexpr int32_t kFarthest = 1 << 27;
  const auto limited = [](int32_t v) { return std::clamp(v, -kFarthest, kFarthest); };
  const int32_t left = limited(box.left), top = limited(box.top);
  return {left * 8, top * 8, std::max(limited(box.right), left + 1) * 8, std::max(limited(box.bottom), top + 1) * 8};
}

}  // namespace

void TrClipBatch::Begin(const TrCamera& camera, const MapRect& box, const SheetInfo& sheet) {
  camera_ = &camera;
  keepAll_ = box == kOpenClip;
  box_ = ToEighths(box);
  lowest_ = sheet.lowest;
  hasLevels_ = sheet.highest > sheet.lowest;
  if (slots_.size() < sheet.geometryCount) slots_.resize(sheet.geometryCount);
  lines_.clear();
  runs_.clear();
  points_.Truncate(0);
  refs_.clear();
}

void TrClipBatch::SetThresholds2D(int32_t gap) {
  tilted_ = false;
  gap_ = keepAll_ ? -1 : gap;
}

void TrClipBatch::SetBandTable(const MapRect& view, const GapBands& gaps) {
  tilted_ = true;
  bandTop_ = view.top;
  const int64_t rows = std::max<int64_t>((int64_t{view.bottom} - view.top) >> 3, 1);
  lastBandRow_ = static_cast<uint64_t>(rows) * bands_.size() - 1;
  bandsPerRow32_ = ((uint64_t{1} << 32) + rows - 1) / rows;
  for (size_t i = 0; i < bands_.size(); ++i) {
    const ScreenPoint gap = keepAll_ ? ScreenPoint{-1, -1} : gaps[i];
    bands_[i] = {gap.x, gap.y, 2 * (int64_t{gap.x} + gap.y)};
  }
}

void TrClipBatch::AddLine(const SheetElement& element) {
  if (element.points.size() < 2 || element.geometry >= slots_.size()) return;
  uint32_t& slot = slots_[element.geometry];
  if (slot >= lines_.size() || lines_[slot].geometry != element.geometry) {
    slot = static_cast<uint32_t>(lines_.size());
    const auto firstRun = static_cast<uint32_t>(runs_.size());
    Clip(element);
    lines_.push_back({element.geometry, firstRun, static_cast<uint32_t>(runs_.size())});
  }
  refs_.push_back({slot, element.flags});
}

// The bounds settle most elements: outside, their ends tell all; inside, nothing needs to be cut.
void TrClipBatch::Clip(const SheetElement& element) {
  const auto begin = static_cast<uint32_t>(points_.size());
  const size_t firstRun = runs_.size();
  const MapRect bounds = camera_->ProjectBounds(element.rect);
  if (!bounds.Touches(box_)) {
    const ScreenPoint from = camera_->PlaneToScreen8(element.points.front());
    const ScreenPoint to = camera_->PlaneToScreen8(element.points.back());
    runs_.push_back({ClipSectorTurn(box_, {from.x, from.y}, {to.x, to.y}), begin, begin});
    return;
  }
  if (box_.Contains(bounds)) {
    Project(element, points_);
    const auto end = static_cast<uint32_t>(points_.size());
    runs_.push_back({0, begin, end});
    runs_.push_back({0, end, end});
    if (measured_) starts_.push_back(0);
  } else {
    work_.Truncate(0);
    Project(element, work_);
    ClipPolylineToRect(box_, {work_.data(), work_.size()}, runs_, points_);
    if (measured_) Measure(firstRun, element.flags & SheetPart::kReversed);
  }
  if (tilted_ && !element.heights.empty()) AddLevels(firstRun);
}

// The whole line is in the work points. A reversed one is drawn, and so measured, from its last point.
void TrClipBatch::Measure(size_t firstRun, bool isReversed) {
  const auto distance = [](ClipPoint a, ClipPoint b) { return std::hypot(1.0 * b.x - a.x, 1.0 * b.y - a.y); };
  double way = 0;
  size_t at = 0;
  const auto wayTo = [&](size_t point) {
    for (; at < point; ++at) way += distance(work_[at], work_[at + 1]);
    return way;
  };
  const size_t first = starts_.size();
  for (const ClipRun& run : std::span(runs_).subspan(firstRun)) {
    if (run.begin == run.end) continue;
    // Only the ends of a run were moved, so each of its steps lies on a segment of its own.
    const uint32_t steps = isReversed ? std::max(run.end - run.begin, 2u) - 2 : 0;
    const double before = wayTo(run.segment + steps);
    starts_.push_back(before + distance(work_[at], points_[isReversed ? run.end - 1 : run.begin]));
  }
  if (!isReversed) return;
  const double length = wayTo(work_.size() - 1);
  const std::span<double> own = std::span(starts_).subspan(first);
  std::ranges::reverse(own);
  for (double& start : own) start = std::max(length - start, 0.0);
}

void TrClipBatch::Project(const SheetElement& element, ClipPoints& points) const {
  const size_t count = element.points.size();
  ClipPoint* const kept = points.Reserve(count + 1);  // Thin writes one point ahead
  const auto level = [](size_t) { return 0; };
  const auto raised = [&](size_t i) { return element.heights[i]; };
  const auto flatGaps = [gap = gap_](int64_t dx, int64_t dy, int32_t) {
    return Step{dx + dy > gap, dx + dy > 2 * gap};
  };
  const auto tiltedGaps = [this](int64_t dx, int64_t dy, int32_t y) {
    const uint64_t row = std::min<uint64_t>(std::abs((y >> 3) - bandTop_), lastBandRow_);
    const Band& band = bands_[row * bandsPerRow32_ >> 32];
    return Step{bool((dx > band.gapX) | (dy > band.gapY)), dx + dy > band.longStep};
  };
  ClipPoint* const end = !tilted_                  ? Thin(element.points, kept, level, flatGaps)
                         : element.heights.empty() ? Thin(element.points, kept, level, tiltedGaps)
                                                   : Thin(element.points, kept, raised, tiltedGaps);
  points.SetEnd(end);
}

// Keeps a point that lies far enough from the last one kept. On a long step the shape of both its ends counts: so the point
// before it stays as well, and the one after it.
//
// Nobody could guess which points stay, so there are no branches: each is written, and counted or not.
template <class HeightAt, class Gaps>
ClipPoint* TrClipBatch::Thin(std::span<const PlanePoint> line, ClipPoint* end, HeightAt heightAt, Gaps gaps) const {
  const TrCamera& camera = *camera_;
  const size_t count = line.size();
  ScreenPoint last = camera.PlaneToScreen8(line[0]), previous = last;
  *end++ = {last.x, last.y, heightAt(0)};
  bool dropped = false;  // the previous point
  bool jumped = false;   // to it
  for (size_t i = 1; i + 1 < count; ++i) {
    const ScreenPoint point = camera.PlaneToScreen8(line[i]);
    const Step step = gaps(std::abs(int64_t{point.x} - last.x), std::abs(int64_t{point.y} - last.y), point.y);
    const bool jumps = step.isLong & !jumped;
    const bool keeps = step.isFar | jumped;
    *end = {previous.x, previous.y, heightAt(i - 1)};
    end += jumps & dropped;
    *end = {point.x, point.y, heightAt(i)};
    end += keeps;
    last.x = keeps ? point.x : last.x;
    last.y = keeps ? point.y : last.y;
    previous = point;
    dropped = !keeps;
    jumped = jumps;
  }
  const ScreenPoint final = camera.PlaneToScreen8(line[count - 1]);
  const Step step = gaps(std::abs(int64_t{final.x} - last.x), std::abs(int64_t{final.y} - last.y), previous.y);
  if (dropped && step.isLong) *end++ = {previous.x, previous.y, heightAt(count - 2)};
  *end++ = {final.x, final.y, heightAt(count - 1)};
  return end;
}

// Puts the points in that a raised line needs.
void TrClipBatch::AddLevels(size_t firstRun) {
  const uint32_t begin = runs_[firstRun].begin;
  work_.Truncate(0);
  work_.SetEnd(
      std::copy(points_.data() + begin, points_.data() + points_.size(), work_.Reserve(points_.size() - begin)));
  points_.Truncate(begin);
  for (size_t i = firstRun; i < runs_.size(); ++i) {
    ClipRun& run = runs_[i];
    const std::span<const ClipPoint> line(work_.data() + run.begin - begin, run.end - run.begin);
    run.begin = static_cast<uint32_t>(points_.size());
    for (const ClipPoint point : line) AddRaised(point, run.begin);
    if (!line.empty()) points_.back() = line.back();  // the next line begins there
    run.end = static_cast<uint32_t>(points_.size());
  }
}

void TrClipBatch::AddRaised(ClipPoint point, size_t runBegin) {
  if (hasLevels_ && points_.size() > runBegin) {
    const ClipPoint from = points_.back();
    const int first = (from.z - lowest_) / kLevelHeight, last = (point.z - lowest_) / kLevelHeight;
    const auto addLevel = [&](int level) {
      const int z = lowest_ + level * kLevelHeight;
      const PointD at = Lerp({1.0 * from.x, 1.0 * from.y}, {1.0 * point.x, 1.0 * point.y},
                             static_cast<double>(z - from.z) / (point.z - from.z));
      AddSpaced({static_cast<int32_t>(at.x), static_cast<int32_t>(at.y), z}, runBegin);
    };
    for (int level = first + 1; level < last; ++level) addLevel(level);
    for (int level = first; level > last + 1; --level) addLevel(level);
  }
  AddSpaced(point, runBegin);
}

void TrClipBatch::AddSpaced(ClipPoint point, size_t runBegin) {
  if (points_.size() > runBegin) {
    const ClipPoint from = points_.back();
    const int64_t dx = int64_t{point.x} - from.x, dy = int64_t{point.y} - from.y, dz = int64_t{point.z} - from.z;
    const int64_t distance = std::abs(dx) + std::abs(dy);
    if (distance <= kShortestStep && points_.size() - runBegin >= 3) return;
    const int64_t steps = distance / kLongestStep + 1;
    for (int64_t i = 1; i < steps; ++i) {
      points_.Add({static_cast<int32_t>(from.x + dx * i / steps), static_cast<int32_t>(from.y + dy * i / steps),
                   static_cast<int32_t>(from.z + dz * i / steps)});
    }
  }
  points_.Add(point);
}

void TrClipBatch::Append(const ClipRun& run, bool reversed) {
  const ClipPoint *const begin = points_.data() + run.begin, *const end = points_.data() + run.end;
  ClipPoint* const to = shapePoints_.Reserve(run.end - run.begin);
  shapePoints_.SetEnd(reversed ? std::reverse_copy(begin, end, to) : std::copy(begin, end, to));
}

// Most objects are a single element taken forwards: then its own points are the shape. None for others.
std::span<const ClipRun> TrClipBatch::SingleLine() const {
  if (refs_.size() != 1 || (refs_[0].flags & SheetPart::kReversed)) return {};
  const Line& line = lines_[refs_[0].line];
  return {runs_.data() + line.firstRun, runs_.data() + line.endRun};
}

template <class Visit>
void TrClipBatch::ForEachRun(const Ref& ref, Visit visit) const {
  const Line& line = lines_[ref.line];
  if (ref.flags & SheetPart::kReversed) {
    for (uint32_t i = line.endRun; i-- > line.firstRun;) visit(runs_[i], true);
  } else {
    for (uint32_t i = line.firstRun; i < line.endRun; ++i) visit(runs_[i], false);
  }
}

bool TrClipBatch::WriteLines() {
  shapePoints_.Truncate(0);
  shapeSizes_.clear();
  const std::span<const ClipRun> single = SingleLine();
  size_t count = 0;
  for (const Ref& ref : refs_) {
    ForEachRun(ref, [&](const ClipRun& run, bool reversed) {
      if (run.begin == run.end || shapeSizes_.size() == kMaxParts) return;
      if (single.empty()) Append(run, reversed);
      shapeSizes_.push_back(run.end - run.begin);
      count += run.end - run.begin;
    });
  }
  shape_ = {{single.empty() ? shapePoints_.data() : points_.data() + single[0].begin, count}, shapeSizes_};
  // Elements that an earlier object had clipped weren't measured.
  if (starts_.size() == shapeSizes_.size()) shape_.starts = starts_;
  return count > 0;
}

bool TrClipBatch::WriteAreas() {
  shapePoints_.Truncate(0);
  shapeSizes_.clear();
  const std::span<const ClipRun> single = SingleLine();
  if (single.size() == 2 && single[0].turn == 0 && single[1].turn == 0) {
    const std::span<const ClipPoint> ring(points_.data() + single[0].begin, single[0].end - single[0].begin);
    if (ring.size() >= 4 && ring.front() == ring.back()) {
      shapeSizes_.push_back(static_cast<uint32_t>(ring.size()));
      shape_ = {ring, shapeSizes_};
      return true;
    }
  }

  Ring ring;
  for (const Ref& ref : refs_) {
    if (ref.flags & SheetPart::kBeginsRing) CloseRing(ring);
    if (shapeSizes_.size() == kMaxRings) break;
    ForEachRun(ref, [&](const ClipRun& run, bool reversed) {
      if (!reversed) ring.turn += run.turn;
      if (run.begin != run.end) AddToRing(ring, run, reversed);
      if (reversed) ring.turn -= run.turn;
    });
  }
  CloseRing(ring);
  shape_ = {{shapePoints_.data(), shapePoints_.size()}, shapeSizes_};
  return !shapeSizes_.empty();
}

// What lay outside since the last run becomes the way along the border.
void TrClipBatch::AddToRing(Ring& ring, const ClipRun& run, bool reversed) {
  ClipPoints& points = shapePoints_;
  if (points.size() == ring.begin) {
    ring.leadingTurn = ring.turn;
  } else {
    const ClipPoint first = points_[reversed ? run.end - 1 : run.begin];
    ClipWalkCorners(box_, points.back(), first, ring.turn, points);
    if (points.back() == first) points.Truncate(points.size() - 1);
  }
  ring.turn = 0;
  Append(run, reversed);
}

void TrClipBatch::CloseRing(Ring& ring) {
  ClipPoints& points = shapePoints_;
  // A ring that was never inside still encloses the box when it turned about it.
  if (points.size() == ring.begin) points.Add({box_.left, box_.top});
  const ClipPoint first = points[ring.begin];
  ClipWalkCorners(box_, points.back(), first, ring.turn + ring.leadingTurn, points);
  if (points.back() != first) points.Add(first);

  const size_t count = points.size() - ring.begin;
  if (count >= 4) {
    shapeSizes_.push_back(static_cast<uint32_t>(count));
  } else {
    points.Truncate(ring.begin);
  }
  ring = {.begin = points.size()};
}
