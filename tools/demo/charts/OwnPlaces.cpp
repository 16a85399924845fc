#include "charts/OwnPlaces.h"

#include <algorithm>

#include "ObjectClasses.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Strings.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/objects/LayerText.h"

namespace demo {

namespace {

constexpr uint16_t kOwnPlace = 18888;

// Each place is put on the house nearest to its point.
constexpr struct {
  std::u16string_view name;
  Vec near;
  int32_t timesUsed;
} kPlaces[] = {{u"Home", {700, -500}, 42},
               {u"Work", {-400, 300}, 31},
               {u"Best coffee", {150, 100}, 7},
               {u"Grandma", {10900, 4800}, 0}};

Vec MiddleOf(const Building& house) { return Mix(house.corners[0], house.corners[2], 0.5); }

}  // namespace

bool WriteOwnPlaces(const Country& country, std::u16string_view path) {
  if (FileRecord known; GetFileRecord(path, known)) return true;
  const Region& region = country.regions[0];
  std::vector<LayerObject> objects;
  for (const auto& place : kPlaces) {
    // Buildings without a number are never chosen.
    const auto house = std::ranges::min_element(region.buildings, {}, [&](const Building& building) {
      return building.number == 0 ? 1e9 : Distance(MiddleOf(building), place.near);
    });
    if (house == region.buildings.end() || house->number == 0) continue;
    const Street& street = region.streets[house->street];
    ObjectText text = {kOwnPlace,
                       {{kNameAttribute, std::u16string(place.name)},
                        {AttributeOf("TWNNAM"), region.towns.Towns()[street.town].name},
                        {AttributeOf("STRNAM"), street.name},
                        {AttributeOf("NUMBER"), UIntToWcs(house->number)}}};
    if (place.timesUsed != 0) {
      AttributeValue& used = text.attributes.emplace_back();
      used.code = AttributeOf("OBJUSG");
      used.value = place.timesUsed;
    }
    objects.push_back({GeoToMap(country.ToGeo(MiddleOf(*house))), std::move(text)});
  }
  const std::string text = WriteLayerText(u"GeneralPOI", kNameAttribute, objects);
  return WriteWholeFile(path, text.data(), text.size());
}

}  // namespace demo
