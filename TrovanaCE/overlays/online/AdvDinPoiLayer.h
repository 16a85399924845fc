// The layer of advertised places: each with its own picture and its name, during its hours of the day.
//
// The service sends a list of where the places are, and apart from it a record for each place. Records are kept in the
// cache, but the list is not: after a start the places show once it has come again. The kind of a point or a hit is the id
// of its place. Data that doesn't add up is refused as a whole. Core thread only.
#pragma once

#include <map>

#include "View/MapLayer.h"
#include "core/AppTypes.h"
#include "geo/camera/DeclutterGrid.h"
#include "overlays/online/OnlinePoints.h"
#include "poidata/ads/AdDisplayStats.h"
#include "poidata/ads/AdvPoiCache.h"
#include "style/TrPresentation.h"

class PointPainter;
class TrResCatalog;

class AdvDinPoiLayer final : public TrMapLayer {
public:
  // Loads the records of the last list. The catalogue outlives the layer; without one nothing is drawn.
  AdvDinPoiLayer(TrResCatalog* catalog, std::u16string_view cacheFolder);

  // ---- From the service
  // Replaces all points by PlaceGroups and their WirePositions. Without groups or without points there are none.
  bool SetPois(WireRecords groups, WireRecords points);
  // Replaces or extends what earlier lists have brought for one place. Its points are pairs of doubles.
  bool AddPoints(int32_t id, WireRecords points, size_t count, bool replace);
  void Update(const AdvPoiUpdate& update);

  // ---- For the service
  // Lists the code of every record, then the listed places without a record with code -1, and again those whose code
  // changed.
  std::vector<AdvPoiCode> GetRequestList() const;
  AdDisplayStats& Stats() { return stats_; }

  // ---- For a tap on the map
  std::vector<DinPoiHit> FindNear(GeoPoint centre, double radiusKm) const;  // The nearest comes first.
  // Null for an unknown place. A record stays where it is as long as the layer lives.
  const AdvPoiRecord* FindInfo(int32_t id) const;

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) override;

private:
  std::vector<int32_t> ListedIds() const;
  void SyncCodes();
  void LoadMissingRecords();
  void SetPicture(AdvPoiRecord& record, const AdvPoiUpdate& update);
  void TakePicture(jBitmap& picture, WireRecords bmp, const std::u16string& path);

  bool DrawPoint(PointPainter& painter, TrPresentation::Variant& variant, const AdvPoiRecord& record,
                 StyleColors night);
  bool DrawPicture(PointPainter& painter, IconStyle icon, const jBitmap& picture);
  bool DrawName(PointPainter& painter, TextStyle style, std::u16string_view name, StyleColors night);

  TrResCatalog* const catalog_;
  const AdvPoiCache cache_;
  OnlinePoints points_;
  std::map<int32_t, AdvPoiRecord> records_;
  std::vector<int32_t> cachedIds_;  // Their records are loaded at the next start.
  AdDisplayStats stats_;
  TrDeclutterGrid grid_{2};
  int32_t largestMargin_ = 0;  // This is the widest margin of a name's frame. The pictures keep clear of it.
};
