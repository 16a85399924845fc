// From "where to?" to a route, by way of an address or of coordinates.
#include <gtest/gtest.h>

#include <cstring>
#include <set>

#include "TrUtils/Geo.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "core/InputGuard.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/chart/ChartFormat.h"
#include "mapdata/objects/ObjectSearch.h"
#include "navi/TrNaviView.h"
#include "poidata/search/ChartLayers.h"
#include "skin/LetterCase.h"
#include "skin/TrResources.h"
#include "support/StorySearch.h"

namespace {

constexpr GeoPoint kCapital = {46.5, -14};

std::shared_ptr<MapObjectSet> Table(std::u16string_view chartTitle, ChartText table) {
  return OpenChartLayer(GetApp().GetMapsDocument()->GetChart(GetApp().FindChartByTitle(chartTitle))->path, table);
}

struct Street {
  std::u16string name;
  std::u16string town;
  GeoPoint point;
  std::vector<HouseNumber> houses;
  std::vector<Crossing> crossings;
};

// The first street of the chart that fits, and that is the only one that its name finds in its town.
Street FindStreet(std::u16string_view chartTitle, const std::function<bool(const Street&)>& fits) {
  const auto streets = Table(chartTitle, ChartText::kStreets);
  ObjectSearch all(*streets);
  for (const FoundObject& found : all.Begin(u"", 100000)) {
    const Street street = {std::u16string(found.text), std::u16string(streets->Categories().GetName(found.category)),
                           MapToGeo(found.at), streets->GetHouseNumbers(found.object),
                           streets->GetCrossings(found.object)};
    SetTownFilter(*streets, street.town, 0);
    if (fits(street) && ObjectSearch(*streets).Begin(street.name).size() == 1) return street;
  }
  throw std::runtime_error("The demo has no such street");
}

Street StreetWithHouses(std::u16string_view chartTitle = u"Zapadna obala", std::u16string_view town = u"Kamengrad") {
  return FindStreet(chartTitle, [town](const Street& s) {
    return s.town == town && s.houses.size() > 12 && s.crossings.size() > 1 && s.name.find(u'š') != s.name.npos;
  });
}

void PickTownAndStreet(Story& story, const Street& street, std::u16string_view country = u"Lirnija") {
  story.Command(u"address");
  Pick(story, u"search_country", country);
  Pick(story, u"search_town", street.town);
  Pick(story, u"search_street", street.name);
}

// Gives a header value of a chart file another number, and answers the one that it had.
template <class Value>
uint32_t ExchangeChartValue(Story& story, const std::string& file, Value value, uint32_t number) {
  std::string chart = story.Device().Read(file);
  ChartFileHeader header;
  std::memcpy(&header, chart.data(), sizeof header);
  char* const at = chart.data() + header.values.offset + sizeof number * static_cast<size_t>(value);
  std::swap_ranges(at, at + sizeof number, reinterpret_cast<char*>(&number));
  story.Device().Write(file, chart);
  return number;
}

bool IsEnabled(std::u16string_view cell) { return FindCell(cell)->IsEnabled(); }

TEST(AddressSearch, AHouseBecomesTheFinishAndIsThereAfterARestart) {
  Story story;
  const Street street = StreetWithHouses();
  const HouseNumber house = street.houses.back();
  story.Do([] { GetApp().SetRouteStart({46.51, -14.01}); });
  OpenMenu(story);
  TapAll(story, {u"menu_find", u"address"});
  EXPECT_FALSE(IsEnabled(u"search_town") || IsEnabled(u"search_action_finish"));
  TapOn(story, u"search_country");
  Choose(story, u"Lirnija");
  TapOn(story, u"search_chart");
  Choose(story, u"Zapadna obala");
  TapAll(story, {u"search_town", u"k_k", u"Kamengrad"});
  Pick(story, u"search_street", street.name);
  const std::u16string keyboard = GetKeyboardType();
  TapOn(story, u"search_building");
  for (const char16_t digit : house.number) {
    if (!FindCell(u"k_1")) TapOn(story, u"kbd_show");
    TapOn(story, std::u16string(u"k_") + digit);
  }
  story.Press(kKeyEnter);
  EXPECT_EQ(GetKeyboardType(), keyboard);
  TapOn(story, u"search_action_finish");
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_LT(FinishDistanceM(MapToGeo(house.at)), 1);
  EXPECT_LT(FinishDistanceM(GetApp().GetCameraState()), 5);
  EXPECT_TRUE(story.WaitUntil([] { return GetApp().IsRoute(); }, 3000));

  story.Restart();
  story.Command(u"fin_address");
  for (const auto& text : {street.town, street.name, house.number}) EXPECT_TRUE(FindCell(text)) << WcsToMb(text);
  Pick(story, u"search_crossroad");
  EXPECT_FALSE(FindCell(house.number));
  TapAll(story, {u"closedlg", u"Yes"});
  EXPECT_LT(FinishDistanceM(MapToGeo(street.crossings[0].at)), 1);
}

TEST(AddressSearch, WorksOnALoneChartAndWithoutHouses) {
  Story story;
  const Street street = FindStreet(u"Vedranija", [](const Street& s) { return s.town == u"Vedrograd"; });
  story.Do([] { GetApp().SetRouteStart({55.87003, 37.71142}); });
  PickTownAndStreet(story, street, u"Vedranija");
  TapOn(story, u"search_action_finish");
  EXPECT_LT(FinishDistanceM(street.point), 1);
  EXPECT_TRUE(story.WaitUntil([] { return GetApp().IsRoute(); }, 3000));

  // Without regions the streets of all towns can be had at once.
  story.Command(u"address");
  TapOn(story, u"SearchRegionPage");
  Pick(story, u"search_country", u"Vedranija");
  EXPECT_FALSE(IsEnabled(u"search_chart"));
  TapAll(story, {u"search_region_next", u"search_street"});
  Type(story, street.name);
  EXPECT_TRUE(ScreenShows(street.town));
  story.Press(kKeyEscape);

  // One tap changes a country that was chosen by mistake. The arrow of a row goes there at once.
  const Street bare =
      FindStreet(u"Zapadna obala", [](const Street& s) { return s.houses.empty() && s.town == u"Kamengrad"; });
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", bare.town);
  Pick(story, u"search_street", bare.name);
  EXPECT_FALSE(IsEnabled(u"search_building"));
  TapOn(story, u"search_street");
  Type(story, bare.name);
  story.Tap({770, 100});
  EXPECT_TRUE(story.WaitUntil([] { return ScreenShows(u"No route was found"); }, 1000)) << "it lies overseas";
  EXPECT_LT(FinishDistanceM(bare.point), 1);
}

TEST(AddressSearch, WorksInACountryWithoutRegionsAndOnAChartWithoutACountry) {
  Story story({.started = false});
  const std::string lone = "TrMaps/Vedranija.trmap";
  const uint32_t towns = ExchangeChartValue(story, lone, ChartText::kTowns, kNoValue);
  ExchangeChartValue(story, lone, ChartText::kCountryTowns, towns);
  ExchangeChartValue(story, lone, ChartNumber::kRegionMap, 1);
  ExchangeChartValue(story, "TrMaps/West.trmap", ChartNumber::kRegionMap, 0);
  std::filesystem::remove(story.Device().Path("TrMaps/Country.trmap"));
  ASSERT_TRUE(story.Start());
  CloseScreens(story);
  ASSERT_TRUE(Table(u"Vedranija", ChartText::kCountryTowns) && !Table(u"Vedranija", ChartText::kTowns));

  const Street street =
      FindStreet(u"Vedranija", [](const Street& s) { return s.town == u"Vedrograd" && !s.houses.empty(); });
  story.Do([] { GetApp().SetRouteStart({55.87003, 37.71142}); });
  PickTownAndStreet(story, street, u"Vedranija");
  Pick(story, u"search_building", street.houses[0].number);
  TapOn(story, u"search_action_finish");
  EXPECT_LT(FinishDistanceM(MapToGeo(street.houses[0].at)), 1);
  EXPECT_TRUE(story.WaitUntil([] { return GetApp().IsRoute(); }, 3000));

  // The last row of the countries leads straight to the charts that belong to none.
  const Street western = StreetWithHouses();
  story.Do([] { GetApp().SetRouteStart({46.51, -14.01}); });
  story.Command(u"address");
  TapAll(story, {u"SearchRegionPage", u"search_country"});
  EXPECT_EQ(ListRows().back(), Localize(u"@search_chart_nocountry"));
  Choose(story, u"@search_chart_nocountry");
  EXPECT_EQ(ListRows(), std::vector<std::u16string>{u"Zapadna obala"});
  Choose(story, u"Zapadna obala");
  TapOn(story, u"search_region_next");
  EXPECT_TRUE(IsEnabled(u"search_street") && !ScreenShows(u"Vedranija"));
  Pick(story, u"search_town", western.town);
  Pick(story, u"search_street", western.name);
  TapOn(story, u"search_action_finish");
  EXPECT_LT(FinishDistanceM(western.point), 1);
  EXPECT_TRUE(story.WaitUntil([] { return GetApp().IsRoute(); }, 3000));
}

TEST(AddressSearch, BackGoesOneStepAndTheMapComesBackAsItWas) {
  Story story;
  TrView& view = *GetCoreContext().view;
  story.Do([&] { view.SetCamera({.scale = 8000, .centre = {46.502, -14.003}, .rotationDeg = 40, .pitchDeg = 30}); });
  story.Post(SystemMessageId::kRedraw);
  const ScreenPicture before = story.Picture();
  const Street street = StreetWithHouses();
  PickTownAndStreet(story, street);
  EXPECT_LT(GeoDistanceM(view.GetCameraState().centre, street.point), 20);
  for (const auto* list : {u"search_town", u"search_street", u"search_building", u"search_action_more"}) {
    TapOn(story, list);
    story.Press(kKeyEscape);
    EXPECT_EQ(ScreenName(), u"SearchAddrPage_addr");
    EXPECT_TRUE(FindCell(street.name));
  }
  TapOn(story, u"SearchRegionPage");
  Pick(story, u"search_country", u"Vedranija");
  TapOn(story, u"menu_back");
  EXPECT_TRUE(FindCell(street.name));

  story.PutFinger({200, 300});
  story.MoveFinger({230, 280});
  story.MoveFinger({280, 250});
  EXPECT_FALSE(IsEnabled(u"search_action_finish") || IsEnabled(u"zoomin_simple_action"));
  story.LiftFinger({280, 250});
  EXPECT_TRUE(IsEnabled(u"search_action_finish"));
  EXPECT_GT(GeoDistanceM(view.GetCameraState().centre, street.point), 100);
  TapAll(story, {u"zoomin_simple_action", u"closedlg", u"No"});
  EXPECT_FALSE(GetApp().HasRoutePoints());
  EXPECT_GT(story.Picture().SharedWith(before), 0.98);
}

TEST(AddressSearch, OnlyPossibleKeysAreEnabledAndTypingSurvivesATurnOfTheScreen) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", u"Kamengrad");
  TapAll(story, {u"search_street", u"k_u"});
  story.Resize({480, 800});
  EXPECT_EQ(TypedText(), u"u");
  for (char16_t letter = u'a'; letter <= u'z'; ++letter) {
    if (!FindCell(u"k_a")) TapOn(story, u"kbd_show");
    const bool isEnabled = IsEnabled(std::u16string(u"k_") + letter);
    Type(story, {&letter, 1});
    EXPECT_EQ(isEnabled, !ListRows().empty()) << static_cast<char>(letter);
    Type(story, u"\b");
  }
  // The capital is one that the charts' index tells from its small letter.
  Type(story, u"\b");
  if (!FindCell(u"k_a")) TapOn(story, u"kbd_show");
  TapAll(story, {u"Accents", u"k_š"});
  EXPECT_TRUE(ScreenShows(u"Š"));
  story.Stop();
}

