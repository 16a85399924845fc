// Clients and the server together, over real sockets.
#include "Driver.h"
#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "netsvc/Online.h"
#include "support/CommunityPeer.h"
#include "support/TempDevice.h"

namespace {

using enum FieldId;
using Code = MessageCode;
using Texts = std::vector<std::u16string>;

constexpr GeoPoint kAnnsPlace = {55.75, 37.5}, kBobsPlace = {55.76, 37.6};
constexpr const char* kRoles[] = {"dpoi", "addp", "mess", "moni", "news", "sosa", "taxi"};

struct Community : testing::Test, TempDevice, Online {
  void MakeFriends() {
    bob.grant = {kPermitAll, u"Боб"};
    ASSERT_TRUE(ann.client.contacts.Request(u"bob", u"Аня", kPermitAll));
    RunSeconds(200);
    ann.shown.clear();
    bob.shown.clear();
  }
  size_t CountSent(std::u16string_view login, Code code) {
    size_t count = 0;
    for (const char* role : kRoles) count += SentMessages(server, role, login).WithCode(code).size();
    return count;
  }
  static bool Sees(Driver& driver, std::u16string_view login, GeoPoint place) {
    const UserRecord* user = driver.Friend(login);
    return user && user->showOnMap && !user->IsPositionStale() && GeoDistanceM(user->report.point, place) < 3;
  }
  // True when any byte that the server has sent or received in exchanges from this one on holds the latitude.
  bool Travelled(GeoPoint place, navserv::Bytes navserv::Exchange::*direction, const char* role, size_t from = 0) {
    const auto lat = static_cast<int32_t>(place.lat * kWireUnitsPerDegree);
    const auto exchanges = server.Exchanges(role);
    return std::any_of(exchanges.begin() + from, exchanges.end(), [&](const navserv::Exchange& exchange) {
      return !std::ranges::search(exchange.*direction, BytesOf<int32_t>({&lat, 1})).empty();
    });
  }

