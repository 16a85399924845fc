#include "poidata/search/ObjectSearchStore.h"

#include <gtest/gtest.h>

#include "TrUtils/Geo.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/ObjectSets.h"
#include "poidata/search/SearchState.h"
#include "style/PoiTagIndex.h"
#include "style/TrDictionary.h"

namespace {

using Names = std::vector<std::u16string>;

// Metres east and north of a point in the far north, where a degree of longitude is short.
MapPoint At(double east, double north) { return GeoToMap(OffsetPoint(OffsetPoint({60, 10}, east, 90), north, 0)); }

std::shared_ptr<const MapObjectSet> Places(std::initializer_list<std::pair<std::u16string_view, MapPoint>> places) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (const auto& [name, at] : places) writer.AddObject(at, Named(1, name));
  return std::make_shared<MapObjectSet>(OpenSet(writer));
}

Names Find(ObjectSearchStore& store, std::u16string_view text) {
  Names names;
  for (const SearchHit& hit : store.Begin(text, true)) names.push_back(hit.name);
  return names;
}

}  // namespace

TEST(SearchState, CountsThroughTheLettersOfItsKeys) {
  const SearchState::Key keys[] = {{u"2", {u"a", u"b"}}, {u"9", {u"x", u"y", u"z"}}};
  Names all, firstOnly;
  for (SearchState state(keys, u"2-9"); state.CurrentCombination(); state.Next()) {
    all.push_back(*state.CurrentCombination());
  }
  EXPECT_EQ(all, (Names{u"a-x", u"a-y", u"a-z", u"b-x", u"b-y", u"b-z"}));
  for (SearchState state(keys, u"2-9"); state.CurrentCombination(); state.Next(1)) {
    firstOnly.push_back(*state.CurrentCombination());
  }
  EXPECT_EQ(firstOnly, (Names{u"a-x", u"b-x"}));
}

TEST(ObjectSearchStore, FindsAccentedLettersInEitherCase) {
  ObjectSearchStore store;
  store.SetObjectSet(Places({{u"Češka", At(300, 0)}, {u"Stara čaša", At(200, 0)}, {u"ČAŠA čaj", At(100, 0)}}));
  store.SetSearchArea(MapToGeo(At(0, 0)), 1);
  EXPECT_EQ(Find(store, u"č"), (Names{u"ČAŠA čaj", u"Stara čaša", u"Češka"}));
  EXPECT_EQ(Find(store, u"Čaš"), (Names{u"ČAŠA čaj", u"Stara čaša"}));
  EXPECT_EQ(Find(store, u"ČE"), Names{u"Češka"});
  EXPECT_EQ(store.GetNextLetters(), u"šs");
}

TEST(ObjectSearchStore, FindsAccentedNamesThatAreTypedWithoutAccents) {
  ObjectSearchStore store;
  store.SetObjectSet(Places({{u"Берёзовые Луга", At(0, 0)},
                             {u"Березники", At(0, 0)},
                             {u"Šetalište četiri šešira", At(0, 0)},
                             {u"Cesta", At(0, 0)},
                             {u"Valašské Meziříčí", At(0, 0)},
                             {u"The King's Head", At(0, 0)},
                             {u"Élysée", At(0, 0)}}));
  EXPECT_EQ(Find(store, u"берез"), (Names{u"Березники", u"Берёзовые Луга"}));
  EXPECT_EQ(Find(store, u"берёз"), Names{u"Берёзовые Луга"});
  EXPECT_EQ(Find(store, u"setaliste cetiri sesira"), Names{u"Šetalište četiri šešira"});
  EXPECT_EQ(Find(store, u"elysee"), Names{u"Élysée"});
  EXPECT_EQ(Find(store, u"valasske mez"), Names{u"Valašské Meziříčí"});
  EXPECT_EQ(Find(store, u"kings he"), Names{u"The King's Head"});
  EXPECT_EQ(Find(store, u"ce"), (Names{u"Cesta", u"Šetalište četiri šešira"}));
  EXPECT_EQ(Find(store, u"č"), Names{u"Šetalište četiri šešira"});
  EXPECT_TRUE(Find(store, u"березовая").empty());
  // The key of the plain letter can be tapped, too.
  EXPECT_EQ(Find(store, u"бер").size(), 2u);
  for (const char16_t letter : {u'е', u'ё'}) EXPECT_NE(store.GetNextLetters()->find(letter), std::u16string::npos);
}

TEST(ObjectSearchStore, FindsAccentedNamesBehindAWordForTheirClass) {
  TrDictionary classes;
  classes.ParseText(
      u"<dict><objects><category acron=\"A\" name=\"a\" flags=\"0b1010000\">"
      u"<obj acron=\"CAFE__\" name=\"Cafe\" code=\"1\" flags=\"0b0\"/></category></objects></dict>",
      1);
  PoiTagIndex words;
  words.Reset(&classes);
  ASSERT_TRUE(words.Add(u"CAFE__", u"cafe"));
  words.Sort();
  ObjectSearchStore store;
  store.SetObjectSet(Places({{u"Češka", At(0, 0)}, {u"Cesta", At(0, 0)}}));
  store.SetDictionary(&classes, &words);
  for (const auto* text : {u"cafe češ", u"cafe cešk", u"češ"}) EXPECT_EQ(Find(store, text), Names{u"Češka"});
  EXPECT_EQ(Find(store, u"cafe ce").size(), 2u);
  EXPECT_EQ(Find(store, u"cafe").size(), 2u);
  EXPECT_TRUE(classes.IsAllSearched());
}

