// The map's layers of online data on the screen, fed as the online client feeds them, and then by navserv.
#include <gtest/gtest.h>

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "poidata/users/UsersList.h"
#include "style/TrResCatalog.h"
#include "support/Allocations.h"
#include "support/CommunityPeer.h"
#include "support/MapRecords.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace {

constexpr ScreenPoint kSpot = {300, 200};

struct OnlineLayers : testing::Test {
  static TrNaviView& View() { return *GetCoreContext().view; }
  static NaviOnlineLayers& Layers() { return View().OnlineLayers(); }
  static GeoPoint At(ScreenPoint point) { return View().GetCamera().ScreenToGeoPoint(point); }

  OnlineLayers() {
    story.Start();
    Look(0);
  }
  void Look(double pitchDeg, uint32_t scale = 10000) {
    story.Do([&] { View().SetCamera({.scale = scale, .pitchDeg = pitchDeg}, false); });
  }
  ScreenPicture Redrawn() {
    story.Do([] { GetApp().RedrawMap(true); });
    return story.Picture();
  }
  void Show(const MapRecords& reports) { GetApp().DinPoiLayerUpdate(reports.Groups(), reports.Points()); }
  // The box around the pixels in which the screen differs from the picture.
  MapRect ChangedSince(const ScreenPicture& before) {
    const ScreenPicture now = Redrawn();
    MapRect box = kNoBounds;
    for (int y = 0; y < now.size.height; ++y) {
      for (int x = 0; x < now.size.width; ++x) {
        if (!std::equal(now.At(x, y), now.At(x, y) + 3, before.At(x, y))) box.Extend(x, y);
      }
    }
    return box;
  }
  static bool Surrounds(const MapRect& box, ScreenPoint point) {
    return OnlinePoints::IsStrictlyInside({point.x, point.y}, box) && box.right - box.left < 120;
  }
  int MagentaPixels() {
    const ScreenPicture picture = Redrawn();
    int count = 0;
    for (int y = 0; y < picture.size.height; ++y) {
      for (int x = 0; x < picture.size.width; ++x) {
        const uint8_t* pixel = picture.At(x, y);
        count += pixel[0] > 240 && pixel[1] < 16 && pixel[2] > 240;
      }
    }
    return count;
  }
  void Stand(GeoPoint point, int seconds) {
    for (int i = 0; i < seconds; ++i) {
      Fix(story, point);
      story.Wait(1000);
    }
  }

  Story story{{.started = false}};
  TestServer server;
};

struct ServedLayers : OnlineLayers {
  static constexpr uint32_t kPollMs = 125'000;

  ServedLayers() {
    story.Stop();
    story.Device().SetSetting("subset_login", "ann");
    story.Start();
    story.Do([] { GetApp().SetReceiveUpdates(true); });
    Look(0);
  }
  // The calendar moves on, but no timer runs.
  static void SkipMinutes(int minutes) { platform::SetUtcMicros(platform::UtcMicros() + minutes * 60'000'000LL); }
  size_t PicturesServed() {
    size_t count = 0;
    for (const navserv::Exchange& exchange : SentMessages(server, "addp", u"ann").exchanges) {
      count += std::ranges::count(MessagesOf(exchange.sent), MessageCode::kAdvPoi, &OnlineMessage::code);
    }
    return count;
  }
};

}  // namespace

TEST_F(OnlineLayers, AReportStandsAtItsPlaceWithItsAge) {
  for (const double pitch : {50, 0}) {
    Look(pitch);
    Show({});
    const ScreenPicture plain = Redrawn();
    Show(MapRecords().Report(4, At(kSpot), TimeNow()));
    EXPECT_TRUE(Surrounds(ChangedSince(plain), kSpot)) << pitch;
  }
  const ScreenPicture fresh = Redrawn();
  Show(MapRecords().Report(4, At(kSpot), TimeNow() - 420));
  EXPECT_GE(ChangedSince(fresh).top, kSpot.y);
  const ScreenPicture old = Redrawn();
  EXPECT_NE(old, fresh);

  // A second one has no room, unless it is the user's own.
  Show(MapRecords().Report(4, At(kSpot), TimeNow() - 420).Report(5, At({kSpot.x + 8, kSpot.y + 2})));
  EXPECT_EQ(Redrawn(), old);
  GetApp().SetViewDpoiTime(0);
  const ScreenPicture clock = Redrawn();
  EXPECT_NE(clock, old);
  Layers().Reports().AddLocalObject(6, At({kSpot.x, kSpot.y - 6}));
  EXPECT_NE(Redrawn(), clock);
}

TEST_F(OnlineLayers, ReportsHideWhenSwitchedOffOrFarAway) {
  const ScreenPicture plain = Redrawn();
  Show(MapRecords().Report(4, At(kSpot)).Report(200, At({500, 200})));
  TrDictionary& kinds = *GetApp().GetResCatalog()->GetDictionary(u"DinPoi");
  kinds.SetGroupFlag(kinds.FindObjByCode(4), kinds.kOnMap, false);
  EXPECT_EQ(Redrawn(), plain);

  Look(0, 200000);
  const ScreenPicture far = Redrawn();
  Show(MapRecords().Report(5, At(kSpot)));
  EXPECT_EQ(Redrawn(), far);
}

