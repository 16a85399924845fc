#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "TrUtils/Geo.h"
#include "TrUtils/text/Strings.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/objects/ObjectSearch.h"
#include "style/ParamXml.h"
#include "style/PoiTagIndex.h"
#include "style/TrDictionary.h"

namespace {

struct Known {
  MapPoint at;
  uint16_t code;
  std::u16string name;
};

std::u16string Upper(std::u16string text) {
  for (char16_t& c : text) c = WcharToUpper(c);
  return text;
}

// Whether a word begins with the text, found the long way round.
bool HasWord(const std::u16string& name, const std::u16string& text) {
  constexpr std::u16string_view kBefore = u" -([.'«№";
  const std::u16string capitals = Upper(name), wanted = Upper(text);
  for (size_t start = 0; start < name.size(); ++start) {
    if (start > 0 && kBefore.find(name[start - 1]) == kBefore.npos) continue;
    size_t at = start, matched = 0;
    while (matched < wanted.size() && at < name.size()) {
      if (capitals[at] == wanted[matched]) {
        ++matched;
      } else if (capitals[at] != u'№') {
        break;
      }
      ++at;
    }
    if (matched == wanted.size()) return true;
  }
  return false;
}

TrDictionary& Classes() {
  static TrDictionary dictionary;
  dictionary.ParseText(
      u"<dict><objects><category acron=\"A\" name=\"a\" flags=\"0b1010000\">"
      u"<obj acron=\"CAFE__\" name=\"Cafe\" code=\"1\" flags=\"0b0\"/><obj acron=\"FUEL__\" name=\"Fuel\" code=\"2\" "
      u"flags=\"0b0\"/>"
      u"<obj acron=\"BANK__\" name=\"Bank\" code=\"3\" flags=\"0b0\"/></category></objects></dict>",
      1);
  return dictionary;
}

}  // namespace

TEST(ObjectSearch, FindsWhatAPlainScanFinds) {
  std::minstd_rand random(1);
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  std::vector<Known> all;
  for (int i = 0; i < 6000; ++i) {
    // Half of them crowd in a town.
    const double spread = i % 2 ? 0.02 : 0.5;
    const auto offset = [&] { return spread * (static_cast<double>(random() % 2001) / 1000 - 1); };
    Known known{GeoToMap({50 + offset(), 30 + offset()}), static_cast<uint16_t>(1 + random() % 3), RandomName(random)};
    ASSERT_TRUE(writer.AddObject(known.at, Named(known.code, known.name)));
    all.push_back(std::move(known));
  }
  const MapObjectSet set = OpenSet(writer);
  TrDictionary& classes = Classes();
  ObjectSearch search(set);
  search.SetTypeFilter(&classes);

  for (int i = 0; i < 600; ++i) {
    std::u16string text = RandomName(random);
    text.resize(std::min<size_t>(text.size(), random() % 6));
    while (!text.empty() && IsWordDelimiter(text[0])) text.erase(0, 1);
    const GeoPoint centre = {49.9 + random() % 200 / 1000.0, 29.9 + random() % 200 / 1000.0};
    const double radius = std::vector<double>{0, 0.5, 5, 30}[random() % 4];
    const uint16_t off = random() % 4;  // this class isn't wanted
    classes.SetGroupAll(TrDictionary::kSearched, true);
    if (off) classes.SetGroupFlag(classes.FindObjByCode(off), TrDictionary::kSearched, false);
    ASSERT_TRUE(search.SetSearchArea(centre, radius));

    const double cosLat = std::cos(centre.lat * kRadPerDeg);
    std::vector<double> expected;
    for (const Known& known : all) {
      const double distance = std::sqrt(MapDistanceSqM(GeoToMap(centre), known.at, cosLat)) / 1000;
      if (known.code != off && (radius == 0 || distance <= radius) && HasWord(known.name, text))
        expected.push_back(distance);
    }
    std::ranges::sort(expected);

    const std::string query = WcsToMb(text) + " radius " + std::to_string(radius) + " without " + std::to_string(off);
    const size_t page = i % 2 ? all.size() : 40;
    const auto found = search.Begin(text, page);
    ASSERT_EQ(found.size(), std::min(expected.size(), page)) << query;
    EXPECT_EQ(search.HasMore(), expected.size() > page) << query;
    std::set<ObjectHandle> different;
    for (size_t k = 0; k < found.size(); ++k) {
      different.insert(found[k].object);
      EXPECT_NE(found[k].code, off);
      EXPECT_TRUE(HasWord(std::u16string(found[k].text), text)) << query;
      if (radius > 0) { ASSERT_NEAR(found[k].distanceKm, expected[k], 1e-6) << query; }
    }
    EXPECT_EQ(different.size(), found.size()) << query;
  }
}

