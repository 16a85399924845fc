// The layer of road reports: accidents, patrols, bad roads. Their kinds are the numbers of RoadEvent.
//
// The warnings and a tap on the map find what the service has sent, not the user's own reports. Data that doesn't add up
// is refused as a whole: the answer is false and nothing changes. Core thread only.
#pragma once

#include "overlays/online/DynObjLayer.h"

class TrDinPoiLayer final : public TrDynObjLayer {
public:
  // The wire format of a list of one kind.
  struct KindRecord {
    double lat;
    double lon;
    double time;
  };
  static_assert(sizeof(KindRecord) == 24);

  explicit TrDinPoiLayer(TrResCatalog* catalog) : TrDynObjLayer(catalog, u"DinPoi") {}

  // Replaces or extends what earlier lists of this kind have brought.
  bool SetKindRecords(uint32_t kind, std::span<const uint8_t> records, size_t count, bool replace);
  // Replaces all reports by ReportGroups and their ReportRecords. Without groups or without points there are none.
  bool SetSnapshot(std::span<const uint8_t> groups, std::span<const uint8_t> points);

  // The nearest comes first.
  std::vector<DinPoiHit> FindNear(GeoPoint centre, double radiusKm) const;
  // Refills the hits, and allocates nothing once they have room. Bit k - 1 of the mask stands for kind k.
  bool FindInRect(const GeoRect& rect, uint32_t kindMask, std::vector<DinPoiHit>& hits) const;
};