TEST(ObjectSearchStore, FindsStreetsAsPeopleWriteThem) {
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t town = writer.AddCategory(u"Newton", u"Newton");
  for (const auto* name :
       {u"North 2nd Street", u"South 2nd Street", u"North 3rd Street", u"улица Ленина", u"Ленинский проспект",
        u"Avenue d'Ostende", u"Avenue Saint-Charles", u"Rue Saint-Michel", u"Boulevard Charles III",
        u"Fürst-Franz-Josef-Strasse", u"Hackenstraße", u"King's Road", u"Passauerstraße", u"Weißstraße", u"Kings Lane",
        u"Konrad-Adenauer-Straße", u"St James's Square", u"Große Mühlenstraße", u"Josefstrasse"}) {
    writer.AddNamed(At(0, 0), name, town);
  }
  // More than a page of them share a word.
  for (const auto* name : {"Alder ", "Quarry "}) {
    for (int i = 0; i < 400; ++i) writer.AddNamed(At(0, 0), MbToWcs(name + std::to_string(i) + " Street"), town);
  }
  ObjectSearchStore store;
  store.SetObjectSet(std::make_shared<MapObjectSet>(OpenSet(writer)));
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"N 2nd St", u"North 2nd Street"},      {u"N 2nd Street", u"North 2nd Street"},
      {u"N. 2nd", u"North 2nd Street"},        {u"ул. Ленина", u"улица Ленина"},
      {u"Ленина улица", u"улица Ленина"},      {u"d'ostende", u"Avenue d'Ostende"},
      {u"av ostende", u"Avenue d'Ostende"},    {u"saint charles", u"Avenue Saint-Charles"},
      {u"hackenstras", u"Hackenstraße"},       {u"Hackenstrasse", u"Hackenstraße"},
      {u"passauerstrasse", u"Passauerstraße"}, {u"weissstrasse", u"Weißstraße"},
      {u"kings road", u"King's Road"},         {u"furst franz", u"Fürst-Franz-Josef-Strasse"},
      {u"king's lane", u"Kings Lane"},         {u"konrad adenauer strasse", u"Konrad-Adenauer-Straße"},
      {u"st jamess", u"St James's Square"},    {u"grosse muhlenstrasse", u"Große Mühlenstraße"},
      {u"Josefstraße", u"Josefstrasse"}};
  for (const auto& [typed, name] : cases) EXPECT_EQ(Find(store, typed), Names{name}) << WcsToMb(typed);
  EXPECT_EQ(Find(store, u"quarry street").size(), 300u) << "no word is rare, so this is one page of them";
  EXPECT_FALSE(store.GetNextLetters()) << "any letter may follow";
  EXPECT_EQ(Find(store, u"kings"), (Names{u"Kings Lane", u"King's Road"}));
  for (const auto* typed : {u"N 4th St", u"Ostend Road", u"x", u"-", u"2nd 3rd"}) {
    EXPECT_EQ(Find(store, typed), Names{}) << WcsToMb(typed);
  }
  for (const auto& [typed, canTypeS] : {std::pair(u"hackenstra", true),
                                        {u"hackenstras", true},
                                        {u"hackenstrass", false},
                                        {u"st james", true},
                                        {u"avenue d", false}}) {
    Find(store, typed);
    EXPECT_EQ(store.GetNextLetters()->find(u's') != std::u16string::npos, canTypeS) << WcsToMb(typed);
  }
}

// Charts leave out later words of one letter.
TEST(ObjectSearchStore, FindsStreetsByWordsThatAreNotInTheIndex) {
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t town = writer.AddCategory(u"Newton", u"Newton");
  for (const auto* name : {u"1-й переулок 1 Мая", u"улица 1 Мая", u"улица 8 Марта"}) writer.AddNamed({}, name, town);
  std::vector<uint8_t> file = writer.Finish();
  ObjectSetHeader header;
  std::memcpy(&header, file.data(), sizeof header);
  auto* letters = reinterpret_cast<ObjectLetter*>(&file[header.letters.offset]);
  letters[u'1'] = {letters[u'1'].first + 2, 1};  // "1-й" sorts behind both "1 Мая".
  letters[u'8'] = {};
  const auto streets = std::make_shared<MapObjectSet>();
  ASSERT_TRUE(streets->Open(std::make_unique<jMemStream>(std::move(file)), kCpUtf8));
  ObjectSearchStore store;
  store.SetObjectSet(streets);
  EXPECT_EQ(Find(store, u"1 мая"), (Names{u"1-й переулок 1 Мая", u"улица 1 Мая"}));
  EXPECT_EQ(Find(store, u"8 м"), Names{u"улица 8 Марта"});
}

