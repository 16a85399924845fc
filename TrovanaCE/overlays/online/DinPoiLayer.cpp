#include "overlays/online/DinPoiLayer.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"

bool TrDinPoiLayer::SetKindRecords(uint32_t kind, std::span<const uint8_t> records, size_t count, bool replace) {
  if (records.empty()) count = 0;
  if (count && (records.size() % sizeof(KindRecord) || records.size() / sizeof(KindRecord) != count)) return false;
  MemoryReader reader(records.data(), records.size());
  std::vector<OnlinePoint> reports;
  for (KindRecord record; reports.size() < count && reader.ReadValue(record);) {
    reports.push_back({.kind = kind, .position = {record.lat, record.lon}, .time = record.time});
  }
  ReceiveKind(kind, std::move(reports), replace);
  return true;
}

bool TrDinPoiLayer::SetSnapshot(std::span<const uint8_t> groups, std::span<const uint8_t> points) {
  MemoryReader groupReader(groups.data(), groups.size()), pointReader(points.data(), points.size());
  std::vector<OnlinePoint> reports;
  for (ReportGroup group; !points.empty() && groupReader.ReadValue(group);) {
    for (int i = 0; i < group.count; ++i) {
      ReportRecord point;
      if (!pointReader.ReadValue(point)) return false;
      reports.push_back({group.kind, group.number, point.position.ToGeo(), UnixToOle(point.unixTime)});
    }
  }
  ReceiveAll(std::move(reports));
  return true;
}

std::vector<DinPoiHit> TrDinPoiLayer::FindNear(GeoPoint centre, double radiusKm) const {
  std::vector<DinPoiHit> hits;
  received_.FindNear(centre, radiusKm, hits);
  return hits;
}

bool TrDinPoiLayer::FindInRect(const GeoRect& rect, uint32_t kindMask, std::vector<DinPoiHit>& hits) const {
  hits.clear();
  received_.FindInRect(rect, kindMask, hits);
  return !hits.empty();
}
