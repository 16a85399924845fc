#include "View/ObjectWalk.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "TrUtils/NumCast.h"
#include "View/MapObjects.h"
#include "mapdata/ViewBoxes.h"
#include "mapdata/chart/ChartDescriptor.h"

namespace {

constexpr int32_t kEighth = 8;
constexpr int32_t kRowsBelow = 100;  // of the screen
constexpr size_t kFewestInRing = 4;  // a triangle and its first point again

int32_t GapInEighths(double pixels) { return std::max(SaturateCast<int16_t>(pixels), int16_t{1}) * kEighth; }

}  // namespace

bool TrPolylineBatch::BeginWalk(MapsDocument& maps, const TrCamera& camera, const TrDrawParams& params,
                                const WalkFilter& filter, bool withHeights) {
  maps_ = &maps;
  camera_ = &camera;
  params_ = &params;
  filter_ = filter;
  withHeights_ = withHeights;
  next_ = 0;
  aboveChart_ = -1;
  sheets_.clear();
  const MapRegion region = camera.ScreenRectToMapRect(params.flatRect);
  const std::span<const int> charts = maps.SelectChartsForView(region, params.styleScale);
  firstChart_ = charts.empty() ? -1 : charts.front();
  maps.CollectVisibleSheets(region, params.styleScale, sheets_);
  return !sheets_.empty();
}

void TrPolylineBatch::EndWalk() { sheet_.Close(); }

bool TrPolylineBatch::NextSheet() {
  while (next_ < sheets_.size()) {
    const VisibleSheet& sheet = sheets_[next_++];
    if (!sheet_.Open(maps_->AcquireSheetDecoder(sheet))) continue;
    sheet_.FollowView(*camera_);
    const SheetInfo& info = sheet_.Info();
    if (params_->tilted) {
      const MapRect flat = sheet_.Camera().ProjectBounds(info.extent);
      const int32_t depth = IsBuildingSheet() ? params_->depths.buildings : INT32_MAX;
      if (!IsInView({flat.left >> 3, flat.top >> 3, flat.right >> 3, flat.bottom >> 3}, depth)) continue;
    }
    lineBox_ = SheetSize(filter_.lineBox);
    areaBox_ = SheetSize(filter_.areaBox);
    clip_ = FindSheetClip();
    batch_.Begin(sheet_.Camera(), clip_, info);
    SetGaps();
    FindCoveredLand();
    FindChartsAbove();
    sheet_.SetView(sheet_.Camera().ScreenRectToPlane(clip_), params_->styleScale);
    return true;
  }
  return false;
}

// What stands below the screen's edge may reach into the picture. The clip keeps well in front of the eye.
MapRect TrPolylineBatch::FindSheetClip() const {
  MapRect clip = params_->flatRect;
  if (!params_->tilted || (!IsBuildingSheet() && sheet_.Info().highest <= 0)) return clip;
  int32_t rows = kRowsBelow;
  for (PointD unused; rows > 0 && !camera_->Perspective().ProjectPoint({0, clip.bottom + 2.0 * rows}, unused);)
    rows /= 2;
  clip.bottom += rows;
  return clip;
}

void TrPolylineBatch::FindCoveredLand() {
  covered_.Clear();
  const VisibleSheet& roads = Sheet();
  if (roads.roadScale == kNoValue) return;
  for (const VisibleSheet& other : sheets_) {
    const bool isMoreDetailed = std::tie(other.roadScale, other.chart) < std::tie(roads.roadScale, roads.chart);
    if (isMoreDetailed) covered_.Add(maps_->GetChart(other.chart)->coverage, *camera_, clip_);
  }
}

void TrPolylineBatch::FindChartsAbove() {
  if (std::exchange(aboveChart_, Sheet().chart) == Sheet().chart) return;
  above_.Clear();
  MapRect box = params_->flatRect;
  box.bottom += kRowsBelow;
  for (const int chart : maps_->ChartsInView()) {
    if (chart == Sheet().chart) return;
    if (!LeavesRoads(chart)) above_.Add(maps_->GetChart(chart)->coverage, *camera_, box);
  }
}

