// What the user is told of messages that were refused, got lost or can't go at all, and what others learn meanwhile.
#include "TrUtils/Geo.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "program/OnlineStory.h"

namespace {

using enum FieldId;
using navserv::Fault;

struct CommunityAnswers : OnlineStory {
  static UserRecord* Bob() { return GetOnlineClient()->contacts.users.FindByNickname(u"bob"); }

  // The next exchange of the program brings it.
  void Deliver(const OutgoingMessage& message) {
    const navserv::Bytes messages[] = {message.Encode()};
    server.Put("cue.bin", MakePacket({}, messages));
  }
  void BecomeBobsFriend() {
    story.Do([] { GetOnlineClient()->contacts.Request(u"bob", u"Ann", kPermitAll); });
    story.Wait(8000);
    BecomeFriends(bob, *bob.Poll().at(0).Int(kUser));
  }
  // The service refuses the packet with the change that the row makes.
  void ChooseInVain(std::u16string_view row) {
    server.SetFault("moni", {Fault::kCode, 7}, 1);
    OpenMenu(story, u"monitoring_list");
    Choose(story, u"Bob");
    Choose(story, row);
  }
  void CallForHelp() {
    OpenMenu(story, u"sos_cartug");
    Enter(u"@taxi_comment", u"flat");
    TapOn(story, u"StdButtonNext");
  }

  CommunityPeer bob{server, u"bob"};
};

TEST_F(CommunityAnswers, AfterARefusedChangeTheScreenShowsWhatIs) {
  Start(kChannelContacts);
  BecomeBobsFriend();
  const auto seesTheCar = [] { return Bob() && Bob()->myPermissions & kPermitPosition; };
  ASSERT_TRUE(story.WaitUntil(seesTheCar));

  ChooseInVain(u"@show_my_pos_on_map");
  CloseScreens(story);
  EXPECT_FALSE(seesTheCar());
  Answer(u"has refused");
  EXPECT_TRUE(story.WaitUntil(seesTheCar, 10'000));

  ChooseInVain(u"@monitoring_del_from_contacts");
  TapOn(story, u"@g_ok");
  EXPECT_FALSE(Bob());
  Answer(u"has refused");
  EXPECT_TRUE(story.WaitUntil(seesTheCar, 10'000));
}

TEST_F(CommunityAnswers, ACallForHelpEndsAStalledExchangeWhoseMessageStillArrives) {
  Start();
  server.SetFault("mess", {Fault::kStall}, 1);
  story.Do([] { GetOnlineClient()->texts.Send(u"bob", u"Hi"); });
  story.Wait(5000);
  ASSERT_EQ(server.StalledConnections(), 1);
  CallForHelp();
  story.Wait(4000);
  ASSERT_TRUE(IsBrokenOff());
  EXPECT_TRUE(story.WaitUntil([this] { return !server.Get("sos.txt").empty(); }, 10'000));
  story.Wait(130'000);
  EXPECT_FALSE(bob.Poll().empty());
}

TEST_F(CommunityAnswers, ACallForHelpThatIsLateIsToldAndSoIsItsArrival) {
  server.SetFault("sosa", {Fault::kRefuse});
  Start();
  CallForHelp();
  Answer(u"hasn't got through");
  story.Wait(100'000);  // Further attempts don't bother the driver.
  EXPECT_FALSE(TopScreen());
  server.SetFault("sosa", {});
  EXPECT_TRUE(WaitFor(u"has got through"));
}

TEST_F(CommunityAnswers, WithoutAServerNothingIsCalledOnItsWay) {
  Start();
  std::filesystem::remove(platform::HostPath(u"\\Navi\\servers.ini"));
  CallForHelp();
  Answer(u"@say_server_connection_off");
  OpenMenu(story, u"menu_friends");
  TapOn(story, u"monitoring_add");
  Enter(u"@user_login", u"bob");
  Enter(u"@my_name", u"Ann");
  TapOn(story, u"StdButtonNext");
  EXPECT_TRUE(ScreenShows(u"@say_server_connection_off"));
}

TEST_F(CommunityAnswers, AReplyGoesToTheSenderAndDoesNotTellWhereTheCarIs) {
  Start();
  Fix(story, kTown);
  Deliver(OutgoingMessage(MessageCode::kText)
              .Text(kLogin, u"bob")
              .Text(kText, u"hello there")
              .Word(kUser, FieldKind::kServerInt, 4711));  // He is no contact, and the service sends his id along.
  Answer(u"hello there", u"@g_reply");
  Enter(u"@message", u"Hi");
  TapOn(story, u"StdButtonNext");
  story.Wait(8000);
  const SentMessages sent(server, "mess", u"");
  const std::vector<OnlineMessage> texts = sent.WithCode(MessageCode::kText);
  ASSERT_EQ(texts.size(), 1u);
  EXPECT_EQ(texts[0].Text(kLogin), u"bob");
  EXPECT_FALSE(texts[0].Position().IsSet());
}

TEST_F(CommunityAnswers, BackDeclinesARouteAndOpensNothing) {
  Start();
  EventRecord harbour[] = {{{46.51, -14}}};
  harbour[0].SetName(u"Harbour");
  Deliver(OutgoingMessage(MessageCode::kRouteOffer)
              .Text(kLogin, u"bob")
              .Array(kRecords, sizeof(EventRecord), BytesOf<EventRecord>(harbour)));
  ASSERT_TRUE(WaitFor(u"Harbour"));
  story.Press(kKeyEscape);
  story.Wait(2000);
  EXPECT_EQ(ScreenName(), u"");
}

TEST_F(CommunityAnswers, EveryKindOfReportThatCanBeSentArrives) {
  constexpr int kKinds = 7;
  story.Start();
  for (int kind = 1; kind <= kKinds; ++kind) {
    const GeoPoint at = {kTown.lat + kind * 0.001, kTown.lon};
    bob.Send("dpoi", OutgoingMessage(MessageCode::kRoadReport).Int(kKind, kind).Position(at).Real(kTime, 46000));
  }
  story.Wait(300'000);
  EXPECT_EQ(GetCoreContext().view->OnlineLayers().Reports().Received().size(), kKinds);
}

TEST_F(CommunityAnswers, ALoginWithLettersThatCannotTravelIsRefusedWhereItIsTyped) {
  Start();
  OpenMenu(story, u"menu_friends");
  TapOn(story, u"monitoring_add");
  Enter(u"@user_login", u"Žana");
  Answer(u"@say_login_letters");
  TapOn(story, u"StdButtonBack");
  EXPECT_FALSE(ScreenShows(u"Žana"));
  Enter(u"@user_login", u"müller");
  EXPECT_TRUE(ScreenShows(u"müller"));
}

TEST_F(CommunityAnswers, ANewDeviceTellsNobodyWhereItIsAndStillSeesItsFriends) {
  server.Put("friends.txt", "mira|Mira|1|Hello!|||30|46.51|-14.01|46.52|-14.01\n");
  story.Start();
  for (int step = 0; step < 100; ++step) {
    Fix(story, kTown);
    story.Wait(4000);
  }
  for (const char* role : {"moni", "mess", "taxi"}) {
    EXPECT_TRUE(SentMessages(server, role, u"").WithCode(MessageCode::kPosition).empty()) << role;
  }
  const UserRecord* mira = GetOnlineClient()->contacts.users.FindByNickname(u"mira");
  EXPECT_TRUE(mira && !mira->IsPositionStale());
}

}  // namespace
