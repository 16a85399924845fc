// Places on the map: their icons, what a tap opens, the user's own, and the screens about charts.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <numeric>
#include <set>

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/CodePage.h"
#include "View/places/OnlinePoiLayer.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/chart/ChartSheet.h"
#include "mapdata/objects/UserLayer.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/follow/TrAutoScale.h"
#include "navi/picking/ObjInfo.h"
#include "navi/picking/PointActions.h"
#include "navi/screen/TrMapScreen.h"
#include "platform/Messages.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/CoordinateText.h"
#include "poidata/users/UsersList.h"
#include "screens/places/CoordsDlg.h"
#include "support/Allocations.h"
#include "support/MapRecords.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/StoryWarnings.h"

namespace {

constexpr GeoPoint kCapital = {46.5, -14}, kStreet = {46.503, -14.008}, kSouthYard = {46.405362, -13.632946};
constexpr ScreenPoint kFinger = {400, 240};
constexpr uint16_t kOwnClass = 18888, kCafeClass = 18102, kName = 200, kUsage = 217;

TrNaviView& View() { return *GetCoreContext().view; }
const auto& Drawn() { return View().Places().Drawn(); }
SavedRoutes& Points() { return View().Route().Points(); }
UserLayer& Own(ObjectLayer layer = ObjectLayer::kOwnPlaces) { return GetCoreContext().ownObjects->Of(layer); }

ScreenPoint OnScreen(GeoPoint point) {
  ScreenPoint at;
  EXPECT_TRUE(View().GetCamera().GeoToScreenEx(point, at));
  return at;
}

ObjectText TextOf(const ObjectRef& object) {
  MapPoint at;
  ObjectText text;
  EXPECT_TRUE(GetCoreContext().objects->ReadObject(object, at, text));
  return text;
}

// The class of the place that the map shows under this name; 0 when it shows none.
uint16_t ShownClassOf(std::u16string_view name) {
  for (const auto& place : Drawn()) {
    const ObjectText text = TextOf(place.object);
    if (text.FindText(kName) && *text.FindText(kName) == name) return text.code;
  }
  return 0;
}

size_t CountShown(ObjectLayer layer) {
  return std::ranges::count(Drawn(), layer, [](const auto& place) { return place.object.layer; });
}

struct ChartRoad {
  std::vector<GeoPoint> points;
  std::u16string name;  // empty for a road without one
};

std::vector<ChartRoad> RoadsOfTheCapital() {
  MapsDocument& maps = *GetCoreContext().maps;
  const int chart = maps.FindChartAt(kCapital);
  ChartSheet sheet;
  EXPECT_TRUE(maps.EnsureChartOpen(chart) && sheet.Open(*maps.GetDescriptor(chart), ChartText::kRoads));
  const auto streets = GetCoreContext().objects->GetStreets(chart);
  std::vector<ChartRoad> roads;
  for (uint32_t number = 1; number < sheet.Info().geometryCount; ++number) {
    SheetElement line;
    RoadName name;
    if (!sheet.ReadGeometry(number, line)) continue;
    ChartRoad& road = roads.emplace_back();
    for (const PlanePoint point : line.points) road.points.push_back(sheet.Camera().ScreenToGeo(point));
    if (streets->GetRoadName(number, name)) road.name = name.name;
  }
  return roads;
}

LayerObject MakeObject(GeoPoint at, uint16_t code, std::initializer_list<std::pair<uint16_t, int32_t>> numbers) {
  LayerObject object = {GeoToMap(at), {code, {}}};
  for (const auto& [attribute, value] : numbers) object.text.attributes.emplace_back(attribute).value = value;
  return object;
}

struct Places : testing::Test {
  Places() {
    story.Device().SetSetting("subset_startmenu", "0");
    story.Device().SetSetting("subset_autostartgps", "0");
    story.Start();
  }

