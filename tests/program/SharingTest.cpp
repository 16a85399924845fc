// A friend looks on while the user switches off, or takes back, what lets him see the car.
#include "TrUtils/Geo.h"
#include "TrUtils/text/CodePage.h"
#include "program/OnlineStory.h"

namespace {

using navserv::Fault;

struct Sharing : OnlineStory {
  static UserRecord* Bob() { return GetOnlineClient()->contacts.users.FindByNickname(u"bob"); }
  static bool IsGranted() { return Bob() && Bob()->myPermissions & kPermitPosition; }

  void LogIn(std::u16string_view login) {
    story.Do([login] { GetApp().SetLogin(login); });
  }
  void StartAsBobsFriend(std::u16string_view login = {}) {
    Start(kChannelContacts);
    LogIn(login);
    story.Do([] { GetOnlineClient()->contacts.Request(u"bob", u"Ann", kPermitAll); });
    story.Wait(8000);
    BecomeFriends(bob, *bob.Poll().at(0).Int(FieldId::kUser));
    ASSERT_TRUE(story.WaitUntil(IsGranted));
  }
  void TapPermission() {
    OpenMenu(story, u"monitoring_list");
    Choose(story, u"Bob");
    Choose(story, u"@show_my_pos_on_map");
  }
  // The car drives on and stands for two rounds of reports. True when Bob is told where it is now.
  bool IsSeen(std::vector<OnlineMessage>* mail = nullptr) {
    car = OffsetPoint(car, 300, 90);
    for (int step = 0; step < 30; ++step) {
      Fix(story, car);
      story.Wait(4000);
    }
    const std::vector<OnlineMessage> received = bob.Poll();
    if (mail) *mail = received;
    return std::ranges::any_of(received, [this](const OnlineMessage& message) {
      return message.code == MessageCode::kPosition && GeoDistanceM(message.Position(), car) < 60;
    });
  }

