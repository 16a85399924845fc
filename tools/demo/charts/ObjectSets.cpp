#include "charts/ObjectSets.h"

#include <algorithm>

#include "ObjectClasses.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "charts/Charts.h"
#include "country/Random.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/objects/ObjectSetWriter.h"

namespace demo {

namespace {

// --- Towns

constexpr uint32_t kCity = 50000;
constexpr uint32_t kVillage = 2000;

void AddTown(ObjectSetWriter& set, const Country& country, const Town& town, uint16_t category) {
  const uint16_t flags = town.population > kCity      ? ObjectWord::kMajor
                         : town.population < kVillage ? ObjectWord::kMinor
                                                      : 0;
  const auto size = static_cast<uint16_t>(std::min(town.population / 10, 65535u));
  set.AddNamed(GeoToMap(country.ToGeo(town.centre)), town.name, category, flags, size);
}

std::vector<uint8_t> MakeTowns(const Country& country, const Region& region) {
  ObjectSetWriter set(ObjectSetKind::kTowns);
  const uint16_t category = set.AddCategory(region.title, region.title);
  for (const Town& town : region.towns.Towns()) {
    if (region.box.Contains(town.centre)) AddTown(set, country, town, category);
  }
  return set.Finish();
}

// --- Streets

MapPoint PlaceOf(const Country& country, const Building& house) {
  return GeoToMap(country.ToGeo(Mix(house.corners[0], house.corners[2], 0.5)));
}

// Joins three or more evenly spaced houses on one side of a street into a range of numbers.
std::vector<HouseNumber> JoinRanges(const std::vector<std::pair<uint16_t, MapPoint>>& houses) {
  constexpr double kTolerance = 8 * 107;  // This is 8 metres in map units.
  const auto isEven = [&](size_t first, size_t last) {
    for (size_t i = first; i < last; ++i) {
      if (houses[i + 1].first != houses[i].first + 2) return false;
      const double part = static_cast<double>(i - first) / static_cast<double>(last - first);
      const MapPoint a = houses[first].second, b = houses[last].second, at = houses[i].second;
      if (std::abs(a.x + (1.0 * b.x - a.x) * part - at.x) > kTolerance ||
          std::abs(a.y + (1.0 * b.y - a.y) * part - at.y) > kTolerance)
        return false;
    }
    return true;
  };
  std::vector<HouseNumber> joined;
  for (size_t i = 0; i < houses.size();) {
    size_t last = i;
    while (last + 1 < houses.size() && isEven(i, last + 1)) ++last;
    std::u16string number = UIntToWcs(houses[i].first);
    if (last - i >= 2) number += u"->" + UIntToWcs(houses[last].first);
    joined.push_back({number, houses[i].second});
    i = last - i >= 2 ? last : i + 1;
  }
  return joined;
}

// Lists for each street the streets that it meets, each once, with the junction.
std::vector<std::vector<std::pair<uint32_t, Vec>>> FindCrossings(const Region& region) {
  std::vector<std::vector<uint32_t>> meeting(region.junctions.size());
  for (const Road& road : region.roads) {
    if (road.street == kNone) continue;
    for (const uint32_t junction : {road.from, road.to}) {
      if (std::ranges::count(meeting[junction], road.street) == 0) meeting[junction].push_back(road.street);
    }
  }
  std::vector<std::vector<std::pair<uint32_t, Vec>>> crossings(region.streets.size());
  for (uint32_t junction = 0; junction < meeting.size(); ++junction) {
    for (const uint32_t street : meeting[junction]) {
      for (const uint32_t other : meeting[junction]) {
        if (other != street &&
            std::ranges::count(crossings[street], other, [](const auto& c) { return c.first; }) == 0) {
          crossings[street].emplace_back(other, region.junctions[junction]);
        }
      }
    }
  }
  return crossings;
}

std::vector<uint8_t> MakeStreets(const Country& country, const Region& region) {
  ObjectSetWriter set(ObjectSetKind::kStreets);
  for (const Town& town : region.towns.Towns()) set.AddCategory(town.name, town.name);
  const uint16_t betweenTowns = set.AddCategory(region.title, region.title);
  std::vector<ObjectHandle> handles;
  std::vector<MapRect> bounds;
  for (const Street& street : region.streets) {
    MapRect rect = kNoBounds;
    for (const Street::Part& part : street.parts) {
      for (const Vec p : region.roads[part.road].points) {
        const MapPoint at = GeoToMap(country.ToGeo(p));
        rect.Extend(at.x, at.y);
      }
    }
    const Line& middle = region.roads[street.parts[street.parts.size() / 2].road].points;
    const MapPoint at = GeoToMap(country.ToGeo(PointAt(middle, Length(middle) / 2)));
    handles.push_back(
        set.AddNamed(at, street.name, street.town == kNone ? betweenTowns : static_cast<uint16_t>(street.town)));
    bounds.push_back(rect);
  }

  std::vector<std::vector<std::pair<uint16_t, MapPoint>>> houses(region.streets.size());
  for (const Building& house : region.buildings) {
    if (house.street != kNone && house.number != 0)
      houses[house.street].emplace_back(house.number, PlaceOf(country, house));
  }
  const auto crossings = FindCrossings(region);
  for (size_t i = 0; i < handles.size(); ++i) {
    std::ranges::sort(houses[i], {}, [](const auto& house) { return std::pair(house.first % 2, house.first); });
    std::vector<::Crossing> others;
    for (const auto& [other, at] : crossings[i]) others.push_back({handles[other], GeoToMap(country.ToGeo(at))});
    set.SetStreet(handles[i], bounds[i], others, JoinRanges(houses[i]));
  }

  std::vector<ObjectHandle> roads = {kNoObject};  // Road numbers begin at 1.
  for (const Road& road : region.roads) roads.push_back(road.street == kNone ? kNoObject : handles[road.street]);
  set.SetRoads(std::move(roads));
  return set.Finish();
}

// --- Places, signs, cameras

void AddDetails(const Region& region, const Place& place, uint32_t number, ObjectText& text) {
  static const uint16_t kStreet = AttributeOf("STRNAM"), kNumber = AttributeOf("NUMBER"), kTown = AttributeOf("TWNNAM"),
                        kPhone = AttributeOf("PHONES"), kPage = AttributeOf("WEBPGE"), kOpen = AttributeOf("OPTIME"),
                        kInform = AttributeOf("INFORM");
  const auto add = [&text](uint16_t code, std::u16string value) {
    text.attributes.push_back({code, std::move(value)});
  };
  if (place.street != kNone) {
    add(kStreet, region.streets[place.street].name);
    add(kNumber, UIntToWcs(place.number));
    add(kTown, region.towns.Towns()[region.streets[place.street].town].name);
  }
  Random random(number);
  add(kPhone, u"+000 " + UIntToWcs(100000 + random.Below(900000)));
  if (random.OneIn(2)) add(kPage, u"http://www.example.com/" + UIntToWcs(number));
  if (!random.OneIn(3)) add(kOpen, UIntToWcs(7 + random.Below(4)) + u":00-" + UIntToWcs(17 + random.Below(6)) + u":00");
  if (random.OneIn(4)) add(kInform, u"Closed on public holidays");
}

std::vector<uint8_t> MakePlaces(const Country& country, const Region& region) {
  ObjectSetWriter set(ObjectSetKind::kLayer);
  set.SetTopic(u"GeneralPOI");
  set.SetArea(BoundsOf(country, region.box));
  for (uint32_t i = 0; i < region.places.size(); ++i) {
    const Place& place = region.places[i];
    ObjectText text = {place.code, {}};
    if (!place.name.empty()) text.attributes.push_back({kNameAttribute, place.name});
    AddDetails(region, place, i, text);
    set.AddObject(GeoToMap(country.ToGeo(place.at)), text, place.name.empty() ? -1 : 0);
  }
  return set.Finish();
}

// The direction attribute is the one that a sign faces, which is opposite to the traffic's.
std::vector<uint8_t> MakeSigns(const Country& country, const Region& region, std::u16string_view topic,
                               const std::vector<Sign>& signs) {
  const uint16_t direction = AttributeOf("DIRECA"), lanes = AttributeOf("LANES_");
  ObjectSetWriter set(ObjectSetKind::kLayer);
  set.SetTopic(topic);
  set.SetArea(BoundsOf(country, region.box));
  for (const Sign& sign : signs) {
    ObjectText text = {sign.code, {{direction, int32_t{sign.bearingDeg + 180} % 360}}};
    if (!sign.text.empty()) text.attributes.push_back({lanes, sign.text});
    const std::pair<const char*, int32_t> numbers[] = {
        {"LENGTA", sign.seenFromM}, {"LENGTB", sign.holdsForM}, {"SPEED_", sign.speedKmh}};
    for (const auto& [acronym, number] : numbers) {
      if (number != 0) text.attributes.emplace_back() = {AttributeOf(acronym), number};
    }
    set.AddObject(GeoToMap(country.ToGeo(sign.at)), text, -1);
  }
  return set.Finish();
}

}  // namespace

void AddObjectSets(ChartWriter& chart, const Country& country, const Region& region) {
  chart.AddMember(ChartText::kTowns, "towns", MakeTowns(country, region));
  chart.AddMember(ChartText::kStreets, "streets", MakeStreets(country, region));
  chart.AddMember(ChartText::kPoi, "places", MakePlaces(country, region));
  chart.AddMember(ChartText::kTrafficSigns, "signs", MakeSigns(country, region, u"TrafficSign", region.signs));
  chart.AddMember(ChartText::kSpeedCameras, "cameras", MakeSigns(country, region, u"Radars", region.cameras));
}

void AddCountrySets(ChartWriter& chart, const Country& country, const Region& overview) {
  chart.AddMember(ChartText::kStreets, "streets", MakeStreets(country, overview));
  ObjectSetWriter set(ObjectSetKind::kTowns);
  for (const Region& region : country.regions) {
    const uint16_t category = set.AddCategory(region.title, region.title);
    for (const Town& town : region.towns.Towns()) {
      if (region.box.Contains(town.centre)) AddTown(set, country, town, category);
    }
  }
  const uint16_t elsewhere = set.AddCategory(country.name, country.name);
  for (const Town& town : country.land.towns) {
    const auto hasTown = [&](const Region& region) { return region.box.Contains(town.centre); };
    if (std::ranges::none_of(country.regions, hasTown)) AddTown(set, country, town, elsewhere);
  }
  chart.AddMember(ChartText::kCountryTowns, "alltowns", set.Finish());
}

}  // namespace demo
