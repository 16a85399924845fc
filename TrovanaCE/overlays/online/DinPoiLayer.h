// The layer of road reports: accidents, patrols, bad roads. Their kinds are the numbers of RoadEvent.
//
// The warnings and a tap on the map find what the service has sent, not the user's own reports. Data that doesn't add up
// is refused as a whole: the answer is false and nothing changes. Core thread only.
#pragma once

#include "overlays/online/DynObjLayer.h"

class TrDinPoiLayer final : public TrDynObjLayer {
public:
  // These are the wire formats. The points of a snapshot follow each other in the order of its groups.
  struct KindRecord {
    double lat;
    double lon;
    double time;
  };
  struct SnapshotGroup {
    uint8_t unused;
    uint8_t kind;
    uint16_t pointCount;
    uint32_t reserved;
    uint32_t group;
  };
  struct SnapshotPoint {
    WirePosition position;
    uint32_t unixTime;
  };
  static_assert(sizeof(KindRecord) == 24 && sizeof(SnapshotGroup) == 12 && sizeof(SnapshotPoint) == 12);

  explicit TrDinPoiLayer(TrResCatalog* catalog) : TrDynObjLayer(catalog, u"DinPoi") {}

  // Replaces or extends what earlier lists of this kind have brought.
  bool SetKindRecords(uint32_t kind, std::span<const uint8_t> records, size_t count, bool replace);
  // Replaces all reports. Without groups or without points there are none.
  bool SetSnapshot(std::span<const uint8_t> groups, std::span<const uint8_t> points);

  // The nearest comes first.
  std::vector<DinPoiHit> FindNear(GeoPoint centre, double radiusKm) const;
  // Refills the hits, and allocates nothing once they have room. Bit k - 1 of the mask stands for kind k.
  bool FindInRect(const GeoRect& rect, uint32_t kindMask, std::vector<DinPoiHit>& hits) const;
};
