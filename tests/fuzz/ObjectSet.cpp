// Object sets with any bytes changed, cut anywhere. What is accepted has to answer every question about it.
#include <cstring>

#include "geo/earth/PlaneTransform.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/objects/ObjectSearch.h"

namespace {

volatile size_t answers;  // so that all that is read is needed

std::vector<uint8_t> SoundLayer() {
  std::minstd_rand random(1);
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.SetTopic(u"GeneralPOI");
  for (int i = 0; i < 40; ++i) {
    ObjectText text = Named(static_cast<uint16_t>(i % 3), RandomName(random));
    text.attributes.push_back({1, int32_t{i}});
    text.attributes.push_back({2, std::vector<uint16_t>(i % 5)});
    text.attributes.push_back({3, std::string("text")});
    writer.AddObject(GeoToMap({50 + i % 7 * 0.01, 30 + i % 5 * 0.01}), text);
  }
  return writer.Finish();
}

std::vector<uint8_t> SoundStreets(ObjectSetKind kind) {
  std::minstd_rand random(2);
  ObjectSetWriter writer(kind);
  const uint16_t town = writer.AddCategory(u"Town", u"Key");
  std::vector<ObjectHandle> streets;
  for (int i = 0; i < 20; ++i)
    streets.push_back(writer.AddNamed({i, i}, RandomName(random), town, i == 5 ? ObjectWord::kMajor : 0));
  const HouseNumber houses[] = {{u"2->8", {0, 0}}, {u"8", {60, 60}}, {u"9a", {70, 70}}};
  const Crossing crossings[] = {{streets[1], {0, 0}}, {streets[2], {60, 60}}};
  if (kind != ObjectSetKind::kTowns) {
    for (const ObjectHandle street : streets) writer.SetStreet(street, {0, 0, 70, 70}, crossings, houses);
    writer.SetRoads(streets);
  }
  return writer.Finish();
}

void Ask(const MapObjectSet& set) {
  size_t sum = set.GetTopic().size() + set.GetTypeCodes().size();
  ObjectSearch search(set);
  for (int round = 0; round < 2; ++round) {
    for (const std::u16string_view text : {u"", u"m", u"ma", u"main", u"ш", u"5"}) {
      for (const size_t page : {3, 300}) {
        sum += search.Begin(text, page).size() + search.GetNextLetters().value_or(u"").size();
        for (const FoundObject& found : search.Results()) {
          sum += set.GetHouseNumbers(found.object).size() + set.GetCrossings(found.object).size() + found.text.size();
          if (found.wordAt > found.text.size()) __builtin_trap();
        }
      }
    }
    if (!search.SetSearchArea({50.03, 30.02}, 3)) break;
  }
  search.Reset();
  search.SetSortAttribute(1, true);
  sum += search.Begin(u"").size();
  RoadName name;
  for (uint32_t road = 0; road < 30; ++road) sum += set.GetRoadName(road, name);
  ObjectText text;
  for (uint32_t cell = 0; cell < set.Grid().CellCount(); ++cell) {
    set.ForEachInCell(cell, [&](ObjectHandle object, const ObjectRecord&) { sum += set.GetObjectText(object, text); });
    sum += set.Grid().GetCellGroups(cell).size();
  }
  answers = sum;
}

}  // namespace

// The input is the kind of the set; then changes, an offset and a value each; and maybe a length to cut to.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const std::vector<uint8_t> sound[] = {SoundLayer(), SoundStreets(ObjectSetKind::kStreets),
                                               SoundStreets(ObjectSetKind::kTowns)};
  if (size == 0) return 0;
  const std::vector<uint8_t>& original = sound[data[0] % std::size(sound)];
  std::vector<uint8_t> bytes = original;
  for (++data, --size; size >= 3; data += 3, size -= 3) bytes[(data[0] | data[1] << 8) % bytes.size()] = data[2];
  if (size == 2) bytes.resize((data[0] | data[1] << 8) % bytes.size());
  const bool isSound = bytes == original;

  MapObjectSet set;
  if (set.Open(std::make_unique<jMemStream>(std::move(bytes)), kCpUtf8)) {
    Ask(set);
  } else if (isSound) {
    __builtin_trap();
  }
  return 0;
}
