#include "core/CoreLoop.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>

#include "core/CoreContext.h"

using enum SystemMessageId;

namespace {

// Writes down what reaches which screen, and runs what a test has planned for a key.
class Recorder : public EventHandlers {
public:
  void OnMapScreen(SystemMessage& message) override { Handle("map", message); }
  void OnModal(ModalClient& dialog, SystemMessage& message) override;

  std::string log;
  std::map<int, std::function<void()>> onKey;

private:
  void Handle(const std::string& screen, SystemMessage& message) {
    if (message.id == kJavaTimer) return;
    log += screen + ":" + SystemMessageName(message.id);
    if (message.id == kKeyDown) log += "=" + std::to_string(message.P(1));
    log += " ";
    if (message.id == kShutdown) GetCoreContext().quit = true;
    if (message.id == kKeyDown && onKey.contains(message.P(1))) onKey[message.P(1)]();
  }
};

struct Dialog : ModalClient {
  explicit Dialog(std::string name) : name(std::move(name)) {}
  bool OpenModal(intptr_t) override { return accepts; }
  void Paint() override {}
  void BeginModal() override {}
  void OnModalEvent(const SystemMessage&) override {}
  void CancelModal() override { loop.End(2); }

  std::string name;
  bool accepts = true;
  ModalLoop loop{*this};
};

void Recorder::OnModal(ModalClient& dialog, SystemMessage& message) {
  Handle(static_cast<Dialog&>(dialog).name, message);
}

struct LoopTest : testing::Test {
  LoopTest() { GetCoreContext().handlers = &recorder; }
  ~LoopTest() override {
    SystemMessage left;
    while (GetCoreContext().events.Take(left)) {}
    GetCoreContext().quit = false;
    GetCoreContext().handlers = nullptr;
  }
  static void Key(int key) { AddSystemMessage(kKeyDown, key); }

  Recorder recorder;
};

}  // namespace

TEST_F(LoopTest, AnOuterDialogEndedFirstTakesTheInnerOnesWithIt) {
  Dialog outer("outer"), middle("middle"), inner("inner");
  int results[3] = {-1, -1, -1};
  recorder.onKey = {
      {1, [&] { results[0] = outer.loop.Run(0); }},
      {2, [&] { results[1] = middle.loop.Run(0); }},
      {3, [&] { results[2] = inner.loop.Run(0); }},
      {4, [&] { outer.loop.End(7); }},
  };
  Key(1);
  Key(2);
  Key(3);
  Key(4);
  Key(99);  // was meant for the dialogs
  AddSystemMessage(kSocket);
  AddSystemMessage(kMute);
  AddSystemMessage(kShutdown);
  CoreMainLoop();
  EXPECT_EQ(recorder.log,
            "map:SOCKET map:KEY_DOWN=1 outer:KEY_DOWN=2 middle:KEY_DOWN=3 inner:KEY_DOWN=4 "
            "map:KEY_DOWN=0 map:KEY_DOWN=0 map:KEY_DOWN=0 map:MUTE map:SHUTDOWN ");
  EXPECT_EQ(results[0], 7);
  EXPECT_EQ(results[1], 0);
  EXPECT_EQ(results[2], 0);
}

TEST_F(LoopTest, ADialogReturnsToTheOneItWasOpenedFrom) {
  Dialog outer("outer"), inner("inner"), refusing("refusing");
  refusing.accepts = false;
  int innerResult = 0;
  recorder.onKey = {
      {1, [&] { outer.loop.Run(0); }},
      {2, [&] { innerResult = inner.loop.Run(0); }},
      {3, [&] { inner.loop.End(5); }},
      {0,
       [&] {
         EXPECT_EQ(refusing.loop.Run(0), 0);
         AddSystemMessage(kShutdown);
       }},
  };
  Key(1);
  Key(2);
  Key(3);
  CoreMainLoop();
  EXPECT_EQ(innerResult, 5);
  EXPECT_EQ(recorder.log, "map:KEY_DOWN=1 outer:KEY_DOWN=2 inner:KEY_DOWN=3 outer:KEY_DOWN=0 outer:SHUTDOWN ");
}

// A dialog may find out while it opens that it isn't needed.
TEST_F(LoopTest, ADialogThatEndsWhileItOpensNeverWaits) {
  struct Hasty : Dialog {
    using Dialog::Dialog;
    void BeginModal() override { loop.End(3); }
  } hasty("hasty");
  EXPECT_EQ(hasty.loop.Run(0), 3);
}

TEST_F(LoopTest, TheLoopTicks) {
  struct Ticks : EventHandlers {
    void OnMapScreen(SystemMessage& message) override {
      if (message.id == kJavaTimer && ++count == 3) GetCoreContext().quit = true;
    }
    void OnModal(ModalClient&, SystemMessage&) override {}
    int count = 0;
  } ticks;
  GetCoreContext().handlers = &ticks;
  CoreMainLoop();
  EXPECT_EQ(ticks.count, 3);
}
