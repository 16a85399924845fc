// Finding places, bookmarks and recent places, and what can be done with what was found.
#include <gtest/gtest.h>

#include <set>

#include "TrFind/Search/lists/HierarchyListDlg.h"
#include "TrFind/Search/menus/PoiInfoDlg.h"
#include "TrFind/Search/state/PlacesAlongRoute.h"
#include "TrUtils/Geo.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/objects/UserLayer.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/picking/PointActions.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "skin/cells/EditBoxCell.h"
#include "style/TrResCatalog.h"
#include "support/Navigator.h"
#include "support/StorySearch.h"

namespace {

constexpr GeoPoint kCapital = {46.5, -14};

// The distance that a row tells: "Bakery (1.9 km)".
double DistanceM(std::u16string_view row) {
  return WcsToDoubleEx(row.substr(row.rfind(u'(') + 1)) * (row.ends_with(u"km)") ? 1000 : 1);
}

bool IsNearestFirst() {
  const std::vector<std::u16string> rows = ListRows();
  return rows.size() > 3 && std::ranges::is_sorted(rows, {}, DistanceM) && DistanceM(rows[0]) < DistanceM(rows.back());
}

int CountHits() { return WcsToLong(FindCell(u"SeacrhResNum")->GetText()); }

void LookAt(Story& story, std::u16string_view where) {
  if (!TopScreen()) story.Command(u"POI");
  TapAll(story, {u"SearchWherePage", where});
}

void ListCafes(Story& story) {
  TapAll(story, {u"search_poi_cat", u"@FOOD__"});
  Choose(story, u"@CAFE__");
}

std::span<const MarkerItem> Markers() { return GetCoreContext().view->Route().Markers().Items(); }

const MapObjectSet& Bookmarks() { return *GetCoreContext().ownObjects->Of(ObjectLayer::kOwnPlaces).GetSet(); }

std::optional<ObjectHandle> FindBookmark(std::u16string_view name) {
  ObjectSearch search(Bookmarks());
  const auto found = search.Begin(name);
  return found.empty() ? std::nullopt : std::optional(found[0].object);
}

void OpenBookmark(Story& story, std::u16string_view name) {
  story.Command(u"bookmarks");
  Type(story, name);
  story.Press(kKeyEnter);
}

TEST(PlaceSearch, NearestComeFirstWithTrueDistancesByKindOrName) {
  Story story;
  LookAt(story, u"@search_by_near");
  ListCafes(story);
  ASSERT_TRUE(IsNearestFirst());
  const int cafes = CountHits();
  // More rows come as the user scrolls.
  for (int i = 0; i < 8; ++i) story.Drag({300, 440}, {300, 80});
  const std::vector<std::u16string> rows = ListRows();
  EXPECT_TRUE(rows.size() > 40 && std::ssize(rows) < cafes && IsNearestFirst());
  story.Press(kKeyEscape);
  EXPECT_EQ(ScreenName(), u"SearchPOI_catDlg");
  story.Press(kKeyEscape);

  TapOn(story, u"search_poi");
  Type(story, u"coffee");
  EXPECT_EQ(CountHits(), cafes);
  Type(story, u"\b\b\b\b\b\bčemp");
  const std::u16string chosen = ListRows().at(0);
  EXPECT_NE(chosen.find(u"Čempres"), chosen.npos);
  const auto line = TopScreen()->GetKeyboard()->Find<EditBoxCell>(u"editbox");
  EXPECT_EQ(line->GetCompletion().text, chosen.substr(0, chosen.rfind(u" (")));
  story.Press(kKeyEnter);

  // A second thought searches the same area, not that around the chosen place.
  ListCafes(story);
  EXPECT_EQ(CountHits(), cafes);
  Choose(story, rows[3]);
  TapOn(story, u"search_action_finish");
  EXPECT_NEAR(FinishDistanceM(kCapital), DistanceM(rows[3]) + 5, 30);

  // The place doesn't turn into the car's position the next time.
  story.Command(u"POI");
  EXPECT_FALSE(FindCell(u"search_action_finish")->IsEnabled());
}

TEST(PlaceSearch, LooksNearTheFinishNearAnAddressAndInAChart) {
  Story story;
  story.Do([] { GetApp().SetRouteFinish({46.4064, -13.63385}); });
  LookAt(story, u"@search_by_finish");
  TapOn(story, u"search_poi");
  EXPECT_TRUE(IsNearestFirst());
  EXPECT_LE(DistanceM(ListRows().back()), 1000);
  story.Press(kKeyEnter);
  story.Press(kKeyEscape);
  const PlaceInfo found = GetApp().GetPoiSearchState();
  EXPECT_LT(FinishDistanceM(found.point), 1000);
  story.Restart();
  story.Command(u"POI");
  EXPECT_TRUE(FindCell(found.PoiTitle));

  LookAt(story, u"@search_by_addr");
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", u"Kamengrad");
  TapAll(story, {u"closedlg", u"search_poi"});
  EXPECT_TRUE(IsNearestFirst());
  story.Press(kKeyEscape);
  EXPECT_TRUE(FindCell(u"Kamengrad"));

  // A country's own chart has no places, but its regions do.
  LookAt(story, u"@search_by_addr");
  Pick(story, u"search_country", u"Lirnija");
  TapAll(story, {u"closedlg", u"search_poi"});
  EXPECT_TRUE(ScreenShows(u">500"));
  story.Press(kKeyEscape);

  LookAt(story, u"@search_by_chart");
  Choose(story, u"Zapadna obala");
  TapOn(story, u"search_poi");
  EXPECT_TRUE(FindCell(u"k_a"));
  EXPECT_TRUE(ScreenShows(u">500"));
  story.Press(kKeyEscape);

  // An overview map has no places.
  LookAt(story, u"@search_by_chart");
  story.Press(kKeyEscape);
  TapOn(story, u"@search_chart_global");
  Choose(story, GetApp().GetMapsDocument()->Charts().back().title);
  for (const auto* button : {u"search_poi", u"search_poi_cat"}) {
    TapOn(story, button);
    EXPECT_TRUE(ScreenShows(u"@ERR_incorrect_chart4search"));
    TapOn(story, u"OK");
  }
  EXPECT_TRUE(CloseScreens(story));
}

TEST(PlaceSearch, TheDestinationAndTheRouteAreThoseOfThisTripAlsoOnALaterVisit) {
  constexpr GeoPoint kNextStart = {46.4064, -13.63385}, kNextFinish = {46.41, -13.64};
  for (const auto* where : {u"@search_by_finish", u"@search_by_route"}) {
    Story story;
    const auto plan = [&story](GeoPoint start, GeoPoint finish) {
      story.Do([=] { GetApp().SetRouteStart(start), GetApp().SetRouteFinish(finish); });
    };
    plan(kCapital, {46.503, -14.008});
    LookAt(story, where);
    Pick(story, u"search_poi");
    TapAll(story, {u"search_action_more", u"Show"});

    plan(kNextStart, kNextFinish);
    story.Command(u"POI");
    Pick(story, u"search_poi");
    TapAll(story, {u"search_action_more", u"Show"});
    EXPECT_LT(GeoDistanceM(kNextFinish, GetApp().GetCameraState()), 2000);
  }
}

// The finish lies a little outside the chart of some place: in the next chart, or where there is only the country's.
TEST(PlaceSearch, ABorderHidesNothing) {
  constexpr double kRadiusM = 1000, kAwayM = 900;
  Story story;
  const MapsDocument& maps = *GetApp().GetMapsDocument();
  struct Place {
    int chart;
    GeoPoint at;
  };
  std::vector<Place> places;
  for (int chart = 0; chart < maps.GetChartCount(); ++chart) {
    const auto set = OpenChartLayer(maps.GetChart(chart)->path, ChartText::kPoi);
    for (uint32_t cell = 0; set && cell < set->Grid().CellCount(); ++cell) {
      set->ForEachInCell(cell, [&](ObjectHandle, const ObjectRecord& place) {
        places.push_back({chart, MapToGeo(place.at)});
      });
    }
  }
  std::set<std::pair<int, int>> borders;
  for (const Place& place : places) {
    for (const double bearing : {0, 90, 180, 270}) {
      const GeoPoint finish = OffsetPoint(place.at, kAwayM, bearing);
      const int chart = maps.FindChartAt(finish);
      if (chart == place.chart || !borders.emplace(place.chart, chart).second) continue;
      const auto isNear = [&](const Place& other) { return GeoDistanceM(other.at, finish) <= kRadiusM; };
      story.Do([&] { GetApp().SetRouteFinish(finish); });
      LookAt(story, u"@search_by_finish");
      TapOn(story, u"search_poi");
      EXPECT_EQ(CountHits(), std::ranges::count_if(places, isNear)) << place.chart << " from " << chart;
      CloseScreens(story);
      LookAt(story, u"@search_by_finish");
      TapOn(story, u"search_poi_cat");
      EXPECT_EQ(ScreenName(), u"SearchPOI_catDlg");
      CloseScreens(story);
    }
  }
  EXPECT_GE(borders.size(), 3u);
}

TEST(PlaceSearch, AlongTheRouteThroughTwoCharts) {
  Story story;
  story.Do([] {
    GetApp().SetRouteStart(kCapital);
    GetApp().SetRouteFinish({46.4064, -13.63385});
  });
  ASSERT_TRUE(story.WaitUntil([] { return GetApp().IsRoute(); }, 3000));
  LookAt(story, u"@search_by_route_right");
  ListCafes(story);
  const int onTheRight = CountHits();
  EXPECT_TRUE(IsNearestFirst());
  story.Press(kKeyEnter);
  LookAt(story, u"@search_by_route");
  ListCafes(story);
  EXPECT_GT(CountHits(), onTheRight);
  for (int i = CountHits(); i > 0; --i) story.Press(kKeyDown);
  EXPECT_TRUE(IsNearestFirst());
  const std::u16string last = ListRows().back();
  story.Press(kKeyEnter);
  TapAll(story, {u"search_action_more", u"SetPoint"});
  const GeoPoint via = GetApp().GetRoutePoints()->GetVia(0);
  EXPECT_LT(FinishDistanceM(via), 3000);
  EXPECT_GT(DistanceM(last), GeoDistanceM(kCapital, via) - 1000);
  EXPECT_LT(DistanceM(last), 2 * GeoDistanceM(kCapital, via));

  story.Do([] { GetApp().DeleteRoute(); });
  story.Command(u"POI");
  TapOn(story, u"search_poi");
  EXPECT_FALSE(ListRows().empty()) << "The route is over, so the surroundings are meant.";
}

TEST(PlaceSearch, TheDriversOwnSideIsTheRight) {
  Story story;
  int onTheRight = 0, onTheLeft = 0;
  story.Do([&] {
    GetApp().SetRouteStart(kCapital);
    GetApp().SetRouteFinish({46.4064, -13.63385});
    const RouteLine route(GetCoreContext().view->GetRouteManager()->GetRouteAccess().Records());
    const std::vector<RouteObjects> places = FindPlacesAlongRoute(true).value();
    for (const RouteObjects& found : places) {
      for (const ObjectDistance& hit : found.objects) {
        MapPoint at;
        ASSERT_TRUE(found.set->GetObjectPoint(hit.object, at));
        const demo::Vec place = route.ToMetres(MapToGeo(at));
        double leastM = 1e9, side = 0;
        for (size_t i = 1; i < route.points.size(); ++i) {
          const demo::Vec way = route.points[i] - route.points[i - 1], off = place - route.points[i - 1];
          const double lengthM = std::max(std::hypot(way.x, way.y), 1e-9);
          const double part = std::clamp((off.x * way.x + off.y * way.y) / lengthM / lengthM, 0.0, 1.0);
          const double metres = std::hypot(off.x - part * way.x, off.y - part * way.y);
          if (metres >= leastM) continue;
          leastM = metres;
          side = way.x * off.y - way.y * off.x;
        }
        ++(side < 0 ? onTheRight : onTheLeft);
      }
    }
  });
  EXPECT_GT(onTheRight, 2 * onTheLeft) << onTheLeft;
}

// A long route runs on the roads of the country's chart, which has no places.
TEST(PlaceSearch, AlongALongRouteAllRegionsCount) {
  Story story;
  const auto lookAlong = [&](GeoPoint start, GeoPoint finish) {
    CloseScreens(story);
    story.Do([=] {
      GetApp().DeleteRoute();
      if (start.IsSet()) GetApp().SetRouteStart(start);
      GetApp().SetRouteFinish(finish);
    });
    story.WaitUntil([] { return GetApp().IsRoute(); }, 3000);
    LookAt(story, u"@search_by_route");
  };
  lookAlong({46.370, -12.734}, {46.3, -14.2});
  TapOn(story, u"search_poi");
  EXPECT_FALSE(ListRows().empty()) << "in a region that the route only passes through";

  lookAlong({46.6, -13.5}, kCapital);
  TapOn(story, u"search_poi_cat");
  EXPECT_EQ(ScreenName(), u"SearchPOI_catDlg") << "for a route that begins outside the detailed charts";

  lookAlong({}, {46.4064, -13.63385});
  ASSERT_FALSE(GetApp().IsRoute());
  for (const auto* button : {u"search_poi", u"search_poi_cat"}) {
    TapOn(story, button);
    EXPECT_TRUE(ScreenShows(u"@say_no_objects_found")) << "without a route nothing lies along it";
    TapOn(story, u"OK");
  }
}

TEST(PlaceSearch, AnAddressToLookAroundLeavesTheRouteAlone) {
  constexpr ScreenPoint kArrowOfFirstRow = {770, 100};
  Story story;
  LookAt(story, u"@search_by_addr");
  Pick(story, u"search_country", u"Lirnija");
  TapOn(story, u"search_town");
  Type(story, u"Kamengrad");
  story.Tap(kArrowOfFirstRow);
  EXPECT_EQ(ScreenName(), u"SearchPOIPage");
  EXPECT_FALSE(GetApp().HasRoutePoints());
}

TEST(PlaceSearch, AKindShowsOnTheMapOrIsReportedMissing) {
  Story story;
  LookAt(story, u"@search_by_near");
  TapAll(story, {u"search_poi_cat", u"@FOOD__"});
  EXPECT_FALSE(FindCell(u"ShowAll")->IsEnabled());
  TapAll(story, {u"select", u"ShowAll"});  // the first kind, which is restaurants
  EXPECT_EQ(ScreenName(), u"");
  ASSERT_EQ(Markers().size(), 129u);
  for (const MarkerItem& marker : Markers()) {
    const ScreenPoint at = GetApp().GetCamera()->GeoToScreenPoint(marker.point);
    EXPECT_TRUE(at.x > 0 && at.x < 800 && at.y > 0 && at.y < 480);
  }

  story.Do([] { GetApp().SetRouteFinish({46.42, -14.12}); });  // at sea
  LookAt(story, u"@search_by_finish");
  ListCafes(story);
  EXPECT_TRUE(ScreenShows(u"@say_no_objects_found"));
  EXPECT_TRUE(CloseScreens(story));
}

TEST(PlaceSearch, TheDetailsHandOnNumbersAndWebAddresses) {
  Story story;
  const std::string shop =
      "2|GeneralPOI|65001\n18502|Shop|46.5|-14.|209|Mill Lane|210|12|211|+1 23|212|45|213|  example.org|215|9-17|\n";
  story.Do([&] { GetCoreContext().ownObjects->Of(ObjectLayer::kOwnPlaces).TakeText(shop, true); });
  OpenBookmark(story, u"Shop");
  EXPECT_TRUE(FindCell(u"Mill Lane, 12") && FindCell(u"+1 23") && ScreenShows(u"example.org"));
  TapOn(story, u"search_bookmarks_info");
  const SettingsList& lines = *dynamic_cast<TrMenuDialog&>(*TopScreen()).GetItems();
  EXPECT_EQ(lines.FindByKey(u"contacts")->Text(), u"contacts") << "the picture of the heading";
  Choose(story, u"+1 23, fax: 45");
  Choose(story, u"  example.org");
  TapOn(story, u"9-17");
  EXPECT_EQ(std::ranges::count(story.HostCommands(), "PHONE +1 23, fax: 45"), 1);
  EXPECT_EQ(std::ranges::count(story.HostCommands(), "WWW http://example.org"), 1);
  story.Do([] { GetApp().CallPhone(std::u16string(300, u'1')); });
  EXPECT_EQ(std::ranges::count(story.HostCommands(), "PHONE " + std::string(253, '1')), 1);
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(ScreenName(), u"SearchBookmarksPage");

  const AdvPoiInfo offer = {
      u"Sale", {}, {}, {1, {{61063, u"layout"}, {60040, u"7"}, {17504, u"https://example.org"}}}, {}};
  story.Do([&] { PoiInfoDlg(nullptr, offer).DoModal(); });
  EXPECT_TRUE(FindCell(u"Sale") && FindCell(u"layout") && !ScreenShows(u"@coords"));
  Choose(story, u"https://example.org");
  EXPECT_EQ(std::ranges::count(story.HostCommands(), "WWW https://example.org"), 1);
  story.Stop();
}

TEST(PlaceSearch, EveryPointActionWorksFromEveryPage) {
  Story story;
  const std::function<void()> pages[] = {[&] { story.Command(u"setcoords"); },
                                         [&] {
                                           story.Command(u"address");
                                           if (FindCell(u"search_country")) Pick(story, u"search_country", u"Lirnija");
                                           Pick(story, u"search_town", u"Lipovac");
                                         },
                                         [&] {
                                           LookAt(story, u"@search_by_near");
                                           Pick(story, u"search_poi");
                                         },
                                         [&] { OpenBookmark(story, u"Work"); },
                                         [&] {
                                           story.Command(u"last10");
                                           TapOn(story, u"Lipovac");
                                         }};
  for (const auto& open : pages) {
    const auto run = [&](std::u16string_view action) {
      story.Do([] { GetApp().DeleteRoute(); });
      open();
      const GeoPoint place = GetApp().GetCameraState();  // The small map has it in its middle.
      TapAll(story, {u"search_action_more", action});
      return place;
    };
    const SavedRoutes& route = *GetApp().GetRoutePoints();
    GeoPoint place = run(u"SetStart");
    EXPECT_LT(GeoDistanceM(place, route.GetStart()), 50);
    place = run(u"SetFinish");
    EXPECT_LT(FinishDistanceM(place), 50);
    place = run(u"SetPoint");
    EXPECT_LT(GeoDistanceM(place, route.GetVia(0)), 50);
    place = run(u"Show");
    EXPECT_LT(GeoDistanceM(place, Markers().back().point), 50);
    EXPECT_LT(GeoDistanceM(place, GetApp().GetCameraState()), 50);
    EXPECT_EQ(ScreenName(), u"");
    if (&open != &pages[3]) {
      const size_t before = ObjectSearch(Bookmarks()).Begin(u"").size();
      run(u"AddToBookmark");
      EXPECT_FALSE(ScreenShows(u"m) to the favourites"));  // A distance is no part of a name.
      TapOn(story, u"Yes");
      EXPECT_EQ(ObjectSearch(Bookmarks()).Begin(u"").size(), before + 1);
      CloseScreens(story);
    }
  }
}

TEST(Bookmarks, UsingOneRaisesItsCounterAndLosesNothing) {
  Story story;
  const auto read = [] {
    LayerObject object;
    Bookmarks().GetObjectPoint(FindBookmark(u"Grandma").value(), object.at);
    Bookmarks().GetObjectText(FindBookmark(u"Grandma").value(), object.text);
    return object;
  };
  LayerObject expected = read();
  for (int use = 0; use < 8; ++use) {
    OpenBookmark(story, u"Grandma");
    TapOn(story, u"search_action_finish");
  }
  story.Restart();
  expected.text.attributes.push_back({217, 8});
  EXPECT_TRUE(read() == expected);
  story.Command(u"bookmarks");
  EXPECT_TRUE(ListRows().at(2).starts_with(u"Grandma"));  // before the one that was used 7 times
}

TEST(Bookmarks, OfAnAddressTellItsStreetAndHouse) {
  Story story;
  story.Do([] {
    PlaceRef place = {kCapital, kCapital, -1, u"Aunt", u"", {}};
    place.address = {{}, u"West", u"Wendora", u"Long Street", u"5"};
    PointActions::AddBookmark(place, nullptr);
  });
  CloseScreens(story);
  EXPECT_EQ(PoiText(Bookmarks(), FindBookmark(u"Aunt").value()).GetStreetLine(), u"Long Street, 5");
}

TEST(Bookmarks, AreEditedAndDeleted) {
  Story story;
  const PointActions::PoiEditor editor = PointActions::EditPoiHook();
  std::optional<ObjectHandle> edited;
  PointActions::EditPoiHook() = [&](TrDialog*, ObjectLayer, ObjectHandle object, bool) { edited = object; };
  OpenBookmark(story, u"Work");
  TapAll(story, {u"search_action_more", u"Edit"});
  PointActions::EditPoiHook() = editor;
  EXPECT_EQ(edited, FindBookmark(u"Work"));

  Type(story, u"Work");
  story.Press(kKeyEnter);
  TapAll(story, {u"search_action_more", u"Delete", u"No"});
  EXPECT_EQ(ScreenName(), u"SearchBookmarksPage");
  TapAll(story, {u"search_action_more", u"Delete", u"Yes"});
  EXPECT_EQ(ListRows().size(), 3u);
  story.Restart();
  EXPECT_FALSE(FindBookmark(u"Work"));
}

TEST(RecentPlaces, KeepTheirWholeNames) {
  Story story;
  const std::string places = "2|GeneralPOI|65001\n18888|Anna (work)|46.51|-14|\n18888|Anna (home)|46.52|-14|\n";
  story.Do([&] { GetCoreContext().ownObjects->Of(ObjectLayer::kOwnPlaces).TakeText(places, true); });
  for (const auto* name : {u"Anna (work)", u"Anna (home)"}) {
    OpenBookmark(story, name);
    TapOn(story, u"search_action_finish");
  }
  story.Command(u"last10");
  TapAll(story, {u"Anna (work)", u"search_action_finish"});
  EXPECT_LT(FinishDistanceM({46.51, -14}), 1);
}

TEST(RecentPlaces, TheArrowGoesThereAndTheBinForgetsThem) {
  Story story;
  story.Do([] {
    GetApp().AddHistoryPoint({46.51, -14}, u"Older", u"");
    GetApp().AddHistoryPoint({46.52, -14}, u"Newer", u"");
  });
  story.Command(u"last10");
  const MapRect row = FindCell(u"Older")->GetFullRect();
  story.Tap({770, row.bottom});
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_LT(FinishDistanceM({46.51, -14}), 1);
  EXPECT_EQ(GetApp().GetHistoryLayer()->Items()[0].title, u"Older");

  story.Command(u"last10");
  TapAll(story, {u"Older", u"search_action_more", u"SearchPoiAtPoint", u"menu_back"});
  EXPECT_LT(FinishDistanceM(GetApp().GetPoiSearchState().point), 1);
  EXPECT_EQ(ScreenName(), u"SearchHistoryPage");
  TapAll(story, {u"search_history", u"clear"});
  story.Restart();
  story.Command(u"last10");
  EXPECT_TRUE(ScreenShows(u"@say_no_objects_found"));
}

TEST(PlaceKinds, AreSwitchedOnAndOffOnTheMap) {
  Story story;
  const auto isOnMap = [](std::u16string_view acronym) {
    const TrDictionary& kinds = *GetApp().GetResCatalog()->GetDictionary(u"GeneralPOI");
    return (kinds.GetFlags(kinds.FindObjByAcron(acronym)) & TrDictionary::kOnMap.on) != 0;
  };
  story.Command(u"layers");
  TapAll(story, {u"@search_poi_cat_all", u"@FOOD__", u"@PUB___"});
  CloseScreens(story);
  story.Restart();
  story.Command(u"layers");
  CloseScreens(story);
  EXPECT_TRUE(isOnMap(u"PUB___"));
  EXPECT_FALSE(isOnMap(u"CAFE__") || isOnMap(u"FUEL__"));
}

TEST(PlaceKinds, TheirTreeIsWalkedLevelByLevel) {
  Story story;
  const auto places = OpenChartLayer(GetApp().GetMapsDocument()->GetChart(0)->path, ChartText::kPoi);
  std::optional<SEngineItem> chosen;
  story.Do([&] {
    HierarchyListDlg tree(nullptr, u"SearchPOI_poiDlg", *places);
    tree.Run();
    chosen = tree.GetChosenRow();
  });
  const auto send = [&](std::u16string_view action) {
    story.Do([action] { TopScreen()->OnAction(action); });
    story.Post(SystemMessageId::kRedraw);
  };
  Type(story, u"dri");
  send(u"HierarchyDown");
  EXPECT_EQ(ListRows(), (std::vector<std::u16string>{u"Bakery", u"Café", u"Pub", u"Restaurant"}));
  send(u"HierarchyUp");
  EXPECT_EQ(TypedText(), u"dri");
  story.Press(kKeyEnter);
  EXPECT_EQ(chosen.value().name, u"Food and drink");
}

}  // namespace
