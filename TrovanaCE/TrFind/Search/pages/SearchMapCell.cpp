#include "TrFind/Search/pages/SearchMapCell.h"

#include <numeric>
#include <utility>

#include "TrUtils/Geo.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapview/TrView.h"
#include "skin/ScreenPalette.h"
#include "skin/cells/CellRegistry.h"

namespace {

constexpr double kMarkerRadiusMm = 5;
constexpr uint32_t kMarkerFill = 0xEA9280;
constexpr int kMarkerOpacity = 150;
constexpr uint32_t kMarkerRing = 0xFF00FF;

ScreenPoint MiddleOf(const MapRect& rect) {
  return {std::midpoint(rect.left, rect.right), std::midpoint(rect.top, rect.bottom)};
}

MapRect SquareAround(ScreenPoint centre, int32_t radius) {
  return {centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius};
}

}  // namespace

void PlaceMapView(TrView& view, const MapRect& rect, bool isMapScreen) {
  view.SetViewRect(rect, isMapScreen);
  TrCamera& camera = view.GetCamera();
  if (camera.GetScreenAnchor() == MiddleOf(rect)) return;
  const GeoPoint centre = camera.GetState().centre;
  camera.SetScreenAnchor(MiddleOf(rect));
  camera.SetState({.centre = centre});
}

void SearchMapCell::Register() { RegisterCellTag(u"ChartWnd", MakeCell<SearchMapCell>); }

void SearchMapCell::SetMapView(TrView* view, std::function<void()> onMovingChanged) {
  view_ = view;
  onMovingChanged_ = std::move(onMovingChanged);
  pressed_ = moving_ = false;
}

void SearchMapCell::SetPoint(GeoPoint point, bool centred) {
  point_ = point;
  centred_ = centred;
}

bool SearchMapCell::PlaceView() {
  if (!view_ || !view_->GetDevice() || GetContentRect().IsEmpty()) return false;
  PlaceMapView(*view_, GetContentRect(), false);
  return true;
}

GeoPoint SearchMapCell::GetCentre() { return PlaceView() ? view_->GetCameraState().centre : GeoPoint{}; }

double SearchMapCell::GetDiagonalM() {
  if (!PlaceView()) return -1;
  const MapRect& rect = GetContentRect();
  const GeoPoint from = view_->GetCamera().ScreenToGeoPoint({rect.left, rect.bottom});
  const GeoPoint to = view_->GetCamera().ScreenToGeoPoint({rect.right, rect.top});
  return from.IsSet() && to.IsSet() ? GeoDistanceM(from, to) : -1;
}

void SearchMapCell::Draw(const MapRect& clip, jGraphics& g) {
  TableCell::Draw(clip, g);
  if (!Touches(clip) || !PlaceView()) return;
  const MapRect outerClip = g.GetClip();
  view_->Update(moving_ ? kQuickFrame : kKeptFrame, false);
  g.SetClip(GetContentRect());
  if (!moving_ && point_.IsSet()) DrawMarker(g);
  g.SetClip(outerClip);
}

void SearchMapCell::DrawMarker(jGraphics& g) const {
  const ScreenPoint at = centred_ ? MiddleOf(GetContentRect()) : view_->GetCamera().GeoToScreenPoint(point_);
  const auto radius = static_cast<int32_t>(view_->GetDevice()->MmToPixels(kMarkerRadiusMm));
  const MapRect& rect = GetContentRect();
  const MapRect reach = {rect.left - radius, rect.top - radius, rect.right + radius, rect.bottom + radius};
  if (!reach.HasInside(at)) return;
  g.FillRoundRectAlpha(SquareAround(at, radius), radius, kMarkerFill, kMarkerOpacity);
  for (const int32_t ring : {radius, radius - 1}) g.DrawRoundRect(SquareAround(at, ring), ring, kMarkerRing);
}

// Pointer events go straight to the gestures, because the navigation view would take a tap for one on the main map.

bool SearchMapCell::OnPointerDown(ScreenPoint point) {
  pressed_ = PlaceView();
  if (pressed_) view_->Gestures().OnMouseDown(point);
  return pressed_;
}

void SearchMapCell::TrackPointer(ScreenPoint point) {
  if (!pressed_) return;
  if (!GetContentRect().HasInside(point)) return Drop(point);
  view_->Gestures().OnMouseMove(point);
  SetMoving(view_->Gestures().HasMoved());
}

bool SearchMapCell::OnPointerUp(ScreenPoint point) {
  if (!std::exchange(pressed_, false)) return false;
  SetMoving(false);
  view_->Gestures().OnMouseUp(point);
  return true;
}

void SearchMapCell::SetMoving(bool moving) {
  if (std::exchange(moving_, moving) != moving && onMovingChanged_) onMovingChanged_();
}
