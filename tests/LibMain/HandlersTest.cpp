#include "LibMain/Handlers.h"

#include <gtest/gtest.h>

#include "core/CoreContext.h"
#include "support/FakeApp.h"

using enum SystemMessageId;

namespace {

std::string calls;

struct App : FakeApp {
  bool SaveSettings(bool) override { return calls += "save ", true; }
  void SetSoundOn(bool on) override { calls += on ? "sound " : "silence "; }
  void ShowPopup(int mode) override { calls += "popup" + std::to_string(mode) + " "; }
  void OnBattery(int percent, bool charging) override {
    calls += "battery" + std::to_string(percent) + (charging ? "+ " : " ");
  }
  void SetLanguage(int id) override { calls += "language" + std::to_string(id) + " "; }
  bool OnHotKey(int key) override { return calls += "key" + std::to_string(key) + " ", false; }
  void OnTimer() override { calls += "tick "; }
};

struct Dialog : ModalClient {
  bool OpenModal(intptr_t) override { return true; }
  void Paint() override { calls += "paint "; }
  void BeginModal() override {}
  void OnModalEvent(const SystemMessage& message) override { calls += "dialog:" + SystemMessageName(message.id) + " "; }
  void CancelModal() override { calls += "cancel "; }
};

}  // namespace

TEST(Handlers, MapScreenAndDialogDoTheirPart) {
  App app;
  Dialog dialog;
  WorkSpace workSpace;
  CoreContext& core = GetCoreContext();
  core.workSpace = &workSpace;
  CoreHandlers handlers;

  const struct {
    SystemMessageId id;
    int32_t p1, p2;
    const char* map;
    const char* modal;
  } cases[] = {
      {kSaveSettings, 0, 0, "save ", "save "},
      {kMute, 1, 0, "silence ", "silence "},
      {kMute, 0, 0, "sound ", "sound "},
      {kShowPopup, 7, 0, "popup2 ", "popup2 "},
      {kBatteryState, 40, 1, "battery40+ ", "battery40+ "},
      {kKeyDown, 65, 0, "key65 ", "dialog:KEY_DOWN "},
      {kKeyRepeat, 65, 0, "key65 ", "dialog:KEY_DOWN "},
      {kKeyDown, 0, 0, "key0 ", "paint "},
      {kMouseDown, 5, 6, "", "dialog:MOUSE_DOWN "},
      {kKeyDown, 'E', 0, "", "dialog:KEY_DOWN "},
      {kJavaTimer, 0, 0, "tick ", "dialog:JAVA_TIMER "},
      {kScreenSize, 640, 360, "", "dialog:SCREEN_SIZE paint "},
      {kScreenSize, 0, 360, "", ""},
      {kCloseActiveDlg, 0, 0, "", "cancel "},
      {static_cast<SystemMessageId>(99999), 1, 2, "", ""},
  };
  for (const auto& test : cases) {
    for (const bool modal : {false, true}) {
      calls.clear();
      core.quit = false;
      SystemMessage message = {.id = test.id, .p = {test.p1, test.p2}};
      modal ? handlers.OnModal(dialog, message) : handlers.OnMapScreen(message);
      EXPECT_EQ(calls, modal ? test.modal : test.map) << SystemMessageName(test.id);
      EXPECT_EQ(core.quit, test.p1 == 'E' && !modal);
    }
  }
  EXPECT_EQ(core.screenWidth, 640);

  calls.clear();
  SystemMessage language = {.id = kPanelState, .p = {2}};
  language.SetDouble(5, 25966);
  handlers.OnModal(dialog, language);
  EXPECT_EQ(calls, "cancel language25966 ");

  SystemMessage interval = {.id = kSetTimerInt, .p = {5}};
  handlers.OnMapScreen(interval);
  EXPECT_EQ(core.timerIntervalMs, 20u);

  core.quit = false;
  core.workSpace = nullptr;
}
