#include "navi/picking/ObjInfo.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/text/Format.h"
#include "View/MapObjects.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "core/CoreContext.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/chart/ChartSheet.h"
#include "navi/NaviOnlineLayers.h"
#include "poidata/search/ObjectSearchStore.h"
#include "poidata/search/PoiIcons.h"
#include "poidata/users/UsersList.h"
#include "skin/ImageContainer.h"

namespace {

constexpr uint32_t kStreetLevel = 7500;  // Every street shows at this scale.
constexpr double kMetresPerDegree = 111120;

double SquaredDistance(GeoPoint from, GeoPoint to) {
  const double north = (to.lat - from.lat) * kMetresPerDegree;
  const double east = (to.lon - from.lon) * std::cos(to.lat * kRadPerDeg) * kMetresPerDegree;
  return north * north + east * east;
}

MapRect Around(PlanePoint point, double radius) {
  return {SaturateCast<int32_t>(point.x - radius), SaturateCast<int32_t>(point.y - radius),
          SaturateCast<int32_t>(point.x + radius), SaturateCast<int32_t>(point.y + radius)};
}

void SetBounds(const MapRect& rect, PlaceInfoShort& place) {
  const GeoPoint a = MapToGeo({rect.left, rect.top}), b = MapToGeo({rect.right, rect.bottom});
  place.nw = {std::max(a.lat, b.lat), a.lon};
  place.se = {std::min(a.lat, b.lat), b.lon};
}

// Searches the roads of a chart around a point for the nearest house or street.
class AddressFinder {
public:
  AddressFinder(ChartSheet& roads, const MapObjectSet& streets, GeoPoint point, uint32_t radiusM)
      : roads_(roads),
        streets_(streets),
        point_(point),
        centre_(roads.Camera().GeoToPlane(point)),
        radius_(std::trunc(roads.Camera().MetresToPlanePixels(radiusM))) {}

  bool FindHouse(uint32_t radiusM, PlaceInfoShort& place) {
    double best = double(radiusM) * radiusM;
    std::optional<uint32_t> road;
    std::unordered_set<ObjectHandle> seen;
    roads_.SetView(Around(centre_, radius_), kStreetLevel);
    for (ChartCursor object; roads_.NextVisible(object);) {
      RoadName name;
      if (!streets_.GetRoadName(object->index, name) || !seen.insert(name.street).second) continue;
      for (HouseNumber& house : streets_.GetHouseNumbers(name.street)) {
        const GeoPoint at = MapToGeo(house.at);
        const double distance = SquaredDistance(point_, at);
        if (distance >= best) continue;
        best = distance;
        road = object->index;
        place.point = at;
        place.house = std::move(house.number);
      }
    }
    if (road) FillAddress(*road, std::sqrt(best), place);
    return road.has_value();
  }

  // An unnamed road counts as farther away by the margin: whoever points at a street may be nearer to the footpath beside
  // it.
  bool FindStreet(uint32_t marginM, PlaceInfoShort& place) {
    const PointD centre = {double(centre_.x), double(centre_.y)};
    const double margin = roads_.Camera().MetresToPlanePixels(marginM);
    double best = radius_ + margin;
    EdgeProjection nearest;
    std::optional<uint32_t> road;
    roads_.SetView(Around(centre_, radius_), kStreetLevel);
    for (ChartCursor object; roads_.NextVisible(object);) {
      if (object->kind != SheetObjectKind::kLine || !object.ReadAttributes() || object.Class() != kLineClass) continue;
      RoadName name;
      const double handicap = streets_.GetRoadName(object->index, name) ? 0 : margin;
      for (uint32_t part = 0; part < object->partCount && object.SelectPart(part); ++part) {
        if (best <= handicap || !object->part.rect.Touches(Around(centre_, best - handicap))) continue;
        for (SheetElement element; object.NextElement(element);) {
          const double limit = std::min(best - handicap, radius_);
          if (limit <= 0 || !ProjectOnLine(centre, element.points, limit, nearest)) continue;
          best = nearest.distance + handicap;
          road = object->index;
        }
      }
    }
    if (!road) return false;
    const PlanePoint at = {SaturateCast<int32_t>(nearest.point.x), SaturateCast<int32_t>(nearest.point.y)};
    place.point = roads_.Camera().ScreenToGeo(at);
    FillAddress(*road, roads_.Camera().ZoomRatio(std::trunc(nearest.distance)), place);
    return true;
  }

private:
  void FillAddress(uint32_t road, double distanceM, PlaceInfoShort& place) const {
    place.object = static_cast<int32_t>(road);
    place.distanceM = SaturateCast<uint32_t>(distanceM);
    RoadName name;
    if (!streets_.GetRoadName(road, name)) return;
    place.street = std::move(name.name);
    place.town = streets_.Categories().GetName(name.category);
    if (StreetExtent extent; streets_.GetObjectGeometry(name.street, extent)) SetBounds(extent.rect, place);
  }

  ChartSheet& roads_;
  const MapObjectSet& streets_;
  const GeoPoint point_;
  const PlanePoint centre_;
  const double radius_;  // It is in the sheet's units.
};

ObjectInfoEntry EntryOf(ObjectInfoEntry::Kind kind, const DinPoiHit& hit) {
  return {kind, hit.position, hit.time, static_cast<int32_t>(hit.kind)};
}

ObjectInfoEntry ReportOf(ObjectInfoEntry::Kind kind, const DinPoiHit& hit) {
  ObjectInfoEntry entry = EntryOf(kind, hit);
  entry.iconKey = GetPoiIconKey(FormatWide(u"DPOI_%02d", entry.id));
  entry.title = DynPoiSubsetName(entry.id);
  entry.text = hit.text;
  return entry;
}

}  // namespace