// A key is offered exactly when it leads to something.
TEST(ObjectSearch, NextLettersLeadOn) {
  std::minstd_rand random(2);
  TrDictionary& classes = Classes();
  classes.SetGroupAll(TrDictionary::kSearched, true);
  classes.SetGroupFlag(classes.FindObjByCode(2), TrDictionary::kSearched, false);
  std::u16string keys;
  size_t offered = 0, refused = 0;
  for (const ObjectSetKind kind : {ObjectSetKind::kStreets, ObjectSetKind::kLayer}) {
    ObjectSetWriter writer(kind);
    writer.AddCategory(u"Here", u"Here");
    writer.AddCategory(u"There", u"There");
    std::vector<std::u16string> names;
    for (int i = 0; i < 2000; ++i) {
      names.push_back(RandomName(random));
      keys += Upper(names.back());
      const MapPoint at = {static_cast<int32_t>(random() % 100000), static_cast<int32_t>(random() % 100000)};
      const auto kindOf = static_cast<uint16_t>(random() % 2);
      if (kind == ObjectSetKind::kLayer) {
        writer.AddObject(at, Named(1 + kindOf, names.back()));
      } else {
        writer.AddNamed(at, names.back(), kindOf);
      }
    }
    std::ranges::sort(keys);
    keys.erase(std::unique(keys.begin(), keys.end()), keys.end());
    std::erase(keys, kNumeroSign);

    MapObjectSet set = OpenSet(writer);
    set.Categories().SetEnabled(1, false);
    ObjectSearch search(set);
    search.SetTypeFilter(&classes);
    for (int i = 0; i < 120; ++i) {
      std::u16string text = names[random() % names.size()];
      text.resize(std::min<size_t>(text.size(), random() % 5));
      if (!text.empty() && IsWordDelimiter(text[0])) continue;
      if (search.Begin(text, random() % 2 ? 5 : 500).empty()) continue;
      const std::optional<std::u16string> letters = search.GetNextLetters();
      if (!letters) continue;
      EXPECT_TRUE(std::ranges::is_sorted(*letters));
      for (const char16_t key : keys) {
        if (text.empty() && IsWordDelimiter(key)) continue;
        const bool isOffered = letters->find(key) != letters->npos;
        EXPECT_EQ(!search.Begin(text + key).empty(), isOffered) << WcsToMb(text) << "+" << WcsToMb({&key, 1});
        (isOffered ? offered : refused)++;
      }
    }
  }
  EXPECT_GT(offered, 300u);
  EXPECT_GT(refused, 300u);
}

TEST(ObjectSearch, TownsAndStreetsComeInTheirOrder) {
  ObjectSetWriter towns(ObjectSetKind::kTowns);
  towns.AddNamed({}, u"Port Major", 0xFFF, ObjectWord::kMajor, 900);
  towns.AddNamed({}, u"Porto", 0xFFF, ObjectWord::kMajor, 800);
  towns.AddNamed({}, u"Portside", 0xFFF, 0, 10);
  towns.AddNamed({}, u"New Port", 0xFFF, 0, 20);
  towns.AddNamed({}, u"Port", 0xFFF, ObjectWord::kMinor, 1);
  towns.AddNamed({}, u"Portal", 0xFFF, ObjectWord::kMinor, 1);
  for (int i = 0; i < 400; ++i) towns.AddNamed({}, u"Porrt " + UIntToWcs(i), 0xFFF, 0, 5);
  const MapObjectSet set = OpenSet(towns);
  ObjectSearch search(set);
  ParamXml catalog;
  ASSERT_TRUE(catalog.Parse(u"<r><search_big_towns Town1=\"porto\" Town2=\"Paris\"/></r>", u"test"));
  search.SetBigTowns(catalog);
  const auto names = [&](std::u16string_view text, size_t page) {
    std::vector<std::u16string> found;
    for (const FoundObject& town : search.Begin(text, page)) found.emplace_back(town.text);
    return found;
  };
  using Names = std::vector<std::u16string>;
  EXPECT_EQ(names(u"PORT", 10), (Names{u"Porto", u"Port Major", u"New Port", u"Portside", u"Port", u"Portal"}));
  EXPECT_EQ(names(u"por", 3), (Names{u"Porto", u"Port Major", u"Porrt 0"}));  // however far down the index
  EXPECT_TRUE(search.HasMore());
  EXPECT_TRUE(names(u"x", 10).empty());

  ObjectSetWriter streets(ObjectSetKind::kStreets);
  const uint16_t here = streets.AddCategory(u"Here", u"Here"), there = streets.AddCategory(u"Élysée", u"There");
  streets.AddNamed({}, u"Main Street", here);
  streets.AddNamed({}, u"Main Street", there);
  streets.AddNamed({}, u"Street of Maine", there);
  streets.AddNamed({}, u"Big Mill Lane", here, ObjectWord::kMajor);
  streets.AddNamed({}, u"Mill Lane", here);
  MapObjectSet all = OpenSet(streets);
  ObjectSearch inTown(all);
  EXPECT_EQ(inTown.Begin(u"").size(), 5u);
  EXPECT_EQ(inTown.Begin(u"mai").size(), 3u);
  ASSERT_EQ(inTown.Begin(u"mill lane").size(), 2u);
  EXPECT_EQ(inTown.Results()[0].text, u"Mill Lane");
  all.Categories().SetAllEnabled(false);
  EXPECT_EQ(inTown.Begin(u"mai").size(), 0u);
  all.Categories().SetEnabled(all.Categories().Find(u"ÉLYSÉE"), true);
  ASSERT_EQ(inTown.Begin(u"mai").size(), 2u);
  EXPECT_EQ(inTown.Results()[0].category, there);
  EXPECT_EQ(inTown.Results()[1].text.substr(inTown.Results()[1].wordAt), u"Maine");
}