  void Look(GeoPoint centre, uint32_t scale, double rotationDeg = 0, double pitchDeg = 0) {
    story.Do([=] {
      GetApp().SetFollowCar(false);
      View().SetCamera({scale, centre, rotationDeg, pitchDeg}, false);
      GetApp().RedrawMap(true);
    });
  }
  // With PLACES_PICTURES=folder the pictures of the stories are kept.
  void Keep(const std::string& name) {
    if (const char* folder = std::getenv("PLACES_PICTURES")) story.SavePicture(folder + ("/" + name + ".bmp"));
  }
  void Enter(std::u16string_view text) {
    Type(story, std::u16string(TypedText().size(), u'\b').append(text));
    TapOn(story, u"Button_Done");
  }
  void TapWithFullDisk(std::u16string_view cell) {
    rlimit room;
    getrlimit(RLIMIT_FSIZE, &room);
    const rlimit full = {0, room.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    TapOn(story, cell);
    setrlimit(RLIMIT_FSIZE, &room);
    std::signal(SIGXFSZ, handler);
  }
  void EditOwn(std::u16string_view name) {
    for (const PoiHit& hit : ObjInfo().FindPoi(kCapital, 5000, ObjectLayer::kOwnPlaces)) {
      if (hit.name != name) continue;
      return story.Do([object = hit.object] {
        PointActions::EditPoiHook()(nullptr, ObjectLayer::kOwnPlaces, object, false);
        GetApp().RedrawMap(true);
      });
    }
    FAIL() << "no such place";
  }
  // A place of the chart that has no other within the distance.
  static PoiHit LonePlace(double aloneM) {
    for (const PoiHit& hit : ObjInfo().FindPoi(kCapital, 2000)) {
      if (!hit.name.empty() && ObjInfo().FindPoi(hit.position, aloneM).size() == 1) return hit;
    }
    throw std::logic_error("no lone place");
  }
  static PlaceInfoShort LoneHouse() {
    for (int step = 0; step < 100; ++step) {
      const auto place = ObjInfo().FindNearest({kStreet.lat + step * 1e-4, kStreet.lon + step * 1e-4});
      if (place && !place->house.empty() && ObjInfo().FindPoi(place->point, 80).empty()) return *place;
    }
    throw std::logic_error("no lone house");
  }

  Story story{{.started = false}};
};

// The layer

TEST_F(Places, ShowByScaleWithoutCoveringEachOther) {
  for (const double pitch : {0, 55}) {
    for (const uint32_t scale : {3000, 6000, 10000, 12000, 20000, 50000}) {
      Look({46.5011, -13.9987}, scale, 0, pitch);
      Keep("town_" + std::to_string(scale) + (pitch > 0 ? "_tilted" : ""));
      EXPECT_FALSE(Drawn().empty()) << scale;
      if (pitch == 0 && scale <= 10000) continue;
      // Where the name is wider than the icon, the corners beside the icon are free, so only the icons' columns count.
      const auto column = [](MapRect box) {
        return MapRect{(box.left + box.right) / 2 - 8, box.top, (box.left + box.right) / 2 + 8, box.bottom};
      };
      for (const auto& a : Drawn()) {
        for (const auto& b : Drawn()) {
          MapRect both = column(a.box);
          both.Intersect(column(b.box));
          both.Intersect(View().GetViewRect());
          EXPECT_TRUE(&a == &b || both.IsEmpty()) << scale;
        }
      }
    }
  }
  Look(kCapital, 500'000);
  EXPECT_TRUE(Drawn().empty());
}

TEST_F(Places, StayPutWhileTheMapMovesAndAllocateNothing) {
  const auto pan = [](int pixels) {
    const ScreenPoint anchor = View().GetCamera().GetScreenAnchor();
    View().SetCamera({.centre = View().GetCamera().ScreenToGeoPoint({anchor.x + pixels, anchor.y})}, false);
    TrDeclutterGrid unused(3);
    View().Places().Draw(*View().GetDevice(), View().Params(), View().GetCamera(), unused);
  };
  Look(kCapital, 12000);
  const auto before = Drawn();
  for (const int pixels : {30, 70}) {  // The second goes beyond what the choice is kept for.
    pan(pixels);
    for (const auto& place : before) {
      if (place.box.left < 250) continue;
      const auto now = std::ranges::find(Drawn(), place.object, &TrOnlinePoiLayer::DrawnPlace::object);
      ASSERT_NE(now, Drawn().end());
      EXPECT_NEAR(now->box.left, place.box.left - (pixels == 30 ? 30 : 100), 2);
    }
  }
  const auto sway = [&] {
    for (const int pixels : {100, 20, -120}) pan(pixels);
  };
  sway();
  sway();
  const size_t allocations = AllocationCount();
  sway();
  EXPECT_EQ(AllocationCount(), allocations);
}

TEST_F(Places, ACategoryThatIsSwitchedOffStaysOff) {
  Look(kCapital, 7500);
  const auto countFood = [] {
    return std::ranges::count_if(Drawn(), [](auto& p) { return TextOf(p.object).code / 100 == 181; });
  };
  ASSERT_GT(countFood(), 0);
  story.Command(u"layers");
  const MapRect row = FindCell(u"Food and drink")->GetMarginRect();
  story.Tap({30, row.bottom});
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(countFood(), 0);
  story.Restart();
  Look(kCapital, 7500);
  EXPECT_EQ(countFood(), 0);
  EXPECT_GT(CountShown(ObjectLayer::kPlaces), 0u);
}

// The car drives east at sea, towards a sign with one side or two.
TEST_F(Places, TheSignAheadShowsHoweverTheMapIsTurned) {
  constexpr GeoPoint kSea = {46.44, -14.11};
  constexpr double kSpeedKmh = 40;
  const std::vector<AttributeValue> sides[] = {{{1705, 270}, {1706, 100}},
                                               {{1705, 90}, {1706, 100}, {1707, 270}, {1708, 100}}};
  for (const auto& [isCourseUp, side] : {std::pair(true, 0), {true, 1}, {false, 0}, {false, 1}}) {
    PutObjects(story, ObjectLayer::kOwnSigns, {{u"SPD050", OffsetPoint(kSea, 600, 90), sides[side]}});
    story.Do([isCourseUp = isCourseUp] {
      GetApp().SetRotateMap(isCourseUp);
      GetApp().SetFollowCar(true);
      View().Follower().SetScaleMode(AutoScale::kNone);
      View().SetCamera({.scale = 9000}, false);
    });
    bool isShown = false;
    for (double drivenM = 0; drivenM < 560; drivenM += kSpeedKmh / 3.6) {
      Fix(story, OffsetPoint(kSea, drivenM, 90), kSpeedKmh, 90);
      story.Wait(1000);
      isShown |= CountShown(ObjectLayer::kOwnSigns) > 0;
    }
    EXPECT_TRUE(isShown) << (isCourseUp ? "course up, " : "north up, ") << side + 1 << " sides";
    story.Restart();
  }
}

TEST_F(Places, SignsFaceTheDriverAndTheWarnedCameraIsFramed) {
  story.Stop();
  story.Device().Write("TrMaps/TraffSign.bkm", "2|TrafficSign|65001\r\n");
  story.Device().Write("TrMaps/SpeedCam.bkm", "2|Radars|65001\r\n");
  story.Start();
  constexpr GeoPoint kBeside = {46.50002, -14};
  ASSERT_EQ(Own(ObjectLayer::kOwnSigns).Add(MakeObject({46.5004, -14.0006}, 17050, {{1705, 200}, {1706, 150}})),
            LayerChange::kSaved);
  for (const GeoPoint at : {kCapital, kBeside}) {
    ASSERT_EQ(Own(ObjectLayer::kOwnCameras).Add(MakeObject(at, 18058, {{1705, 90}, {1706, 200}})), LayerChange::kSaved);
  }
  for (const auto& [course, shown] : {std::pair(20, 1u), {200, 0u}}) {
    Look(kCapital, 10001 + course);
    EXPECT_EQ(CountShown(ObjectLayer::kOwnSigns), 1u) << "Whoever browses the map sees every sign.";
    for (int second = 0; second < 10; ++second, story.Wait(1000)) Fix(story, kCapital, 30, course);
    story.Do([] {
      View().Params().followCar = true;
      View().Update(kKeptFrame);
    });
    EXPECT_EQ(CountShown(ObjectLayer::kOwnSigns), shown) << course;
    EXPECT_EQ(CountShown(ObjectLayer::kOwnCameras), 1u);
  }

  TrOnlinePoiLayer& layer = View().Places();
  for (const PoiHit& camera : ObjInfo().FindPoi(kCapital, 50, ObjectLayer::kOwnCameras)) {
    layer.CommitSelection();
    layer.Highlight({ObjectLayer::kOwnCameras, -1, camera.object});
    EXPECT_TRUE(layer.SelectionChanged());
    Look(kCapital, 11000);
    EXPECT_EQ(CountShown(ObjectLayer::kOwnCameras), 2u);
    const ScreenPicture picture = story.Picture();
    const uint8_t* corner = picture.At(Drawn().back().box.left - 2, Drawn().back().box.top + 8);
    EXPECT_TRUE(corner[0] > 240 && corner[1] < 16 && corner[2] > 240);
  }

  // The sector lies to the east of the cameras, also in a picture that is drawn from the kept choice.
  const ScreenPoint inside = OnScreen({46.5, -13.9989});
  const int green = story.Picture().At(inside.x, inside.y)[1];
  layer.SetZones(TrOnlinePoiLayer::kCameraZones | TrOnlinePoiLayer::kSignZones);
  layer.SetPendingMarker({{.at = {46.4995, -14.0015}, .code = kCafeClass, .text = u"Here"}});
  for (int picture = 0; picture < 2; ++picture) {
    Look(kCapital, 11000);
    EXPECT_LT(story.Picture().At(inside.x, inside.y)[1], green - 20);
  }
  Keep("zones");
}

TEST_F(Places, LeaveTheArrowOfTheNextTurnUncovered) {
  story.Stop();
  story.Device().SetSetting("subset_autostartgps", "1");
  story.Start();
  story.Do([] {
    GetApp().SetRouteStart(kCapital);
    GetApp().SetRouteFinish(kStreet);
  });
  DriveRoute(story, View().GetRouteManager()->GetRouteAccess(), 4);
  const jRouteResult& route = View().GetRouteManager()->GetRouteView();
  const RouteItem* next = route.GetRouteItem(route.GetNextNode());
  ASSERT_TRUE(next && next->itemsAfter != 0);
  const GeoPoint turn = MapToGeo(next->junctionPoint);
  Look(turn, 3000);
  const ScreenPicture before = story.Picture();
  const ScreenPoint at = OnScreen(turn);
  // An icon stands on its point, so this one has the junction in its middle.
  const GeoPoint below = View().GetCamera().ScreenToGeoPoint({at.x, at.y + 22});
  ASSERT_EQ(Own().Add(MakeObject(below, kCafeClass, {})), LayerChange::kSaved);
  Look(turn, 3000);
  Keep("next_turn");
  const ScreenPicture after = story.Picture();
  const auto isAsBefore = [&](int x, int y) { return std::equal(after.At(x, y), after.At(x, y) + 3, before.At(x, y)); };
  int changed = 0;
  for (int y = at.y - 18; y <= at.y + 18; ++y) {
    for (int x = at.x - 18; x <= at.x + 18; ++x) changed += !isAsBefore(x, y);
  }
  EXPECT_GT(changed, 50) << "The icon shows beside the arrow";
  EXPECT_TRUE(isAsBefore(at.x, at.y));
}

// Taps

TEST_F(Places, ATapOnAHouseGivesItsAddressAlsoOnATurnedAndTiltedMap) {
  const PlaceInfoShort house = LoneHouse();
  EXPECT_EQ(GetApp().FormatPoint(house.point, kTownPart | kHousePart), house.town + u",," + house.house);
  for (const auto& [rotation, pitch] : {std::pair(0, 0), {130, 50}}) {
    Look({house.point.lat - 3e-4, house.point.lon + 2e-4}, 3000, rotation, pitch);
    story.Tap(OnScreen(house.point));
    ASSERT_EQ(ScreenName(), u"PointInfoDlg");
    EXPECT_TRUE(FindCell(house.street + u", " + house.house));
    Keep("tap_house");
    TapOn(story, pitch == 0 ? u"StdButtonBack" : u"SetFinish");
  }
  EXPECT_EQ(Points().GetFinish(), house.point);
}

TEST_F(Places, ATapAnywhereOnAHouseGivesItsAddressOnTheClosestMap) {
  const PlaceInfoShort house = LoneHouse();
  Look(house.point, 3000);
  story.Tap(OnScreen(OffsetPoint(house.point, 6, 90)));
  EXPECT_TRUE(ScreenShows(house.street + u", " + house.house));
}

TEST_F(Places, AnAddressTellsItsCountryAlsoAsAFavourite) {
  const PlaceInfoShort house = LoneHouse();
  Look(house.point, 3000);
  story.Tap(OnScreen(house.point));
  TapOn(story, u"AddToBookmark");
  TapOn(story, u"Yes");
  EXPECT_NE(Own().GetText().find("Lirnija"), std::string::npos);
  CloseScreens(story);
  story.Do([] { GetApp().ShowChartInfo(nullptr, true); });
  EXPECT_TRUE(ScreenShows(u"Lirnija, " + house.town));
}

TEST_F(Places, ATapWhereAButtonIsSwitchedOffIsOneOnTheMap) {
  const auto switchTilt = [this] {
    story.Do([] { GetApp().SetStatusBarItems(GetApp().GetStatusBarItems() ^ kBarIncline), GetApp().RedrawMap(true); });
  };
  switchTilt();
  const MapRect button = FindCell(u"InclineIn")->GetMarginRect();
  switchTilt();
  story.Tap({(button.left + button.right) / 2, (button.top + button.bottom) / 2});
  EXPECT_TRUE(TopScreen());
}

TEST_F(Places, ATapOnAStreetNamesThatStreet) {
  constexpr double kNearM = 1500;
  constexpr size_t kEvery = 25;
  const std::vector<ChartRoad> roads = RoadsOfTheCapital();
  int tapped = 0;
  for (size_t i = 0; i < roads.size(); i += kEvery) {
    const auto& [points, name] = roads[i];
    const GeoPoint a = points[points.size() / 2 - 1], b = points[points.size() / 2];
    const GeoPoint at = {std::midpoint(a.lat, b.lat), std::midpoint(a.lon, b.lon)};
    if (name.empty() || GeoDistanceM(at, kCapital) > kNearM) continue;
    Look(at, 5000);
    story.Tap(OnScreen(at));
    EXPECT_TRUE(ScreenName() != u"PointInfoDlg" || ScreenShows(name)) << WcsToMb(name);
    tapped += ScreenName() == u"PointInfoDlg";
    CloseScreens(story);
  }
  EXPECT_GT(tapped, 10);
}

// A finger isn't so exact that it means the unnamed road and not the street that ends there.
TEST_F(Places, ATapWhereAnUnnamedRoadBeginsNamesTheStreet) {
  constexpr double kMissedByM = 3;
  const std::vector<ChartRoad> roads = RoadsOfTheCapital();
  std::set<std::pair<double, double>> streetEnds;
  for (const auto& [points, name] : roads) {
    if (name.empty()) continue;
    for (const GeoPoint end : {points.front(), points.back()}) streetEnds.emplace(end.lat, end.lon);
  }
  int tapped = 0;
  for (const auto& [points, name] : roads) {
    const GeoPoint from = points[0], to = points[1];
    if (!name.empty() || !streetEnds.contains({from.lat, from.lon})) continue;
    const double part = kMissedByM / GeoDistanceM(from, to);
    const auto place = ObjInfo().FindNearest({std::lerp(from.lat, to.lat, part), std::lerp(from.lon, to.lon, part)},
                                             ObjInfo::kStreetRadiusM, 10);
    ASSERT_TRUE(place);
    EXPECT_FALSE(place->street.empty()) << from.lat << " " << from.lon;
    ++tapped;
  }
  EXPECT_GT(tapped, 10);
}

// A little outside its chart, where the next one begins or there is only the country's, a place is as near as inside.
TEST_F(Places, ATapFindsWhatLiesBeyondTheBorderOfAChart) {
  const MapsDocument& maps = *GetCoreContext().maps;
  int found = 0;
  for (int chart = 0; chart < maps.GetChartCount(); ++chart) {
    const auto places = OpenChartLayer(maps.GetChart(chart)->path, ChartText::kPoi);
    for (uint32_t cell = 0; places && cell < places->Grid().CellCount(); ++cell) {
      places->ForEachInCell(cell, [&](ObjectHandle, const ObjectRecord& place) {
        for (const double bearing : {0, 90, 180, 270}) {
          const GeoPoint outside = OffsetPoint(MapToGeo(place.at), 50, bearing);
          if (maps.FindChartAt(outside) == chart) continue;
          EXPECT_FALSE(ObjInfo().FindPoi(outside, 60).empty());
          EXPECT_TRUE(ObjInfo().FindNearest(outside));
          ++found;
        }
      });
    }
  }
  EXPECT_GT(found, 0);
}

TEST_F(Places, ATapOnAPlaceGivesItsNameAndItsMenusWork) {
  const PoiHit place = LonePlace(60);
  Look(place.position, 3000);
  const ScreenPoint at = OnScreen(place.position), finger = {at.x + 5, at.y - 10};
  const GeoPoint tapped = View().GetCamera().ScreenToGeoPoint(finger);
  story.Tap(finger);
  ASSERT_EQ(ScreenName(), u"ClickPOI_infoDlg");
  EXPECT_TRUE(ScreenShows(place.name));
  Keep("tap_place");

  TapOn(story, u"more");
  Keep("more");
  Choose(story, u"@cm_cursor");
  Keep("cursor");
  Choose(story, u"@cm_addbookmark");
  TapOn(story, u"No");
  TapOn(story, u"StdButtonBack");
  EXPECT_TRUE(FindCell(u"@contextmenu_title"));
  Choose(story, u"@cm_cursor");
  Choose(story, u"@cm_finish");
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_EQ(Points().GetFinish(), tapped);

  story.Do([] { GetApp().DeleteRoute(); });
  story.Tap(OnScreen(place.position));
  TapOn(story, u"AddToBookmark");
  TapOn(story, u"Yes");
  Enter(u"Favourite");
  TapOn(story, u"StdButtonBack");  // The name has been confirmed.
  EXPECT_EQ(ShownClassOf(u"Favourite"), place.code);

  // Now there are two, and the list leads to each and back.
  story.Tap(OnScreen(place.position));
  Keep("tap_list");
  Choose(story, u"Favourite");
  EXPECT_EQ(ScreenName(), u"ShowPOI_infoDlg");
  TapOn(story, u"StdButtonBack");
  Choose(story, place.name);
  TapOn(story, u"SetStart");
  EXPECT_EQ(Points().GetStart(), place.position);
}

TEST_F(Places, AFavouriteIsCalledWhatItsOwnerCalledIt) {
  constexpr std::u16string_view kName = u"@OK";  // The skin has a text of this name.
  const GeoPoint sea = {46.44, -14.11};
  ASSERT_EQ(Own().Add({GeoToMap(sea), {kCafeClass, {{200, std::u16string(kName)}}}}), LayerChange::kSaved);
  Look(sea, 5000);
  story.Tap(OnScreen(sea));
  ASSERT_EQ(ScreenName(), u"ClickPOI_infoDlg");
  EXPECT_EQ(std::ranges::count(ScreenTexts(), kName), 1);
}

TEST_F(Places, StreetNamesKeepOffTheirIcons) {
  for (const double pitchDeg : {0, 50}) {
    Look(kCapital, 7500, 0, pitchDeg);
    const TrDeclutterGrid& taken = View().Places().FindRoom(*View().GetDevice(), View().Params(), View().GetCamera());
    int icons = 0;
    for (const auto& place : Drawn()) {
      const ScreenPoint icon = {(place.box.left + place.box.right) / 2, place.box.top + 10};
      if (!View().GetViewRect().HasInside(icon)) continue;
      EXPECT_TRUE(taken.TestPoint(icon)) << icon.x << " " << icon.y << " " << pitchDeg;
      ++icons;
    }
    EXPECT_GT(icons, 2);
  }
}

TEST_F(Places, ATapOnAnIconFindsItsPlaceAlsoFarAwayOnATiltedMap) {
  int farAway = 0;
  for (const double rotation : {0, 90, 180, 270}) {
    Look(kCapital, 10'000, rotation, 50);
    for (const auto& place : std::vector(Drawn().begin(), Drawn().end())) {
      const ObjectText text = TextOf(place.object);
      const std::u16string* name = text.FindText(kName);
      const ScreenPoint icon = {(place.box.left + place.box.right) / 2, place.box.top + 14};
      if (!name || icon.y < 30 || icon.y > 200 || icon.x < 50 || icon.x > 650) continue;
      story.Tap(icon);
      EXPECT_TRUE(ScreenShows(*name)) << WcsToMb(*name) << " at " << icon.x << ", " << icon.y;
      ++farAway;
      CloseScreens(story);
    }
  }
  EXPECT_GT(farAway, 3);
}

TEST_F(Places, ATapOnOpenLandGivesItsCoordinates) {
  GeoPoint land = kCapital;
  while (ObjInfo().FindNearest(land, 1500) || !ObjInfo().FindPoi(land, 300).empty()) land.lat += 0.005;
  for (const auto& [centre, scale] : {std::pair(land, 10000), {kCapital, 150'001}}) {
    Look(centre, scale);
    story.Tap(kFinger);
    ASSERT_TRUE(View().MapScreen().IsPointMenuOpen());
    const GeoPoint point = View().GetCamera().ScreenToGeoPoint(kFinger);
    EXPECT_TRUE(ScreenShows(FormatPointText(point)));
    Keep("tap_land");
    TapOn(story, u"cm_more");
    Choose(story, u"@cm_chart_info");
    EXPECT_TRUE(ScreenShows(FormatLatitude(point.lat)));
    Keep("chart_info");
    EXPECT_TRUE(CloseScreens(story));
  }
}

TEST_F(Places, AStreetWithoutAHouseMeansTheTappedPoint) {
  GeoPoint land = kCapital;
  while (ObjInfo().FindNearest(land, 300) || !ObjInfo().FindPoi(land, 300).empty()) land.lat += 0.001;
  Look(land, 5000);
  const GeoPoint point = View().GetCamera().ScreenToGeoPoint(kFinger);
  story.Tap(kFinger);
  Choose(story, u"@address");
  TapOn(story, u"Yes");
  EXPECT_EQ(Points().GetFinish(), point);
}

TEST_F(Places, ATextOfAnotherDriverIsListedAndCanBeDrivenTo) {
  Look(kStreet, 5000);
  View().OnlineLayers().Texts().AddLocalObject(TextDPoiLayer::kUserTexts, kStreet, u"Free parking");
  story.Tap(OnScreen(kStreet));
  Choose(story, u"Free parking");
  TapOn(story, u"Yes");
  EXPECT_LT(GeoDistanceMeters(Points().GetFinish(), kStreet), 5);
}

// The icon stands above the place, and a finger on it points at the ground behind.
TEST_F(Places, ATapOnAFriendsIconLeadsToTheFriend) {
  Look(kStreet, 20000, 0, 50);
  GetUsersList()->AddUser(u"Anna", u"1", u"All")->report = {0, OleNow(), OleNow(), kStreet};
  const ScreenPoint place = OnScreen(kStreet);
  story.Tap({place.x, place.y - 34});
  Choose(story, u"Anna");
  TapOn(story, u"Yes");
  EXPECT_LT(GeoDistanceMeters(Points().GetFinish(), kStreet), 5);
}

TEST_F(Places, AnAdvertisedPlaceTellsMoreAndReportsAndFriendsAreListed) {
  Look(kStreet, 5000);
  const TestAd ad;
  MapRecords places, reports;
  places.Place(7, kStreet);
  reports.Report(4, kStreet, TimeNow());
  GetApp().AdvPoiLayerAdd(places.Groups(), places.Points());
  ad.SendWhole(View().OnlineLayers().Ads(), 7, 42);
  AdvPoiUpdate update = ad.Record(7, 42, 0);
  update.infoPicture = ad.picture;
  update.details = ad.details;
  GetApp().AdvPoiLayerUpdate(update);
  GetApp().DinPoiLayerUpdate(reports.Groups(), reports.Points());
  GetUsersList()->AddUser(u"Anna", u"1", u"All")->report = {0, OleNow(), OleNow(), kStreet};

  story.Tap(OnScreen(kStreet));
  Keep("tap_online");
  EXPECT_TRUE(FindCell(u"@subset_poi_dtp"));
  story.Drag({300, 380}, {300, 240});
  story.Wait(1000);
  EXPECT_TRUE(FindCell(u"Anna"));
  story.Drag({300, 240}, {300, 390});
  story.Wait(1000);
  Choose(story, u"Fresh bread");
  ASSERT_EQ(ScreenName(), u"ShowPOI_infoDlg");
  Keep("advert");
  EXPECT_TRUE(FindCell(u"Пекарня"));
  Choose(story, u"Hi");
  TapOn(story, u"StdButtonBack");
  EXPECT_TRUE(FindCell(u"@ask_set_finish_program"));
  TapOn(story, u"Yes");
  EXPECT_LT(GeoDistanceMeters(Points().GetFinish(), kStreet), 5);
}

TEST_F(Places, ATapOnARoutePointAsksToDeleteIt) {
  constexpr GeoPoint kVia = {46.499, -14.004};
  story.Do([=] {
    GetApp().SetRouteStart(kCapital);
    GetApp().SetRouteFinish(kStreet);
    GetApp().AddRouteVia(kVia);
  });
  Look(kVia, 15000, 40, 45);
  for (const std::u16string_view answer : {u"No", u"Yes"}) {
    EXPECT_EQ(Points().CountVias(), 1u);
    story.Tap(OnScreen(kVia));
    EXPECT_TRUE(FindCell(u"@ask_delete_route_point"));
    TapOn(story, answer);
  }
  EXPECT_TRUE(Points().CountVias() == 0 && GetApp().IsRoute());
  Look(kCapital, 3'000'001);
  story.Tap(OnScreen(kCapital));
  EXPECT_TRUE(View().MapScreen().IsPointMenuOpen());
  story.Wait(7000);
  Look(kCapital, 3'000'000);
  story.Tap(OnScreen(kCapital));
  EXPECT_TRUE(FindCell(u"@ask_delete_route"));
  TapOn(story, u"Yes");
  EXPECT_FALSE(GetApp().IsRoute() || Points().HasPoints());
}

// The editor

TEST_F(Places, AnOwnPlaceIsMadeRenamedMovedAndDeleted) {
  const auto expectKept = [&](std::u16string_view name, uint16_t code) {
    EXPECT_EQ(ShownClassOf(name), code);
    story.Restart();
    Look(kStreet, 5000);
    EXPECT_EQ(ShownClassOf(name), code);
  };
  Look(kStreet, 5000);
  GetApp().SetSelectedPoint(kStreet);
  story.Command(u"cm_addbookmark");
  Enter(u"Shed");
  Keep("editor");
  TapOn(story, u"@edit_place_save");
  expectKept(u"Shed", kOwnClass);

  EditOwn(u"Shed");
  Choose(story, u"Shed");
  Enter(u"Coffee shed");
  Choose(story, u"@category");
  Choose(story, u"Food and drink");
  Choose(story, u"Café");
  Choose(story, u"@RATING");
  Enter(u"1.5");
  Choose(story, u"@PAYING");
  Choose(story, u"Card");
  TapOn(story, u"@edit_place_save");
  expectKept(u"Coffee shed", kCafeClass);
  EXPECT_EQ(ShownClassOf(u"Shed"), 0);
  const ObjectText text =
      TextOf({ObjectLayer::kOwnPlaces, -1, ObjInfo().FindPoi(kStreet, 5, ObjectLayer::kOwnPlaces).at(0).object});
  ASSERT_EQ(text.attributes.size(), 3u);
  EXPECT_EQ(std::get<float>(text.attributes[1].value), 1.5f);
  EXPECT_EQ(std::get<std::vector<uint16_t>>(text.attributes[2].value), std::vector<uint16_t>{2});

  EditOwn(u"Coffee shed");
  TapOn(story, u"delete");
  TapOn(story, u"Yes");
  expectKept(u"Coffee shed", 0);
}

TEST_F(Places, ARefusedEditOrAFullDiskKeepsTheOldPlace) {
  Look(kCapital, 20000);
  const std::string file = story.Device().Read("TrMaps/Poi.bkm");
  EditOwn(u"Best coffee");
  Choose(story, u"Best coffee");
  Enter(u"Better coffee");

  TapWithFullDisk(u"@edit_place_save");
  EXPECT_TRUE(FindCell(u"@say_bookmarks_not_saved"));
  story.Press(platform::kKeyEscape);
  EXPECT_EQ(story.Device().Read("TrMaps/Poi.bkm"), file);
  EXPECT_EQ(Own().GetText().find("Better"), std::string::npos);
  EXPECT_NE(Own().GetText().find("Best coffee"), std::string::npos);

  // With room again the same screen saves, and the count of uses, which it doesn't show, stays.
  TapOn(story, u"@edit_place_save");
  const auto isRenamed = [](const auto& place) {
    return *TextOf(place.object).FindText(kName) == u"Better coffee" && TextOf(place.object).FindNumber(kUsage, 0) == 7;
  };
  EXPECT_TRUE(
      std::ranges::any_of(Drawn(), [&](auto& p) { return p.object.layer == ObjectLayer::kOwnPlaces && isRenamed(p); }));

  GetApp().SetSelectedPoint({85, 0});
  story.Command(u"cm_addbookmark");
  Enter(u"Pole");
  TapOn(story, u"@edit_place_save");
  EXPECT_TRUE(FindCell(u"@say_place_refused"));
  EXPECT_EQ(Own().GetText().find("Pole"), std::string::npos);
}

TEST_F(Places, AFullDiskKeepsAPlaceThatTheSearchWouldDelete) {
  story.Command(u"bookmarks");
  Type(story, u"Best coffee");
  story.Press(platform::kKeyEnter);
  TapOn(story, u"search_action_more");
  TapOn(story, u"Delete");
  TapWithFullDisk(u"Yes");
  EXPECT_TRUE(FindCell(u"@say_bookmarks_not_saved"));
  story.Press(platform::kKeyEscape);
  EXPECT_TRUE(ScreenShows(u"Best coffee"));
  EXPECT_NE(Own().GetText().find("Best coffee"), std::string::npos);
}

// Charts

TEST_F(Places, AChartThatIsSwitchedOffLeavesAndComesBack) {
  const auto maps = [] { return GetApp().GetMapsDocument(); };
  const ChartRecord chart = *maps()->GetChart(maps()->FindChartAt(kCapital));
  const std::u16string country = maps()->GetChart(chart.parent)->title;
  const auto usesChart = [&] {
    story.Do([] {
      GetApp().SetRouteStart(kCapital);
      GetApp().SetRouteFinish(kSouthYard);
    });
    const auto records = View().GetRouteManager()->GetRouteAccess().Records();
    return std::ranges::count(records, maps()->FindChartByName(chart.path), &jRouteRecord::chart) != 0;
  };
  const auto toggle = [&] {
    story.Command(u"open");
    Choose(story, country);
    story.Tap({60, FindCell(chart.title)->GetMarginRect().bottom});
    Keep("atlas");
    EXPECT_TRUE(CloseScreens(story));
    Look(kCapital, 10000);
  };
  EXPECT_TRUE(usesChart());
  toggle();
  for (int start = 0; start < 2; ++start) {
    EXPECT_EQ(CountShown(ObjectLayer::kPlaces), 0u);
    EXPECT_EQ(FindUsableChart(chart.path), nullptr);
    EXPECT_FALSE(usesChart());
    story.Restart();
    Look(kCapital, 10000);
  }
  toggle();
  EXPECT_GT(CountShown(ObjectLayer::kPlaces), 0u);
  EXPECT_TRUE(usesChart());

  story.Command(u"open");
  Choose(story, country);
  TapOn(story, chart.title);
  TapOn(story, u"info");
  EXPECT_TRUE(FindCell(u"West.trmap") && ScreenShows(chart.copyright) && ScreenShows(chart.issueDate));
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(ScreenName(), u"ChartAtlas_Dlg");
  Choose(story, country);
  TapOn(story, chart.title);
  TapOn(story, u"info");
  TapOn(story, u"show");
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_EQ(GetApp().GetScaleDenominator(), chart.displayScale);
  EXPECT_LT(GeoDistanceMeters(GetApp().GetCameraState(), MapToGeo(chart.centre)), 100);
}

// The screens that no command opens

TEST_F(Places, TypedCoordinatesAreCheckedAndBecomeTheFinish) {
  Look(kCapital, 10000);
  story.Do([] { GetApp().ShowCoordinates(nullptr); });
  Choose(story, u"N46.50000");
  Enter(u"91");
  EXPECT_TRUE(FindCell(u"@ERR_incorrect_coord_format"));
  story.Press(platform::kKeyEscape);
  EXPECT_TRUE(FindCell(u"N46.50000"));
  TapOn(story, u"StdButtonNext");
  EXPECT_FALSE(Points().HasPoints());

  for (const std::u16string_view button : {u"StdButtonBack", u"StdButtonNext"}) {
    EXPECT_FALSE(Points().HasPoints());
    story.Do([] { CoordsDlg::Show(nullptr, CoordsDlg::Mode::kSetFinish); });
    Choose(story, u"@latitude");
    Enter(u"46 30 18");
    EXPECT_TRUE(FindCell(u"N46.50500"));
    TapOn(story, button);
  }
  EXPECT_NEAR(Points().GetFinish().lat, 46.505, 1e-9);
}

TEST_F(Places, APointListsThePlacesAroundIt) {
  const PoiHit place = LonePlace(60);
  Look(place.position, 3000);
  GetApp().SetSelectedPoint(place.position);
  story.Do([] { GetApp().ShowCursorPointInfo(); });
  EXPECT_TRUE(ScreenShows(FormatPointText(place.position)));
  Keep("point_info");
  Choose(story, place.name);
  EXPECT_EQ(ScreenName(), u"SearchPOI_infoDlg");
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(ScreenName(), u"point_info");
}

}  // namespace