ObjInfo::ObjInfo() : ObjInfo(GetCoreContext().maps, GetCoreContext().objects) {}

// A country's chart comes behind those of its regions.
std::vector<int> ObjInfo::OpenChartsAround(GeoPoint point, double radiusM) const {
  if (!maps_ || !point.IsSet()) return {};
  std::vector<int> charts = maps_->FindChartsAround(point, radiusM);
  std::erase_if(charts, [this](int chart) { return !maps_->EnsureChartOpen(chart); });
  return charts;
}

std::optional<PlaceInfoShort> ObjInfo::FindNearest(GeoPoint point, uint32_t streetRadiusM,
                                                   uint32_t houseRadiusM) const {
  // Any house is better than a street, and a street is better than an unnamed road that is only a little nearer.
  const auto rank = [houseRadiusM](const PlaceInfoShort& place) {
    return std::pair(place.house.empty(), place.distanceM + (place.street.empty() ? houseRadiusM : 0));
  };
  std::optional<PlaceInfoShort> nearest;
  for (const int chart : OpenChartsAround(point, std::max(streetRadiusM, houseRadiusM))) {
    // The roads of a country's own chart are but a sketch of its regions'.
    if (nearest && maps_->GetChart(nearest->chart)->parent == chart) continue;
    const std::optional<PlaceInfoShort> place = FindInChart(chart, point, streetRadiusM, houseRadiusM);
    if (place && (!nearest || rank(*place) < rank(*nearest))) nearest = place;
  }
  return nearest;
}

std::optional<PlaceInfoShort> ObjInfo::FindInChart(int chart, GeoPoint point, uint32_t streetRadiusM,
                                                   uint32_t houseRadiusM) const {
  const std::shared_ptr<const MapObjectSet> streets = objects_ ? objects_->GetStreets(chart) : nullptr;
  ChartSheet roads;
  if (!streets || !roads.Open(*maps_->GetDescriptor(chart), ChartText::kRoads)) return {};

  const ChartRecord& record = *maps_->GetChart(chart);
  PlaceInfoShort place;
  place.chart = chart;
  place.country = record.country;
  place.chartTitle = record.title;
  SetBounds(record.rect, place);
  AddressFinder finder(roads, *streets, point, streetRadiusM);
  if (!finder.FindHouse(houseRadiusM, place) && !finder.FindStreet(houseRadiusM, place)) return {};
  return place;
}

std::vector<PoiHit> ObjInfo::FindPoi(GeoPoint point, double radiusM, ObjectLayer layer) const {
  if (!objects_ || !point.IsSet() || radiusM <= 0) return {};
  std::vector<ChartObjects> sets;
  const auto add = [&](int chart) {
    if (auto set = objects_->GetObjectLayer(layer, chart)) sets.push_back({std::move(set), chart});
  };
  if (IsOwnLayer(layer)) {
    add(-1);
  } else {
    std::ranges::for_each(OpenChartsAround(point, radiusM), add);
  }
  ObjectSearchStore store;
  store.SetObjectSets(sets);
  store.SetSearchArea(point, radiusM / 1000);
  std::vector<PoiHit> hits;
  for (const SearchHit& hit : store.Begin({})) hits.push_back({hit.set, hit.object, hit.code, hit.point, hit.name});
  return hits;
}

std::vector<ObjectInfoEntry> ObjInfo::FindDynPoi(NaviOnlineLayers& layers, GeoPoint point, double radiusM) {
  const double radiusKm = radiusM / 1000;
  std::vector<ObjectInfoEntry> entries;
  for (const DinPoiHit& hit : layers.Ads().FindNear(point, radiusKm)) {
    ObjectInfoEntry& entry = entries.emplace_back(EntryOf(ObjectInfoEntry::kAdvert, hit));
    const AdvPoiRecord* record = layers.Ads().FindInfo(entry.id);
    if (!record) continue;
    entry.iconKey = PublishAdvertPicture(record->GetPicture(GetPictureSizeClass()));
    entry.title = record->label;
    entry.text = record->text;
  }
  for (const DinPoiHit& hit : layers.Texts().FindNear(point, radiusKm)) {
    entries.push_back(ReportOf(ObjectInfoEntry::kText, hit));
  }
  for (const DinPoiHit& hit : layers.Reports().FindNear(point, radiusKm)) {
    entries.push_back(ReportOf(ObjectInfoEntry::kReport, hit));
  }
  return entries;
}

std::vector<ObjectInfoEntry> ObjInfo::FindUsers(GeoPoint point, double radiusM) {
  UsersList* users = GetUsersList();
  if (!users) return {};
  std::vector<ObjectInfoEntry> entries;
  for (const UserHit& hit : users->FindNear(point, radiusM / 1000)) {
    entries.push_back({ObjectInfoEntry::kUser, hit.point, hit.shownTime, hit.id});
    if (const UserRecord* user = users->FindById(hit.id)) {
      entries.back().iconKey = UsersList::GetAvatarImageKey(user->GetMarkerKind());
      entries.back().title = user->GetDisplayName();
    }
  }
  return entries;
}

std::u16string_view DynPoiSubsetName(int32_t kind) {
  constexpr std::u16string_view kNames[] = {u"subset_poi_text",    u"subset_poi_radar",  u"subset_poi_dps",
                                            u"subset_poi_badroad", u"subset_poi_dtp",    u"subset_poi_blocked",
                                            u"subset_poi_evac",    u"subset_poi_achtung"};
  return static_cast<size_t>(kind) < std::size(kNames) ? kNames[kind] : u"NONE";
}

std::u16string PublishAdvertPicture(const jBitmap* picture) {
  if (!picture) return {};
  const std::u16string key = u":" + picture->name;
  GetImageContainer().AddImageCopy(key, *picture);
  return key;
}
