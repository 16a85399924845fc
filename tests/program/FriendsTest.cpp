// Contacts, messages, calls for help and news, through their screens.
#include "TrUtils/Geo.h"
#include "TrUtils/files/Paths.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "poidata/NewsService.h"
#include "program/OnlineStory.h"

namespace {

using enum FieldId;
using Operation = ContactOperation;

struct Friends : OnlineStory {
  static UserRecord* Contact(std::u16string_view login) {
    return GetOnlineClient()->contacts.users.FindByNickname(login);
  }

  void StartWithMira() {
    server.Put("friends.txt", "mira|Mira|1|Hello!|||30|46.51|-14.01|46.52|-14.01\n");
    Start(kChannelContacts);
    ASSERT_TRUE(story.WaitUntil([] { return Contact(u"mira") && Contact(u"mira")->report.shownTime != 0; }, 130'000));
  }
  void BobAsks() {
    bob.Send("moni", OutgoingMessage(Operation::kRequest).Text(kLogin, u"guest").Text(kName, u"Bob").Int(kKind, 3));
    Answer(u"Bob wants");
    ASSERT_EQ(ScreenName(), u"UserEditDlg");
  }
  // The program's car stands at the point for two rounds of reports. Answers where Bob is then told that it is.
  GeoPoint SeenByBob(GeoPoint car) {
    for (int step = 0; step < 30; ++step) {
      Fix(story, car);
      story.Wait(4000);
    }
    for (const OnlineMessage& message : bob.Poll()) {
      if (message.code == MessageCode::kPosition) return message.Position();
    }
    return {};
  }
  // What the program has sent of this operation: the field of each message, or -1.
  std::vector<int32_t> Sent(Operation operation, FieldId field) {
    story.Wait(8000);
    const SentMessages sent(server, "moni", u"");
    std::vector<int32_t> values;
    for (const OnlineMessage& message : sent.WithCode(MessageCode::kContact)) {
      if (message.Int(kOperation) == static_cast<int32_t>(operation)) values.push_back(message.Int(field).value_or(-1));
    }
    return values;
  }

  CommunityPeer bob{server, u"bob"};
};

TEST_F(Friends, ARequestIsAcceptedAndEachSeesTheOtherMove) {
  Start(kChannelContacts);
  OpenMenu(story, u"menu_friends");
  TapOn(story, u"monitoring_add");
  Enter(u"@user_login", u"bob");
  EXPECT_FALSE(FindCell(u"StdButtonNext")->IsEnabled());
  Enter(u"@my_name", u"Ann");
  TapOn(story, u"StdButtonNext");
  Answer(u"on its way to bob");
  EXPECT_EQ(ScreenName(), u"menu_friends");
  EXPECT_EQ(GetApp().GetMonitoringNickname(), u"Ann");
  story.Wait(8000);

  const std::vector<OnlineMessage> mail = bob.Poll();
  ASSERT_EQ(mail.size(), 1u);
  EXPECT_EQ(mail[0].Text(kName), u"Ann");
  const int32_t ann = *mail[0].Int(kUser);
  BecomeFriends(bob, ann);

  for (const double metres : {300, 900}) {
    const GeoPoint mine = OffsetPoint(kTown, metres, 0), his = OffsetPoint(kTown, metres, 90);
    bob.Send("moni", OutgoingMessage(MessageCode::kPosition).Position(his).Int(kKind, kReportHasFix));
    EXPECT_LT(GeoDistanceM(SeenByBob(mine), mine), 60);
    OpenMenu(story, u"monitoring_list");
    Choose(story, u"Bob");
    Choose(story, u"@monitoring_view");
    EXPECT_EQ(ScreenName(), u"");
    story.Wait(2000);
    EXPECT_LT(GeoDistanceM(GetApp().GetCameraState(), his), 5);
  }
}

TEST_F(Friends, AStrangerSeesThePositionOnlyWhileItIsGranted) {
  Start(kChannelContacts);
  BobAsks();
  TapOn(story, u"StdButtonBack");
  bob.Send("moni", OutgoingMessage(Operation::kAdd).Text(kLogin, u"guest").Int(kKind, 3));
  EXPECT_FALSE(SeenByBob(kTown).IsSet());
  EXPECT_TRUE(Sent(Operation::kAnswer, kKind).empty());

  BobAsks();
  Choose(story, u"@show_my_pos_on_map");
  TapOn(story, u"StdButtonNext");
  EXPECT_FALSE(SeenByBob(kTown).IsSet());
  EXPECT_EQ(Sent(Operation::kAnswer, kKind), std::vector{0});

  for (const bool isGranted : {true, false, true}) {
    OpenMenu(story, u"monitoring_list");
    Choose(story, u"Bob");
    Choose(story, u"@show_my_pos_on_map");
    ASSERT_TRUE(CloseScreens(story));
    EXPECT_EQ(SeenByBob(kTown).IsSet(), isGranted);
  }
  EXPECT_EQ(Sent(Operation::kGrant, kKind), (std::vector{2, 0, 2}));

  OpenMenu(story, u"settings_friends");
  Choose(story, u"@monitoring_active");
  ASSERT_TRUE(CloseScreens(story));
  const auto positions = [&] {
    size_t count = 0;
    for (const char* role : {"moni", "taxi"})
      count += SentMessages(server, role, u"").WithCode(MessageCode::kPosition).size();
    return count;
  };
  const size_t before = positions();
  SeenByBob(OffsetPoint(kTown, 500, 0));
  EXPECT_EQ(positions(), before);
}

// Who has been promised the position sees it from the moment that they accept.
TEST_F(Friends, AnybodyWhoSeesTheCarIsInTheListAndCanBeStopped) {
  Start(kChannelContacts);
  story.Do([] { GetOnlineClient()->contacts.Request(u"bob", u"Ann", kPermitAll); });
  story.Wait(8000);
  const int32_t ann = *bob.Poll().at(0).Int(kUser);
  OutgoingMessage answer(Operation::kAnswer);
  bob.Send("moni", answer.Int(kUser, ann).Text(kName, u"Bob").Int(kKind, kPermitAll).Int(kVariant, 1));
  bob.Send("moni", OutgoingMessage(Operation::kAdd).Int(kUser, ann).Int(kKind, kPermitAll));
  Answer(u"has accepted");
  story.Press(kKeyEscape);
  ASSERT_TRUE(SeenByBob(kTown).IsSet());

  OpenMenu(story, u"monitoring");
  Choose(story, u"bob");
  EXPECT_EQ(ScreenName(), u"FriendInfoDlg");
  OpenMenu(story, u"monitoring_list");
  Choose(story, u"bob");
  Choose(story, u"@show_my_pos_on_map");
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_FALSE(SeenByBob(OffsetPoint(kTown, 500, 0)).IsSet());
}

// Whoever drives leaves a question open until the ignition goes off.
TEST_F(Friends, ARequestAndItsAnswerAreShownAgainAfterARestartUntilTheUserHasAnswered) {
  Start(kChannelContacts);
  bob.Send("moni", OutgoingMessage(Operation::kRequest).Text(kLogin, u"guest").Text(kName, u"Bob").Int(kKind, 3));
  ASSERT_TRUE(WaitFor(u"Bob wants"));
  story.Restart();
  Answer(u"Bob wants");
  story.Restart();
  ASSERT_EQ(ScreenName(), u"");
  Answer(u"Bob wants");
  TapOn(story, u"StdButtonNext");
  ASSERT_TRUE(story.WaitUntil([] { return Contact(u"bob"); }));

  story.Do([] { GetOnlineClient()->contacts.Request(u"eve", u"Ann", kPermitAll); });
  story.Wait(8000);
  CommunityPeer eve(server, u"eve");
  OutgoingMessage answer(Operation::kAnswer);
  eve.Send("moni", answer.Int(kUser, *eve.Poll().at(0).Int(kUser)).Text(kName, u"Eve").Int(kKind, 3).Int(kVariant, 1));
  ASSERT_TRUE(WaitFor(u"has accepted"));
  story.Restart();
  Answer(u"has accepted");
  story.Press(kKeyEnter);
  EXPECT_TRUE(story.WaitUntil([] { return Contact(u"eve"); }));
  story.Restart();
  story.Wait(10'000);
  EXPECT_FALSE(TopScreen());
}

TEST_F(Friends, AMessageIsAnsweredAndBothAreInTheHistoryAfterARestart) {
  Start();
  bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(kLogin, u"guest").Text(kText, u"Где ты?"));
  Answer(u"Где ты?", u"@g_reply");
  EXPECT_FALSE(FindCell(u"StdButtonNext")->IsEnabled());
  Enter(u"@message", u"Еду");
  TapOn(story, u"StdButtonNext");
  story.Wait(8000);
  const std::vector<OnlineMessage> mail = bob.Poll();
  ASSERT_EQ(mail.size(), 1u);
  EXPECT_EQ(mail[0].Text(kText), u"Еду");
  MessageHistory afterAPowerCut;
  afterAPowerCut.Load(ProgramPath(u"messhistory.txt"));
  EXPECT_EQ(afterAPowerCut.Select().size(), 2u);

  story.Restart();
  for (const auto& [list, text, title] :
       {std::tuple{u"trinhis", u"Где ты?", u"From bob"}, {u"trouthis", u"Еду", u"To bob"}}) {
    OpenMenu(story, list);
    EXPECT_FALSE(FindCell(u"StdButtonNext"));
    EXPECT_GT(FindCell(u"list")->GetFullRect().bottom, 470);
    Choose(story, u"bob");
    EXPECT_TRUE(FindCell(text) && FindCell(title));
    EXPECT_TRUE(CloseScreens(story));
  }
}

TEST_F(Friends, AConversationKeepsWhatCouldNotBeSentAndShowsWordsAsTheyAre) {
  StartWithMira();
  GoOffline();
  OpenMenu(story, u"monitoring");
  EXPECT_FALSE(FindCell(u"more")->IsEnabled());
  TapOn(story, u"Mira");
  EXPECT_TRUE(FindCell(u"more")->IsEnabled());
  TapOn(story, u"Mira");
  Enter(u"@send_message", u"cross");  // The skin has a text of this name.
  Answer(u"\"Online\" is off");
  EXPECT_TRUE(GetOnlineClient()->texts.history.Select().empty());

  GoOffline(false);
  Enter(u"@send_message", u"");
  Answer(u"on its way to Mira");
  Answer(u"Hello!");
  OpenMenu(story, u"monitoring");
  Choose(story, u"Mira");
  const std::vector<std::u16string> texts = ScreenTexts();
  EXPECT_LT(std::ranges::find(texts, u"Hello!"), std::ranges::find(texts, u"cross"));
  const SettingsList& rows = *dynamic_cast<TrMenuDialog&>(*TopScreen()).GetItems();
  EXPECT_EQ(rows.At(1).Text(), u"trinhis") << "the arrow of what came in";
  EXPECT_EQ(rows.At(2).Text(), u"trouthis");
  EXPECT_TRUE(ScreenShows(u"cross"));
}

TEST_F(Friends, PickedContactsStayPickedWhenTheTextIsCancelled) {
  StartWithMira();
  OpenMenu(story, u"send_message");
  EXPECT_FALSE(FindCell(u"StdButtonNext")->IsEnabled());
  Choose(story, u"Mira");
  TapAll(story, {u"StdButtonNext", u"StdButtonBack", u"StdButtonNext"});
  Type(story, u"Hi");
  story.Press(kKeyEnter);
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_TRUE(WaitFor(u"Hello!"));
}

TEST_F(Friends, ATimedMessageIsReachedThroughAQuickSlotAndSaysThatItWasNotSent) {
  Start();
  OpenMenu(story, u"settings_mymenu");
  Choose(story, u"@2settings");
  Choose(story, u"@qm_custom_poi");
  ASSERT_TRUE(CloseScreens(story));
  OpenMenu(story, u"QuickMenu");
  TapOn(story, u"@qm_custom_poi");
  ASSERT_EQ(ScreenName(), u"sendmessage");
  Enter(u"@message", u"Ice");
  TapOn(story, u"StdButtonNext");
  EXPECT_TRUE(ScreenShows(u"@say_custom_poi_not_sent"));
}

TEST_F(Friends, AContactIsRenamedGetsAPictureAndIsDeleted) {
  StartWithMira();
  OpenMenu(story, u"monitoring_list");
  Choose(story, u"Mira");
  Enter(u"@Name", u"nda");
  Choose(story, u"@monitoring_change_avatar");
  Choose(story, u"@mon_man");
  ASSERT_EQ(ScreenName(), u"FriendInfoDlg");
  EXPECT_EQ(Contact(u"mira")->name, u"Miranda");
  EXPECT_EQ(Sent(Operation::kUpdate, kAvatar), (std::vector{-1, 0}));

  Choose(story, u"@monitoring_del_from_contacts");
  TapOn(story, u"@g_no");
  GoOffline();
  TapAll(story, {u"StdButtonBack", u"Miranda", u"delete", u"@g_ok"});
  EXPECT_FALSE(ScreenShows(u"Miranda"));
  GoOffline(false);
  EXPECT_EQ(Sent(Operation::kDelete, kUser).size(), 1u);
}

TEST_F(Friends, AContactWhoseNameIsClearedIsListedUnderTheLoginAfterARestart) {
  StartWithMira();
  OpenMenu(story, u"monitoring_list");
  Choose(story, u"Mira");
  Enter(u"@Name", u"\b\b\b\b");
  ASSERT_TRUE(CloseScreens(story));
  story.Restart();
  ASSERT_TRUE(story.WaitUntil([] { return Contact(u"mira"); }, 20'000));
  EXPECT_EQ(Contact(u"mira")->name, u"mira");
}

// Earlier programs sent the empty name to the service, which keeps it.
TEST_F(Friends, AContactWithoutANameIsListedUnderTheLogin) {
  StartWithMira();
  story.Do([] {
    UserRecord nameless = *Contact(u"mira");
    nameless.name.clear();
    GetOnlineClient()->contacts.Update(nameless, Contacts::kChangedName);
  });
  story.Wait(60'000);
  story.Restart();
  EXPECT_TRUE(story.WaitUntil([] { return Contact(u"mira"); }, 20'000));
}

TEST_F(Friends, TheyAppearSoonWhenAProgramThatStartedOfflineGoesOnline) {
  StartWithMira();
  GoOffline();
  story.Restart();
  ASSERT_FALSE(GetApp().IsReceiveUpdates());
  OpenMenu(story, u"send_message");  // There is nobody to choose yet.
  Answer(u"\"Online\" is off");
  ASSERT_TRUE(CloseScreens(story));
  GoOffline(false);
  EXPECT_TRUE(story.WaitUntil([] { return Contact(u"mira"); }, 20'000));
}

TEST_F(Friends, AnotherLoginCountsAtOnceAndHasItsOwnContacts) {
  Start(kChannelContacts);
  BobAsks();
  TapOn(story, u"StdButtonNext");
  ASSERT_TRUE(story.WaitUntil([] { return Contact(u"bob"); }));
  const int32_t guestsId = GetOnlineClient()->contacts.ownId;

  server.SetFault("moni", {navserv::Fault::kStall}, 1);
  story.Wait(60'000);
  ASSERT_EQ(server.StalledConnections(), 1);
  story.Do([] { GetApp().SetLogin(u"ann"); });
  ASSERT_TRUE(IsBrokenOff());  // the old user's exchange
  story.Wait(20'000);
  EXPECT_FALSE(Contact(u"bob"));
  EXPECT_NE(GetOnlineClient()->contacts.ownId, guestsId);
  EXPECT_NE(GetOnlineClient()->contacts.ownId, UserRecord::kNoId);

  story.Do([] { GetApp().SetLogin(u""); });
  EXPECT_TRUE(story.WaitUntil([] { return Contact(u"bob"); }, 20'000));
}

TEST_F(Friends, ACallForHelpCarriesThePositionOrNone) {
  Start();
  OpenMenu(story, u"sos_cartug");
  Enter(u"@taxi_user_name_def", u"Ann");
  TapOn(story, u"StdButtonBack");
  OpenMenu(story, u"sos_cartug");
  TapOn(story, u"StdButtonNext");
  Answer(u"doesn't say where you are");
  Answer(u"has got through");
  OpenMenu(story, u"sos_cartug");
  Enter(u"@taxi_comment", u"flat");
  TapOn(story, u"StdButtonNext");
  Answer(u"has got through");
  OpenMenu(story, u"sos_cartug");
  Fix(story, {46.9, -14.9});
  story.Wait(1000);
  TapOn(story, u"StdButtonNext");
  Answer(u"has got through");
  for (int second = 0; second < 3; ++second) {  // far beyond the maps
    Fix(story, {44.07, -121.31});
    story.Wait(1000);
  }
  OpenMenu(story, u"sos_cartug");
  TapOn(story, u"StdButtonNext");
  story.Wait(8000);
  EXPECT_EQ(server.Get("sos.txt"), "|1|Ann|||\n|1|Ann||flat|\n|1|Ann|||46.9000 -14.9000\n|1|Ann|||44.0700 -121.3100\n");
}

TEST_F(Friends, ACallForHelpIsAskedAboutAfterHalfAnHourAndAtEachStartUntilTheUserHasAnswered) {
  Start();
  server.SetFault("sosa", {navserv::Fault::kRefuse});
  OpenMenu(story, u"sos_cartug");
  Enter(u"@taxi_user_telephone_def", u"555");
  TapOn(story, u"StdButtonNext");
  Answer(u"hasn't got through yet");
  story.Wait(1'700'000);
  EXPECT_FALSE(TopScreen());
  ASSERT_TRUE(WaitFor(u"Do you still need help?"));
  story.Wait(100'000);
  TapOn(story, u"@g_yes");
  Answer(u"hasn't got through yet");  // It asks once, and keeps trying.

  server.SetFault("sosa", {});
  for (int start = 0; start < 2; ++start) {
    story.Restart();
    ASSERT_TRUE(WaitFor(u"Call again?"));
    story.Wait(60'000);
  }
  EXPECT_EQ(server.Get("sos.txt"), "");
  TapOn(story, u"@g_yes");
  Fix(story, {46.9, -14.9});
  story.Wait(1000);
  TapOn(story, u"StdButtonNext");
  Answer(u"has got through");
  EXPECT_EQ(server.Get("sos.txt"), "|1||555||46.9000 -14.9000\n");
  story.Restart();
  story.Wait(10'000);
  EXPECT_FALSE(TopScreen());
}

TEST_F(Friends, ACallForHelpThatArrivesWhileTheUserIsAskedIsNotMadeTwice) {
  Start();
  server.SetFault("sosa", {navserv::Fault::kRefuse});
  story.Do([] { GetOnlineClient()->SendSos(1, u"Ann", {}, {}, {}); });
  Answer(u"hasn't got through yet");
  story.Wait(1'700'000);
  ASSERT_TRUE(WaitFor(u"Do you still need help?"));
  server.SetFault("sosa", {});
  story.Wait(60'000);
  EXPECT_EQ(server.Get("sos.txt"), "|1|Ann|||\n");
  TapOn(story, u"@g_yes");
  Answer(u"has got through");
  EXPECT_FALSE(TopScreen());
}

TEST_F(Friends, ACallForHelpIsTakenBackByWhoeverNeedsNoneAnyMore) {
  Start();
  server.SetFault("sosa", {navserv::Fault::kRefuse});
  story.Do([] { GetOnlineClient()->SendSos(1, u"Ann", {}, {}, {}); });
  Answer(u"hasn't got through yet");
  story.Wait(1'700'000);
  Answer(u"Do you still need help?", u"@g_no");
  server.SetFault("sosa", {});
  story.Wait(60'000);
  EXPECT_EQ(server.Get("sos.txt"), "");
}

TEST_F(Friends, ACallForHelpGoesOutWhenTheServicesAreOnAgainBeforeItsUserHasAnswered) {
  Start();
  server.SetFault("sosa", {navserv::Fault::kRefuse});
  story.Do([] { GetOnlineClient()->SendSos(1, u"Ann", {}, {}, {}); });
  Answer(u"hasn't got through yet");
  server.SetFault("sosa", {});
  story.Do([] { GetApp().SetPagingActive(false); });
  ASSERT_TRUE(WaitFor(u"Call again?"));
  story.Do([] { GetApp().SetPagingActive(true); });
  story.Wait(60'000);
  EXPECT_EQ(server.Get("sos.txt"), "|1|Ann|||\n");
  TapOn(story, u"@g_yes");
  Answer(u"has got through");
  story.Wait(5000);
  EXPECT_FALSE(TopScreen());
}

TEST_F(Friends, ACallForHelpThatWaitsWhileOnlineIsSwitchedOffIsAskedAboutUntilTheUserHasAnswered) {
  Start();
  for (const bool restarts : {false, true}) {
    server.SetFault("sosa", {navserv::Fault::kStall}, 1);
    story.Do([] { GetOnlineClient()->SendSos(1, u"Ann", {}, {}, {}); });
    story.Wait(5000);
    story.Do([] {
      GetApp().SetReceiveUpdates(false);
      GetApp().SetPagingActive(false);
    });
    ASSERT_TRUE(WaitFor(u"Call again?"));
    story.Wait(400'000);  // By now the call has failed, and no other follows.
    if (restarts) story.Restart();
    Answer(u"Call again?", u"@g_no");
    story.Wait(5000);
    EXPECT_FALSE(TopScreen());
    story.Do([] {
      GetApp().SetReceiveUpdates(true);
      GetApp().SetPagingActive(true);
    });
  }
  story.Restart();
  story.Wait(10'000);
  EXPECT_FALSE(TopScreen());
}

TEST_F(Friends, ACallForHelpDoesNotGoOutInTheNameOfTheNextUserWhoIsAskedToCallAgain) {
  Start();
  server.SetFault("sosa", {navserv::Fault::kRefuse});
  // The service can't tell the last two apart.
  for (const auto& [login, restarts] :
       {std::pair(u"ann", false), {u"carl.the.carpenter", true}, {u"carl.the.carpentry", false}}) {
    story.Do([] { GetOnlineClient()->SendSos(1, u"Ann", {}, {}, {}); });
    Answer(u"hasn't got through yet");
    story.Do([login] { GetApp().SetLogin(login); });
    if (restarts) story.Restart();
    Answer(u"Call again?", u"@g_yes");
    story.Wait(1000);
    EXPECT_EQ(ScreenName(), u"sendsos");
    TapOn(story, u"StdButtonBack");
    story.Wait(1000);
    EXPECT_FALSE(TopScreen()) << "It asks once.";
  }
  server.SetFault("sosa", {});
  story.Do([] { GetApp().SetLogin(u"ann"); });
  story.Wait(300'000);
  EXPECT_FALSE(TopScreen());
  EXPECT_EQ(server.Get("sos.txt"), "");
}

// The server has the order, and only its answer is lost.
TEST_F(Friends, ATaxiIsOrderedOnceAndTheUserIsToldThatItMayNotHaveGotThrough) {
  Start();
  story.Wait(5000);
  std::string orders;
  for (const bool restarts : {false, true}) {
    server.SetFault("taxi", {navserv::Fault::kStall}, 1);
    story.Do([] { GetOnlineClient()->SendTaxiOrder(u"Ann", u"555", u"dog", 0, 150, false, {}); });
    story.Wait(5000);
    orders += "|0|Ann|555|dog|150\n";
    if (restarts) story.Restart();
    ASSERT_TRUE(story.WaitUntil([] { return ScreenShows(u"may not have got through"); }, 400'000));
    story.Restart();  // The ignition goes off before anybody has read it.
    ASSERT_TRUE(WaitFor(u"may not have got through"));
    TapOn(story, u"@g_yes");
    EXPECT_TRUE(story.WaitUntil([] { return ScreenName() == u"taxi_user"; }));
    ASSERT_TRUE(CloseScreens(story));
    story.Wait(300'000);
    EXPECT_EQ(server.Get("orders.txt"), orders);
  }
}

TEST_F(Friends, WhatWaitsForAUserIsAskedAboutWhenTheyLogInAgain) {
  Start();
  story.Do([] { GetApp().SetLogin(u"ann"); });
  story.Wait(5000);
  for (const char* role : {"sosa", "taxi"}) server.SetFault(role, {navserv::Fault::kRefuse});
  story.Do([] {
    GetOnlineClient()->SendSos(1, u"Ann", {}, {}, {});
    GetOnlineClient()->SendTaxiOrder(u"Ann", u"555", {}, 0, 150, false, {});
  });
  story.Stop();
  for (const char* role : {"sosa", "taxi"}) server.SetFault(role, {});
  story.Device().SetSetting("subset_login", "");
  ASSERT_TRUE(story.Start());
  story.Do([] { GetApp().SetLogin(u"ann"); });
  Answer(u"Call again?", u"@g_no");
  Answer(u"Order again?", u"@g_no");
  story.Wait(60'000);
  EXPECT_EQ(server.Get("sos.txt") + server.Get("orders.txt"), "");
}

TEST_F(Friends, ACallForHelpNamesTheSwitchThatHoldsItUp) {
  Start();
  story.Wait(20'000);
  const size_t exchanges = server.Exchanges("moni").size();
  for (const auto& [name, turn] : {std::pair(
                                       u"\"Messages\" is off", +[](bool on) { GetApp().SetPagingActive(on); }),
                                   {u"\"Online\" is off", +[](bool on) { GetApp().SetReceiveUpdates(on); }}}) {
    story.Do([&] { turn(false); });
    OpenMenu(story, u"sos_cartug");
    TapOn(story, u"StdButtonNext");
    Answer(name);
    story.Wait(130'000);
    EXPECT_EQ(server.Exchanges("moni").size(), exchanges);
    story.Do([&] { turn(true); });
  }
  story.Wait(40'000);
  EXPECT_EQ(server.Get("sos.txt"), "");
}

TEST_F(Friends, ARefusedCallForHelpIsToldButARefusedPollIsNot) {
  for (const char* role : {"sosa", "moni", "mess"}) server.SetFault(role, {navserv::Fault::kCode, 1});
  Start(kChannelContacts);
  story.Wait(70'000);
  EXPECT_FALSE(TopScreen());
  OpenMenu(story, u"sos_cartug");
  Enter(u"@taxi_comment", u"flat");
  TapOn(story, u"StdButtonNext");
  EXPECT_TRUE(WaitFor(u"has refused"));
}

TEST_F(Friends, TheProfilesStatesChangeOnlyWhenConfirmed) {
  UserProfile profile;
  profile.groups = {{u"Hidden", 0x100, OnlineCategory::kHiddenKind, {}},
                    {u"Busy", 0x01, 0, {}},
                    {u"Cargo", 0x30, 0, {{u"Wood", 0x10}, {u"Sand", 0x20}}}};
  ASSERT_TRUE(profile.Save(ProgramPath(u"profile.dat")));
  Start();
  for (const bool confirms : {false, true}) {
    OpenMenu(story, u"status");
    EXPECT_FALSE(ScreenShows(u"Hidden"));
    TapAll(story, {u"Busy", u"Cargo", u"Sand"});
    confirms ? TapOn(story, u"StdButtonNext") : void(CloseScreens(story));
    EXPECT_EQ(GetOnlineClient()->GetOptions(~0u), confirms ? 0x21u : 0u);
  }
}

// ---- News

struct News : OnlineStory {
  // The car drives for so many seconds, or until a screen opens or closes.
  void DriveUntilChange(double speedKmh, int seconds = 400) {
    for (const bool wasOpen = TopScreen(); seconds-- > 0 && wasOpen == (TopScreen() != nullptr); story.Wait(1000)) {
      Fix(story, kTown, speedKmh);
    }
  }
};

TEST_F(News, PopUpOnlyWhileTheCarStandsAndCanBeReadAgain) {
  server.Put("news.txt", "1|45001|One|say&nbsp;&quot;first&quot;|\n2|45002|Two|second|\n3|45003|Three|third|\n");
  Start(kChannelNews);
  OpenMenu(story, u"show_news");
  Answer(u"@say_no_news");
  DriveUntilChange(60, 70);
  ASSERT_EQ(GetNewsService()->items.size(), 3u);
  EXPECT_FALSE(TopScreen());
  DriveUntilChange(0);
  EXPECT_TRUE(FindCell(u"say \"first\""));
  DriveUntilChange(90, 14);
  EXPECT_FALSE(TopScreen());
  DriveUntilChange(0);
  TapAll(story, {u"next_showinfo", u"close_showinfo"});
  DriveUntilChange(0, 100);
  EXPECT_FALSE(TopScreen());

  OpenMenu(story, u"show_news");
  story.Wait(14'000);
  EXPECT_TRUE(FindCell(u"One"));
  EXPECT_TRUE(story.WaitUntil([] { return FindCell(u"Three") != nullptr; }, 4000));
  story.Wait(1200);
  EXPECT_FALSE(TopScreen());

  DriveUntilChange(0);
  EXPECT_TRUE(FindCell(u"Three"));
  TapOn(story, u"abort_showinfo");
  EXPECT_FALSE(GetApp().GetOnlineChannels() & kChannelNews);
}

}  // namespace