TEST(ObjectSearch, WordsForClassesFindThemAll) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.AddObject({0, 0}, Named(1, u"Central"));
  writer.AddObject({0, 0}, Named(1, u"Old Inn"));
  writer.AddObject({0, 0}, Named(2, u"Cafeteria Fuels"));
  writer.AddObject({0, 0}, Named(3, u"Central Bank"));
  const MapObjectSet set = OpenSet(writer);
  TrDictionary& classes = Classes();
  PoiTagIndex words;
  words.Reset(&classes);
  ASSERT_TRUE(words.Add(u"CAFE__", u"cafe,coffee"));
  words.Sort();
  ObjectSearch search(set);
  search.SetTypeFilter(&classes);
  search.SetTypeNames(&words);
  const auto texts = [&](std::u16string_view text) {
    std::set<std::u16string> found;
    for (const FoundObject& object : search.Begin(text)) found.emplace(object.text);
    return found;
  };
  using Texts = std::set<std::u16string>;
  EXPECT_EQ(texts(u"caf"), (Texts{u"cafe Central", u"cafe Old Inn", u"Cafeteria Fuels"}));
  EXPECT_EQ(search.GetNextLetters(), u"E");
  EXPECT_EQ(texts(u"cafe cen"), (Texts{u"cafe Central"}));
  EXPECT_EQ(search.Results()[0].prefixLength, 5u);
  EXPECT_EQ(search.Results()[0].wordAt, 5u);
  EXPECT_EQ(texts(u"central"), (Texts{u"Central", u"Central Bank"}));
  EXPECT_EQ(texts(u"").size(), 4u);
  EXPECT_TRUE(classes.IsAllSearched());
}

TEST(ObjectSearch, OrderByAttributeOrRoute) {
  constexpr uint16_t kUsage = 217;
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (int32_t i = 0; i < 600; ++i) {
    ObjectText text = Named(1, u"Place " + UIntToWcs(1000 + i));
    if (i > 0) text.attributes.push_back({kUsage, i * 7 % 600});
    writer.AddObject({i * 1000, 0}, text);
  }
  const MapObjectSet set = OpenSet(writer);
  ObjectSearch search(set);
  search.SetSortAttribute(kUsage, false);
  ASSERT_EQ(search.Begin(u"").size(), 500u);
  ObjectText text;
  ASSERT_TRUE(set.GetObjectText(search.Results()[0].object, text));
  EXPECT_EQ(text.FindNumber(kUsage, -1), 599);
  search.SetSortAttribute(kUsage, true);
  EXPECT_EQ(search.Begin(u"pla")[0].text, u"Place 1000");  // it has none

  const ObjectHandle far = search.Results()[1].object, near = search.Results()[2].object;
  search.SetDistances({{far, 7.5}, {near, 2}});
  ASSERT_EQ(search.Begin(u"").size(), 2u);
  EXPECT_EQ(search.Results()[0].object, near);
  EXPECT_EQ(search.Results()[1].distanceKm, 7.5);
  EXPECT_TRUE(search.Begin(u"x").empty());
  search.Reset();
  EXPECT_EQ(search.Begin(u"").size(), 500u);
}