TEST(AddressSearch, TheKeyboardMakesWayForAShortList) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", u"Kamengrad");
  TapOn(story, u"search_street");
  std::set<std::pair<bool, bool>> seen;
  for (const char16_t letter : std::u16string_view(u"qrsugp")) {
    Type(story, {&letter, 1});
    const int hits = std::atoi(WcsToMb(FindCell(u"SeacrhResNum")->GetText()).c_str());
    EXPECT_TRUE(FindCell(u"k_a")) << "the user may be typing on";
    story.Wait(1000);
    const bool isSoon = !FindCell(u"k_a");
    story.Wait(4200);
    EXPECT_EQ(isSoon, hits >= 1 && hits <= 8) << hits;
    EXPECT_EQ(!FindCell(u"k_a"), hits >= 1 && hits <= 20) << hits;
    seen.emplace(isSoon, !FindCell(u"k_a"));
    Type(story, u"\b");
    if (!FindCell(u"k_a")) TapOn(story, u"kbd_show");
  }
  EXPECT_EQ(seen.size(), 3u);
}

TEST(AddressSearch, AQuickFingerTypesOnWhenFewNamesAreLeft) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  TapOn(story, u"search_town");
  TapAll(story, {u"k_k", u"k_a", u"k_m", u"k_e"});
  EXPECT_EQ(TypedText().size(), 4u);
  EXPECT_TRUE(ScreenShows(u"Kamengrad"));
}

