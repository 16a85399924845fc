#include "View/names/LabelList.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/DeclutterGrid.h"

namespace {

// As far as names stay when the map moves or turns.
constexpr double kMaxTurnDeg = 5;
constexpr double kMaxMovePixels = 1000;

constexpr int kMaxPieces = 200;  // of a name's room

// Calls visit(rect) for level rectangles that cover the name, until it answers false: one or, when the name is turned
// about its anchor, pieces of half its height.
template <class Visit>
bool ForEachPiece(const PlacedBox& placed, const DirectionD& direction, Visit visit) {
  if (!direction.IsSet()) return visit(placed.box);
  const auto [anchor, shift, box] = placed;
  const double height = 1.0 * box.bottom - box.top, width = 1.0 * box.right - box.left;
  const int count = std::clamp(SaturateCast<int>(std::ceil(2 * width / std::max(height, 1.0))), 1, kMaxPieces);
  const PointD along = {direction.ub, -direction.ua};
  const double halfWidth = width / count / 2, halfHeight = height / 2;
  const double reachX = std::fabs(along.x) * halfWidth + std::fabs(along.y) * halfHeight;
  const double reachY = std::fabs(along.y) * halfWidth + std::fabs(along.x) * halfHeight;
  const double down = box.top - anchor.y + halfHeight;
  for (int i = 0; i < count; ++i) {
    const double right = box.left - anchor.x + halfWidth * (2 * i + 1);
    const double x = anchor.x + right * along.x - down * along.y, y = anchor.y + right * along.y + down * along.x;
    if (!visit(MapRect{SaturateCast<int32_t>(x - reachX), SaturateCast<int32_t>(y - reachY),
                       SaturateCast<int32_t>(x + reachX), SaturateCast<int32_t>(y + reachY)})) {
      return false;
    }
  }
  return true;
}

void Mark(TrDeclutterGrid& grid, const PlacedBox& placed, const DirectionD& direction) {
  ForEachPiece(placed, direction, [&grid](const MapRect& piece) {
    grid.MarkRect(piece);
    return true;
  });
}

}  // namespace

bool TakeRoom(TrDeclutterGrid& grid, const MapRect& view, const PlacedBox& placed, const DirectionD& direction) {
  const auto isFree = [&](const MapRect& piece) { return view.Contains(piece) && !grid.TestRect(piece); };
  if (!ForEachPiece(placed, direction, isFree)) return false;
  Mark(grid, placed, direction);
  return true;
}

bool CrossesPlace(const TrDeclutterGrid* placeRoom, const PlacedBox& placed, const DirectionD& direction) {
  const auto isFree = [placeRoom](const MapRect& piece) { return !placeRoom->TestRect(piece); };
  return placeRoom && !ForEachPiece(placed, direction, isFree);
}

bool TrLabelList::CanKeep(const TrDrawParams& params, const TrCamera& camera) const {
  const CameraState now = camera.GetState();
  return params.night == night_ && params.styleScale == styleScale_ && params.unitMm == unitMm_ &&
         now.scale == reference_.scale &&
         std::fabs(NormalizeDeg180(now.rotationDeg - reference_.rotationDeg)) <= kMaxTurnDeg &&
         std::fabs(now.pitchDeg - reference_.pitchDeg) <= kMaxTurnDeg &&
         camera.ScaleLength(GeoDistanceM(now.centre, reference_.centre)) <= kMaxMovePixels;
}

void TrLabelList::BeginFrame(const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid& grid,
                             const TrDeclutterGrid* placeRoom) {
  if (items_.empty() || !CanKeep(params, camera)) {
    Clear();
    reference_ = camera.GetState();
    night_ = params.night;
    styleScale_ = params.styleScale;
    unitMm_ = params.unitMm;
    return;
  }
  // Texts only ever move towards the start.
  size_t kept = 0, end = 0;
  for (Item& item : items_) {
    if (!MoveTo(camera, params.viewRect, item)) continue;
    if (item.isOfRoad && CrossesPlace(placeRoom, item.style.placed, item.direction)) continue;
    const size_t length = size_t{item.textLength} + item.fontLength;
    std::copy_n(text_.data() + item.text, length, text_.data() + end);
    item.text = end;
    end += length;
    Mark(grid, item.style.placed, item.direction);
    items_[kept++] = item;
  }
  items_.resize(kept);
  text_.resize(end);
}

// False when its anchor has left the view.
bool TrLabelList::MoveTo(const TrCamera& camera, const MapRect& view, Item& item) const {
  PointD exact;
  if (!camera.MapToScreen3D(item.place, exact)) return false;
  const ScreenPoint anchor = {RoundCast<int32_t>(exact.x), RoundCast<int32_t>(exact.y)};
  PlacedBox& placed = item.style.placed;
  placed.box = placed.box.Moved(anchor.x - placed.anchor.x, anchor.y - placed.anchor.y);
  placed.anchor = anchor;
  for (ShapeStyle& box : item.boxes) box.anchor = anchor;
  return view.HasInside(anchor);
}

void TrLabelList::Clear() {
  items_.clear();
  text_.clear();
}

bool TrLabelList::HasNameOf(uint64_t object) const {
  return std::ranges::find(items_, object, &Item::object) != items_.end();
}

bool TrLabelList::IsRepeatedNear(ScreenPoint anchor, int32_t distance, std::u16string_view text) const {
  return std::ranges::any_of(items_, [&](const Item& item) {
    const ScreenPoint other = item.style.placed.anchor;
    return item.isOfRoad && std::abs(other.x - anchor.x) < distance && std::abs(other.y - anchor.y) < distance &&
           TextOf(item) == text;
  });
}

void TrLabelList::Add(const TrCamera& camera, uint64_t object, const MapLabel& label) {
  MapPoint place;
  if (!camera.ScreenToMap3D(label.style.placed.anchor, place)) return;
  items_.push_back({object, place, label.style, label.direction, label.isOfRoad, label.boxes, text_.size(),
                    static_cast<uint32_t>(label.text.size()), static_cast<uint32_t>(label.style.font.size())});
  text_.append(label.text).append(label.style.font);
}

void TrLabelList::DrawAll(MapOutputDevice& device) const {
  for (const Item& item : items_) {
    for (const ShapeStyle& box : item.boxes) device.DrawShape(box);
    TextStyle style = item.style;
    style.font = FontOf(item);
    device.DrawText(style, TextOf(item));
  }
}
