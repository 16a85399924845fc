#include "overlays/online/PointPainter.h"

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/DeclutterGrid.h"
#include "geo/camera/TrCamera.h"
#include "overlays/Ground.h"
#include "style/TrResCatalog.h"

namespace {

ScreenPoint Truncated(PointD point) { return {SaturateCast<int32_t>(point.x), SaturateCast<int32_t>(point.y)}; }

uint32_t Brightness(uint32_t color) { return (color & 0xFF) + (color >> 8 & 0xFF) + (color >> 16 & 0xFF); }

}  // namespace

TopicLook::TopicLook(TrResCatalog* catalog, std::u16string_view topic, uint32_t scale)
    : catalog_(catalog),
      presentation_(catalog ? catalog->GetPresentation(topic) : nullptr),
      dictionary_(catalog ? catalog->GetDictionary(topic) : nullptr),
      scale_(scale) {}

bool TopicLook::IsAnyOn() const { return !dictionary_ || (dictionary_->GetAllFlags() & TrDictionary::kOnMap.on); }

bool TopicLook::IsOn(uint32_t code) const {
  return !dictionary_ || (dictionary_->GetFlags(dictionary_->FindObjByCode(code)) & TrDictionary::kOnMap.on);
}

int32_t TopicLook::FindObject(uint32_t code) const {
  const int32_t object = presentation_->FindObj(scale_, code);
  return object != TrPresentation::kNone ? object : presentation_->FindObjCurrent(scale_);
}

TrPresentation::Variant* TopicLook::FindVariant(uint32_t code) const {
  return presentation_->SelectByScale(FindObject(code), scale_);
}

StyleColors TopicLook::NightColors() const {
  constexpr uint32_t kBlack = 0x000000, kLight = 0xE0E0E0;
  uint32_t day = 0, night = 0;
  if (!catalog_ || !catalog_->GetDayNightBackground(day, night)) night = PointPainter::kNightGrey;
  // Black letters can't be read on a darker ground than the usual grey.
  return {night, Brightness(night) < Brightness(PointPainter::kNightGrey) ? kLight : kBlack};
}

PointPainter::PointPainter(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                           TrDeclutterGrid* grid)
    : device_(device), params_(params), camera_(camera), grid_(grid) {
  device.SetUnitScale(params.unitMm);
  if (grid) grid->SetRect(params.viewRect);
}

bool PointPainter::MoveTo(MapPoint place) {
  PointD point = camera_.MapToScreenF(place);
  if (params_.tilted) {
    const TrPerspective& perspective = camera_.Perspective();
    const bool isTooFar = point.y < GroundWithin(params_, params_.depths.pois).top;
    if (isTooFar || perspective.HorizonTest(Truncated(point)) != kInView) return false;
    if (!perspective.ProjectPoint(point, point)) return false;
  }
  at_ = Truncated(point);
  return true;
}

bool PointPainter::IsPointTaken() const { return grid_ && grid_->TestPoint(at_); }

bool PointPainter::DrawSymbol(SymbolStyle symbol, uint32_t nightBackground) {
  device_.MeasureLabel(at_, symbol);
  if (!IsFree(symbol.placed.box)) return false;
  if (IsNight()) symbol.colors.background = nightBackground;
  device_.DrawLabel(symbol);
  Reserve(symbol.placed.box);
  return true;
}

bool PointPainter::DrawIcon(IconStyle& icon, bool isOwn) {
  device_.MeasureIcon(at_, icon);
  iconSize_ = {icon.width, icon.height};
  if (!isOwn && !IsFree(icon.placed.box)) return false;
  IconStyle drawn = icon;
  drawn.opacity = isOwn ? kFaint : 0;
  device_.DrawIcon(drawn);
  Reserve(icon.placed.box);
  return true;
}

bool PointPainter::PlaceText(TextStyle& style, std::u16string_view text) {
  device_.PlaceText(at_, {}, style, text, iconSize_);
  if (!IsFree(style.placed.box)) return false;
  Reserve(style.placed.box);
  return true;
}

bool PointPainter::IsFree(const MapRect& box) const { return !grid_ || !grid_->TestRect(box); }

void PointPainter::Reserve(const MapRect& box) {
  if (grid_ && reservedCount_ < reserved_.size()) reserved_[reservedCount_++] = box;
}

void PointPainter::MarkReserved() {
  for (size_t i = 0; i < reservedCount_; ++i) grid_->MarkRect(reserved_[i]);
  reservedCount_ = 0;
}
