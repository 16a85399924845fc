#include "poidata/warnings/DynPoiWarnSource.h"

#include "TrUtils/GeoRect.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/wire/Crc.h"
#include "overlays/online/DinPoiLayer.h"

bool DynPoiWarnSource::Begin(const Query& query) {
  next_ = 0;
  return layer_.FindInRect(MapRectToGeoRect(query.reportsBox), kindMask_, hits_);
}

bool DynPoiWarnSource::Next(DangerId& id, MapPoint& point) {
  constexpr int kMinutesPerDay = 24 * 60;
  if (next_ >= hits_.size()) return false;
  const DinPoiHit& hit = hits_[next_++];
  point = GeoToMap(hit.position);
  const int minute = SaturateCast<int>((hit.time - std::floor(hit.time)) * kMinutesPerDay);
  id = DangerId::Of(hit.kind, minute, Crc32(&point, sizeof point));
  return true;
}