TEST_F(OnlineLayers, AReportIsForThePlaceWhereThePanelWasOpened) {
  story.Command(u"dtp");
  EXPECT_TRUE(ScreenShows(u"Your position isn't known"));
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_TRUE(Layers().Reports().Own().empty());

  const GeoPoint first = GetApp().GetCameraState(), later = OffsetPoint(first, 300, 90);
  Stand(first, 4);
  const GeoPoint seen = GetApp().GetCarPosition().point;
  TapOn(story, u"showpanel_dPOIPanel");
  TapOn(story, u"menu_back");
  EXPECT_FALSE(FindCell(u"Accident"));
  TapOn(story, u"showpanel_dPOIPanel");
  Stand(later, 3);
  TapOn(story, u"Accident");
  ASSERT_EQ(Layers().Reports().Own().size(), 1u);
  EXPECT_EQ(Layers().Reports().Own()[0].kind, 4u);
  EXPECT_EQ(Layers().Reports().Own()[0].position, seen);
  ASSERT_TRUE(CloseScreens(story));

  // A hot key opens no panel.
  story.Command(u"blocked");
  ASSERT_EQ(Layers().Reports().Own().size(), 2u);
  EXPECT_LT(GeoDistanceM(Layers().Reports().Own()[1].position, later), 50);
}

TEST_F(OnlineLayers, AdvertisedPlacesShowInTheirHours) {
  const TestAd ad;
  MapRecords list;
  list.Place(7, At(kSpot)).Place(7, At({500, 200})).Place(8, At({400, 300}));
  GetApp().AdvPoiLayerAdd(list.Groups(), list.Points());
  ad.SendWhole(Layers().Ads(), 7, 42);
  ad.SendWhole(Layers().Ads(), 8, AdvPoiRecord::kNoCode);
  EXPECT_EQ(MagentaPixels(), 2 * ad.kSide * (ad.kSide - 1));

  AdvPoiUpdate closed = ad.Record(7, 43, 0);
  closed.showFrom = closed.showTo = static_cast<uint16_t>((TimeNow() / 60 + 600) % 1440);
  GetApp().AdvPoiLayerUpdate(closed);
  EXPECT_EQ(MagentaPixels(), 0);
}

TEST_F(OnlineLayers, FriendsShowWhileTheyMay) {
  const ScreenPicture plain = Redrawn();
  UserRecord& anna = *GetUsersList()->AddUser(u"Anna", u"1", u"All");
  anna.report = {0, OleNow(), OleNow(), At(kSpot)};
  EXPECT_TRUE(Surrounds(ChangedSince(plain), kSpot));
  const ScreenPicture fresh = Redrawn();
  anna.report.time -= 1;
  EXPECT_LT(ChangedSince(fresh).bottom, kSpot.y);
  EXPECT_NE(Redrawn(), fresh);

  anna.showOnMap = false;
  EXPECT_EQ(Redrawn(), plain);
  anna.showOnMap = anna.isNotInMyList = true;
  EXPECT_EQ(Redrawn(), plain);
}

TEST_F(OnlineLayers, FriendsShowAlsoWhereThereIsNoChart) {
  story.Do([] { View().SetCamera({.scale = 20000, .centre = {55.8, 37.7}}, false); });
  const ScreenPicture before = Redrawn();
  GetUsersList()->AddUser(u"Anna", u"1", u"All")->report = {0, OleNow(), OleNow(), At(kSpot)};
  EXPECT_TRUE(Surrounds(ChangedSince(before), kSpot));
}

TEST_F(OnlineLayers, AFrameOfAllLayersAllocatesNothing) {
  MapRecords reports, texts, places;
  for (uint8_t kind = 1; kind <= 7; ++kind) reports.Report(kind, At({kind * 90, 90}), TimeNow() - kind * kind * 400);
  texts.Text(u"Ice on the bridge, drive with great care", At(kSpot), TimeNow() - 300);
  places.Place(7, At({560, 220}));
  Show(reports);
  const ScreenPicture withoutText = Redrawn();
  GetApp().TextDPoiLayerAdd(texts.Groups(), texts.Points());
  EXPECT_GT(ChangedSince(withoutText).right, kSpot.x + 60);
  GetApp().AdvPoiLayerAdd(places.Groups(), places.Points());
  TestAd().SendWhole(Layers().Ads(), 7, 42);
  Layers().Reports().AddLocalObject(4, At({200, 320}));
  GetUsersList()->AddUser(u"Anna Karlsson", u"1", u"All")->report = {0, OleNow(), OleNow(), At({450, 330})};

  TrDeclutterGrid grid(3);
  const auto draw = [&] { Layers().Draw(*View().GetDevice(), View().Params(), View().GetCamera(), grid); };
  draw();
  const size_t before = AllocationCount();
  draw();
  EXPECT_EQ(AllocationCount(), before);
}

