#include "VmJCore/Route/saved/SavedRoutes.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/TrApp.h"
#include "geo/camera/TrCamera.h"

namespace {

constexpr char16_t kFileName[] = u"routes.dat";

std::u16string NameOfNow() {
  const TimeParts now = NowLocal();
  char name[64];
  std::snprintf(name, sizeof name, "%04d-%02d-%02d %02d:%02d", now.year, now.month, now.day, now.hour, now.minute);
  return MbToWcs(name);
}

// Calls visit(point, what it is) in the order of the route.
void ForEachPoint(const BookmarkGroup& route, auto visit) {
  if (route.start) visit(route.start->position, RoutePointHit{RoutePointHit::kStart});
  for (size_t i = 0; i < route.vias.size(); ++i) visit(route.vias[i].position, RoutePointHit{RoutePointHit::kVia, i});
  if (route.finish) visit(route.finish->position, RoutePointHit{RoutePointHit::kFinish});
}

// A disc in the colours of the route line. Its letter or number has the colour of the arrows, which stands out there.
void DrawPointMarker(jGraphics& graphics, ScreenPoint at, double unit, std::u16string_view label) {
  constexpr double kRingRadius = 13, kDiscRadius = 10.5, kLabelHeight = 16;
  const RouteColors colors = GetApp().GetRouteColors();
  graphics.FillCircleF(at.x, at.y, kRingRadius * unit, colors.edge);
  graphics.FillCircleF(at.x, at.y, kDiscRadius * unit, colors.inner);
  if (!SetFont(graphics, u"Tahoma", {.bold = true}, kLabelHeight * unit, 0, colors.routeDirArrow)) return;
  SetTextAlign(graphics, kAlignCenter | kAlignBaseline);
  DrawText(graphics, at.x, at.y + RoundCast<int>(0.3 * kLabelHeight * unit), label);
}

}  // namespace

// ---- The file

bool SavedRoutes::Load() {
  if (folder_.empty()) return false;
  const std::optional<std::string> text = file_.LoadText(folder_ + kFileName);
  return text && file_.Take(ReadBookmarks(*text, groups_));
}

bool SavedRoutes::Save() {
  if (folder_.empty()) return true;
  const std::string text = WriteBookmarks(groups_);
  return file_.Save(folder_ + kFileName, text.data(), text.size());
}

// ---- The current route

const BookmarkGroup& SavedRoutes::Current() const {
  static const BookmarkGroup kNone;
  const BookmarkGroup* current = FindGroup(kCurrentName);
  return current ? *current : kNone;
}

BookmarkGroup& SavedRoutes::EditCurrent() {
  const auto found = std::ranges::find(groups_, kCurrentName, &BookmarkGroup::name);
  return found != groups_.end() ? *found : *groups_.insert(groups_.begin(), {std::u16string(kCurrentName)});
}

GeoPoint SavedRoutes::GetStart() const { return Current().start ? Current().start->position : GeoPoint(); }

GeoPoint SavedRoutes::GetFinish() const { return Current().finish ? Current().finish->position : GeoPoint(); }

GeoPoint SavedRoutes::GetVia(size_t index) const {
  return index < CountVias() ? Current().vias[index].position : GeoPoint();
}

bool SavedRoutes::AddVia(GeoPoint position) {
  if (CountVias() >= kMaxVias || !position.IsSet()) return false;
  EditCurrent().AddVia(position);
  return true;
}

bool SavedRoutes::RemoveVia(size_t index) {
  if (index >= CountVias()) return false;
  std::vector<BookmarkPoint>& vias = EditCurrent().vias;
  vias.erase(vias.begin() + static_cast<ptrdiff_t>(index));
  return true;
}

RoutePointHit SavedRoutes::HitTest(ScreenPoint point, const MapOutputDevice* device) const {
  constexpr double kReachMm = 7, kReachPixels = 15;
  const GeoPoint touched = camera_ ? camera_->ScreenToGeoPoint(point) : GeoPoint();
  if (!touched.IsSet()) return {};
  double nearestM = camera_->ScaleLengthAlt(device ? std::trunc(device->MmToPixels(kReachMm)) : kReachPixels);
  RoutePointHit nearest;
  ForEachPoint(Current(), [&](GeoPoint position, RoutePointHit hit) {
    const double distanceM = GeoDistanceM(touched, position);
    if (distanceM >= nearestM) return;
    nearestM = distanceM;
    nearest = hit;
  });
  return nearest;
}

bool SavedRoutes::RemoveViaAt(ScreenPoint point, const MapOutputDevice* device) {
  const RoutePointHit hit = HitTest(point, device);
  return hit.kind == RoutePointHit::kVia && RemoveVia(hit.via);
}

// ---- All routes

const BookmarkGroup* SavedRoutes::FindGroup(std::u16string_view name) const {
  const auto found = std::ranges::find(groups_, name, &BookmarkGroup::name);
  return found != groups_.end() ? &*found : nullptr;
}

void SavedRoutes::SaveRouteAs(std::u16string_view name) {
  BookmarkGroup copy = Current();
  // Under the current route's name the copy would never be listed.
  copy.name = name.empty() || name == kCurrentName ? NameOfNow() : name;
  groups_.insert(groups_.begin(), std::move(copy));
}

void SavedRoutes::SetCurrent(BookmarkGroup group) {
  group.name = kCurrentName;
  EditCurrent() = std::move(group);
}

void SavedRoutes::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) {
  constexpr double kUnitMm = 0.04;
  const double unit = device.MmToPixels(kUnitMm) * params.sizes.texts * params.resolutionFactor;
  const AntiAliasGuard restore(device.Graphics());
  device.Graphics().SetAntiAlias(true);
  const MapRect& box = params.drawRect;
  ForEachPoint(Current(), [&](GeoPoint position, RoutePointHit what) {
    ScreenPoint at;
    if (!camera.GeoToScreenEx(position, at) || (params.tilted && at.y < camera.Perspective().HorizonY())) return;
    if (at.x <= box.left || at.x >= box.right || at.y <= box.top || at.y >= box.bottom) return;
    const std::u16string label = what.kind == RoutePointHit::kStart    ? startMark_
                                 : what.kind == RoutePointHit::kFinish ? finishMark_
                                                                       : MbToWcs(std::to_string(what.via + 1));
    DrawPointMarker(device.Graphics(), at, unit, label);
  });
}