TEST(AddressSearch, ASlowFingerChoosesNothingOnTheListThatHasJustTakenTheKeyboardsPlace) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  TapOn(story, u"search_town");
  const MapRect key = FindCell(u"k_a")->GetFullRect(), list = FindCell(u"list")->GetFullRect();
  TapOn(story, u"k_k");
  ASSERT_TRUE(story.WaitUntil([] { return !FindCell(u"k_a"); }, 2000));
  const auto tapAtOnce = [&](const MapRect& box) {
    story.Post(SystemMessageId::kMouseDown, box.left + 5, box.top + 5);
    story.Wait(60);
    story.Post(SystemMessageId::kMouseUp, box.left + 5, box.top + 5);
    story.Wait(60);
  };
  story.Wait(100);
  tapAtOnce(key);
  EXPECT_EQ(ScreenName(), u"SearchAddr_townsDlg");
  tapAtOnce(list);
  EXPECT_EQ(ScreenName(), u"SearchAddrPage") << "That row was in sight before.";
}

// The list is there already, so nothing comes up that could surprise the hand on the mouse.
TEST(AddressSearch, AClickCountsSoonAfterKeysThatWereTypedOnTheList) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  TapOn(story, u"search_town");
  const MapRect key = FindCell(u"k_a")->GetFullRect();
  Type(story, u"l");
  story.Wait(1500);
  ASSERT_FALSE(FindCell(u"k_a"));
  Type(story, u"i");
  story.Wait(800);
  EXPECT_FALSE(GetInputGuard().IsStrayPress({key.left + 5, key.top + 5}, platform::TickCount()));
}

