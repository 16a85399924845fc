// When channels are exchanged, and when prompts are shown.
#include "core/CoreScope.h"
#include "netsvc/Online.h"
#include "online/client/MsgClient.h"
#include "online/client/PromptQueue.h"
#include "support/TempDevice.h"

namespace {

struct Channels : testing::Test, TempDevice, Online, MsgClientOwner {
  Channels() {
    client.AddChannel({1, "MESS", {6}, 60'000});
    client.AddChannel({2, "MONI", {1}, 60'000});
    client.AddChannel({3, "TAXI", {48}, 0, 20'000, 180'000});
    client.AddUrgentCodes({48});
    client.Start({});
  }
  void PeriodicStep() override {
    for (const MessageCode code : periodic) client.Send(OutgoingMessage(code));
  }
  void Dispatch(const OnlineMessage&) override {}
  void OnExchanged(std::span<const MessageCode> sent, ExchangeResult) override {
    if (!sent.empty()) done.push_back(static_cast<int>(sent[0]));
  }

  MsgClient client{*this, manager};
  std::vector<MessageCode> periodic;
  std::vector<int> done;
};

TEST_F(Channels, AnUrgentOneComesFirstAndOfEquallyOverdueOnesTheLast) {
  periodic = {MessageCode::kText, MessageCode::kPosition};
  clock.Advance(10'000);
  client.Send(OutgoingMessage(MessageCode::kTaxiOrder));
  RunSeconds(15);
  EXPECT_EQ(done, (std::vector{48, 1, 6}));
}

TEST_F(Channels, OnlyTheUsersOwnMessageOpensTheFastWindow) {
  periodic = {MessageCode::kTaxiOrder};
  RunSeconds(100);
  EXPECT_TRUE(done.empty());
  client.Send(OutgoingMessage(MessageCode::kTaxiOrder));
  RunSeconds(230);
  EXPECT_NEAR(done.size(), 10, 1);
  done.clear();
  RunSeconds(200);
  EXPECT_TRUE(done.empty());
}

TEST_F(Channels, GoOnAtOnceAfterWeeksWithoutMessages) {
  periodic = {MessageCode::kText};
  client.SetEnabled(false);
  clock.Advance(25u * 86'400'000);
  RunSeconds(5);
  EXPECT_TRUE(done.empty());
  client.SetEnabled(true);
  RunSeconds(10);
  EXPECT_EQ(done, std::vector{6});
}

TEST_F(Channels, WhatWasTakenBackWhileTheyConnectDoesNotLeave) {
  client.AddUrgentCodes({1});
  Script({});
  const auto sentAfter = [this](auto takeBack) {
    client.SetEnabled(true);
    client.Send(OutgoingMessage(MessageCode::kPosition), MsgClient::kReplaceSameCode);
    for (int second = 0; second < 5; ++second) {
      clock.Advance(1001);
      root.Tick(platform::TickCount());
    }
    takeBack();
    scripted.Run();  // Only now does the network answer.
    return std::exchange(scripted.sent, {}).size();
  };
  EXPECT_NE(sentAfter([] {}), 0u);
  EXPECT_EQ(sentAfter([this] { client.WithdrawPosition(); }), 0u);
  EXPECT_EQ(sentAfter([this] { client.SetEnabled(false); }), 0u);
}

TEST_F(Channels, AFileOfUnsentMessagesThatIsDamagedOrAnotherUsersSendsNothingOfItsOwn) {
  const std::filesystem::path path = Root() + "/unsent.dat";
  const auto start = [this](std::u16string_view login) {
    auto next = std::make_unique<MsgClient>(*this, manager);
    next->AddChannel({1, "MESS", {6}, 60'000});
    next->KeepUnsent(u"\\unsent.dat", {MessageCode::kText});
    next->Start(IdentityOfLogin(login));
    return next;
  };
  start(u"ann")->Send(OutgoingMessage(MessageCode::kText).Text(FieldId::kText, u"Hi"));
  EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
  EXPECT_TRUE(start(u"ann")->IsWaiting(MessageCode::kText));
  EXPECT_FALSE(start(u"bob")->IsWaiting(MessageCode::kText));

  std::filesystem::resize_file(path, std::filesystem::file_size(path) - 1);
  const auto next = start(u"ann");
  EXPECT_FALSE(next->IsWaiting(MessageCode::kText));
  next->Send(OutgoingMessage(MessageCode::kText));
  EXPECT_TRUE(std::filesystem::exists(path.string() + ".bad1"));
}

struct Prompts : testing::Test, CoreScope, FakeApp {
  bool IsMapCovered() const override { return isCovered; }
  MessageAnswer AskCustom(TrDialog*, std::u16string_view text, int, std::u16string_view, std::u16string_view) override {
    shown += text;
    return MessageAnswer::kYes;
  }

  platform::TestClock clock{0xFFFFFF00, 0};
  PromptQueue queue{*this};
  bool isCovered = false;
  std::u16string shown;
};

TEST_F(Prompts, AFullQueueDropsItsOldest) {
  for (char16_t i = 1; i <= 129; ++i) queue.Add({{i}, u"OK"});
  queue.Start();
  EXPECT_EQ(shown.size(), 128u);
  EXPECT_TRUE(shown.front() == 2 && shown.back() == 129);
}

TEST_F(Prompts, AnOpenScreenGetsASecondToClose) {
  isCovered = true;
  queue.Add({u"a", u"OK"});
  queue.Start();
  SystemMessage event;
  EXPECT_TRUE(GetCoreContext().events.Take(event) && event.id == SystemMessageId::kCloseActiveDlg);
  clock.Advance(1000);
  queue.Start();
  EXPECT_EQ(shown, u"");
  clock.Advance(1);
  queue.Start();
  EXPECT_EQ(shown, u"a");
}

}  // namespace
