#include "LibMain/Handlers.h"

#include <algorithm>

#include "LibMain/StartPicture.h"
#include "TrUtils/NumCast.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "core/TrWnd.h"
#include "platform/Clock.h"

using enum SystemMessageId;

namespace {

constexpr int kExitKey = 'E';
constexpr int kHidePopup = 0, kShowPopupWindow = 2;
constexpr int kNewLanguage = 2;  // bit of a panel state

void OnKeyDown(int key) {
  if (key != kExitKey) {
    GetApp().OnHotKey(key);
    return;
  }
  GetApp().SetExitMessage(u"@mess_exit");
  GetCoreContext().quit = true;
}

// False for a size that no screen has.
bool OnScreenSize(const SystemMessage& message) {
  if (message.P(1) <= 0 || message.P(2) <= 0) return false;
  GetCoreContext().screenWidth = message.P(1);
  GetCoreContext().screenHeight = message.P(2);
  return true;
}

void OnPanelState(const SystemMessage& message) {
  if (!(message.P(1) & kNewLanguage)) return;
  GetApp().SetLanguage(SaturateCast<int>(message.Double(5)));
  GetApp().OnLanguageChanged();
}

// What is the same on every screen.
void OnAnyScreen(const SystemMessage& message) {
  CoreContext& core = GetCoreContext();
  switch (message.id) {
    case kSaveSettings:
      GetApp().SaveSettings(true);
      return;
    case kMute:
      return GetApp().SetSoundOn(message.P(1) == 0);
    case kShowPopup:
      return GetApp().ShowPopup(message.P(1) == 0 ? kHidePopup : kShowPopupWindow);
    case kPanelState:
      return OnPanelState(message);
    case kPhoneLineState:
      return GetApp().OnPhoneLine(message.P(1));
    case kBatteryState:
      return GetApp().OnBattery(message.P(1), message.P(2) != 0);
    case kShutdown:
      core.quit = true;
      return;
    case kSetTimerInt:
      core.timerIntervalMs = std::max(static_cast<uint32_t>(message.P(1)), kLoopPauseMs);
      return;
    default:
      return;
  }
}

}  // namespace

void CoreHandlers::OnMapScreen(SystemMessage& message) {
  switch (message.id) {
    case kKeyDown:
      return OnKeyDown(message.P(1));
    case kJavaTimer:
      GetCoreContext().workSpace->TickAll();
      return GetApp().OnTimer();
    case kScreenSize:
      if (OnScreenSize(message)) ShowStartPicture(window_);
      return;
    case kRedraw:
      return ShowStartPicture(window_);
    default:
      return OnAnyScreen(message);
  }
}

void CoreHandlers::OnModal(ModalClient& dialog, SystemMessage& message) {
  switch (message.id) {
    case kKeyDown:
      if (message.P(1) == 0) return dialog.Paint();
      [[fallthrough]];
    case kKeyPress:
    case kMouseDown:
    case kMouseUp:
    case kMouseMove:
      return dialog.OnModalEvent(message);
    case kJavaTimer:
      GetCoreContext().workSpace->GetRootScheduler().Tick(platform::TickCount());
      return dialog.OnModalEvent(message);
    case kScreenSize:
      if (!OnScreenSize(message)) return;
      BroadcastScreenResize();
      dialog.OnModalEvent(message);
      return dialog.Paint();
    case kRedraw:
      return dialog.Paint();
    case kCloseActiveDlg:
      return dialog.CancelModal();
    case kPanelState:
      if (message.P(1) & kNewLanguage) dialog.CancelModal();  // its texts are in the old one
      return OnPanelState(message);
    default:
      return OnAnyScreen(message);
  }
}
