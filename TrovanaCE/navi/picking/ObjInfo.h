// Tells what lies at a point of the map: the nearest address, places, reports of other drivers, and friends.
//
// Points are degrees and radii are metres. What is found is a copy, which stays right while a screen shows it and the
// layers change. Core thread only.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/PlaceRecords.h"
#include "mapdata/objects/ObjectLayers.h"

class NaviOnlineLayers;
class jBitmap;

// An object that an online service has put on the map.
struct ObjectInfoEntry {
  enum Kind { kReport, kText, kAdvert, kUser };

  Kind kind = kReport;
  GeoPoint position;
  double time = 0;  // Days since 1899-12-30.
  int32_t id = -1;  // The kind of a report or a text, or the id of an advertised place or a user.
  std::u16string iconKey = {};
  std::u16string title = {};  // It may be a key of the skin's texts.
  std::u16string text = {};
};

struct PoiHit {
  std::shared_ptr<const MapObjectSet> set;
  ObjectHandle object = kNoObject;
  uint16_t code = 0;
  GeoPoint position;
  std::u16string name;
};

class ObjInfo {
public:
  // Without these two there is no address and no place.
  ObjInfo(MapsDocument* maps, ObjectLayers* objects) : maps_(maps), objects_(objects) {}
  // This one uses the running program's maps and objects.
  ObjInfo();

  // Finds the nearest house within its radius, or else the nearest road within the street radius, on whichever side of a
  // chart's border. A road gives no house number, and an unnamed road no names either; it is only taken when it is nearer
  // than any street by more than the houses' radius.
  static constexpr uint32_t kStreetRadiusM = 1000, kHouseRadiusM = 100;
  std::optional<PlaceInfoShort> FindNearest(GeoPoint point, uint32_t streetRadiusM = kStreetRadiusM,
                                            uint32_t houseRadiusM = kHouseRadiusM) const;

  // Finds the places of the charts within the radius, or the user's own, and sorts them nearest first.
  std::vector<PoiHit> FindPoi(GeoPoint point, double radiusM, ObjectLayer layer = ObjectLayer::kPlaces) const;

  // Advertised places come first, then texts, then reports.
  static std::vector<ObjectInfoEntry> FindDynPoi(NaviOnlineLayers& layers, GeoPoint point, double radiusM);
  // The result is empty without the online client.
  static std::vector<ObjectInfoEntry> FindUsers(GeoPoint point, double radiusM);

private:
  std::vector<int> OpenChartsAround(GeoPoint point, double radiusM) const;
  std::optional<PlaceInfoShort> FindInChart(int chart, GeoPoint point, uint32_t streetRadiusM,
                                            uint32_t houseRadiusM) const;

  MapsDocument* const maps_;
  ObjectLayers* const objects_;
};

// The key of the skin's text for a kind of report; "NONE" for an unknown one.
std::u16string_view DynPoiSubsetName(int32_t kind);
// Puts a picture of an advertised place among the skin's images, and answers its key there; empty without a picture.
std::u16string PublishAdvertPicture(const jBitmap* picture);
