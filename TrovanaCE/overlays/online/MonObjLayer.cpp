#include "overlays/online/MonObjLayer.h"

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreUtils.h"
#include "geo/earth/PlaneTransform.h"
#include "overlays/online/OnlinePoints.h"
#include "overlays/online/PointPainter.h"
#include "poidata/users/UsersList.h"

namespace {

bool IsOnMap(const UserRecord& user) {
  return user.showOnMap && user.IsActive() && user.report.point != GeoPoint{0, 0};
}

void DrawObject(PointPainter& painter, const TopicLook& look, uint32_t kind, std::u16string_view label) {
  TrPresentation::Variant* variant = look.FindVariant(kind);
  if (!variant) return;
  painter.SetIconSize({});
  painter.DrawStyles(*variant, [&](TrPresentation::Style& style) {
    if (auto* icon = std::get_if<IconStyle>(&style)) return painter.DrawIcon(*icon);
    if (!std::holds_alternative<TextStyle>(style)) return false;
    TextStyle text = std::get<TextStyle>(style);
    painter.PlaceText(text, label);
    if (painter.IsNight()) text.colors = look.NightColors();
    painter.Device().DrawText(text, label);
    return true;
  });
}

}  // namespace

void TrMonObjLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                         TrDeclutterGrid&) {
  const UsersList* users = GetUsersList();
  if (!users || users->IsEmpty()) return;
  const TopicLook look(catalog_, u"MonObj", params.scale);
  if (!look.HasStyles() || !look.IsAnyOn()) return;

  PointPainter painter(device, params, camera, nullptr);
  for (const UserRecord& user : users->Users()) {
    const MapPoint place = GeoToMap(user.report.point);
    if (!IsOnMap(user) || !OnlinePoints::IsStrictlyInside(place, params.visibleMap) || !painter.MoveTo(place)) continue;
    label_.assign(user.name).append(u",").append(FormatDateTime(user.report.shownTime, true));
    DrawObject(painter, look, user.GetMarkerKind(), label_);
  }
}
