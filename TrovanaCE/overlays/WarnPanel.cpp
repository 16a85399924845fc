#include "overlays/WarnPanel.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "style/TrResCatalog.h"

namespace {

constexpr int kMargin = 10, kGap = 5, kFrameWidth = 2;
constexpr uint32_t kFillColor = 0x808080, kFrameColor = 0x0000FF;
constexpr int kFillOpacity = 0x80;
constexpr double kFullSizeLengthMm = 130;  // the longer side of a 6-inch screen
constexpr uint32_t kClosestScale = 1;
constexpr int32_t kMetresUpToM = 1000, kReportMetresUpToM = 2000;

struct Captions {
  std::u16string above = {};
  std::u16string below = {};
};

Captions CaptionsOf(const WarnObject& object) {
  const auto distanceM = SaturateCast<int32_t>(object.distanceM);
  if (object.id.IsReport()) {
    return {FormatReportTime(object.reportMinute, TimeZoneBiasMin()), FormatPoiDistance(distanceM, kReportMetresUpToM)};
  }
  if (object.id.IsCamera()) return {.below = FormatPoiDistance(distanceM, kMetresUpToM)};
  if (!object.id.IsSign()) return {};
  return {object.extentM != 0 ? FormatPoiDistance(SaturateCast<int32_t>(object.extentM), kMetresUpToM) : u"",
          FormatPoiDistance(object.isPassed ? -distanceM : distanceM, kMetresUpToM)};
}

void Include(MapRect& bounds, const MapRect& box) {
  if (box.IsEmpty()) return;
  bounds.Extend(box.left, box.top);
  bounds.Extend(box.right, box.bottom);
}

// Places an icon with its top left at the corner. On the map, an icon stands on its point.
void PlaceBelow(const MapOutputDevice& device, ScreenPoint corner, IconStyle& icon) {
  device.MeasureIcon(corner, icon);
  device.MeasureIcon({corner.x + icon.width / 2, corner.y + icon.height}, icon);
}

// The map's icons are faint at night. A warning must be read at a glance, so its icon gets more than one coat.
void DrawClearly(MapOutputDevice& device, const IconStyle& icon, bool isNight) {
  constexpr int kCoatsAtNight = 4;
  for (int coats = isNight ? kCoatsAtNight : 1; coats > 0; --coats) device.DrawIcon(icon);
}

}  // namespace

std::u16string FormatPoiDistance(int32_t metres, int32_t limitM) {
  const int32_t size = SaturateCast<int32_t>(std::abs(static_cast<double>(metres)));
  const std::u16string number = size >= limitM ? FormatWide(u"%d.%d", size / 1000, size % 1000 / 100)
                                               : FormatWide(u"%d", size < 50 ? size : size / 10 * 10);
  return metres < 0 ? u'(' + number + u')' : number;
}

std::u16string FormatReportTime(int minute, int zoneOffsetMin) {
  constexpr int kDay = 24 * 60;
  const int local = ((minute + zoneOffsetMin) % kDay + kDay) % kDay;
  return FormatWide(u"%02d:%02d", local / 60, local % 60);
}

// The items are laid out twice: first to learn the panel's size, and then to draw them on it.
struct WarnPanel::Pass {
  MapOutputDevice& device;
  bool isNight;
  bool draws;
  ScreenPoint corner = {};  // This is the current item's top left.
  TextSize icon = {};       // The texts are placed around this last icon.
  MapRect item = {};
};

WarnPanel::WarnPanel(const DinPoiStore& store, TrResCatalog& catalog) : store_(store), catalog_(catalog) {
  uint32_t day, night;
  if (catalog.GetDayNightBackground(day, night)) nightColor_ = night;
}

void WarnPanel::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera&, TrDeclutterGrid&) {
  covered_ = {};
  if (mode_ == Mode::kIconRow) return DrawIconRow(device, params.night);
  // On a small screen large figures would cover the road ahead.
  const double lengthMm = std::max(device.GetWidth(), device.GetHeight()) / device.GetPixelsPerMm();
  device.SetUnitScale(params.unitMm * std::clamp(lengthMm / kFullSizeLengthMm, 0.5, 1.0));
  DrawStrip(device, params.night);
  device.SetUnitScale(params.unitMm);
}

