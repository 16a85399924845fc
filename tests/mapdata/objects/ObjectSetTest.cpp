#include <gtest/gtest.h>

#include <cstring>

#include "mapdata/ObjectSets.h"

namespace {

std::vector<uint8_t> LayerOf(std::initializer_list<ObjectText> objects) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.SetTopic(u"GeneralPOI");
  MapPoint at = {1000, 2000};
  for (const ObjectText& text : objects) {
    EXPECT_TRUE(writer.AddObject(at, text));
    at = {at.x + 100000, at.y + 50000};
  }
  return writer.Finish();
}

bool Opens(std::vector<uint8_t> bytes) { return MapObjectSet().Open(std::make_unique<jMemStream>(std::move(bytes))); }

std::vector<ObjectText> TextsOf(const MapObjectSet& set) {
  std::vector<ObjectText> texts;
  for (uint32_t cell = 0; cell < set.Grid().CellCount(); ++cell) {
    set.ForEachInCell(cell, [&](ObjectHandle object, const ObjectRecord&) {
      EXPECT_TRUE(set.GetObjectText(object, texts.emplace_back()));
    });
  }
  return texts;
}

}  // namespace

TEST(ObjectSet, HouseNumbersAreSpelledOut) {
  const struct {
    std::vector<std::u16string> stored;
    std::vector<std::u16string> numbers;
  } cases[] = {
      {{u"12->20", u"20", u"22a"}, {u"12", u"14", u"16", u"18", u"20", u"22a"}},
      {{u"1->5", u"5->9", u"9"}, {u"1", u"3", u"5", u"7", u"9"}},
      {{u"8->2", u"2"}, {u"8", u"6", u"4", u"2"}},
      {{u"1->4", u"4"}, {u"1", u"3", u"4"}},
      {{u"12->12", u"12"}, {u"12->12", u"12"}},
      {{u"2->8", u"10"}, {u"2->8", u"10"}},  // its end is missing
      {{u"2->8"}, {u"2->8"}},
      {{u"2->2000000000", u"2000000000"}, {u"2->2000000000", u"2000000000"}},
      {{u"7 корп. 2"}, {u"7 корп. 2"}},
  };
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  std::vector<ObjectHandle> streets;
  for (size_t i = 0; i < std::size(cases); ++i) streets.push_back(writer.AddNamed({}, u"Street"));
  for (size_t i = 0; i < std::size(cases); ++i) {
    std::vector<HouseNumber> houses;
    for (const std::u16string& number : cases[i].stored) {
      const auto place = static_cast<int32_t>(houses.size());
      houses.push_back({number, {400 * place, -800 * place}});
    }
    const Crossing crossings[] = {{streets[0], {5, 6}}, {streets[i], {7, 8}}};
    writer.SetStreet(streets[i], {1, 2, 3, 4}, crossings, houses);
  }
  const MapObjectSet set = OpenSet(writer);

  for (size_t i = 0; i < std::size(cases); ++i) {
    std::vector<std::u16string> numbers;
    for (const HouseNumber& house : set.GetHouseNumbers(streets[i])) numbers.push_back(house.number);
    EXPECT_EQ(numbers, cases[i].numbers);
    StreetExtent extent;
    ASSERT_TRUE(set.GetObjectGeometry(streets[i], extent));
    EXPECT_EQ(extent.rect, (MapRect{1, 2, 3, 4}));
    EXPECT_EQ(extent.houses, cases[i].stored.size());
    const std::vector<Crossing> crossings = set.GetCrossings(streets[i]);
    ASSERT_EQ(crossings.size(), 2u);
    EXPECT_EQ(crossings[1].street, streets[i]);
    EXPECT_EQ(crossings[1].at, (MapPoint{7, 8}));
  }
  // Evenly along the way.
  const std::vector<HouseNumber> houses = set.GetHouseNumbers(streets[0]);
  EXPECT_EQ(houses[0].at, (MapPoint{0, 0}));
  EXPECT_EQ(houses[1].at, (MapPoint{100, -200}));
  EXPECT_EQ(houses[4].at, (MapPoint{400, -800}));
}

// A range is a few bytes in the file, whatever it spells out.
TEST(ObjectSet, ADamagedStreetHasNoMillionsOfHouses) {
  constexpr size_t kMost = 8192;
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const ObjectHandle street = writer.AddNamed({0, 0}, u"Long Road");
  std::vector<HouseNumber> houses;
  for (int i = 0; i < 100; ++i) houses.push_back({i % 2 ? u"16001->1" : u"1->16001", {i, i}});
  houses.push_back({u"1", {9, 9}});
  writer.SetStreet(street, {0, 0, 9, 9}, {}, houses);
  EXPECT_EQ(OpenSet(writer).GetHouseNumbers(street).size(), kMost);
}

