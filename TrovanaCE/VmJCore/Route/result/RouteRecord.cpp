#include "VmJCore/Route/result/RouteRecord.h"

#include "geo/camera/TrCamera.h"

std::u16string_view jRouteRecord::NameOf(size_t item) const {
  if (item >= itemNames.size() || itemNames[item] >= names.size()) return {};
  return names[itemNames[item]];
}

void jRouteRecord::SetCameraParameters(const SheetInfo& info) {
  sheet = info;
  auto made = std::make_shared<TrCamera>();
  made->Setup({.lon = info.lon,
               .lat = info.lat,
               .refLat = info.refLat,
               .scale = static_cast<double>(info.scale),
               .unitsPerMetre = static_cast<double>(info.unitsPerMetre)});
  camera = std::move(made);
}

double jRouteRecord::MetresPerUnit() const {
  return camera && sheet.unitsPerMetre != 0 ? static_cast<double>(sheet.scale) / sheet.unitsPerMetre : kUnset;
}

GeoPoint jRouteRecord::ToGeo(PlanePoint point) const { return camera ? camera->ScreenToGeo(point) : GeoPoint(); }

void jRouteRecord::RecalcTime() {
  double time = 0;
  for (const jPathItem& item : items) time += item.speed > 1e-10 ? item.coveredLength / item.speed : 0;
  timeSec = time * MetresPerUnit();
}