// However many words of its name fit, an object takes one place of the page.
TEST(ObjectSearch, APageIsFullOfDifferentObjects) {
  ObjectSetWriter places(ObjectSetKind::kLayer), streets(ObjectSetKind::kStreets);
  for (int i = 0; i < 300; ++i) {
    for (const std::u16string& name : {u"Aa Aa Aa " + UIntToWcs(i), u"Ab " + UIntToWcs(i)}) {
      places.AddObject({i, i}, Named(1, name));
      streets.AddNamed({i, i}, name);
    }
  }
  for (ObjectSetWriter* writer : {&places, &streets}) {
    const MapObjectSet set = OpenSet(*writer);
    ObjectSearch search(set);
    EXPECT_EQ(search.Begin(u"a", 400).size(), 400u);
    EXPECT_TRUE(search.HasMore());
    EXPECT_EQ(search.GetNextLetters(), u"AB");
    EXPECT_EQ(search.Begin(u"a", 600).size(), 600u);
    EXPECT_FALSE(search.HasMore());
  }
}

TEST(ObjectSearch, LooksBeyondTheDateLine) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (const double lon : {179.98, 179.999, -179.999, -179.9, 0.0}) {
    writer.AddObject(GeoToMap({65, lon}), Named(1, u"Hut"));
  }
  const MapObjectSet set = OpenSet(writer);
  ObjectSearch search(set);
  for (const double centre : {179.9985, -179.9985}) {
    ASSERT_TRUE(search.SetSearchArea({65, centre}, 3));
    const auto found = search.Begin(u"");
    ASSERT_EQ(found.size(), 3u);
    EXPECT_EQ(found[1].at, GeoToMap({65, centre > 0 ? -179.999 : 179.999}));
    EXPECT_NEAR(found[2].distanceKm, centre > 0 ? 0.87 : 1.01, 0.01);
  }
}

TEST(ObjectSearch, ACentreOutsideTheAreaHoldsToo) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.AddObject(GeoToMap({10, 10}), Named(1, u"One"));
  writer.AddObject(GeoToMap({11, 11}), Named(1, u"Two"));
  const MapObjectSet set = OpenSet(writer);
  ObjectSearch search(set);
  EXPECT_FALSE(search.SetSearchArea({9.9, 10}, 100));
  ASSERT_EQ(search.Begin(u"").size(), 1u);
  EXPECT_NEAR(search.Results()[0].distanceKm, 11.11, 0.01);
  EXPECT_FALSE(search.SetSearchArea({15, 10}, 100));
  EXPECT_TRUE(search.Begin(u"").empty());
  EXPECT_TRUE(search.SetSearchArea({10.1, 10}, 50));
  ASSERT_EQ(search.Begin(u"").size(), 1u);
  EXPECT_NEAR(search.Results()[0].distanceKm, 11.11, 0.01);
  // Without a radius distances are told all the same.
  EXPECT_TRUE(search.SetSearchArea({0, 0}, 0));
  ASSERT_EQ(search.Begin(u"").size(), 2u);
  EXPECT_GT(search.Results()[0].distanceKm, 1000);
}

// Charts leave out later words of one letter. That another town has a street with this letter is of no use.
TEST(ObjectSearch, OffersNoLetterOfAWordThatIsNotInTheIndex) {
  constexpr char16_t kLetter = u'Й';
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t here = writer.AddCategory(u"Here", u"Here"), there = writer.AddCategory(u"There", u"There");
  writer.AddNamed({}, u"13-й проезд", here);
  writer.AddNamed({}, u"Йодная улица", there);
  std::vector<uint8_t> file = writer.Finish();
  ObjectSetHeader header;
  std::memcpy(&header, file.data(), sizeof header);
  uint8_t* const place = &file[header.letters.offset + kLetter * sizeof(ObjectLetter)];
  ObjectLetter letter;
  std::memcpy(&letter, place, sizeof letter);
  ASSERT_EQ(letter.count, 2u);
  letter = {letter.first + 1, 1};
  std::memcpy(place, &letter, sizeof letter);

  MapObjectSet streets;
  ASSERT_TRUE(streets.Open(std::make_unique<jMemStream>(std::move(file)), kCpUtf8));
  streets.Categories().SetEnabled(there, false);
  ObjectSearch search(streets);
  ASSERT_EQ(search.Begin(u"").size(), 1u);
  EXPECT_EQ(search.GetNextLetters(), u"1П");
}

TEST(ObjectSearch, OffersOnlyTheLettersOfWhatIsNear) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (int i = 0; i < 5; ++i) writer.AddObject(GeoToMap({10, 10 + i * 0.001}), Named(1, u"Near"));
  writer.AddObject(GeoToMap({11, 11}), Named(1, u"Zoo Nook"));
  const MapObjectSet set = OpenSet(writer);
  ObjectSearch search(set);
  search.SetSearchArea({10, 10}, 1);
  search.Begin(u"", 2);
  ASSERT_TRUE(search.HasMore());
  EXPECT_EQ(search.GetNextLetters(), u"N");
  search.Begin(u"n", 2);
  EXPECT_EQ(search.GetNextLetters(), u"E");
}