TEST(ObjectSet, AttributesComeBack) {
  const ObjectText everything = {18101,
                                 {{200, u"(Café) №5"},
                                  {1, int32_t{-7}},
                                  {2, 2.5f},
                                  {3, -1e300},
                                  {4, u""},
                                  {5, std::string("8-bit")},
                                  {6, std::vector<uint16_t>{1, 2, 65535}},
                                  {7, {}}}};
  MapObjectSet set;
  ASSERT_TRUE(set.Open(std::make_unique<jMemStream>(LayerOf({everything, everything}))));
  EXPECT_EQ(set.GetTopic(), u"GeneralPOI");
  const std::vector<ObjectText> texts = TextsOf(set);
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(texts[1].attributes, everything.attributes);
  EXPECT_EQ(texts[1].code, everything.code);
  EXPECT_EQ(texts[1].FindNumber(1, 0), -7);
  EXPECT_EQ(texts[1].FindText(1), nullptr);

  ObjectSetWriter writer(ObjectSetKind::kLayer);
  EXPECT_FALSE(writer.AddObject({}, Named(1, std::u16string(256, u'a'))));
  EXPECT_FALSE(writer.AddObject({}, everything, 1));
  EXPECT_FALSE(writer.AddObject({}, everything, 8));
  EXPECT_FALSE(writer.AddObject({}, {1, {{4, std::u16string(32768, u'a')}}}, -1));
  EXPECT_TRUE(writer.AddObject({}, {1, {{4, std::u16string(32000, u'a')}}}, -1));
  EXPECT_EQ(TextsOf(OpenSet(writer)).size(), 1u);
}

// Charts before version 10 have cells without classes.
TEST(ObjectSet, OldGridsAreRead) {
  std::vector<uint8_t> bytes = LayerOf({Named(1, u"One"), Named(2, u"Two"), Named(1, u"Three")});
  ObjectSetHeader header;
  std::memcpy(&header, bytes.data(), sizeof header);
  std::vector<uint8_t> cells;
  for (uint32_t i = 0; i < header.cells.count; ++i) {
    const auto cell = bytes.begin() + header.cells.offset + i * header.cells.elementSize;
    cells.insert(cells.end(), cell, cell + kOldObjectCellSize);
  }
  header.version = 9;
  header.oldCells = {static_cast<uint32_t>(bytes.size()), header.cells.count};
  header.cells = {};
  bytes.insert(bytes.end(), cells.begin(), cells.end());
  std::memcpy(bytes.data(), &header, sizeof header);

  MapObjectSet set;
  ASSERT_TRUE(set.Open(std::make_unique<jMemStream>(std::move(bytes))));
  EXPECT_EQ(TextsOf(set).size(), 3u);
  EXPECT_TRUE(set.Grid().GetCellGroups(0).empty());
}

TEST(ObjectSet, DamageIsRefusedOrStaysWhereItIs) {
  const std::vector<uint8_t> sound = LayerOf({Named(1, u"One"), Named(1, u"Two"), Named(1, u"Three")});
  ObjectSetHeader header;
  std::memcpy(&header, sound.data(), sizeof header);
  const auto changed = [&](auto ObjectSetHeader::*field, auto value) {
    ObjectSetHeader other = header;
    other.*field = value;
    std::vector<uint8_t> bytes = sound;
    std::memcpy(bytes.data(), &other, sizeof other);
    return bytes;
  };
  EXPECT_TRUE(Opens(sound));
  EXPECT_FALSE(Opens({}));
  EXPECT_FALSE(Opens({sound.begin(), sound.begin() + 200}));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::magic, 1u)));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::version, uint16_t{6})));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::kind, ObjectSetKind{6})));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::rows, uint16_t{2})));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::south, std::nan(""))));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::records, ArrayRecord{header.records.offset, 0xFFFFFFFF})));
  EXPECT_FALSE(Opens(changed(&ObjectSetHeader::words, ArrayRecord{header.words.offset, 0x20000000})));

  // The name of the second object reaches beyond its record.
  std::vector<uint8_t> bytes = sound;
  LayerRecord first;
  std::memcpy(&first, &bytes[header.records.offset], sizeof first);
  bytes[header.records.offset + first.size + offsetof(LayerRecord, name)] = 200;
  MapObjectSet set;
  ASSERT_TRUE(set.Open(std::make_unique<jMemStream>(std::move(bytes))));
  const std::vector<ObjectText> texts = TextsOf(set);
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(*texts[1].FindText(kLabel), u"Three");
}