  CommunityPeer bob{server, u"bob"};
  GeoPoint car = kTown;
};

TEST_F(Sharing, EndsAtTheTapOfEachSwitchAlsoWhileItsScreenStaysOpen) {
  StartAsBobsFriend();
  ASSERT_TRUE(IsSeen());
  for (const auto& [page, rows] : std::initializer_list<std::pair<const char16_t*, std::vector<const char16_t*>>>{
           {u"settings_friends", {u"@monitoring_active"}},
           {u"settings_friends", {u"@paging_active"}},
           {u"settings_friends", {u"@subset_din_poi", u"@subset_new_monitoring"}},
           {u"settings_online", {u"@subset_receive_upd"}},
           {u"monitoring_list", {u"Bob", u"@show_my_pos_on_map"}}}) {
    SCOPED_TRACE(WcsToMb(rows.back()));
    OpenMenu(story, page);
    for (const std::u16string_view row : rows) Choose(story, row);
    EXPECT_FALSE(IsSeen());
    Choose(story, rows.back());
    EXPECT_TRUE(IsSeen());
    ASSERT_TRUE(CloseScreens(story));
  }
}

// Mail that one user's program fetches is gone for the others.
TEST_F(Sharing, GoesOnUnderTheLoginThatWasEnteredAlsoWhileItsPageStaysOpen) {
  Start(kChannelContacts);
  GoOffline();
  story.Wait(8000);
  const size_t before = SentMessages(server, "moni", u"").exchanges.size();
  OpenMenu(story, u"settings_online");
  Enter(u"@subset_login", u"carl");
  GoOffline(false);
  story.Wait(70'000);
  ASSERT_TRUE(FindCell(u"@subset_login"));
  const SentMessages sent(server, "moni", u"carl");
  EXPECT_GT(sent.exchanges.size(), before);
  EXPECT_FALSE(sent.messages.empty());
  for (size_t i = before; i < sent.exchanges.size(); ++i) {
    EXPECT_EQ(IdentityOfPacket(ByteSpan(sent.exchanges[i].received).subspan(4)), IdentityOfLogin(u"carl"));
  }
}

TEST_F(Sharing, EndsWhenSomebodyElseLogsIn) {
  Start(kChannelContacts);
  LogIn(u"ann");
  EXPECT_TRUE(GetOnlineClient()->SharesPosition());
  LogIn(u"carl");
  EXPECT_FALSE(GetOnlineClient()->SharesPosition());
  Answer(u"Your friends see you only");
  OpenMenu(story, u"settings_friends");
  Choose(story, u"@monitoring_active");
  ASSERT_TRUE(CloseScreens(story));
  story.Restart();
  EXPECT_TRUE(GetOnlineClient()->SharesPosition());
}

TEST_F(Sharing, StaysAsSetWhenSomethingElseIsChangedOnTheNextVisit) {
  Start(kChannelContacts);
  for (const bool on : {false, true}) {
    OpenMenu(story, u"menu_friends");
    TapOn(story, u"settings_friends");
    Choose(story, u"@monitoring_active");
    TapAll(story, {u"StdButtonBack", u"settings_friends"});
    Choose(story, u"@subset_din_poi");
    Choose(story, u"@subset_poi_dps");
    ASSERT_TRUE(CloseScreens(story));
    EXPECT_EQ(GetOnlineClient()->SharesPosition(), on);
  }
}

TEST_F(Sharing, IsOffWhenItsSettingCannotBeRead) {
  Start(kChannelContacts);
  story.Stop();
  std::string settings = story.Device().Read("settings.ini");
  const std::u16string key = u"monitoring_active";
  const size_t at = settings.find({reinterpret_cast<const char*>(key.data()), key.size() * sizeof key[0]});
  ASSERT_NE(at, settings.npos);
  settings[at] = '#';
  story.Device().Write("settings.ini", settings);
  ASSERT_TRUE(story.Start());
  EXPECT_FALSE(GetOnlineClient()->SharesPosition());
}

TEST_F(Sharing, WithoutALineWhatWasTakenBackAndWrittenGoesOutAfterTheNextStart) {
  StartAsBobsFriend();
  ASSERT_TRUE(IsSeen());
  for (const char* role : {"moni", "mess"}) server.SetFault(role, {Fault::kRefuse});
  story.Do([] { GetOnlineClient()->texts.Send(u"bob", u"On my way", GetApp().GetRealPosition()); });
  TapPermission();
  ASSERT_TRUE(CloseScreens(story));
  story.Restart();
  EXPECT_FALSE(IsSeen());  // The taxi's channel has a line.
  const auto isCalledUnsent = [this] {
    OpenMenu(story, u"trouthis");
    const bool isUnsent = ScreenShows(u"not sent yet");
    EXPECT_TRUE(ScreenShows(u"On my way") && CloseScreens(story));
    return isUnsent;
  };
  EXPECT_TRUE(isCalledUnsent());
  for (const char* role : {"moni", "mess"}) server.SetFault(role, {});
  std::vector<OnlineMessage> mail;
  EXPECT_FALSE(IsSeen(&mail));
  EXPECT_FALSE(isCalledUnsent());
  EXPECT_FALSE(IsGranted());
  EXPECT_TRUE(Bob());
  EXPECT_EQ(std::ranges::count(mail, MessageCode::kText, &OnlineMessage::code), 1);
  EXPECT_FALSE(SentMessages(server, "mess", u"").WithCode(MessageCode::kText).back().Position().IsSet());

  story.Restart();
  IsSeen(&mail);
  EXPECT_EQ(std::ranges::count(mail, MessageCode::kText, &OnlineMessage::code), 0);
  EXPECT_EQ(story.Device().Read("unsent.dat"), "");
}

TEST_F(Sharing, WhatOneUserTookBackAndWroteWaitsWhileAnotherUsesTheDevice) {
  constexpr const char* kDown[] = {"moni", "mess", "dpoi", "taxi"};
  StartAsBobsFriend(u"ann");
  ASSERT_TRUE(IsSeen());
  for (const char* role : kDown) server.SetFault(role, {Fault::kRefuse});
  story.Do([] {
    GetOnlineClient()->texts.Send(u"bob", u"On my way");
    GetApp().SendRoadEvent(RoadEvent::kPolice);
    GetOnlineClient()->SendTaxiOrder(u"Ann", u"555", {}, 0, 150, false, {});
  });
  TapPermission();
  ASSERT_TRUE(CloseScreens(story));
  LogIn(u"carl");
  ASSERT_TRUE(WaitFor(u"wait until their writer"));
  ASSERT_TRUE(CloseScreens(story));
  OpenMenu(story, u"trouthis");
  EXPECT_TRUE(ScreenShows(u"not sent yet") && CloseScreens(story));
  for (const char* role : kDown) server.SetFault(role, {});
  std::vector<OnlineMessage> mail;
  IsSeen(&mail);
  EXPECT_EQ(std::ranges::count(mail, MessageCode::kText, &OnlineMessage::code), 0);
  EXPECT_TRUE(SentMessages(server, "dpoi", u"carl").WithCode(MessageCode::kRoadReport).empty());
  EXPECT_EQ(server.Get("orders.txt"), "");

  story.Restart();
  LogIn(u"ann");
  EXPECT_FALSE(IsSeen(&mail));
  EXPECT_FALSE(IsGranted());
  ASSERT_EQ(std::ranges::count(mail, MessageCode::kText, &OnlineMessage::code), 1);
  EXPECT_EQ(std::ranges::find(mail, MessageCode::kText, &OnlineMessage::code)->Text(FieldId::kLogin), u"ann");
}

TEST_F(Sharing, WhatWasWrittenBeforeTheFirstLoginGoesOutUnderIt) {
  Start();
  story.Wait(5000);
  for (const char* role : {"mess", "moni"}) server.SetFault(role, {Fault::kRefuse});
  story.Do([] {
    GetOnlineClient()->texts.Send(u"bob", u"Hi");
    GetOnlineClient()->contacts.Request(u"bob", u"Ann", kPermitAll);
  });
  story.Wait(3000);
  LogIn(u"ann");
  for (const char* role : {"mess", "moni"}) server.SetFault(role, {});
  story.Restart();
  story.Wait(130'000);
  EXPECT_FALSE(TopScreen());
  const std::vector<OnlineMessage> mail = bob.Poll();
  ASSERT_EQ(mail.size(), 2u);
  for (const OnlineMessage& message : mail) EXPECT_EQ(message.Text(FieldId::kLogin), u"ann");
}

TEST_F(Sharing, WhatWasChangedAboutAFriendBeforeTheFirstLoginLeavesThatLoginsFriendsAlone) {
  StartAsBobsFriend();
  server.SetFault("moni", {Fault::kRefuse});
  TapPermission();
  ASSERT_TRUE(CloseScreens(story));
  LogIn(u"ann");
  server.SetFault("moni", {});
  story.Wait(70'000);
  const auto isGrant = [](const OnlineMessage& message) {
    return message.Int(FieldId::kOperation) == static_cast<int32_t>(ContactOperation::kGrant);
  };
  EXPECT_TRUE(std::ranges::none_of(SentMessages(server, "moni", u"ann").messages, isGrant));
  LogIn(u"");
  story.Wait(70'000);
  EXPECT_TRUE(Bob() && !IsGranted());
}

TEST_F(Sharing, CanBeTakenBackFromAFriendWhileTheProgramIsOffline) {
  StartAsBobsFriend();
  ASSERT_TRUE(IsSeen());
  GoOffline();
  OpenMenu(story, u"monitoring_list");
  Choose(story, u"Bob");
  Enter(u"@Name", u"by");
  Choose(story, u"@show_my_pos_on_map");
  ASSERT_TRUE(CloseScreens(story));
  story.Restart();
  GoOffline(false);
  EXPECT_FALSE(IsSeen());
  EXPECT_FALSE(IsGranted());
  EXPECT_EQ(Bob()->name, u"Bobby");
}

TEST_F(Sharing, WhatCannotBeSavedIsToldOnceAndSavedLater) {
  StartAsBobsFriend();
  server.SetFault("mess", {Fault::kRefuse});
  for (const char* name : {"settings.ini", "unsent.dat"}) {
    const std::filesystem::path file = story.Device().Path(name);
    std::filesystem::remove(file);
    std::filesystem::create_directories(file / "in the way");
    story.Do([] { GetOnlineClient()->texts.Send(u"bob", u"On my way"); });
    OpenMenu(story, u"settings_friends");
    Choose(story, u"@monitoring_active");
    Answer(u"can't be saved");
    ASSERT_TRUE(CloseScreens(story));
    story.Wait(5000);
    EXPECT_FALSE(TopScreen());
    std::filesystem::remove_all(file);
    OpenMenu(story, u"settings_friends");
    ASSERT_TRUE(CloseScreens(story));
    EXPECT_TRUE(std::filesystem::is_regular_file(file)) << name;
  }
}

// The driver must not believe that nobody sees the car.
TEST_F(Sharing, IsShownAsItIsWhenTheServiceRefusesForMinutes) {
  StartAsBobsFriend();
  server.SetFault("moni", {Fault::kCode, 7});
  TapPermission();
  Answer(u"has refused");
  story.Wait(180'000);
  EXPECT_FALSE(TopScreen());  // Once is enough.
  server.SetFault("moni", {});
  EXPECT_TRUE(story.WaitUntil(IsGranted));
  TapPermission();
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_FALSE(IsSeen());
  EXPECT_FALSE(IsGranted());
}

TEST_F(Sharing, EndsInMessagesToo) {
  StartAsBobsFriend();
  Fix(story, kTown);
  for (const bool isSeen : {true, false}) {
    if (!isSeen) TapPermission();
    ASSERT_TRUE(CloseScreens(story));
    bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(FieldId::kLogin, u"guest").Text(FieldId::kText, u"Hi"));
    Answer(u"Hi", u"@g_reply");
    Enter(u"@message", u"Guess");
    TapOn(story, u"StdButtonNext");
    story.Wait(8000);
    const SentMessages sent(server, "mess", u"");
    EXPECT_EQ(sent.WithCode(MessageCode::kText).back().Position().IsSet(), isSeen);
  }
}

TEST_F(Sharing, LeavesNoTraceAtTheServiceWhenItHasEnded) {
  StartAsBobsFriend();
  ASSERT_TRUE(IsSeen());
  story.Do([] { GetApp().SetOnlineChannels(0); });
  story.Wait(400'000);
  EXPECT_EQ(std::ranges::count(bob.Poll(), MessageCode::kPosition, &OnlineMessage::code), 0);
}

TEST_F(Sharing, TellsNothingOfASimulatedCar) {
  StartAsBobsFriend();
  Fix(story, kTown);
  story.Wait(2000);
  story.Do([] {
    GetApp().SetRouteFinish({46.51, -14.01});
    GetApp().ReplayRoute();
  });
  story.Wait(10'000);
  ASSERT_TRUE(GetApp().GetReplayState());
  story.Command(u"dp_text");
  EXPECT_TRUE(ScreenShows(u"@say_demo_drive"));
  CloseScreens(story);
  OpenMenu(story, u"taxi_user");
  TapOn(story, u"taxi_add_from_gpspos");
  EXPECT_TRUE(ScreenShows(u"@say_demo_drive"));
  CloseScreens(story);
  bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(FieldId::kLogin, u"guest").Text(FieldId::kText, u"Hi"));
  Answer(u"Hi", u"@g_reply");
  Enter(u"@message", u"Guess");
  TapOn(story, u"StdButtonNext");
  story.Wait(8000);
  ASSERT_TRUE(GetApp().GetReplayState());
  EXPECT_FALSE(SentMessages(server, "mess", u"").WithCode(MessageCode::kText).back().Position().IsSet());
}

}  // namespace
