// What other users send, as the user of the whole program meets it.
#include <gtest/gtest.h>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "online/OnlineClient.h"
#include "support/CommunityPeer.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace {

using enum FieldId;

struct Paging : testing::Test {
  Paging() {
    story.Start();
    story.Do([] { GetApp().SetOnlineChannels(GetApp().GetOnlineChannels() | kChannelContacts); });
    town = GetApp().GetCameraState();
  }
  void Write(std::u16string_view text) {
    bob.Send("mess", OutgoingMessage(MessageCode::kText).Text8(kLogin, u"guest").Text(kText, text));
  }
  void OfferRoute(std::span<const EventRecord> points) {
    OutgoingMessage offer(MessageCode::kRouteOffer);
    const navserv::Bytes cue[] = {
        offer.Text(kLogin, u"bob").Array(kRecords, sizeof(EventRecord), BytesOf(points)).Encode()};
    server.Put("cue.bin", MakePacket({}, cue));
  }
  bool WaitFor(std::u16string_view text) {
    return story.WaitUntil([&] { return TopScreen() && ScreenShows(text); }, 70'000);
  }

  Story story{{.started = false}};
  TestServer server;
  CommunityPeer bob{server, u"bob"};
  GeoPoint town;
};

TEST_F(Paging, MessagesCloseTheMenuComeOneByOneAndSurviveARestart) {
  OpenMenu(story);
  Write(u"Привет %s %n");
  Write(u"@mess_exit");
  ASSERT_TRUE(WaitFor(u"Привет %s %n"));
  const size_t exchanges = server.Exchanges("moni").size();
  Write(u"third");
  story.Wait(60'000);
  EXPECT_GT(server.Exchanges("moni").size(), exchanges);
  EXPECT_EQ(TrSkinDialog::GetOpenScreens().size(), 1u);
  for (const std::u16string_view text : {u"Привет", u"\n@mess_exit", u"third"}) {
    EXPECT_TRUE(ScreenShows(text));
    TapOn(story, u"OK");
    story.Wait(400);
  }
  EXPECT_FALSE(TopScreen());

  story.Restart();
  EXPECT_EQ(GetOnlineClient()->texts.history.Select(u"bob").size(), 3u);
}

TEST_F(Paging, AFormOutlastsAMessageOnceSomethingIsEntered) {
  for (const bool isEmpty : {false, true}) {
    OpenMenu(story, u"sos_cartug");
    if (!isEmpty) {
      Choose(story, u"@taxi_comment");
      Type(story, u"Flat tyre");
      story.Press(kKeyEnter);
    }
    Write(u"Are you there?");
    ASSERT_TRUE(WaitFor(u"Are you there?"));
    TapOn(story, u"OK");
    story.Wait(1000);
    EXPECT_EQ(ScreenShows(u"Flat tyre"), !isEmpty);
    ASSERT_TRUE(CloseScreens(story));
  }
}

TEST_F(Paging, ANewFavouriteOutlastsAMessage) {
  story.Do([this] {
    GetApp().SetSelectedPoint(town);
    GetApp().AddBookmarkAtCursor();
  });
  Type(story, u"Granny");
  story.Press(kKeyEnter);
  Write(u"Are you there?");
  ASSERT_TRUE(WaitFor(u"Are you there?"));
  TapOn(story, u"OK");
  story.Wait(1000);
  EXPECT_TRUE(ScreenShows(u"Granny"));
}

TEST_F(Paging, WhatIsBeingTypedOutlastsAMessage) {
  OpenMenu(story, u"settings_friends");
  Choose(story, u"@monitoring_nickname");
  Type(story, u"Ann");
  Write(u"Are you there?");
  ASSERT_TRUE(WaitFor(u"Are you there?"));
  story.Wait(1000);
  TapOn(story, u"@g_reply");
  Choose(story, u"@message");
  Type(story, u"No");
  story.Press(kKeyEnter);
  TapOn(story, u"StdButtonNext");
  story.Wait(1000);
  Type(story, u"a");
  EXPECT_EQ(TypedText(), u"Anna");
  story.Press(kKeyEnter);
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_EQ(GetApp().GetMonitoringNickname(), u"Anna");
}

TEST_F(Paging, AnOfferedRouteIsTakenAndGuidanceGoesOnBehindTheNextQuestion) {
  Fix(story, town);
  EventRecord points[] = {{OffsetPoint(town, 500, 90)}, {OffsetPoint(town, 1200, 45)}};
  points[0].SetName(u"Bakery");
  points[1].SetName(u"Harbour");
  OfferRoute(points);
  ASSERT_TRUE(WaitFor(u"Harbour"));
  EXPECT_TRUE(ScreenShows(u"Take this route?"));
  Fix(story, town);
  TapOn(story, u"Yes");
  story.Wait(1000);
  ASSERT_TRUE(GetApp().IsRoute());
  EXPECT_LT(GeoDistanceM(GetApp().GetRoutePoints()->GetFinish(), points[1].point), 1);
  EXPECT_EQ(GetApp().GetRoutePoints()->CountVias(), 1u);

  story.Do([] { GetOnlineClient()->contacts.ShowRequest(u"eve", {}, 7, 0); });
  ASSERT_TRUE(WaitFor(u"eve"));
  Spoken(story);
  DriveRoute(story, GetCoreContext().view->GetRouteManager()->GetRouteAccess(), 60);
  EXPECT_TRUE(ScreenShows(u"eve"));
  EXPECT_FALSE(Spoken(story).empty());
}

TEST_F(Paging, OtherProgramsAskForAContactAndHandInData) {
  const auto data = [](EventData bytes) { return std::make_unique<EventData>(std::move(bytes)); };
  story.Post({.id = SystemMessageId::kSendBlob, .p = {0, 0, 0, 2}, .data = data({1, 2, 3})});
  story.Post({.id = SystemMessageId::kAddUser, .p = {7, 3}, .data = data({0xDF, 0xED, 0})});
  ASSERT_TRUE(WaitFor(u"Ян wants to be your friend, and lets you see them"));
  TapOn(story, u"No");
  story.Wait(10'000);

  const SentMessages sent(server, "moni", u"");
  std::map<int32_t, OnlineMessage> byOperation;
  for (const OnlineMessage& message : sent.WithCode(MessageCode::kContact))
    byOperation[*message.Int(kOperation)] = message;
  EXPECT_EQ(byOperation[16].Blob(kData).value_or(ByteSpan()).size(), 2u);
  EXPECT_EQ(byOperation[2].Int(kUser), 7);
  EXPECT_EQ(byOperation[2].Int(kKind), 0);
}

TEST_F(Paging, OfflineNothingIsSentAndTheProgramEndsWithAQuestionOpen) {
  story.Do([] { GetApp().SetReceiveUpdates(false); });
  story.Wait(20'000);
  EXPECT_TRUE(server.Exchanges("moni").empty());
  story.Do([] { GetApp().SetReceiveUpdates(true); });
  Write(u"one");
  Write(u"two");
  ASSERT_TRUE(WaitFor(u"one"));
  story.Stop();
  EXPECT_FALSE(story.IsRunning());
  EXPECT_FALSE(GetUsersList());
}

}  // namespace
