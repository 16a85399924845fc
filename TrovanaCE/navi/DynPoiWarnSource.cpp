#include "navi/DynPoiWarnSource.h"

#include "TrUtils/GeoRect.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/wire/Crc.h"
#include "overlays/online/DinPoiLayer.h"

bool DynPoiWarnSource::Begin(const Query& query) {
  next_ = 0;
  return layer_.FindInRect(MapRectToGeoRect(query.reportsBox), kindMask_, hits_);
}

bool DynPoiWarnSource::Next(DangerId& id, MapPoint& point) {
  if (next_ >= hits_.size()) return false;
  const DinPoiHit& hit = hits_[next_++];
  point = GeoToMap(hit.position);
  id = DangerId::Of(hit.kind, 0, Crc32(&point, sizeof point));
  return true;
}

DangerTraits DynPoiWarnSource::Record() {
  constexpr int kMinutesPerDay = 24 * 60;
  const DinPoiHit& hit = hits_[next_ - 1];
  return {.code = static_cast<uint16_t>(hit.kind),
          .reportMinute = static_cast<int>(OleToUnix(hit.time) / 60 % kMinutesPerDay)};
}
