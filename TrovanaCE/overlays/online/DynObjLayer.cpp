#include "overlays/online/DynObjLayer.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreUtils.h"
#include "overlays/online/PointPainter.h"
#include "skin/TrResources.h"

void FormatAge(double ageDays, const AgeUnits& units, std::u16string& text) {
  // The difference of two day counts can fall a hair short of the whole minute that it stands for.
  constexpr int32_t kMinutesPerDay = 24 * 60;
  const int32_t age = SaturateCast<int32_t>(ageDays * kMinutesPerDay + std::copysign(1e-5, ageDays));
  const int32_t days = age / kMinutesPerDay, hours = age % kMinutesPerDay / 60, minutes = age % 60;
  const auto [value, unit] = days    ? std::pair(days + (hours > 12), units.day)
                             : hours ? std::pair(hours + (minutes > 30), units.hour)
                                     : std::pair(minutes, units.minute);
  char digits[12];
  text.clear();
  std::copy(digits, std::to_chars(digits, std::end(digits), value).ptr, std::back_inserter(text));
  text.append(u" ").append(unit);
}

void TrDynObjLayer::AddLocalObject(uint32_t kind, GeoPoint position, std::u16string_view text) {
  own_.AddUngrouped(kind, {{.kind = kind, .position = position, .time = OleNow(), .text = std::u16string(text)}},
                    false);
}

void TrDynObjLayer::ReceiveAll(std::vector<OnlinePoint> points) {
  own_.RemoveConfirmed(points);
  received_.Assign(std::move(points));
}

void TrDynObjLayer::ReceiveKind(uint32_t kind, std::vector<OnlinePoint> points, bool replace) {
  own_.RemoveConfirmed(points);
  received_.AddUngrouped(kind, std::move(points), replace);
}

void TrDynObjLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                         TrDeclutterGrid&) {
  Collect(params.visibleMap);
  if (shown_.empty()) return;
  const TopicLook look(catalog_, topic_, params.scale);
  if (!look.HasStyles() || !look.IsAnyOn()) return;

  const TrResources& skin = GetSkinResources();
  units_ = {skin.Peek(u"@day_str", u"d."), skin.Peek(u"@hour_str", u"h."), skin.Peek(u"@minuts_str", u"min.")};
  now_ = OleNow();
  labelled_.clear();
  PointPainter painter(device, params, camera, &grid_);
  for (auto first = shown_.begin(); first != shown_.end();) {
    const auto end =
        std::find_if(first, shown_.end(), [&](const Shown& s) { return s.point->kind != first->point->kind; });
    DrawKind(painter, look, {first, end});
    first = end;
  }
  for (const Shown& shown : labelled_) {
    if (painter.MoveTo(shown.place)) DrawLabel(painter, *shown.point);
  }
}

void TrDynObjLayer::Collect(const MapRect& visibleMap) {
  shown_.clear();
  received_.ForEachInside(visibleMap, [&](const OnlinePoint& point, MapPoint place) {
    shown_.push_back({&point, place, false});
  });
  // The user's points follow the received ones of their kind.
  own_.ForEachInside(visibleMap, [&](const OnlinePoint& point, MapPoint place) {
    const auto behind = std::ranges::upper_bound(shown_, point.kind, {}, [](const Shown& s) { return s.point->kind; });
    shown_.insert(behind, {&point, place, true});
  });
}

void TrDynObjLayer::DrawKind(PointPainter& painter, const TopicLook& look, std::span<const Shown> points) {
  const uint32_t code = points.front().point->kind & 0xFFFF;
  if (!look.IsOn(code)) return;
  std::ranges::copy_if(points, std::back_inserter(labelled_), [](const Shown& s) { return !s.point->label.empty(); });
  if (!look.HasObject(code)) return;
  TrPresentation::Variant* variant = look.FindVariant(code);
  for (const Shown& shown : points) {
    if (!painter.MoveTo(shown.place) || (!shown.isOwn && painter.IsPointTaken())) continue;
    if (!variant) {
      DrawWithoutStyles(painter, *shown.point);
      continue;
    }
    painter.DrawStyles(*variant, [&](TrPresentation::Style& style) {
      if (auto* icon = std::get_if<IconStyle>(&style)) return painter.DrawIcon(*icon, shown.isOwn);
      if (auto* text = std::get_if<TextStyle>(&style)) return DrawObjectText(painter, *shown.point, *text);
      const auto* symbol = std::get_if<SymbolStyle>(&style);
      return symbol && painter.DrawSymbol(*symbol, PointPainter::kNightGrey);
    });
  }
}

bool TrDynObjLayer::DrawObjectText(PointPainter& painter, const OnlinePoint& point, TextStyle style) {
  if (labelMode_ == TimeLabel::kAge) {
    FormatAge(now_ - point.time, units_, timeText_);
  } else {
    timeText_ = FormatDateTime(point.time, true);
  }
  if (!painter.PlaceText(style, timeText_)) return false;
  if (painter.IsNight()) style.colors = style.nightColors;
  painter.Device().DrawText(style, timeText_);
  return true;
}

TextStyle TrDynObjLayer::LabelStyle() { return {.offset = {0, -55}, .placement = kAboveCentre, .margin = 20}; }

void TrDynObjLayer::DrawLabel(PointPainter& painter, const OnlinePoint& point) {
  MapOutputDevice& device = painter.Device();
  const std::u16string_view text = point.isLabelShown ? std::u16string_view(point.label) : u".";
  TextStyle style = LabelStyle();
  device.PlaceText(painter.At(), {}, style, text, painter.GetIconSize());
  if (text != u".") {
    device.FillRectAlpha(style.placed.box, kBubbleColor, kBubbleOpacity);
    device.DrawFrame(style.placed.box, kBubbleFrameWidth, kBubbleFrameColor);
  }
  device.DrawText(style, text);
}