void WarnPanel::DrawStrip(MapOutputDevice& device, bool isNight) {
  const MapRect items = LayOutItems({device, isNight, false});
  if (items.IsEmpty()) return;
  covered_ = {items.left - kMargin, items.top - kMargin, items.right + kMargin, items.bottom + kMargin};
  device.FillRectAlpha(covered_, kFillColor, kFillOpacity);
  for (int i = 0; i < kFrameWidth; ++i) device.DrawFrame(covered_.Widened(-i), 1, kFrameColor);
  LayOutItems({device, isNight, true});
}

MapRect WarnPanel::LayOutItems(Pass pass) {
  MapRect bounds = kNoBounds;
  pass.corner = origin_;
  for (const WarnObject& object : store_.GetAheadList()) {
    pass.item = kNoBounds;
    for (TrPresentation::Style& style : StylesOf(object)) {
      if (auto* symbol = std::get_if<SymbolStyle>(&style)) LayOut(pass, *symbol);
      if (auto* icon = std::get_if<IconStyle>(&style)) LayOut(pass, *icon);
      if (auto* text = std::get_if<TextStyle>(&style)) LayOut(pass, object, *text);
    }
    if (pass.item.IsEmpty()) continue;
    pass.corner.x += pass.item.right - pass.item.left + kGap;
    Include(bounds, pass.item);
  }
  return bounds;
}

void WarnPanel::LayOut(Pass& pass, SymbolStyle symbol) const {
  if (pass.isNight) symbol.colors.background = nightColor_;
  pass.device.MeasureLabel(pass.corner, symbol);
  Include(pass.item, symbol.placed.box);
  if (pass.draws) pass.device.DrawLabel(symbol);
}

void WarnPanel::LayOut(Pass& pass, IconStyle& icon) const {
  PlaceBelow(pass.device, pass.corner, icon);
  pass.icon = {icon.width, icon.height};
  Include(pass.item, icon.placed.box);
  if (pass.draws) DrawClearly(pass.device, icon, pass.isNight);
}

void WarnPanel::LayOut(Pass& pass, const WarnObject& object, TextStyle text) const {
  // At night the letters are light, on a halo in the colour of the map's ground.
  if (pass.isNight) text.colors = {nightColor_, text.nightColors.foreground};
  text.placement = kKeepAlignment;
  text.offset = {};
  const auto write = [&](std::u16string_view caption, int alignment, int y) {
    if (caption.empty()) return;
    text.alignment = kAlignCenter | alignment;
    pass.device.PlaceText({pass.corner.x + pass.icon.width / 2, y}, {}, text, caption);
    Include(pass.item, text.placed.box);
    if (pass.draws) pass.device.DrawText(text, caption);
  };
  const Captions captions = CaptionsOf(object);
  write(captions.above, kAlignBottom, pass.corner.y);
  write(captions.below, kAlignTop, pass.corner.y + pass.icon.height);
}

void WarnPanel::DrawIconRow(MapOutputDevice& device, bool isNight) {
  ScreenPoint corner = origin_;
  for (const std::optional<WarnObject>& warning : store_.GetActiveWarnings()) {
    if (!warning) continue;
    for (TrPresentation::Style& style : StylesOf(*warning)) {
      IconStyle* icon = std::get_if<IconStyle>(&style);
      if (!icon) continue;
      PlaceBelow(device, corner, *icon);
      DrawClearly(device, *icon, isNight);
      corner.x += icon->width + kGap;
    }
  }
}

std::span<TrPresentation::Style> WarnPanel::StylesOf(const WarnObject& object) const {
  TrPresentation* looks = catalog_.GetPresentation(object.id.IsReport() ? u"DinPoi" : GetLayerName(object.id.Layer()));
  if (!looks) return {};
  int32_t found = looks->FindObj(TrPresentation::kAnyScale, object.code);
  if (found == TrPresentation::kNone) found = looks->FindObjCurrent(TrPresentation::kAnyScale);
  TrPresentation::Variant* variant = looks->SelectByScale(found, kClosestScale);
  return variant ? std::span(variant->styles) : std::span<TrPresentation::Style>();
}
