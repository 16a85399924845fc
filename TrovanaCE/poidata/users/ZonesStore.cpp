#include "poidata/users/ZonesStore.h"

#include <ranges>

#include "poidata/users/VersionedFile.h"

namespace {

constexpr uint32_t kVersion[] = {1};

Zone ReadZone(ByteStream& stream) {
  Zone zone;
  stream.ReadText(zone.name);
  zone.vertices = ReadCounted<std::vector<ZoneVertex>>(stream, [](ByteStream& from) { return from.Get<ZoneVertex>(); });
  return zone;
}

void WriteZone(ByteStream& stream, const Zone& zone) {
  stream.WriteText(zone.name);
  WriteCounted(stream, zone.vertices, [](ByteStream& to, ZoneVertex vertex) { to.WriteValue(vertex); });
}

}  // namespace

bool PointInPolygon(std::span<const ZoneVertex> ring, ZoneVertex point) {
  if (ring.size() < 3) return false;
  const auto side = [&](ZoneVertex vertex) { return (vertex.lon > point.lon) - (vertex.lon < point.lon); };
  int winding = 0;
  for (size_t i = 0; i < ring.size(); ++i) {
    const ZoneVertex from = ring[i], to = ring[(i + 1) % ring.size()];
    if (side(from) * side(to) == 1) continue;
    const int direction = to.lon < from.lon ? -1 : 1;
    const double cross = (to.lat - from.lat) * (point.lon - from.lon) - (to.lon - from.lon) * (point.lat - from.lat);
    if (cross * direction > 0) winding += direction;
  }
  return winding != 0;
}

const Zone* ZonesStore::Find(std::u16string_view name) const {
  const auto found = zones_.find(name);
  return found == zones_.end() ? nullptr : &found->second;
}

bool ZonesStore::Load(std::u16string_view path) {
  return LoadVersionedFile(path, kVersion, file_, [&](ByteStream& stream) {
    for (auto left = stream.Get<int32_t>(); left > 0; --left) {
      const Zone zone = ReadZone(stream);
      if (!stream.Good()) break;
      zones_[zone.name] = zone;
    }
  });
}

bool ZonesStore::Save(std::u16string_view path) {
  return SaveVersionedFile(path, kVersion, file_, [&](ByteStream& stream) {
    stream.WriteValue(static_cast<int32_t>(zones_.size()));
    for (const Zone& zone : std::views::values(zones_)) WriteZone(stream, zone);
  });
}
