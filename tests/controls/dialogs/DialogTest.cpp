#include <gtest/gtest.h>

#include <deque>

#include "controls/dialogs/TrSkinScreenBase.h"
#include "core/CoreScope.h"
#include "platform/Clock.h"

namespace {

struct Probe : TrDialog {
  Probe() : TrDialog(nullptr) {}
  bool OnInit() override { return opens; }
  void OnClose() override { ++closings; }
  void OnKeyDown(int key) override { keys.push_back(key); }
  void OnTimer(uint32_t id) override {
    fired.push_back(id);
    if (onTimer) onTimer(id);
  }

  bool opens = true;
  int closings = 0;
  std::vector<int> keys;
  std::vector<uint32_t> fired;
  std::function<void(uint32_t)> onTimer;
};

// Each step runs when the innermost loop has nothing else to do.
class Dialogs : public testing::Test, EventHandlers {
protected:
  Dialogs() {
    GetCoreContext().handlers = this;
    GetCoreContext().onIdle = [this] {
      if (steps.empty()) {
        ADD_FAILURE() << "A loop is still running";
        GetCoreContext().quit = true;
        return;
      }
      const auto step = steps.front();
      steps.pop_front();
      step();
    };
  }
  void OnMapScreen(SystemMessage&) override {}
  void OnModal(ModalClient& dialog, SystemMessage& message) override {
    if (message.id != SystemMessageId::kKeyDown || message.P(1) != 0) dialog.OnModalEvent(message);
  }

  CoreScope scope;
  platform::TestClock clock{0xFFFFFF00, 0};  // The ticks wrap soon.
  std::deque<std::function<void()>> steps;
};

TEST_F(Dialogs, NestedOnesEndWithTheirOwnResultsAndGiveTheInputBack) {
  Probe outer, inner;
  const auto press = [this](int key) {
    clock.Advance(1000);  // The user has seen which dialog is there.
    AddSystemMessage(SystemMessageId::kKeyDown, key);
  };
  steps = {[&] { EXPECT_EQ(inner.DoModal(), kDialogOk); },
           [&] { press('A'); },
           [&] { EXPECT_EQ(TrDialog::GetOpenCount(), 2); },
           [&] { inner.EndOk(); },
           [&] { press('B'); },
           [&] { AddSystemMessage(SystemMessageId::kMouseDown, 5, 5); }};
  EXPECT_EQ(outer.DoModal(), kDialogCancel);
  EXPECT_EQ(inner.keys, std::vector<int>{'A'});
  EXPECT_EQ(outer.keys, std::vector<int>{'B'});
  EXPECT_EQ(TrDialog::GetOpenCount(), 0);
}

TEST_F(Dialogs, AParentHandsInputToItsChildAndEndsItWithItself) {
  Probe parent, child;
  steps = {[&] { EXPECT_EQ(child.DoModalChild(parent), kDialogCancel); }, [&] { parent.KeyDown('A'), parent.EndOk(); }};
  EXPECT_EQ(parent.DoModal(), kDialogOk);
  EXPECT_EQ(child.keys, std::vector<int>{'A'});
  EXPECT_TRUE(parent.keys.empty());
  EXPECT_EQ(child.closings, 1);
  EXPECT_FALSE(parent.IsActive());
}

TEST_F(Dialogs, TheProgramsEndClosesEveryDialogOnce) {
  Probe outer, inner;
  steps = {[&] { inner.DoModal(); }, [] { GetCoreContext().quit = true; }};
  EXPECT_EQ(outer.DoModal(), kDialogCancel);
  EXPECT_EQ(outer.closings, 1);
  EXPECT_EQ(inner.closings, 1);
  EXPECT_EQ(TrDialog::GetOpenCount(), 0);
}

TEST_F(Dialogs, OnlyThoseThatWereShownAreCounted) {
  Probe refusing, unused;
  refusing.opens = false;
  EXPECT_EQ(refusing.DoModal(), kDialogCancel);
  unused.EndOk();
  EXPECT_EQ(TrDialog::GetOpenCount(), 0);
}

TEST_F(Dialogs, TimersFireAfterTheirPeriodAndHandlersMayChangeThem) {
  Probe dialog;
  dialog.Activate();
  const uint32_t start = platform::TickCount();
  for (const uint32_t id : {1, 2, 4}) EXPECT_TRUE(dialog.SetTimer(id, 500));
  EXPECT_FALSE(dialog.SetTimer(1, 5));
  dialog.OnTimerTick(start + 500);
  EXPECT_TRUE(dialog.fired.empty());

  dialog.onTimer = [&](uint32_t) {
    clock.Advance(600);
    dialog.KillTimer(1), dialog.KillTimer(2), dialog.SetTimer(3, 0);
  };
  dialog.OnTimerTick(start + 501);
  EXPECT_EQ(dialog.fired, (std::vector<uint32_t>{1, 4}));
}

TEST(MenuHistory, LeadsBackPastTheCurrentMenu) {
  MenuHistory history;
  for (const char16_t* name : {u"A_byopt2", u"B", u"b", u"cur"}) PushMenuHistory(history, name);
  EXPECT_EQ(PopMenuHistory(history, u"CUR"), u"B");
  EXPECT_EQ(PopMenuHistory(history, u"B"), u"A");
  EXPECT_EQ(PopMenuHistory(history, u"A"), u"");
}

}  // namespace