// Left and right lead to the keys, up and down to the list above them.
TEST(AddressSearch, NeedsOnlyArrowsAndEnter) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  TapOn(story, u"search_town");
  for (const int key : {kKeyDown, kKeyRight, kKeyRight, kKeyLeft, kKeyEnter}) story.Press(key);
  const std::u16string typed = TypedText();
  ASSERT_EQ(typed.size(), 1u);
  const std::vector<std::u16string> rows = ListRows();
  ASSERT_GT(rows.size(), 1u);
  for (const std::u16string& name : rows) EXPECT_NE(ToSmallLetters(name).find(typed), name.npos);
  for (const int key : {kKeyUp, kKeyDown, kKeyEnter}) story.Press(key);
  EXPECT_TRUE(ScreenShows(rows[1]));
}

TEST(AddressSearch, EveryNameOfTheDemoCanBeTyped) {
  Story story;
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  TapOn(story, u"search_town");
  std::set<char16_t> keys = {u' '};
  for (const auto* page : {u"Accents", u"Digits", u"Qwerty", u"kbd_ChangeLang"}) {
    TapOn(story, page);
    for (const TextCellPtr& cell : ScreenCells()) {
      if (cell->GetName().starts_with(u"k_")) keys.insert(cell->GetName().back());
    }
  }
  for (const auto* chart : {u"Zapadna obala", u"Южная долина", u"Vedranija"}) {
    for (const ChartText table : {ChartText::kTowns, ChartText::kStreets, ChartText::kPoi}) {
      const auto set = Table(chart, table);
      ObjectSearch search(*set);
      for (const FoundObject& found : search.Begin(u"", 100000)) {
        // Quotation marks only part the words.
        for (const char16_t c : ToSmallLetters(found.text)) {
          ASSERT_TRUE(keys.contains(c) || c == u'«' || c == u'»') << WcsToMb(found.text);
        }
      }
    }
  }
}

