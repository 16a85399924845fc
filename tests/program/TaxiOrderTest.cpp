// A taxi is ordered through the form and the search pages.
#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "online/taxi/TaxiService.h"
#include "program/OnlineStory.h"

namespace {

using enum FieldId;

TaxiOrder& Order() { return TaxiService::Get()->Order(); }

struct Taxi : OnlineStory {
  void OpenForm() {
    OpenMenu(story, u"menu_find");
    TapOn(story, u"taxi_user_action");
  }
  void PickCoordinates(std::u16string_view field) {
    TapAll(story, {field, u"taxi_setcoords"});
    Pick(story, u"search_coords_lat", std::u16string(12, u'\b') + u"46.515625");
    Pick(story, u"search_coords_lon", std::u16string(12, u'\b') + u"-14.0625");
    story.Wait(2500);
    TapOn(story, u"pick_button");
  }
};

TEST_F(Taxi, TwoPointsGiveTheServedPriceAndTheOrderReachesTheServer) {
  server.Put("tariffs.txt", "1|150|2|30|Zapadna obala\n2|400|3|50|Zapadna obala\n");
  Start();
  story.Wait(70'000);
  Fix(story, kTown);
  story.Wait(1000);
  OpenForm();
  PickCoordinates(u"taxi_add_address");
  TapAll(story, {u"taxi_add_from_address", u"taxi_address"});
  EXPECT_FALSE(FindCell(u"search_action_finish") || FindCell(u"pick_button")->IsEnabled());
  Pick(story, u"search_country", u"Lirnija");
  Pick(story, u"search_town", u"Kamengrad");
  TapOn(story, u"pick_button");
  EXPECT_TRUE(FindCell(u"Kamengrad,,") && FindCell(u"46.51563, -14.06250"));
  EXPECT_FALSE(GetApp().IsRoute());

  TapOn(story, u"taxi_details");
  Enter(u"@taxi_user_name_def", u"Аня");
  Enter(u"@taxi_comment", u"abc");
  Choose(story, u"@taxi_sober_driver");
  TapAll(story, {u"StdButtonBack", u"taxi_user_route"});
  const GeoPoint from = Order().Points()[0].position;
  const int32_t distanceM = Order().Calculate()->distanceM;
  const double straightM = GeoDistanceM(from, Order().Points()[1].position);
  EXPECT_TRUE(distanceM > straightM * 0.9 && distanceM < straightM * 2) << distanceM;
  const int32_t price = (400 + (distanceM - 3000) / 20) / 10 * 10 + 10;
  EXPECT_TRUE(FindCell(FormatWide(u"%d kr.", price)));

  TapAll(story, {u"StdButtonBack", u"taxi_vieworder"});
  EXPECT_FALSE(FindCell(u"StdButtonNext")->IsEnabled());
  Enter(u"@taxi_timestamp", u"24:00");
  Answer(u"@taxi_invalidtimestamp");
  Enter(u"@taxi_timestamp", u"01.01.2099 18:00");
  TapAll(story, {u"StdButtonClose", u"taxi_vieworder"});
  Enter(u"@taxi_user_telephone_def", u"555");
  TapOn(story, u"StdButtonNext");
  Answer(u"@taxi_order_queued");
  story.Wait(8000);

  const SentMessages sent(server, "taxi", u"");
  ASSERT_EQ(sent.WithCode(MessageCode::kTaxiOrder).size(), 1u);
  const OnlineMessage order = sent.WithCode(MessageCode::kTaxiOrder)[0];
  EXPECT_EQ(server.Get("orders.txt"), "|1|Аня|555|abc,A driver for my car|" + std::to_string(price) + "\n");
  EXPECT_NEAR(order.Real(kSecondTime).value_or(0), 72686.75, 1.0 / 24 / 60);
  MemoryByteStream route;
  route.WriteValue(uint8_t{2});
  route.WriteValue(
      std::array{static_cast<int32_t>(from.lat * (1 << 25) / 360), static_cast<int32_t>(from.lon * (1 << 25) / 360)});
  route.WriteText(u"Kamengrad,,");
  route.WriteValue(std::array{4335570, -1310720});
  route.WriteText(u"46.51563, -14.06250");
  EXPECT_TRUE(std::ranges::equal(order.Blob(kData).value_or(ByteSpan()), route.Bytes()));

  story.Command(u"taxi_user");
  TapOn(story, u"taxi_vieworder");
  EXPECT_TRUE(FindCell(u"StdButtonNext")->IsEnabled()) << "whoever orders again needn't type name and number again";

  story.Restart();
  EXPECT_EQ(Order().userName, u"Аня");
  EXPECT_TRUE(Order().Points().empty() && Order().comment.empty());
}

TEST_F(Taxi, WarnsTwiceWithoutAPositionAndForgetsWhatIsCleared) {
  Start();
  for (int time = 0; time < 3; ++time) {
    CloseScreens(story);
    OpenForm();
    if (time < 2) Answer(u"@taxi_user_service_98_spb");
    EXPECT_EQ(ScreenName(), u"taxi_user");
  }
  TapOn(story, u"taxi_add_from_gpspos");
  Answer(u"@taxi_no_gps_signal");
  TapAll(story, {u"taxi_add_address", u"taxi_setcoords", u"menu_back"});
  EXPECT_TRUE(Order().Points().empty());

  Fix(story, kTown);
  story.Wait(1000);
  TapOn(story, u"taxi_add_from_gpspos");
  PickCoordinates(u"taxi_add_address");
  TapOn(story, u"taxi_user_route");
  EXPECT_TRUE(ScreenShows(u"No tariff here,~"));
  TapAll(story, {u"StdButtonBack", u"taxi_delete_destpoint", u"@taxi_user_from", u"StdButtonNext"});
  EXPECT_EQ(Order().FromText() + Order().ToText(), u"46.51563, -14.06250-");

  TapOn(story, u"taxi_details");
  Enter(u"@taxi_comment", u"abc");
  TapAll(story, {u"StdButtonBack", u"taxi_clearorder", u"Yes", u"taxi_vieworder"});
  EXPECT_TRUE(Order().Points().empty() && Order().comment.empty());
  EXPECT_TRUE(CloseScreens(story));
}

TEST_F(Taxi, TakesAPlaceAndARecentOne) {
  Start();
  story.Do([] { GetApp().AddHistoryPoint({46.51, -14.01}, u"Granny", u""); });
  story.Command(u"TAXI_FROM_LAST10");
  Choose(story, u"Granny");
  TapAll(story, {u"pick_button", u"taxi_add_address", u"taxi_poi"});
  TapOn(story, u"SearchWherePage");
  TapOn(story, u"@search_by_near");
  TapOn(story, u"search_poi");
  const MapRect arrow = FindCell(u"action")->GetFullRect();
  story.Tap({arrow.right + 30, (arrow.top + arrow.bottom) / 2});
  EXPECT_FALSE(GetApp().GetRoutePoints()->HasPoints());
  ASSERT_TRUE(Order().AllPointsSet());
  EXPECT_TRUE(FindCell(u"Granny"));
  const PlaceInfo place = GetApp().GetPoiSearchState();
  EXPECT_EQ(Order().ToText(), place.PoiTitle.substr(0, place.PoiTitle.rfind(u'(')) + u',' + place.Attr1Val);
  EXPECT_EQ(Order().Points()[1].position, place.point);
}

}  // namespace