// Zoomed out, a chart that says where its roads are may no longer draw them. Those below it show, and so must their names.
bool TrPolylineBatch::LeavesRoads(int chart) const {
  const bool hasRoads = maps_->GetDescriptor(chart)->Header().GetValue(ChartNumber::kRoadSheet).has_value();
  return hasRoads && std::ranges::none_of(sheets_, [chart](const VisibleSheet& sheet) {
           return sheet.chart == chart && sheet.roadScale != kNoValue;
         });
}

TrPolylineBatch::Size TrPolylineBatch::SheetSize(double pixels) const {
  const int32_t side = SaturateCast<int16_t>(pixels);
  const MapRect rect = sheet_.Camera().UnturnedToPlane(MapRect{0, 0, side, side});
  return {std::abs(int64_t{rect.right} - rect.left) + 1, std::abs(int64_t{rect.bottom} - rect.top) + 1};
}

void TrPolylineBatch::SetGaps() {
  const int32_t gap = GapInEighths(IsBuildingSheet() ? filter_.buildingGap : filter_.gap);
  if (!params_->tilted) return batch_.SetThresholds2D(gap);
  // The nearest band comes last.
  const MapRect& ground = params_->flatRect;
  const int32_t band = (ground.bottom - ground.top) >> 3;
  GapBands gaps;
  double growth = 1;
  for (size_t i = 0; i < gaps.size(); ++i) {
    const RowScale scale = camera_->Perspective().DepthScale(ground.bottom - static_cast<int32_t>(i) * band);
    gaps[gaps.size() - 1 - i] = {SaturateCast<int32_t>(gap / scale.x * growth),
                                 SaturateCast<int32_t>(gap / scale.y * growth)};
    growth *= 1 + filter_.growth;
  }
  batch_.SetBandTable(ground, gaps);
}

bool TrPolylineBatch::NextObject() {
  while (sheet_.NextVisible(object_)) {
    if (IsWorthDrawing() && object_.ReadAttributes()) return true;
  }
  return false;
}

bool TrPolylineBatch::IsWorthDrawing() const {
  const SheetObject& object = *object_;
  if (object.kind == SheetObjectKind::kPoint) return IsPointInView(object.Centre());
  const bool isLine = object.kind == SheetObjectKind::kLine;
  const MapRect& rect = object.part.rect;
  const int64_t width = int64_t{rect.right} - rect.left, height = int64_t{rect.bottom} - rect.top;
  const Size& box = isLine ? lineBox_ : areaBox_;
  if (!params_->tilted) return width > box.width || height > box.height;

  const MapRect flat8 = sheet_.Camera().ProjectBounds(rect);
  const MapRect flat = {flat8.left >> 3, flat8.top >> 3, flat8.right >> 3, flat8.bottom >> 3};
  const DrawDepths& depths = params_->depths;
  const int32_t depth = IsBuildingSheet() ? depths.buildings >> isLine : isLine ? depths.lines : INT32_MAX;
  if (!IsInView(flat, depth)) return false;
  const RowScale scale = camera_->Perspective().DepthScale(std::min(flat.bottom, params_->flatRect.bottom));
  return scale.y >= params_->minDepthScale && (width * scale.x > box.width || height * scale.y > box.height);
}

// The ground in view is the wider the further back, so the upper corners tell.
bool TrPolylineBatch::IsInView(const MapRect& flat, int32_t depth) const {
  const TrPerspective& perspective = camera_->Perspective();
  return int64_t{params_->flatRect.bottom} - flat.bottom <= depth &&
         perspective.HorizonTest({flat.left, flat.top}) != kRightOfView &&
         perspective.HorizonTest({flat.right, flat.top}) != kLeftOfView;
}

bool TrPolylineBatch::IsPointInView(PlanePoint point) const {
  if (!params_->tilted) return true;
  const ScreenPoint flat8 = sheet_.Camera().PlaneToScreen8(point);
  const ScreenPoint flat = {flat8.x >> 3, flat8.y >> 3};
  return int64_t{params_->flatRect.bottom} - flat.y <= params_->depths.texts &&
         camera_->Perspective().HorizonTest(flat) == kInView;
}

bool TrPolylineBatch::IsNear() const {
  const int32_t bottom = sheet_.Camera().ProjectBounds(object_->part.rect).bottom >> 3;
  return int64_t{params_->flatRect.bottom} - bottom < params_->depths.buildings3D;
}