TEST(AddressSearch, OpensSensiblyAfterTheMapsHaveChanged) {
  Story story;
  const Street street = StreetWithHouses();
  PickTownAndStreet(story, street);
  story.Press(kKeyEscape);

  // Another version of the chart has its streets elsewhere.
  AddressSearchState last = GetApp().GetAddressSearchState();
  last.StreetNdx += 2;
  GetApp().SetAddressSearchState(last);
  story.Command(u"address");
  EXPECT_TRUE(FindCell(street.town) && !FindCell(street.name));
  story.Press(kKeyEscape);

  story.Do([] { GetApp().GetMapsDocument()->SetChartEnabled(GetApp().FindChartByTitle(u"Zapadna obala"), false); });
  story.Command(u"address");
  EXPECT_FALSE(FindCell(street.town) || IsEnabled(u"search_action_finish"));
  TapOn(story, u"search_country");
  EXPECT_EQ(ListRows().size(), 2u);
}

TEST(AddressSearch, AnOpenListOfCountriesSurvivesTheInstallationOfAChart) {
  Story story({.started = false});
  const std::string south = story.Device().Read("TrMaps/South.trmap");
  std::filesystem::remove(story.Device().Path("TrMaps/South.trmap"));
  ASSERT_TRUE(story.Start());
  CloseScreens(story);
  story.Command(u"address");
  TapOn(story, u"search_country");

  const int listed = GetApp().FindChartByTitle(u"Lirnija");
  story.Device().Write("TrMaps/South.trmap", south);
  story.Do([] { GetApp().GetMapsDocument()->AddChart(MapsPath(u"South.trmap")); });
  ASSERT_NE(GetApp().FindChartByTitle(u"Lirnija"), listed);
  Choose(story, u"Lirnija");
  EXPECT_EQ(Localize(u"@search_country_val"), u"Lirnija");
}

TEST(AddressSearch, TwoStreetsOfOneNameCanBeToldApart) {
  Story story;
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t upper = writer.AddCategory(u"Upper", u"Upper"), lower = writer.AddCategory(u"Lower", u"Lower");
  writer.AddNamed(GeoToMap({46.51, -14}), u"Mill Lane^2", upper);
  writer.AddNamed(GeoToMap({46.52, -14}), u"Mill Lane^2", upper);
  writer.AddNamed(GeoToMap({46.53, -14}), u"Mill Lane^2", lower);
  story.Do([&] { StreetsOfSetDlg(std::make_shared<MapObjectSet>(OpenSet(writer))).Run(); });
  TapOn(story, u"kbd_hide");
  for (const auto* text : {u"Mill Lane [ 2 ]", u"Upper (1.1 km)", u"Upper (2.2 km)", u"Lower"}) {
    EXPECT_TRUE(ScreenShows(text)) << WcsToMb(text);
  }
  story.Stop();
}