// Two towns of one name.
TEST(ObjectSearchStore, ListsTheStreetOfTheNearerTownBeforeItsNamesake) {
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t west = writer.AddCategory(u"Newton", u"Newton"), east = writer.AddCategory(u"Newton", u"Newton");
  for (const auto* name : {u"Lake Street", u"Mill Street"}) writer.AddNamed(At(0, 0), name, west);
  for (const auto* name : {u"Lake Street", u"Mill Street"}) writer.AddNamed(At(5000, 0), name, east);
  ObjectSearchStore store;
  store.SetObjectSet(std::make_shared<MapObjectSet>(OpenSet(writer)));
  for (const double centre : {0, 5000}) {
    store.SetSearchArea(MapToGeo(At(centre, 0)), 0);
    for (const auto* text : {u"mill street", u"street"}) {
      const std::span<const SearchHit> hits = store.Begin(text);
      const auto best = std::ranges::find(hits, u"Mill Street", &SearchHit::name);
      ASSERT_NE(best, hits.end());
      EXPECT_LT(best->distanceKm, 1) << "of " << hits.size() << " streets";
    }
  }
}

TEST(ObjectSearchStore, ListsThePlacesOfNeighbouringChartsTogether) {
  const ChartObjects charts[] = {{Places({{u"Mill", At(-300, 0)}, {u"Inn", At(10, 0)}, {u"Inn", At(12, 0)}}), 4},
                                 {Places({{u"Inn", At(10, 0)}, {u"Fort", At(200, 0)}, {u"Port", At(2000, 0)}}), 7}};
  ObjectSearchStore store;
  store.SetObjectSets(charts);
  EXPECT_EQ(Find(store, u""), (Names{u"Fort", u"Inn", u"Inn", u"Mill", u"Port"}));
  store.SetSearchArea(MapToGeo(At(0, 0)), 1);
  EXPECT_EQ(Find(store, u""), (Names{u"Inn", u"Inn", u"Fort", u"Mill"})) << "the inn that both have is found once";
  EXPECT_EQ(store.Hits()[2].chart, 7);
}

// The route goes 2 km east and then 2 km north; its places lie in two charts.
TEST(ObjectSearchStore, ListsThePlacesAlongARouteInTheirOrder) {
  const MapPoint line[] = {At(0, 0), At(1000, 0), At(1000, 0), At(2000, 0), At(2000, 2000)};
  const std::shared_ptr<const MapObjectSet> sets[] = {
      Places({{u"Behind", At(-50, -10)},
              {u"Far right", At(500, -240)},
              {u"Too far", At(500, -260)},
              {u"Left", At(1900, 1500)},
              {u"Beyond", At(2010, 2100)}}),
      Places({{u"Right", At(100, -20)}, {u"Inner corner", At(1970, 20)}, {u"Outer corner", At(2030, -40)}})};
  const auto along = [&](RouteSides sides) {
    const RouteObjectSearch search(line, sides);
    ObjectSearchStore store;
    store.SetRouteObjects({{0, sets[0], search.FindObjects(*sets[0])}, {1, sets[1], search.FindObjects(*sets[1])}});
    return store;
  };
  ObjectSearchStore both = along(RouteSides::kBoth), right = along(RouteSides::kRight);
  EXPECT_EQ(Find(right, u""), (Names{u"Right", u"Far right", u"Outer corner"}));
  ASSERT_EQ(Find(both, u""), (Names{u"Right", u"Far right", u"Inner corner", u"Outer corner", u"Left"}));
  EXPECT_NEAR(both.Hits()[0].distanceKm, 0.12, 0.005);
  EXPECT_NEAR(both.Hits()[4].distanceKm, 3.6, 0.01);
  ASSERT_EQ(Find(both, u"corner").size(), 2u);
  EXPECT_EQ(both.Hits()[0].set, sets[1]);
}

TEST(RouteObjectSearch, SeesTheOtherSideOnTheWayBackAndEndsAfter500Km) {
  const auto set = Places({{u"Opposite", At(400, 30)}, {u"Distant", At(20, 520'000)}});
  const MapPoint thereAndBack[] = {At(0, 0), At(1000, 0), At(0, 0)};
  const std::vector<ObjectDistance> found = RouteObjectSearch(thereAndBack, RouteSides::kRight).FindObjects(*set);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_NEAR(found[0].distanceKm, 1.63, 0.01);

  std::vector<MapPoint> north;
  for (int km = 1; km < 600; ++km) north.push_back(At(0, km * 1000));
  EXPECT_TRUE(RouteObjectSearch(north, RouteSides::kBoth).FindObjects(*set).empty());
  EXPECT_EQ(RouteObjectSearch(std::span(north).subspan(30), RouteSides::kBoth).FindObjects(*set).size(), 1u);
}