TEST_F(ServedLayers, AReportShowsAtOnceThenWarnsOthersAndAgesAway) {
  const GeoPoint car = GetApp().GetCameraState();
  Stand(car, 4);
  TapOn(story, u"showpanel_dPOIPanel");
  TapOn(story, u"Accident");
  EXPECT_EQ(ScreenName(), u"");
  ASSERT_EQ(Layers().Reports().Own().size(), 1u);
  const GeoPoint place = Layers().Reports().Own()[0].position;
  Stand(car, 1);
  EXPECT_TRUE(ScreenShows(u"@say_report_taken"));  // its icon lies under the car
  Stand(car, 6);
  EXPECT_FALSE(ScreenShows(u"@say_report_taken"));

  ASSERT_TRUE(story.WaitUntil([] { return Layers().Reports().Own().empty(); }, 2 * kPollMs));
  const SentMessages sent(server, "dpoi", u"ann");
  const std::vector<OnlineMessage> reports = sent.WithCode(MessageCode::kRoadReport);
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_EQ(reports[0].Text(FieldId::kName),
            GetCoreContext().maps->GetChart(GetCoreContext().maps->FindChartAt(car))->title);
  ASSERT_EQ(Layers().Reports().FindNear(place, 0.005).size(), 1u);
  EXPECT_EQ(Layers().Reports().Received()[0].kind, 4u);

  // A fresh program has it only from the server, as any other driver has.
  story.Restart();
  Look(0);
  const ScreenPicture plain = Redrawn();
  ASSERT_TRUE(story.WaitUntil([] { return !Layers().Reports().Received().empty(); }, 2 * kPollMs));
  EXPECT_NE(Redrawn(), plain);

  for (int metres = 700; metres > 50; metres -= 14) {
    Fix(story, OffsetPoint(place, metres, 180), 50);
    story.Wait(1000);
  }
  const std::vector<std::string> said = Spoken(story);
  EXPECT_EQ(std::ranges::count_if(said, [](const std::string& phrase) { return phrase.ends_with("appr2accident"); }), 1)
      << testing::PrintToString(said);

  SkipMinutes(61);
  EXPECT_TRUE(story.WaitUntil([] { return Layers().Reports().Received().empty(); }, 2 * kPollMs));
}

TEST_F(ServedLayers, AReportNamesTheChartOfItsPlaceWhereverTheDriverLooks) {
  const GeoPoint car = GetApp().GetCameraState();
  Stand(car, 4);
  story.Do([] {
    GetApp().SetFollowCar(false);
    View().SetCamera({.centre = {55.88, 37.69}}, false);
  });
  story.Command(u"dtp");
  story.Wait(8000);
  const SentMessages sent(server, "dpoi", u"ann");
  const std::vector<OnlineMessage> reports = sent.WithCode(MessageCode::kRoadReport);
  ASSERT_EQ(reports.size(), 1u);
  const MapsDocument& maps = *GetCoreContext().maps;
  EXPECT_EQ(reports[0].Text(FieldId::kName), maps.GetChart(maps.FindChartAt(car))->title);
}

TEST_F(ServedLayers, AReportThatCantBeSentSaysSo) {
  story.Do([] { GetApp().SetReceiveUpdates(false); });
  Stand(GetApp().GetCameraState(), 4);
  story.Command(u"achtung");
  EXPECT_TRUE(ScreenShows(u"No connection"));
  EXPECT_EQ(Layers().Reports().Own().size(), 1u);
}

TEST_F(ServedLayers, AdvertisedPlacesAreFetchedOnceAndCounted) {
  const TestAd ad;
  const GeoPoint place = At(kSpot);
  server.Put("adverts.txt",
             "7|42|" + std::to_string(place.lat) + "|" + std::to_string(place.lon) + "|Bakery|Bread|p\n");
  for (const std::string name : {"p0", "p1", "p2", "p3"}) {
    server.Put(name + ".bmp", ad.picture);
    server.Put(name + "_mask.bmp", ad.mask);
  }
  const auto isListed = [&] { return !Layers().Ads().FindNear(place, 0.01).empty(); };
  ASSERT_TRUE(story.WaitUntil(isListed, 3 * kPollMs));
  EXPECT_EQ(MagentaPixels(), ad.kSide * (ad.kSide - 1));
  EXPECT_EQ(PicturesServed(), 4u);

  story.Restart();
  ASSERT_TRUE(story.WaitUntil(isListed, 3 * kPollMs));
  const uint32_t since = platform::TickCount();
  EXPECT_EQ(MagentaPixels(), ad.kSide * (ad.kSide - 1));
  EXPECT_EQ(PicturesServed(), 4u);

  story.Wait(20'000);
  const int slot = AdDisplayStats::CurrentSlot();
  SkipMinutes(30);
  ASSERT_TRUE(story.WaitUntil([&] { return !server.Get("shown.txt").empty(); }, 3 * kPollMs));
  const std::string row = server.Get("shown.txt"), middle = "|" + std::to_string(slot) + "|7|1|";
  ASSERT_NE(row.find(middle), row.npos) << row;
  const uint32_t shownMs = std::stoul(row.substr(row.rfind('|') + 1));
  EXPECT_GE(shownMs, 20'000u);
  EXPECT_LE(shownMs, platform::TickCount() - since + 1000);
}