uint64_t TrPolylineBatch::ObjectKey() const {
  const VisibleSheet& sheet = Sheet();
  return static_cast<uint64_t>(sheet.chart) << 56 ^ static_cast<uint64_t>(sheet.sheet) << 32 ^ object_->index;
}

bool TrPolylineBatch::IsBelowChart() const {
  if (above_.IsEmpty()) return false;
  const ScreenPoint flat8 = sheet_.Camera().PlaneToScreen8(object_->Centre());
  return above_.Covers({flat8.x * 0.125, flat8.y * 0.125});
}

ScreenPoint TrPolylineBatch::GetObjectPoint() const {
  const ScreenPoint flat8 = sheet_.Camera().PlaneToScreen8(object_->Centre());
  return ToScreen({flat8.x, flat8.y});
}

void TrPolylineBatch::AddElements(bool withHeights) {
  SheetElement element;
  while (object_.NextElement(element)) {
    if (!withHeights) element.heights = {};
    batch_.AddLine(element);
  }
}

bool TrPolylineBatch::ReadLine(bool measured) {
  batch_.ResetRefs(measured);
  for (uint32_t i = 0; i < object_->partCount && object_.SelectPart(i); ++i) AddElements(HasHeights());
  const bool isInView = batch_.WriteLines();
  shape_ = batch_.Shape();
  CoveredLand& land = object_.Class() == kLabelClass ? above_ : covered_;
  if (!isInView || land.IsEmpty()) return isInView;
  shape_ = land.CutOut(shape_);
  return !shape_.sizes.empty();
}

bool TrPolylineBatch::ReadArea() {
  batch_.ResetRefs();
  for (uint32_t i = 0; i < object_->partCount && object_.SelectPart(i); ++i) {
    const MapRect& rect = object_->part.rect;
    const bool isTiny =
        int64_t{rect.right} - rect.left <= areaBox_.width && int64_t{rect.bottom} - rect.top <= areaBox_.height;
    if (i == 0 || !isTiny) AddElements(false);
  }
  const bool isInView = batch_.WriteAreas();
  shape_ = batch_.Shape();
  return isInView;
}

// A part that turned out too short is taken back.
void TrPolylineBatch::EndPart(size_t begin, size_t fewest) {
  if (points_.size() - begin < fewest) {
    points_.resize(begin);
  } else {
    sizes_.push_back(static_cast<uint32_t>(points_.size() - begin));
  }
}

ScreenPoint TrPolylineBatch::ToScreen(ClipPoint flat8) const {
  if (!params_->tilted) return {flat8.x >> 3, flat8.y >> 3};
  PointD screen;
  const double height = camera_->ScaleLength(flat8.z * 0.1);
  camera_->Perspective().ProjectPointHeight({flat8.x * 0.125, flat8.y * 0.125}, height, screen);
  return {SaturateCast<int32_t>(screen.x), SaturateCast<int32_t>(screen.y)};
}

ScreenShape TrPolylineBatch::ScreenLine() {
  points_.clear();
  sizes_.clear();
  const MapRect& view = params_->drawRect;
  ForEachPart(FlatShape(), [&](std::span<const ClipPoint> part) {
    size_t begin = points_.size();
    if (!sizes_.empty() && ToScreen(part.front()) == points_.back()) {
      begin -= sizes_.back();
      sizes_.pop_back();
    }
    ViewSide lastSide = kInView;
    for (const ClipPoint& flat : part) {
      const ScreenPoint point = ToScreen(flat);
      const ViewSide side = point.x < view.left ? kLeftOfView : point.x > view.right ? kRightOfView : kInView;
      // A step beside the view ends the part, and the next one begins where it led.
      if (side != kInView && side == lastSide) {
        EndPart(begin, 2);
        begin = points_.size();
      }
      if (points_.size() == begin || point != points_.back()) points_.push_back(point);
      lastSide = side;
    }
    EndPart(begin, 2);
  });
  return {points_, sizes_};
}

ScreenShape TrPolylineBatch::ScreenArea() {
  points_.clear();
  sizes_.clear();
  ForEachPart(FlatShape(), [&](std::span<const ClipPoint> ring) {
    const size_t begin = points_.size();
    for (const ClipPoint& flat : ring) {
      const ScreenPoint point = ToScreen(flat);
      if (points_.size() == begin || point != points_.back()) points_.push_back(point);
    }
    EndPart(begin, kFewestInRing);
  });
  return {points_, sizes_};
}