  Driver ann{manager, u"ann", kAnnsPlace};
  Driver bob{manager, u"bob", kBobsPlace};
};

TEST_F(Community, AfterAnAcceptedRequestEachSeesTheOtherMove) {
  bob.grant = {kPermitAll, u"Боб"};
  ann.client.contacts.Request(u"bob", u"Аня", kPermitAll);
  RunSeconds(200);
  EXPECT_EQ(bob.shown, Texts{u"user \"ann (Аня)\" want add you to his contact list, and let to show itself on map"});
  EXPECT_EQ(ann.shown, Texts{u"user \"Боб\" bob confirm you request"});
  ASSERT_TRUE(Sees(ann, u"bob", kBobsPlace) && Sees(bob, u"ann", kAnnsPlace));
  EXPECT_EQ(ann.Friend(u"bob")->name, u"Боб");
  EXPECT_EQ(ann.Friend(u"bob")->id, bob.client.contacts.ownId);
  EXPECT_EQ(ann.Friend(u"bob")->myPermissions, kPermitAll);

  ann.car.position.lat += 0.01;
  bob.car.position.lon -= 0.01;
  RunSeconds(120);
  EXPECT_TRUE(Sees(ann, u"bob", bob.car.position) && Sees(bob, u"ann", ann.car.position));

  ann.client.contacts.Delete(bob.client.contacts.ownId);
  RunSeconds(70);
  EXPECT_TRUE(bob.client.contacts.users.IsEmpty());
  EXPECT_EQ(bob.shown.back(), u"user Аня deleted you from contact list");
}

TEST_F(Community, AStrangerLearnsNoPositionWithoutConsent) {
  CommunityPeer stranger(server, u"eve");
  const auto ask = [&] {
    stranger.Send("moni", OutgoingMessage(ContactOperation::kRequest).Text(kLogin, u"bob").Int(kKind, kPermitAll));
    stranger.Send("moni", OutgoingMessage(ContactOperation::kAdd).Text(kLogin, u"bob").Text(kName, u"B").Int(kKind, 3));
    RunSeconds(120);
    stranger.Poll();
  };
  ask();  // He says yes to the question, and backs out of the permission screen.
  EXPECT_EQ(bob.shown.size(), 1u);
  bob.answer = MessageAnswer::kNo;
  ask();
  bob.answer = MessageAnswer::kYes;
  bob.grant = {0, u"Bob"};
  ask();
  // Nor does it help to accept a request that he never made.
  stranger.Send("moni", OutgoingMessage(ContactOperation::kAnswer).Text(kLogin, u"bob").Int(kKind, 3).Int(kVariant, 1));
  stranger.Poll();

  const SentMessages sent(server, "moni", u"bob");
  std::vector<std::optional<int32_t>> granted;
  for (const OnlineMessage& message : sent.WithCode(Code::kContact)) {
    if (message.Int(kOperation) == 2) granted.push_back(message.Int(kKind));
  }
  EXPECT_EQ(granted, (std::vector<std::optional<int32_t>>{0, 0}));
  EXPECT_FALSE(Travelled(kBobsPlace, &navserv::Exchange::sent, "moni"));

  bob.client.contacts.Grant(bob.Friend(u"eve")->id, kPermitAll);
  RunSeconds(5);
  stranger.Poll();
  EXPECT_TRUE(Travelled(kBobsPlace, &navserv::Exchange::sent, "moni"));
}

TEST_F(Community, WithMonitoringOffNeitherPositionNorRouteIsReported) {
  for (const uint32_t bit : {kChannelOwnPosition, kChannelContacts}) {
    ann.car.waypoints = {{{56, 38}, 0, u"Home"}};
    ann.mapCentre = {50, 30};
    ann.client.SetServiceMask(Driver::kUsualMask);
    RunSeconds(70);  // Now a position waits on the taxi's channel.
    ASSERT_TRUE(Travelled(kAnnsPlace, &navserv::Exchange::received, "moni"));

    const size_t routes = CountSent(u"ann", Code::kEvents);
    std::vector<size_t> before;
    for (const char* role : kRoles) before.push_back(server.Exchanges(role).size());
    ann.client.SetServiceMask(Driver::kUsualMask & ~bit);
    ann.client.SendTaxiOrder(u"Ann", u"1", {}, 0, 100, false, {});
    RunSeconds(300);
    for (size_t i = 0; i < std::size(kRoles); ++i) {
      EXPECT_FALSE(Travelled(kAnnsPlace, &navserv::Exchange::received, kRoles[i], before[i])) << kRoles[i];
    }
    EXPECT_EQ(CountSent(u"ann", Code::kEvents), routes);
  }
  EXPECT_EQ(CountSent(u"ann", Code::kTaxiOrder), 2u);
}

TEST_F(Community, TheServiceHearsWhoMayNoLongerSeeTheCarBeforeItHearsWhereThatIs) {
  MakeFriends();  // By now a position waits on the taxi's channel.
  server.SetFault("moni", {navserv::Fault::kRefuse});
  const size_t before = server.Exchanges("taxi").size();
  ann.client.contacts.Grant(ann.Friend(u"bob")->id, 0);
  ann.client.SendTaxiOrder(u"Ann", u"1", {}, 0, 100, false, {});
  RunSeconds(300);
  EXPECT_EQ(CountSent(u"ann", Code::kTaxiOrder), 1u);
  EXPECT_FALSE(Travelled(kAnnsPlace, &navserv::Exchange::received, "taxi", before));
}

TEST_F(Community, AMessageCrossesAndItsReplyComesBackAndBothAreKept) {
  MakeFriends();
  bob.answer = MessageAnswer::kNo;  // "Reply"
  bob.reply = u"Еду, №5…";
  const int32_t ids[] = {ann.Friend(u"bob")->id};
  ASSERT_TRUE(ann.client.texts.SendToUsers(ids, u"Где ты? 100%s"));
  RunSeconds(130);
  EXPECT_EQ(bob.shown, Texts{u"from:Аня\nГде ты? 100%s"});
  EXPECT_EQ(ann.shown, Texts{u"from:Боб\nЕду, №5…"});
  EXPECT_EQ(bob.client.texts.history.Select(u"ann").size(), 2u);  // The reply is kept under the login, not the name.

  ASSERT_TRUE(ann.client.texts.history.Save(ProgramPath(u"messhistory.txt")));  // Both users have the same device here.
  Driver restarted(manager, u"ann");
  const auto records = restarted.client.texts.history.Select(u"BOB");
  ASSERT_EQ(records.size(), 2u);
  EXPECT_TRUE(records[0]->isOutgoing && records[0]->text == u"Где ты? 100%s");
  EXPECT_TRUE(!records[1]->isOutgoing && records[1]->text == u"Еду, №5…");
}

TEST_F(Community, OnlyWhatStillHasToLeaveIsCalledUnsentAlsoAmongTextsThatAreAlike) {
  MakeFriends();
  const int32_t ids[] = {ann.Friend(u"bob")->id, ann.Friend(u"bob")->id};
  for (const bool isDown : {false, true}) {
    server.SetFault("mess", isDown ? Fault{Fault::kRefuse} : Fault{});
    ann.client.texts.Send(u"carl", u"OK");
    ann.client.texts.SendToUsers(ids, u"OK");
    RunSeconds(5);
  }
  std::vector<bool> waits;
  for (const HistoryRecord* record : ann.client.texts.history.Select()) {
    waits.push_back(ann.client.texts.IsWaiting(*record));
  }
  EXPECT_EQ(waits, (std::vector{false, false, false, true, true, true}));
}

TEST_F(Community, AMessageToManyNamesEachOfThemWhole) {
  std::u16string many = u"bob";
  for (char16_t i = u'a'; i < u'm'; ++i) many += std::u16string(u";carpenter-0") + i;
  ASSERT_TRUE(ann.client.texts.Send(many, u"Hi"));
  RunSeconds(5);
  std::u16string named;
  const SentMessages sent(server, "mess", u"ann");
  for (const OnlineMessage& message : sent.WithCode(Code::kText)) named += *message.Text(kLogin) + u';';
  EXPECT_EQ(named, many + u';');
}

// Two contacts may have one name, so only the login tells who is meant.
TEST_F(Community, AReplyToAMessageThatNamesItsSenderByNumberGoesToTheLogin) {
  constexpr int32_t kAnn = 7;
  UserRecord* record = bob.client.contacts.users.AddUser(u"Аня", u"7", u"All");
  record->id = kAnn;
  record->nickname = u"ann";
  bob.answer = MessageAnswer::kNo;  // "Reply"
  bob.reply = u"Еду";
  bob.Receive(OutgoingMessage(Code::kText).Word(kUser, FieldKind::kServerInt, kAnn).Text(kText, u"Где ты?"));
  RunSeconds(5);
  const auto records = bob.client.texts.history.Select(u"ann");
  ASSERT_FALSE(records.empty());
  EXPECT_EQ(records.back()->text, u"Еду");
}

TEST_F(Community, ThePlayedFriendDrivesAnswersAndOffersARoute) {
  server.Put("friends.txt", "mira|Mira|1|Hello|Come here|Square|36|55|37|55.1|37\n");
  RunSeconds(60);
  ASSERT_TRUE(ann.Friend(u"mira"));
  EXPECT_EQ(ann.Friend(u"mira")->GetMarkerKind(), 12);
  const GeoPoint before = ann.Friend(u"mira")->report.point;
  RunSeconds(60);
  EXPECT_NEAR(GeoDistanceM(before, ann.Friend(u"mira")->report.point), 570, 60);
  EXPECT_TRUE(ann.shown.empty());

  ann.client.texts.Send(u"mira", u"Hi");
  ann.client.texts.Send(u"Mira", u"Where?");
  RunSeconds(70);
  EXPECT_EQ(ann.shown, (Texts{u"from:Mira\nHello", u"Set route?\nfrom:mira\nSquare\nCome here"}));
  EXPECT_EQ(ann.route, (std::vector<GeoPoint>{{55, 37}}));
  EXPECT_EQ(ann.client.texts.history.Select().back()->text, u"Square;\nCome here");
  const SentMessages sent(server, "mess", u"ann");
  ASSERT_EQ(sent.WithCode(Code::kAnswer).size(), 1u);
  EXPECT_EQ(sent.WithCode(Code::kAnswer)[0].Int(kKind), 1);
}

TEST_F(Community, AFailedExchangeRepeatsEachMessageOnceOldestFirst) {
  RunSeconds(20);
  server.SetFault("mess", {Fault::kCut, 10}, 1);
  ann.client.texts.Send(u"bob", u"1");
  ann.client.texts.Send(u"bob", u"2");
  RunSeconds(3);
  server.SetFault("mess", {Fault::kStall, 0}, 1);
  RunSeconds(65);
  ann.client.texts.Send(u"bob", u"3");  // while the second attempt hangs
  clock.Advance(171'000);
  WaitForTimeouts();
  RunSeconds(200);

  const SentMessages sent(server, "mess", u"ann");
  Texts texts;
  for (const OnlineMessage& message : sent.WithCode(Code::kText)) texts.push_back(*message.Text(kText));
  EXPECT_EQ(texts, (Texts{u"1", u"2", u"1", u"2", u"1", u"2", u"3"}));
}

TEST_F(Community, ADayOfflineNeitherFillsTheQueuesNorLosesAMessage) {
  server.Put("tariffs.txt", "1|150|2|30|Town\n");
  manager.SetLinkFactory([](SrvProtSessionEvents&) { return nullptr; });
  ann.client.SetServiceMask(0xFFFF);
  ann.client.isTariffRequestDue = [] { return true; };
  ASSERT_TRUE(ann.client.texts.Send(u"bob", u"morning"));
  for (int minute = 0; minute < 24 * 60; ++minute) {
    ann.car.position.lon += 0.001;
    ann.car.waypoints = {{{56, 38 + minute * 0.001}, OleNow(), u"Home"}};
    clock.Advance(50'000);
    RunSeconds(10);
  }
  ann.client.isTariffRequestDue = {};
  EXPECT_TRUE(ann.client.texts.Send(u"bob", u"evening"));
  EXPECT_TRUE(ann.client.contacts.Request(u"carl", u"Ann", 0));
  EXPECT_TRUE(ann.client.map.Send(u"Town", kAnnsPlace, 4));

  manager.SetLinkFactory({});
  RunSeconds(70);
  EXPECT_EQ(bob.shown, (Texts{u"from:ann\nmorning", u"from:ann\nevening"}));
  for (const char* role : kRoles) EXPECT_LT(SentMessages(server, role, u"ann").messages.size(), 15u) << role;
}

TEST_F(Community, AFullOrSwitchedOffClientRefusesAndRemembersNothing) {
  ann.client.ApplyPagingSetting(false);
  EXPECT_FALSE(ann.client.texts.Send(u"bob", u"lost"));
  RunSeconds(20);
  EXPECT_TRUE(SentMessages(server, "moni", u"ann").messages.empty());
  ann.client.ApplyPagingSetting(true);
  RunSeconds(20);

  size_t taken = 0;
  while (taken < 200 && ann.client.texts.Send(u"bob", u"again")) ++taken;
  EXPECT_EQ(taken, 101u);
  EXPECT_EQ(ann.client.texts.history.Select().size(), taken);
  RunSeconds(70);
  EXPECT_EQ(bob.shown.size(), taken);
}

TEST_F(Community, ACallForHelpGoesFirstAndIsRepeatedUntilItArrives) {
  server.SetFault("sosa", {Fault::kRefuse});
  ann.client.SendSos(1, u"Ann", u"112", u"Flat|tyre", kAnnsPlace);
  RunSeconds(100);
  server.SetFault("sosa", {});
  RunSeconds(40);
  ann.client.SendSos(2, u"Ann", {}, {}, {});
  RunSeconds(4);
  EXPECT_EQ(server.Get("sos.txt"), "ann|1|Ann|112|Flat tyre|55.7500 37.5000\nann|2|Ann|||\n");
  RunSeconds(100);
  EXPECT_EQ(server.Exchanges("sosa").size(), 2u);
}

// Each vain attempt at a service that hangs holds up all others for minutes.
TEST_F(Community, AServiceThatIsDownIsNotPolledAllTheTime) {
  MakeFriends();
  server.SetFault("taxi", {Fault::kRefuse});
  const size_t before = History().size();
  ann.client.SendTaxiOrder(u"Ann", u"1", {}, 0, 100, false, {});
  RunSeconds(1800);
  const std::string history = History().substr(before);
  size_t attempts = 0;
  for (size_t at = 0; (at = history.find("START SESSION: TAXI", at)) != std::string::npos; ++at) ++attempts;
  EXPECT_TRUE(attempts > 5 && attempts < 15) << attempts;
}

TEST_F(Community, WhoeverCallsForHelpAgainDoesNotBreakTheFirstCallOff) {
  server.SetFault("sosa", {Fault::kStall}, 1);
  for (int call = 0; call < 2; ++call) {
    ann.client.SendSos(1, u"Ann", {}, {}, {});
    RunSeconds(10);
    EXPECT_EQ(server.StalledConnections(), 1);
  }
}

TEST_F(Community, ABackupIsCalledSentOnlyWhenTheServerTookIt) {
  const Bytes data = {1, 2, 3};
  for (const Fault& fault : {Fault{Fault::kRefuse}, {Fault::kCode, 7}}) {
    ann.shown.clear();
    server.SetFault("mess", fault);
    ASSERT_TRUE(ann.client.backup.Upload(u"../QMenu", data));
    RunSeconds(70);  // The other channels are answered meanwhile.
    EXPECT_EQ(ann.shown, Texts{u"@say_server_connection_off"});
  }
  server.SetFault("mess", {});
  ann.client.backup.Upload(u"../QMenu", data);
  RunSeconds(3);
  EXPECT_EQ(ann.shown.back(), u"@say_data_send_succes");

  ann.client.backup.Request(u"../QMenu");
  bob.client.backup.Request(u"../QMenu");
  ann.Receive(OutgoingMessage(Code::kBackupItem).Text8(kUser, u"eve").Text8(kText, u"../QMenu").Blob(kData, Bytes{9}));
  ann.Receive(OutgoingMessage(Code::kBackupItem).Text8(kUser, u"ann").Text8(kText, u"Setting").Blob(kData, Bytes{9}));
  RunSeconds(3);
  ann.Receive(OutgoingMessage(Code::kBackupItem).Text8(kUser, u"ann").Text8(kText, u"../QMenu").Blob(kData, Bytes{9}));
  EXPECT_EQ(ann.restored, std::vector<Bytes>{data});
  EXPECT_EQ(bob.restored, std::vector<Bytes>{Bytes()});

  // An item that never came doesn't keep anybody waiting once it was asked for again.
  for (int request = 0; request < 2; ++request) ann.client.backup.Request(u"Setting");
  ann.Receive(OutgoingMessage(Code::kBackupItem).Text8(kUser, u"ann").Text8(kText, u"Setting").Blob(kData, data));
  EXPECT_FALSE(ann.client.backup.IsAwaited(u"Setting"));
}

TEST_F(Community, ReportsReachThoseWhoSubscribeAndAgeAway) {
  ann.client.map.Send(u"Town", kAnnsPlace, 4);
  ann.client.map.SendText(u"Town", kAnnsPlace, u"Яма", 0);
  ann.client.SetServiceBit(4, false);
  RunSeconds(250);
  EXPECT_EQ(bob.reportCount, 1u);
  EXPECT_EQ(ann.reportCount, 0u);
  ASSERT_EQ(bob.textRecords.size(), 22u);
  EXPECT_EQ(Bytes(bob.textRecords.begin() + 12, bob.textRecords.end()), Hex("03000000 2F04 3C04 3004"));

  clock.Advance(3'600'000);
  RunSeconds(250);
  EXPECT_EQ(bob.reportCount, 0u);
  EXPECT_TRUE(bob.textRecords.empty());
}

TEST_F(Community, PicturesNewsAndTariffsComeOnce) {
  server.Put("adverts.txt", "7|1|55.7|37.5|Cafe|Coffee|sign\n");
  server.Put("sign2.bmp", "BM");
  server.Put("news.txt", "1|40179.25|Caption|Text|http://example.org\n");
  server.Put("tariffs.txt", "2|150|3|30|Town\n");
  std::vector<ServedTariff> tariffs;
  ann.client.isTariffRequestDue = [isDue = true]() mutable { return std::exchange(isDue, false); };
  ann.client.setTariff = [&](const ServedTariff& tariff) { tariffs.push_back(tariff); };
  ann.client.SetServiceBit(11, true);
  RunSeconds(650);

  EXPECT_EQ(ann.pictures, (std::vector<Bytes>{{}, {}, Hex("'BM'"), {}}));
  EXPECT_GE(SentMessages(server, "addp", u"ann").WithCode(Code::kAdvPoiList).size(), 2u);
  ASSERT_EQ(ann.news.items.size(), 1u);
  EXPECT_EQ(ann.news.GetCurrent().caption + ann.news.GetCurrentText(), u"CaptionText");
  EXPECT_TRUE(bob.news.items.empty());
  ASSERT_EQ(tariffs.size(), 1u);
  EXPECT_EQ((std::array{tariffs[0].kind, tariffs[0].minimumPrice, tariffs[0].includedKm, tariffs[0].pricePerKm}),
            (std::array{2, 150, 3, 30}));
}

TEST_F(Community, ARouteIsReportedAgainOnlyWhenItsArrivalMovesByMinutes) {
  ann.car.waypoints = {{{56, 38}, OleNow(), u"Home"}};
  const auto routesAfter = [&](double minutesLater) {
    ann.car.waypoints[0].arrival += minutesLater / 1440;
    RunSeconds(70);
    return SentMessages(server, "moni", u"ann").WithCode(Code::kEvents).size();
  };
  EXPECT_EQ(routesAfter(0), 1u);
  EXPECT_EQ(routesAfter(3), 1u);
  EXPECT_EQ(routesAfter(2), 2u);

  const size_t positions = CountSent(u"ann", Code::kPosition);
  ann.isReplaying = true;
  RunSeconds(200);
  EXPECT_LE(CountSent(u"ann", Code::kPosition), positions + 1);  // One may have been waiting.
}

}  // namespace