TEST(AddressSearch, OfTwoTownsOfOneNameTheStreetOfTheChosenOneIsTheBestRow) {
  Story story;
  std::vector<GeoPoint> towns;
  const auto table = Table(u"Zapadna obala", ChartText::kTowns);
  ObjectSearch search(*table);
  for (const FoundObject& town : search.Begin(u"Lipovac")) towns.push_back(MapToGeo(town.at));
  ASSERT_EQ(towns.size(), 2u);
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", u"Lipovac");
  story.Press(kKeyEscape);
  AddressSearchState address = GetApp().GetAddressSearchState();
  for (const GeoPoint town : towns) {
    for (const auto* street : {u"Užarska ulica", u"Solarska ulica", u"Maslinova ulica"}) {
      address.point = town;
      GetApp().SetAddressSearchState(address);
      story.Command(u"address");
      Pick(story, u"search_street", street);
      TapOn(story, u"search_action_finish");
      EXPECT_LT(FinishDistanceM(town), 1500) << WcsToMb(street);
    }
  }
}

TEST(AddressSearch, DamagedObjectSetsAreReportedOrNotOffered) {
  Story story({.started = false});
  std::string chart = story.Device().Read("TrMaps/West.trmap");
  for (size_t at; (at = chart.find("ESrT")) != chart.npos;) chart[at] = 'X';
  story.Device().Write("TrMaps/West.trmap", chart);
  ASSERT_TRUE(story.Start());
  story.Command(u"address");
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", u"Kamengrad");
  EXPECT_FALSE(IsEnabled(u"search_street"));
  TapAll(story, {u"search_action_more", u"SearchPoiAtPoint", u"search_poi"});
  EXPECT_TRUE(ScreenShows(u"@ERR_incorrect_chart4search"));
  EXPECT_TRUE(CloseScreens(story));
}

TEST(AddressSearch, WithoutMapsEverySearchHasAWayOut) {
  Story story({.started = false});
  std::filesystem::remove_all(story.Device().Path("TrMaps"));
  ASSERT_TRUE(story.Start());
  CloseScreens(story);
  story.Command(u"address");
  TapOn(story, u"search_country");
  EXPECT_TRUE(ScreenShows(u"@ERR_incorrect_chart4search"));
  EXPECT_TRUE(CloseScreens(story));
  for (const auto* command : {u"POI", u"bookmarks", u"last10", u"setcoords"}) {
    story.Command(command);
    EXPECT_NE(ScreenName(), u"");
    EXPECT_TRUE(CloseScreens(story));
  }
}

TEST(CoordinateSearch, LandsWhereTheTextSaysAndRefusesNonsense) {
  Story story;
  const auto enter = [&](std::u16string_view field, std::u16string_view text) {
    Pick(story, field, std::u16string(12, u'\b').append(text));
  };
  story.Command(u"setcoords");
  EXPECT_TRUE(FindCell(u"N46.50000") && FindCell(u"W14.00000"));
  enter(u"search_coords_lon", u"-12.5");
  EXPECT_TRUE(FindCell(u"W12.50000"));
  enter(u"search_coords_lat", u"55 45 30 N");
  enter(u"search_coords_lon", u"037");
  enter(u"search_coords_lat", u"95");
  EXPECT_TRUE(ScreenShows(u"@ERR_incorrect_coord_format"));
  TapAll(story, {u"OK", u"search_action_finish"});
  EXPECT_LT(FinishDistanceM({55.758333, 37}), 1);

  story.Restart();
  story.Command(u"setcoords");
  EXPECT_TRUE(FindCell(u"N55.75833"));
  enter(u"search_coords_lat", u"46.5");
  enter(u"search_coords_lon", u"14 W");
  TapAll(story, {u"search_action_more", u"SearchPoiAtPoint", u"search_poi"});
  EXPECT_GT(ListRows().size(), 10u);
  TapAll(story, {u"StdButtonBack", u"menu_back"});
  EXPECT_EQ(ScreenName(), u"SearchCoordsPage");
  EXPECT_LT(GeoDistanceM(GetApp().GetPoiSearchState().point, kCapital), 1);
}

}  // namespace
